import type { DraftScope } from '../../common/progress/film-progress.ts';
import type { ReportWork } from '../../common/progress/work-progress.ts';
import type { Page } from '../../shell/types.ts';
import { push } from '../application.ts';

/** Sends the progress of a film to the page that asked for it, unless that gave no id to tell it by. */
export const filmProgressReporter =
  (page: Page, progressId: string | null | undefined, scope: DraftScope): ReportWork =>
  (progress) => {
    if (progressId) push(page, 'veloran-draft-progress', { ...progress, progressId, scope });
  };
