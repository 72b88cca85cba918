import { either, flag, listOf, mapOf, number, recordOf, type Shape, text } from '../shape.ts';
import type { LastFilm, StoredFlow } from './flow.ts';
import type { FootageFile } from './footage.ts';
import type { Review } from './review.ts';
import type { StoredRound } from './rounds.ts';
import type { Section } from './sections.ts';
import type { Song, SongAnalysis } from './songs.ts';

const anyRecord = recordOf();
const records = listOf(anyRecord);
export const texts = listOf(text);

export const footage: Shape = listOf(
  recordOf<FootageFile>({
    path: text,
    name: text,
    tag: text,
    duration: number,
    size: number,
    lastModified: number,
    moments: listOf(number),
    cloudName: text,
    cameraId: text,
    cameraName: text,
  }),
);

export const sections: Shape = listOf(
  recordOf<Section>({ id: text, label: text, name: text, color: text, start: number, end: number }),
);

const songs = listOf(
  recordOf<Song>({
    path: text,
    name: text,
    duration: number,
    trimStart: number,
    trimEnd: number,
    startTime: number,
    fadeIn: number,
    fadeOut: number,
  }),
);

const moments = listOf(either(number, anyRecord));

const analysis = recordOf<SongAnalysis>({
  bpm: number,
  beats: moments,
  downbeats: moments,
  segments: records,
  music_regions: records,
});

const review = recordOf<Review>({
  selections: records,
  picks: records,
  selected: records,
  rejected: records,
  tovix_edit: anyRecord,
  sources: records,
  storage_candidates: records,
  song_contract: anyRecord,
});

/** To a part that several rounds have in common. */
const pointer = recordOf<{ part: number }>({ part: number }, ['part']);

const rounds = listOf(
  recordOf<StoredRound>({
    round: number,
    createdAt: text,
    picks: either(records, pointer),
    parts: listOf(either(text, anyRecord, Array.isArray)),
    total: number,
    moviePath: text,
    songPath: text,
    flags: listOf(number),
    boardWorkspace: anyRecord,
  }),
);

const lastFilm = recordOf<LastFilm>(
  { review, cloudJobId: text, drafts: rounds, boardEdits: anyRecord, submittedFiles: footage },
  ['review', 'drafts', 'boardEdits'],
);

/** A highlights film, whichever version stored it. */
export const flowShape = recordOf<StoredFlow>({
  projectId: text,
  sharedMovieId: text,
  sharedOfferedPaths: texts,
  stepIndex: number,
  weddingDate: text,
  songs,
  crossfade: number,
  songAnalyses: mapOf(analysis),
  songAnalysis: analysis,
  musicBed: anyRecord,
  files: footage,
  fpsSkippedFiles: footage,
  submittedFiles: footage,
  footageMode: text,
  dupScan: anyRecord,
  audioScan: anyRecord,
  sections,
  preflightContract: anyRecord,
  capacityWarningRevealed: flag,
  capacityAllowance: anyRecord,
  boardPlanInput: text,
  generateState: text,
  review,
  cloudJobId: text,
  contractSongPath: text,
  drafts: rounds,
  boardEdits: anyRecord,
  boardAssignmentSnapshot: anyRecord,
  boardDocumentarySignature: text,
  completedEvidence: records,
  lastFilm,
});
