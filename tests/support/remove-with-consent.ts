import { removeWedding } from '../../ui/shell/projects/removal.ts';
import { useQuestion } from '../../ui/shell/question.tsx';

/** Removes a project as its user does: by its row, and by the answer to what is asked then. */
export const removeWithConsent = async (projectId: string): Promise<string | undefined> => {
  let asked: string | undefined;
  const stop = useQuestion.subscribe(({ question }) => {
    if (!question) return;
    asked = String(question.message);
    question.answer({ isYes: true });
  });
  await removeWedding({ name: 'The day', projectId });
  stop();
  return asked;
};
