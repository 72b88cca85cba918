import { removeWedding, useRemovalQuestion } from '../../ui/shell/projects/removal.ts';

/** Removes a project as its user does: by its row, and by the answer to what is asked then. */
export const removeWithConsent = async (projectId: string): Promise<string | undefined> => {
  let asked: string | undefined;
  const stop = useRemovalQuestion.subscribe(({ question }) => {
    if (!question) return;
    asked = question.message;
    question.answer(true);
  });
  await removeWedding({ name: 'The day', projectId });
  stop();
  return asked;
};
