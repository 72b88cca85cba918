/*
 * Takes sound sample records of a full movie, a reel, a media-pool film and a highlights film, and
 * derives from each a long series of copies with one value, or the whole record, replaced by
 * something else. A copy first goes to its shape check; if it is accepted, the functions that
 * list, restore and open such records are run on it. Refusal and use without a throw both count as
 * success. A throw becomes one line that names the damaged member, and the tests expect no such
 * lines.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { StoredFlow } from '../common/films/flow.ts';
import { flowShape } from '../common/films/flow-shape.ts';
import type { FullMovieProject, MulticamCamera } from '../common/projects/full-movie-project.ts';
import { fullMovieOf, type LegacyProject } from '../common/projects/legacy-project.ts';
import type { MediaPoolProject } from '../common/projects/media-pool-project.ts';
import { isSoundProject } from '../common/projects/project-shapes.ts';
import type { ReelProject } from '../common/projects/reel-project.ts';
import { createShownFilm } from '../ui/board/shown-film.ts';
import { restoreFilm } from '../ui/film/record.ts';
import { restoreMovie } from '../ui/fullmovie/model/movie-record.ts';
import { openMediaPool } from '../ui/mediapool/project.ts';
import { tilesOf, unreadablePicks } from '../ui/reels/model/picks.ts';
import { sortCouples } from '../ui/shell/crm/model/season.ts';
import { chapterDateRecords, shownMovieName } from '../ui/shell/projects/movie-dates.ts';
import { contentsOf } from '../ui/shell/projects-list/contents.ts';
import { firstClipOf } from '../ui/shell/projects-list/first-clip.ts';
import { fullMovieStatusSummary } from '../ui/shell/projects-list/movie-status.ts';
import { buildProjectRows, mergeProjectRowsByTime } from '../ui/shell/projects-list/rows.ts';

const files = [
  {
    path: '/a.mp4',
    name: 'a.mp4',
    tag: 'party',
    duration: 9,
    size: 1,
    moments: [1],
    cloudName: 'a',
  },
];
const sections = [{ id: 'party', label: 'Party', name: 'Party', color: '#fff', start: 0, end: 9 }];
const sources = [{ file: 'a.mp4', section_id: 'party' }];
const song = { path: '/a.mp3', name: 'a.mp3', duration: 9, trimStart: 0, trimEnd: 9, startTime: 0 };
const picks = [{ file: '/a.mp4', start: 0, dur: 1, sectionId: 'party' }];
const drafts = [{ round: 1, createdAt: '', picks, total: 1, moviePath: '/1.mp4', flags: [0] }];
/**
 * Gives two selections from one file: shot has rank 1, key a.mp4@1 and runs from 1 to 2; other has
 * rank 2, key a.mp4@2 and runs from 2 to 3.
 */
const [shot, other] = [1, 2].map((section_rank) => ({
  ...{ section_rank, key: `a.mp4@${section_rank}`, file: 'a.mp4', section_id: 'party' },
  ...{ start: section_rank, end: section_rank + 1, storage_ranges: [] },
}));
const slots = [{ section: 'party', start: 0, end: 1, kind: 'half' }];
const analysis = { bpm: 120, beats: [0, 1], downbeats: [0] };
/**
 * The numbers in order and replacements are ranks of the two selections: 1 is in the order, and 2
 * is listed as its replacement.
 */
const review = {
  tovix_edit: { order: [1], replacements: { 1: [2] } },
  ...{ selections: [shot, other], sources, schema: 'v1' },
  song_contract: { slots, content_sections: sections, music_analysis: analysis },
};
/**
 * Lists and maps are filled where possible, because damage reaches only members that are there: an
 * empty list is replaced as a whole, but has no entry to spoil.
 */
const boardEdits = {
  ...{ order: ['a.mp4@1'], excluded: ['a.mp4@1'], added: ['a'], removed: ['b'] },
  ...{ addedRows: { a: { ...other, storageClip: { file: '/a.mp4', storage_ranges: [] } } } },
  ...{ moved: { a: 'party' }, substitutions: { 1: 2 }, shotSpeeds: { a: 1 }, roundSlots: slots },
  ...{ documentaryEdit: { items: [{ id: 's' }] }, activeRoundPath: '/1.mp4' },
};

