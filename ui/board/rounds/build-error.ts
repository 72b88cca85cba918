import { errorCode, errorMessage } from '../../../common/coded-error.ts';
import { SOUND_UNAVAILABLE } from '../../documentary/model/sound-gate.ts';
import { FilesOffline, offlineText } from '../../media/missing-files.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import type { ShotCounts } from '../model/shot-counts.ts';
import type { ShownFilm } from '../shown-film.ts';

/** Why a film was not built. */
export interface BuildError {
  message: string;
  /** What that means for the film. */
  detail?: string;
  /** Those that it was for want of. */
  files?: string[];
  sectionId: string | null;
  /** The film can be built once its marked shots are wanted again, or fewer are needed. */
  recoverable: boolean;
}

export const NO_MUSIC: BuildError = {
  message: 'Locate the original music in Song before Generate.',
  sectionId: null,
  recoverable: false,
};

/** There is a film all the same. */
export const withoutSpeech = (missing: string[]): BuildError => ({
  message: missing.length > 0 ? offlineText(missing, []) : SOUND_UNAVAILABLE,
  detail: 'This round opens without its speech. Generate tries again.',
  files: missing,
  sectionId: null,
  recoverable: false,
});

export const buildErrorOf = (error: unknown): BuildError => ({
  message: sanitizeErrorMessage(errorMessage(error)) || 'Generate failed',
  files: error instanceof FilesOffline ? error.files : undefined,
  sectionId: (error as { sectionId?: string }).sectionId ?? null,
  recoverable: errorCode(error) === 'INSUFFICIENT_REPLACEMENTS',
});

const shots = ({ total }: ShotCounts): string => (total === 1 ? 'shot' : 'shots');

/** Why the film cannot be built as it is; null when it can. */
export const refusalOf = ({ missing, extra }: ShownFilm): string | null => {
  if (extra.total > 0) return `Remove ${extra.total} extra ${shots(extra)} before Generate`;
  if (missing.total > 0) return `Choose ${missing.total} more ${shots(missing)} before Generate`;
  return null;
};
