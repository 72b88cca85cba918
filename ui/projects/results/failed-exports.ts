import type { SourceFile } from '../../../common/media/source.ts';
import { addToast, dismissToast, useToastList } from '../../kit/toasts.tsx';
import { missingSources, offlineText } from '../../media/missing-files.ts';
import { relinkFiles } from '../../media/relink.ts';
import { whileAway } from '../../media/while-away.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';

/** An export that came to nothing. */
interface Failed {
  /** What it is called by those who get it. */
  name: string;
  /** "Film export failed". */
  failure: string;
  reason?: string;
  /** What it may have lacked. */
  files: SourceFile[];
}

const notices = new Map<string, number>();

const keyOf = ({ name, failure }: Pick<Failed, 'name' | 'failure'>) => `${name}\n${failure}`;

/** Whoever tries an export again is not told of its last failure any more. */
export const takeBackFailure = (failed: Pick<Failed, 'name' | 'failure'>): void => {
  const notice = notices.get(keyOf(failed));
  if (notice === undefined) return;
  dismissToast(notice);
  notices.delete(keyOf(failed));
};

/** Stays until it is closed: a film takes long, and its user may have gone on to another. */
export const tellFailure = async (failed: Failed): Promise<void> => {
  const { name, failure, files } = failed;
  const away = await missingSources(files);
  const isAway = away.length > 0;
  const reason = isAway
    ? offlineText(
        away.map(({ path }) => path),
        [],
      )
    : sanitizeErrorMessage(failed.reason);
  const relink = () => void relinkFiles(away);
  takeBackFailure(failed);
  const notice = addToast({
    message: `${name}: ${failure}. ${reason || 'Please try again.'}`,
    ...{ type: 'error', isPlain: true, durationMs: Infinity },
    action: isAway ? { label: 'Relink…', onClick: relink } : null,
  });
  notices.set(keyOf(failed), notice);
  const isTold = () => useToastList.getState().some(({ id }) => id === notice);
  if (isAway) whileAway({ of: notices, files: away, isTold, takeBack: () => dismissToast(notice) });
};
