/*
 * Lets code await a yes or no: `askUser` stores the dialog's props with a callback, `OpenQuestion`
 * draws them, and the user's choice empties the store and settles the promise. The store holds one
 * question, so a newer one first settles the older with no.
 */
import type { ComponentProps, MouseEvent } from 'react';
import { create } from 'zustand';
import { ConfirmDialog } from '../kit/confirm-dialog.tsx';

interface Answer {
  isYes: boolean;
  /** The click that gave it; a key gives none. */
  click?: MouseEvent;
}

/**
 * Leaves out the props that `OpenQuestion` sets itself.
 */
type Asked = Omit<ComponentProps<typeof ConfirmDialog>, 'open' | 'onConfirm' | 'onCancel'>;

interface Question extends Asked {
  answer: (answer: Answer) => void;
}

export const useQuestion = create<{ question: Question | null }>(() => ({ question: null }));

/** Asks over whatever is on screen. */
export const askUser = (asked: Asked): Promise<Answer> =>
  new Promise((resolve) => {
    // One that nobody answered is not agreed to.
    useQuestion.getState().question?.answer({ isYes: false });
    const answer: Question['answer'] = (given) => {
      useQuestion.setState({ question: null });
      resolve(given);
    };
    useQuestion.setState({ question: { ...asked, answer } });
  });

export const OpenQuestion = () => {
  const question = useQuestion((state) => state.question);
  if (!question) return null;
  // `answer` is taken out so that it is not spread onto the dialog.
  const { answer, ...asked } = question;
  return (
    <ConfirmDialog
      open
      {...asked}
      onCancel={() => answer({ isYes: false })}
      onConfirm={(click) => answer({ isYes: true, click })}
    />
  );
};