/**
 * The cast turns off type checking for this sample, so a member that no longer fits StoredFlow
 * shows up only when flowShape is asserted in the last test.
 */
const flow = {
  ...{ projectId: 'p', weddingDate: '2026-06-20', songs: [song], crossfade: 2, stepIndex: 1 },
  ...{ songAnalyses: { '/a.mp3': analysis }, files, sections, preflightContract: { slots } },
  ...{ submittedFiles: files, sharedOfferedPaths: ['/a.mp4'], dupScan: { status: 'idle' } },
  ...{ audioScan: { status: 'idle', signature: '', error: '' }, generateState: 'done', drafts },
  ...{ review, cloudJobId: 'job_1' },
  ...{ boardEdits, boardAssignmentSnapshot: { a: 'party' }, completedEvidence: [], musicBed: song },
} as unknown as StoredFlow;

const cameras: MulticamCamera[] = [
  { id: 'a', name: 'Camera A', role: 'primary', files: ['/a.mp4'], footage: files, sections },
];
const result = { cloud: true, jobId: 'job_1', video: '/1.mp4', duration: 9 };
const runState = { status: 'done', pct: 1, stage: '', error: null };
const live = { cameras, result, runState, cloudJobId: 'job_1', recorderFiles: ['/a.wav'] };
const uncut = { files: ['/a.mp4'], footage: files, sections, recorders: ['/a.wav'] };

/**
 * One chapter holds a flow, one a live and one an uncut, so that the damage walks through all
 * three forms.
 */
const movie: FullMovieProject = {
  ...{
    id: 'm',
    type: 'zaze',
    name: 'The day',
    savedAt: 1,
    createdAt: 1,
    weddingDate: '2026-06-20',
  },
  zaze: {
    ...{ cameras, recorderFiles: ['/a.wav'], audioFile: '/a.wav', result, runState, files },
    ...{ projectLibrary: { files, sections }, uploadedFiles: { job_1: { a: '/a.mp4' } } },
    chapters: [
      { id: 'opening', name: 'Intro', engine: null, flow },
      { id: 'vows', name: 'Vows', engine: 'multicam', live },
      { id: 'toasts', name: 'Toasts', engine: 'uncut', uncut },
    ],
  },
};
/**
 * The picked id is that of the one clip, so the undamaged reel has a pick that can be found.
 */
const reel: ReelProject = {
  ...{ id: 'r', type: 'reel', name: 'Reel', savedAt: '2026-06-20', outputPath: '/r.mp4' },
  reel: {
    clips: [{ id: 'rc1', path: '/a.mp4', name: 'a.mp4', duration: 9, expanded: false }],
    ...{ picked: ['rc1'], length: 15, songPath: '/a.mp3', songStart: 0 },
  },
};
/**
 * It has no type member, which is why show leaves it to its last branch.
 */
const pool: MediaPoolProject = {
  ...{
    id: 'p',
    name: 'Garden',
    savedAt: 1,
    createdAt: 1,
    outputPath: '/p.mp4',
    cloudJobId: 'job_1',
  },
  mpClips: [{ id: 1, path: '/a.mp4', name: 'a.mp4', duration: 9, tag: 'party', moments: [1] }],
  mpSections: [{ id: 'party', name: 'Party', color: '#fff', pct: 50 }],
  ...{ sections: { party: ['/a.mp4'] }, sectionOrder: ['party'], sectionMeta: { party: {} } },
  ...{ songPath: '/a.mp3', song1Enabled: true, songTrimStart: 0, songTrimEnd: 9, song1Duration: 9 },
};

/**
 * Some of these fit some members: 7 in place of a duration of 9 is still a number. So a changed
 * copy may rightly be accepted, and must then work. The nested ones get past a check that looks
 * only at the outer list or object.
 */
