import { signInErrorText } from './error-text.ts';
import type { FormStore } from './form.ts';

/** Whether what an action brings still counts; asked after every wait. */
export type StillCurrent = () => boolean;

/** Runs one action at a time and drops the late results of those that were given up. */
export const createActions = (form: FormStore) => {
  let generation = 0;
  let mounted = false;

  const abandon = () => {
    generation++;
    form.setState({ busy: false });
  };

  return {
    run: async (action: (still: StillCurrent) => Promise<unknown>): Promise<void> => {
      if (form.getState().busy) return;
      const mine = ++generation;
      const still = () => mounted && mine === generation;
      form.setState({ busy: true, error: '', notice: '' });
      try {
        await action(still);
      } catch (error) {
        if (still()) form.setState({ error: signInErrorText(error) });
      }
      if (still()) form.setState({ busy: false });
    },
    abandon,
    mount: () => {
      mounted = true;
    },
    unmount: () => {
      mounted = false;
      abandon();
    },
  };
};

export type Actions = ReturnType<typeof createActions>;
