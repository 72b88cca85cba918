import { signInErrorText } from './error-text.ts';
import type { FormStore } from './form.ts';

/** Whether what an action brings still counts; asked after every wait. */
export type StillCurrent = () => boolean;

/** Runs one action at a time and drops the late results of those that were given up. */
export const createActions = (form: FormStore) => {
  let generation = 0;

  return {
    run: async (action: (still: StillCurrent) => Promise<unknown>): Promise<void> => {
      if (form.getState().busy) return;
      const mine = ++generation;
      const still = () => mine === generation;
      form.setState({ busy: true, error: '', notice: '' });
      try {
        await action(still);
      } catch (error) {
        if (still()) form.setState({ error: signInErrorText(error) });
      }
      if (still()) form.setState({ busy: false });
    },
    abandon: () => {
      generation++;
      form.setState({ busy: false });
    },
  };
};

export type Actions = ReturnType<typeof createActions>;
