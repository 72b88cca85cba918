/*
 * Builds, from small shapes up to flowShape, the test that a stored highlights film has to pass. A
 * shape is a predicate on an unknown value, which is why Array.isArray can stand among them. The
 * parts are constants that are used while the module loads, so each has to stay above the shapes
 * that contain it. Many are shared: a change to the footage, song or contract shape applies to the
 * film itself, to what its board was made of or to its board edits alike.
 */
import type { SourceMark } from '../media/source.ts';
import { either, flag, listOf, mapOf, number, recordOf, type Shape, text } from '../shape.ts';
import type {
  BoardEdits,
  FixedSectionMap,
  ReplacementCycle,
  ReservedShot,
  StorageSession,
} from './board-edits.ts';
import type { DocumentaryEdit, DocumentaryPlan } from './documentary.ts';
import type { EarlierFilm, FilmBoard, FormerChapter, StoredFlow } from './flow.ts';
import type { FootageFile } from './footage.ts';
import type { StoredDupScan } from './footage-scan.ts';
import type { FilmSpeech, MadeOf } from './made-of.ts';
import type { BoardRow, Review, StorageClip } from './review.ts';
import type { StoredRound } from './rounds.ts';
import type { Section } from './sections.ts';
import type { ContentSection, SongContract } from './song-contract.ts';
import type { Song, SongAnalysis } from './songs.ts';

const anyRecord = recordOf();
const records = listOf(anyRecord);
export const texts = listOf(text);

/**
 * The members are kept apart from the record because footage builds two records from them, which
 * differ only in the member that has to be there: the path or the name.
 */
const clip = {
  path: text,
  name: text,
  tag: text,
  duration: number,
  bytes: number,
  size: number,
  lastModified: number,
  moments: listOf(number),
  earlierPaths: texts,
  movedAt: number,
  cloudName: text,
  cameraId: text,
  cameraName: text,
};

/** A film that came back from the service may know its clips by their names alone. */
export const footage: Shape = listOf(
  either(recordOf<FootageFile>(clip, ['path']), recordOf<FootageFile>(clip, ['name'])),
);

/**
 * Serves the film's own sections, those its board was made of, and those in the board edits.
 */
export const sections: Shape = listOf(
  recordOf<Section>({ id: text, label: text, name: text, color: text, start: number, end: number }),
);

/**
 * No member is demanded here, in keeping with StoredFlow, where songs are partial: a song without
 * trims or fades still passes.
 */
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

/**
 * The choice is made for each entry, so one list may hold bare numbers beside records.
 */
const moments = listOf(either(number, anyRecord));

/**
 * The same shape tests the analysis of a single song, the one of all songs together, and both
 * analyses inside a contract.
 */
const analysis = recordOf<SongAnalysis>({
  bpm: number,
  beats: moments,
  downbeats: moments,
  segments: records,
  music_regions: records,
});

/**
 * Slots are tested only as records, while the content sections have their id and color looked at
 * too.
 */
const contract = recordOf<SongContract>({
  slots: records,
  content_sections: listOf(recordOf<ContentSection>({ id: text, color: text })),
  music_analysis: analysis,
  allin1: analysis,
});

/**
 * Two records are built from these members: in the lists of Storage clips the file is demanded,
 * but in the clip that a board row carries it is not.
 */
const storageClip = { file: text, name: text, storage_ranges: records };
const storageClips = listOf(recordOf<StorageClip>(storageClip, ['file']));

/**
 * Rows come from the review's lists as well as from the added, removed and reserved shots of the
 * board edits, so a stricter member here would affect them all.
 */
const row = recordOf<BoardRow>({
  key: text,
  file: text,
  section_id: text,
  storage_ranges: records,
  storageClip: recordOf<StorageClip>(storageClip),
});
const rows = listOf(row);

/**
 * Of the edit's order and replacements only the outer form is tested: each has to be an array,
 * whatever its entries are.
 */
