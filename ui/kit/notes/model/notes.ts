import type { RevisionResult } from '../../../../common/films/rounds.ts';

/** What is wished of a film, in words and pictures. */

export interface NotePicture {
  name: string;
  /** As a data URL. */
  data: string;
}

export interface RevisionNotes {
  text: string;
  images: NotePicture[];
  /** By `sentNotes`, what was sent when nothing of it could be done: it is not sent again. */
  applied?: string;
  /** What became of the wishes that were sent last. */
  results?: RevisionResult[];
}

export const NO_NOTES: RevisionNotes = { text: '', images: [] };

export const isApplied = ({ status }: RevisionResult): boolean => status === 'applied';

export const reportHeading = ({ applied }: RevisionNotes): string =>
  applied === undefined ? 'Changes applied, except:' : 'No changes applied:';

export const revisionResultReason = ({ reason, request }: RevisionResult): string =>
  reason || request || '';

/** What was not done, and why, to be passed on as text. */
export const unappliedRevisionSummary = (results: RevisionResult[]): string =>
  results
    .filter((result) => !isApplied(result))
    .map((result) => `${result.request}\n${revisionResultReason(result)}`)
    .join('\n\n');
