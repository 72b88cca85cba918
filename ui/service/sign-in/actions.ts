import { createRuns, type StillCurrent } from '../../shared/latest-run.ts';
import { signInErrorText } from './error-text.ts';
import type { FormStore } from './form.ts';

/** Runs one action at a time and drops the late results of those that were given up. */
export const createActions = (form: FormStore) => {
  const runs = createRuns();

  return {
    run: async (action: (still: StillCurrent) => Promise<unknown>): Promise<void> => {
      if (form.getState().busy) return;
      const still = runs.begin();
      form.setState({ busy: true, error: '', notice: '' });
      try {
        await action(still);
      } catch (error) {
        if (still()) form.setState({ error: signInErrorText(error) });
      }
      if (still()) form.setState({ busy: false });
    },
    abandon: () => {
      runs.drop();
      form.setState({ busy: false });
    },
  };
};

export type Actions = ReturnType<typeof createActions>;
