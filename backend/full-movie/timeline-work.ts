import type { Page } from '../../shell/types.ts';
import { push } from '../application.ts';
import type { LevelWork } from './ceremony-levels.ts';
import { createPageWork } from './page-work.ts';

/** The timelines of ceremonies and whole films that are being made. */
const timelines = createPageWork();

/** Its page hears of every whole percent, and can cancel it by its key. */
export const buildTimeline = <Result>(
  page: Page,
  { key = '' }: { key?: string },
  build: (work: Required<Omit<LevelWork, 'records'>>) => Promise<Result>,
): Promise<Result> => {
  let told = 0;
  const onProgress = (share: number) => {
    const pct = Math.floor(100 * share);
    if (pct <= told) return;
    told = pct;
    push(page, 'full-movie-timeline-progress', { key, pct });
  };
  return timelines.run(page, key, (signal) => build({ signal, onProgress }));
};

export const cancelTimeline = (page: Page, key: string): void => timelines.cancel(page, key);
