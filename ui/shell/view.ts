import { create } from 'zustand';
import { keepFromBelow } from '../kit/keep-from-below.ts';
import { refreshJobs } from '../projects/jobs/projects-and-jobs.ts';

/** What the middle of the window shows: the chosen product, or one of the views beside it. */
export type AppView = 'product' | 'projects' | 'crm';

export const useView = create<{ view: AppView }>(() => ({ view: 'product' }));

export const showView = (view: AppView): void => {
  useView.setState({ view });
  keepFromBelow();
  if (view !== 'product') refreshJobs();
};
