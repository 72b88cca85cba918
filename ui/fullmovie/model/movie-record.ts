import type { SourceNotes } from '../../../common/media/source.ts';
import type {
  ChapterResult,
  CutInputs,
  FullMovieChapter,
  FullMovieState,
  MulticamCamera,
  StoredRunState,
  UploadedFiles,
} from '../../../common/projects/full-movie-project.ts';
import { normalizeCameras } from './cameras.ts';
import { migrateChapterList } from './chapters.ts';

/** A full movie as it is worked on: what is saved of it, and where its ceremony is. */

export type CeremonyPhase = 'setup' | 'running' | 'done' | 'error';

/** The project's own cut from several cameras: what it is made of, and how far it is. */
export interface Ceremony {
  cameras: MulticamCamera[];
  recorderFiles: string[];
  /** The recorder's file, or the one that several were joined into; empty without one. */
  audioFile: string;
  cameraAudioCamId: string | null;
  ambienceCam: string | null;
  uploadedFiles: UploadedFiles;
  /** Of the cut that is being made, else of the last one. */
  cloudJobId: string | null;
  /** The last good cut: it stays, whatever is made, until its successor is there. */
  result: ChapterResult | null;
  hdOutPath: string | null;
  /** Of the cut that was begun last. */
  madeFrom: CutInputs | null;
  phase: CeremonyPhase;
  pct: number;
  stage: string;
  error: string;
}

export interface MovieRecord {
  chapters: FullMovieChapter[];
  /** The chapter that was added or opened last. */
  viewedChapterId: string | null;
  /** The highlights film whose footage is this movie's. */
  sharedHighlightsId: string | null;
  library: NonNullable<FullMovieState['projectLibrary']>;
  /** Of the recordings that are called by their paths alone. */
  sources: SourceNotes;
  ceremony: Ceremony;
}

const phaseOf = ({ openInSetup, result, runState }: FullMovieState): CeremonyPhase => {
  if (openInSetup || runState?.status === 'setup') return 'setup';
  if (runState?.status === 'processing') return 'running';
  if (runState?.status === 'error') return 'error';
  return result ? 'done' : 'setup';
};

const restoreCeremony = (stored: FullMovieState): Ceremony => {
  const { cameras, audioFile, recorderFiles, runState } = stored;
  const { mainFiles = [], backupFiles = [] } = stored;
  return {
    cameras: normalizeCameras(
      cameras ?? [
        { id: 'a', name: 'Camera A', role: 'primary', files: mainFiles },
        { id: 'b', name: 'Camera B', role: 'wide', files: backupFiles },
      ],
    ),
    recorderFiles: recorderFiles ?? (audioFile ? [audioFile] : []),
    audioFile: audioFile ?? '',
    cameraAudioCamId: stored.cameraAudioCamId ?? null,
    ambienceCam: stored.ambienceCam ?? null,
    uploadedFiles: stored.uploadedFiles ?? {},
    cloudJobId: stored.cloudJobId ?? null,
    result: stored.result ?? null,
    hdOutPath: stored.hdOutPath ?? null,
    madeFrom: runState?.madeFrom ?? null,
    phase: phaseOf(stored),
    pct: runState?.pct ?? 0,
    stage: runState?.stage ?? '',
    error: runState?.error ?? '',
  };
};

export const restoreMovie = (
  stored: FullMovieState & { openChapterId?: string | null } = {},
): MovieRecord => {
  const hasCeremony = stored.result || stored.cloudJobId || stored.openInSetup;
  const chapters = migrateChapterList(stored.chapters);
  const viewedId = stored.openChapterId ?? (hasCeremony ? 'ceremony' : null);
  return {
    chapters,
    // A ceremony that was removed left its cut behind.
    viewedChapterId: chapters.some(({ id }) => id === viewedId) ? viewedId : null,
    sharedHighlightsId: stored.sharedHighlightsId ?? null,
    library: stored.projectLibrary ?? { files: [], sections: [] },
    sources: stored.sources ?? {},
    ceremony: restoreCeremony(stored),
  };
};

export const ceremonyRunState = (ceremony: Ceremony): StoredRunState => {
  const { phase, pct, stage, error, madeFrom } = ceremony;
  return {
    status: phase === 'running' ? 'processing' : phase,
    pct,
    stage,
    error: error || null,
    madeFrom,
  };
};

/** As the project's record keeps it. */
export const storeMovie = ({ ceremony, library, ...movie }: MovieRecord): FullMovieState => {
  const { phase, pct, stage, error, madeFrom, ...inputs } = ceremony;
  return {
    ...movie,
    projectLibrary: library,
    ...inputs,
    runTarget: 'cloud',
    runState: ceremonyRunState(ceremony),
  };
};