const WRONG = [null, 7, 'text', true, [], {}, [null], [7], ['text'], [[]], { a: null }, { a: 7 }];

/** The record with each of its members, however deep, replaced by everything that it is not. */
function* damaged(record: unknown, path = ''): Generator<[where: string, record: unknown]> {
  // The value is replaced as a whole before its members are. For { a: 0 } that makes 12 copies of
  // the whole and 12 with another a, 24 in all.
  for (const wrong of WRONG) yield [`${path} = ${JSON.stringify(wrong)}`, wrong];
  if (typeof record !== 'object' || record === null) return;
  // For a list the names are its indexes as text, hence Number(name). Both branches build a new
  // container, so the sample and the parts it shares with others stay as they were. A path reads
  // like ".reel.clips.0.path = 7".
  for (const [name, member] of Object.entries(record))
    for (const [where, changed] of damaged(member, `${path}.${name}`))
      yield [
        where,
        Array.isArray(record) ? record.with(Number(name), changed) : { ...record, [name]: changed },
      ];
}

/** What the lists show of it, and what its product makes of it when it is opened. */
const show = (project: LegacyProject): void => {
  // The rows are dropped: what matters here is that making and merging them does not throw.
  const { localRows, cloudRows } = buildProjectRows([project], []);
  mergeProjectRowsByTime(localRows, cloudRows);
  const dates = chapterDateRecords([project]);
  // Only text can be drawn.
  const texts: unknown[] = [contentsOf(project), firstClipOf(project), project.name];
  // The id is set to 'p' whatever the damage did to it, so sortCouples meets the other damaged
  // members but not a damaged id.
  sortCouples([{ ...project, id: 'p' }], {});
  if (project.type === 'zaze') {
    texts.push(fullMovieStatusSummary(project).text, shownMovieName(project, dates));
    const { chapters } = restoreMovie(fullMovieOf(project));
    for (const { name, flow } of chapters) {
      texts.push(name);
      if (flow) restoreFilm(flow);
    }
  } else if (project.type === 'reel') {
    // The reel itself may be absent from an accepted project; both lines then do nothing.
    if (project.reel) unreadablePicks(project.reel);
    project.reel?.clips.flatMap(tilesOf);
  } else openMediaPool('p', project);
  // A missing text passes, since null and undefined become ''. A 7 does not: it would be drawn
  // without a throw of its own, so one is made here for failures to catch.
  for (const text of texts) if (typeof (text ?? '') !== 'string') throw new Error('Not a text');
};

const failures = (
  record: object,
  isSound: (record: unknown) => boolean,
  use: (it: never) => void,
) =>
  [...damaged(record)].flatMap(([where, changed]) => {
    // The shape check is inside the try as well, so one that throws on odd input is reported
    // instead of ending the run.
    try {
      if (isSound(changed)) use(changed as never);
      return [];
    } catch (error) {
      // flatMap adds this text as one entry, while the empty list of a good copy adds none.
      return `${where}: ${(error as Error).message}`;
    }
  });

test.each([
  ['full movie', movie],
  ['reel', reel],
  ['media-pool film', pool],
])('whatever became of a member of a %s is refused, or shown and opened', (_what, project) => {
  // Without this, a check that refuses everything would pass the next line with no copy ever used.
  expect(isSoundProject(project)).toBe(true);
  expect(failures(project, isSoundProject, show)).toEqual([]);
});

test('whatever became of a member of a highlights film is refused, or shown on its board', () => {
  // One store without any rates serves all the films that are opened.
  const rates = createStore(() => ({ fpsByPath: {}, inCameraSlowByPath: {} }));
  const open = (stored: StoredFlow) => {
    const film = createStore(() => restoreFilm(stored));
    return createShownFilm(film, rates).getState();
  };
  expect(flowShape(flow)).toBe(true);
  // The sample has to reach the board with something on it; an empty board would make the damaged
  // copies prove little.
  expect(open(flow).entries).toHaveLength(1);
  expect(failures(flow, flowShape, open)).toEqual([]);
});