const review = recordOf<Review>({
  selections: rows,
  picks: rows,
  selected: rows,
  rejected: rows,
  tovix_edit: recordOf<NonNullable<Review['tovix_edit']>>({
    order: Array.isArray,
    replacements: mapOf(Array.isArray),
  }),
  sources: records,
  storage_candidates: records,
  song_contract: contract,
  schema: text,
});

/**
 * Music and plan may be left out, but a plan that is there needs its clips.
 */
const speech = recordOf<FilmSpeech>(
  {
    types: texts,
    music: text,
    recorders: texts,
    plan: recordOf<DocumentaryPlan>({ types: texts, clips: records }, ['clips']),
  },
  ['types', 'recorders'],
);

/**
 * Speech may be absent, while songs, sections and files have to be there together.
 */
const made = recordOf<MadeOf>({ songs, sections, files: footage, speech }, [
  'songs',
  'sections',
  'files',
]);

/** What the user changed of a film; the edits of its rounds are looked at when they are shown. */
const boardEdits = recordOf<BoardEdits>({
  order: texts,
  excluded: texts,
  added: texts,
  addedRows: mapOf(row),
  removed: texts,
  removedRows: mapOf(row),
  rejected: texts,
  moved: mapOf(text),
  substitutions: mapOf(number),
  reserveShelves: mapOf(listOf(recordOf<ReservedShot>({ row }, ['row']))),
  brollClips: storageClips,
  brollSession: recordOf<StorageSession>({
    batch: storageClips,
    picked: storageClips,
    offered: storageClips,
    sourcePaths: texts,
    returnOrder: mapOf(texts),
    returnSections: mapOf(text),
  }),
  replacementCycles: mapOf(
    recordOf<ReplacementCycle>({ order: texts, shelfIds: texts }, ['order', 'shelfIds']),
  ),
  shotSpeeds: mapOf(number),
  shotRotations: mapOf(number),
  shotColors: mapOf(anyRecord),
  documentaryEdit: recordOf<DocumentaryEdit>({ items: records }, ['items']),
  roundSlots: records,
  roundSections: sections,
  roundContract: contract,
  roundSongs: songs,
  roundSpeech: speech,
  roundWorkspaces: mapOf(anyRecord),
  activeRoundPath: text,
  resizeFromSlots: records,
  resizeBaseSlots: records,
  resizeRestored: mapOf(text),
  resizeReturns: anyRecord,
  fixedSectionMap: recordOf<FixedSectionMap>({ slots: records }, ['slots']),
  hasNewCuts: flag,
});

/** To a part that several rounds have in common. */
const pointer = recordOf<{ part: number }>({ part: number }, ['part']);

/**
 * The picks are either written out as a list of records or given as a pointer, such as { part: 2
 * }. Parts may be texts, records or arrays.
 */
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

/**
 * The review, the drafts and the board edits are demanded here, though flowShape, which uses the
 * same shapes for the current board, lets them be absent.
 */
const lastFilm = recordOf<FilmBoard>(
  { review, cloudJobId: text, drafts: rounds, boardEdits, made },
  ['review', 'drafts', 'boardEdits'],
);

/**
 * A map by key, not a list; each entry is a record whose bytes and duration are numbers.
 */
export const sources = mapOf(recordOf<SourceMark>({ bytes: number, duration: number }));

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
  sources,
  fpsSkippedFiles: footage,
  submittedFiles: footage,
  footageMode: text,
  dupScan: recordOf<StoredDupScan>({
    fileGroups: listOf(texts),
    momentGroups: listOf(records),
    qualityReview: anyRecord,
  }),
  audioScan: anyRecord,
  sections,
  preflightContract: contract,
  capacityWarningRevealed: flag,
  capacityAllowance: anyRecord,
  boardPlanInput: text,
  generateState: text,
  review,
  cloudJobId: text,
  made,
  drafts: rounds,
  boardEdits,
  boardAssignmentSnapshot: anyRecord,
  completedEvidence: records,
  earlierFilm: recordOf<EarlierFilm>({ projectId: text, jobId: text, rounds: number }),
  formerChapter: recordOf<FormerChapter>({ name: text, movieId: text }, ['movieId']),
  isRenewed: flag,
  runError: text,
  lastFilm,
});
