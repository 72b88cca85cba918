/*
 * Translates between the Multicam part of a chapter and the shape of the movie's own ceremony, so
 * that code written for one cut can handle the other. Reading fills every gap with a default;
 * writing lays changes over such a reading and stores it in the chapter, whose other fields stay.
 * A separate comparison tells real changes of a chapter list from the mere progress of a run.
 */
import type {
  FullMovieChapter,
  MulticamCamera,
  MulticamPart,
} from '../../../common/projects/full-movie-project.ts';
import { withChanges } from '../../shared/keep-identity.ts';
import { normalizeCameras, withRoles } from './cameras.ts';
import { type Ceremony, type CeremonyPhase, ceremonyRunState } from './movie-record.ts';

/** The cut of a Multicam chapter, told like that of the movie's own ceremony. */

export const EMPTY_CAMERAS: MulticamCamera[] = normalizeCameras([
  { id: 'a', name: 'Camera A', role: 'primary', files: [] },
  { id: 'b', name: 'Camera B', role: 'wide', files: [] },
]);

const PHASES: Record<string, CeremonyPhase> = {
  processing: 'running',
  done: 'done',
  error: 'error',
};

/**
 * A status that `PHASES` doesn't know falls through: a result without any run state counts as
 * done, everything else as setup. The single `audioFile` stands in for the recorders only where
 * `recorderFiles` is absent; an empty list stays empty.
 */
export const cutOfChapter = ({ multicam }: Pick<FullMovieChapter, 'multicam'>): Ceremony => {
  const { cameras, audioFile, recorderFiles, runState, result = null } = multicam ?? {};
  return {
    cameras: cameras?.length ? withRoles(cameras) : EMPTY_CAMERAS,
    recorderFiles: recorderFiles ?? (audioFile ? [audioFile] : []),
    audioFile: audioFile ?? '',
    cameraAudioCamId: null,
    ambienceCam: multicam?.ambienceCam ?? null,
    uploadedFiles: multicam?.uploadedFiles ?? {},
    cloudJobId: multicam?.cloudJobId ?? null,
    result,
    hdOutPath: multicam?.hdOutPath ?? null,
    madeFrom: runState?.madeFrom ?? null,
    phase: PHASES[runState?.status ?? ''] ?? (result && !runState ? 'done' : 'setup'),
    pct: runState?.pct ?? 0,
    stage: runState?.stage ?? '',
    error: runState?.error ?? '',
  };
};

/**
 * Of the run only the status is compared: going from 10 to 20 percent gives the same text, going
 * from processing to done another.
 */
const cutTextOf = ({ multicam }: FullMovieChapter): string =>
  JSON.stringify({ ...multicam, runState: multicam?.runState?.status });

/** A cut moves on every moment: its chapter is the same for all that. */
const isFurtherOnly = (now: FullMovieChapter, before: FullMovieChapter | undefined): boolean =>
  now === before ||
  (before !== undefined &&
    withChanges(before, { ...now, multicam: before.multicam }) === before &&
    cutTextOf(now) === cutTextOf(before));

/**
 * Compared place by place, so two chapters that swap places are a change.
 */
export const areChanged = (now: FullMovieChapter[], before: FullMovieChapter[]): boolean =>
  now.length !== before.length ||
  now.some((chapter, place) => !isFurtherOnly(chapter, before[place]));

const filesOf = (cameras: MulticamCamera[]): string[] => cameras.flatMap(({ files }) => files);

/** What the chapter has had once is not offered to it again. */
const offeredBy = (part: MulticamPart, cameras: MulticamCamera[]): string[] => [
  ...new Set([
    ...(part.sharedOfferedPaths ?? []),
    ...filesOf(part.cameras ?? []),
    ...filesOf(cameras),
  ]),
];

/**
 * Given changes win over what the chapter has. Defaults are stored along with them: a chapter
 * without a Multicam part comes out with two empty cameras. The offered paths grow only when
 * cameras are among the changes, and then take in the files of the old and the new cameras, so a
 * file that was taken out is still remembered.
 */
export const withCut = (
  chapter: FullMovieChapter,
  changes: Partial<Ceremony>,
): FullMovieChapter => {
  const part = chapter.multicam ?? {};
  const cut = { ...cutOfChapter(chapter), ...changes };
  const { cameras, recorderFiles, audioFile, ambienceCam, uploadedFiles } = cut;
  const { cloudJobId, result, hdOutPath } = cut;
  return {
    ...chapter,
    multicam: {
      ...part,
      ...{ cameras, recorderFiles, audioFile, ambienceCam, uploadedFiles },
      ...{ cloudJobId, result, hdOutPath },
      sharedOfferedPaths: changes.cameras ? offeredBy(part, cameras) : part.sharedOfferedPaths,
      runState: ceremonyRunState(cut),
    },
  };
};
