/*
 * Runs the highlights flow of a page against a real disk store in a temporary folder and checks
 * what ends up in the projects. A test puts a film under the flow key or into a project, opens a
 * page on it, changes or leaves the film, and reads the stored result back through the same
 * storage. Because a page starts from what is stored, seeding has to come before opening, and
 * opening once more shows what the next page would find. The storage, the full-disk switch and the
 * list of blocking requests are shared variables that are set anew before each test.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createProjectDiskStore } from '../../../backend/projects/project-disk-store.ts';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { Review } from '../../../common/films/review.ts';
import type { ProjectDiskReply, ProjectDiskRequest } from '../../../common/projects/disk-store.ts';
import type { ProjectRecord } from '../../../common/projects/highlights-project.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import type { StoredScript } from '../../documentary/stored-script.ts';
import { wantsFitting } from '../../film/model/plan-signature.ts';
import { NEW_SONG } from '../../film/model/song-list.ts';
import { restoreFilm } from '../../film/record.ts';
import {
  createProjectStorage,
  type ProjectStorage,
} from '../../projects/storage/project-storage.ts';
import { readStored } from '../../shared/stored-json.ts';
import { createHighlights } from './highlights.ts';

const FLOW = 'tovix.veloran.flow.v2.usr_a';
const LAYOUT = 'tovix.veloran.board.v1.usr_a';

let folder: string;
/**
 * Read at each request, not when the storage is made, so a test can fill the disk and free it
 * again under a page that is already open.
 */
let isDiskFull: boolean;
let storage: ProjectStorage;
let leavePage: () => void;
/** What the page waited for. */
let blocked: string[];

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tovix-saved-'));
  isDiskFull = false;
  openCloudPage();
  // Only listeners for beforeunload are kept, since that is the one event the tests fire. A page
  // that is not closed stays in the set, so a later leavePage reaches it too.
  const listeners = new Set<() => void>();
  Object.assign(window, {
    addEventListener: (event: string, listener: () => void) =>
      event === 'beforeunload' && listeners.add(listener),
    removeEventListener: (_event: string, listener: () => void) => listeners.delete(listener),
  });
  leavePage = () => {
    for (const listener of listeners) listener.call(window);
  };
  // Has to be there before the storage is made: the bridge pushes into this array, and a request
  // could come as early as the making.
  blocked = [];
  storage = loadStorage();
});
afterEach(() => {
  vi.unstubAllGlobals();
  removeFolder(folder);
});

/** As a page has it that was just loaded. */
const loadStorage = (): ProjectStorage => {
  // The folder is all that two storages of one test share. What a second one finds must therefore
  // have reached the disk, not just the memory of the first.
  const disk = createProjectDiskStore(join(folder, 'store'), 'usr_a', join(folder, 'legacy'));
  // A full disk refuses the four operations that store something and still answers the others, so
  // loading and listing go on. The refusal is a reply with ok false, not an exception; turning it
  // into a failure is left to the storage.
  const answer = (request: ProjectDiskRequest) =>
    isDiskFull && ['write', 'save', 'change-film', 'save-film'].includes(request.op)
      ? { ok: false as const, error: 'No space' }
      : ({ ok: true, value: disk.run(request as never) } as ProjectDiskReply);
  // The browser's own storage is empty and forgets what is set, so nothing a test reads back can
  // come from there.
  const none = { length: 0, key: () => null, getItem: () => null };
  return createProjectStorage({
    browserStorage: { ...none, setItem: () => {}, removeItem: () => {} },
    // This bridge answers in the same call, which means that the page stands still for it. It
    // alone notes its operations, so an empty list proves that only the two asynchronous ways
    // below were used.
    bridge: () => (request) => {
      blocked.push(request.op);
      return answer(request);
    },
    patientBridge: () => async (request) => answer(request),
    owner: () => 'usr_a',
    // Chapters become ordinary write requests, so a full disk refuses them as well.
    chapterWriter: () => async (entry) => answer({ op: 'write', ...entry }),
  });
};

const clip = (path: string) => ({ path, name: path.slice(1) });
const board = { tovix_edit: {} } as Review;

/**
 * The id is spread in last and wins over a projectId in the given flow, so record and film can't
 * disagree. Restoring first fills in what the short flows of the tests leave out.
 */
const saveProject = (id: string, flow: StoredFlow, boardLayout?: string) =>
  storage.saveProjects([
    { id, savedAt: 1, flow: restoreFilm({ ...flow, projectId: id }), boardLayout },
  ]);

const speechOf = (id: string) =>
  readStored<StoredScript>(storage, `tovix.veloran.documentary.script.v1.${id}.usr_a`)?.types;

/** Loads the page on the film that is stored for it. */
const open = (askToStop = async () => true) => {
  // Beginning anew is only counted here, and no page is loaded by it. The old page stays alive
  // after another film was put in place, which is what lets tests change it late; they call open
  // again for the page that follows.
  const beginAnew = vi.fn();
  const flow = createHighlights({
    storage,
    getUserId: () => 'usr_a',
    beginAnew,
    leave: () => {},
    remove: async () => {},
    askToStop,
  });
  // Following starts the saving of the film and returns the function that ends it, so close has to
  // be called where a page must not go on beside the next one.
  return { ...flow, beginAnew, close: flow.project.follow() };
};

test('a change is in its project a moment later, and the page never waited for it', async () => {
  // The clock is replaced before the page opens, so that timers started while opening also obey
  // the advancing below.
  vi.useFakeTimers();
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const { film } = open();
  // Opening may have waited for the disk; only what comes after it counts.
  blocked.length = 0;
  film.setState({ weddingDate: '2026-06-20' });
  await vi.advanceTimersByTimeAsync(2000);
  expect(blocked).toEqual([]);
  expect(storage.loadProject('proj_a')?.flow.weddingDate).toBe('2026-06-20');
  vi.useRealTimers();
});

test('a film that is worked on steadily is in its project never more than two seconds late', async () => {
  vi.useFakeTimers();
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const { film } = open();
  // A change every 200 ms never leaves the 300 ms of quiet that a burst needs to end, so only the
  // longest wait of two seconds gets anything written. Ten changes take those two seconds: after
  // change 12 at least change 2 must be stored, after change 50 at least change 40. The first
  // eleven are not checked, as nothing may be stored yet.
  for (let change = 1; change <= 50; change++) {
    film.setState({ crossfade: change });
    await vi.advanceTimersByTimeAsync(200);
    const saved = storage.loadProject('proj_a')?.flow.crossfade ?? 0;
    if (change > 11) expect(saved).toBeGreaterThanOrEqual(change - 10);
  }
  vi.useRealTimers();
});

test('a change that found no room is in its project soon after there is some', async () => {
  vi.useFakeTimers();
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const { film } = open();
  isDiskFull = true;
  film.setState({ weddingDate: '2026-06-20' });
  await vi.advanceTimersByTimeAsync(5000);
  // Null shows that not even an older state got through. No further change follows once there is
  // room, so the waiting one has to be tried again by itself.
  expect(storage.loadProject('proj_a')).toBeNull();
  isDiskFull = false;
  await vi.advanceTimersByTimeAsync(5000);
  expect(storage.loadProject('proj_a')?.flow.weddingDate).toBe('2026-06-20');
  vi.useRealTimers();
});

test('new footage is not told to belong to a film that a chapter of a full movie had before', async () => {
  // Both projects hold the same file, so the path alone would find both. What keeps the second one
  // out is its formerChapter.
  saveProject('highlights', { files: [clip('/a.mp4')] });
  saveProject('outro', {
    files: [clip('/a.mp4')],
    formerChapter: { name: 'Outro', movieId: 'movie' },
  });
  const found = await open().projects.findSharing(['/a.mp4']);
  expect(found.map(({ id }) => id)).toEqual(['highlights']);
});

test('what is in its project is not saved again; a board that only lies elsewhere is', () => {
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const { project } = open();
  project.save();
  blocked.length = 0;
  project.saveChanges();
  expect(blocked).not.toContain('save');
  // The layout lies under its own key and the film does not change with it, so comparing films
  // alone would miss it. It is stored as JSON, hence the inner quotes that are gone from the
  // record.
  storage.setItem(LAYOUT, '"another place"');
  project.saveChanges();
  expect(storage.loadProject('proj_a')?.boardLayout).toBe('another place');
});

test('until another film is read this one takes changes, and neither reading nor saving holds up the page', async () => {
  saveProject('proj_b', { files: [clip('/b.mp4')] });
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const { projects } = open();
  blocked.length = 0;
  await projects.open('proj_b');
  expect(blocked).toEqual([]);

  const next = open();
  // Not awaited on purpose: the change on the next line falls into the time in which proj_a is
  // still being read. It must be in proj_b, because the open film is saved just before it is
  // replaced.
  const opening = next.projects.open('proj_a');
  next.film.setState({ weddingDate: '2026-06-20' });
  await opening;
  expect(storage.loadProject('proj_b')?.flow.weddingDate).toBe('2026-06-20');
  expect(open().film.getState().projectId).toBe('proj_a');
});

test('a film that is left as soon as it was opened is saved as itself, not as the one before it', async () => {
  for (const id of ['proj_b', 'proj_c']) saveProject(id, { files: [clip(`/${id}.mp4`)] });
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const first = open();
  first.film.setState({ weddingDate: '2026-06-20' });
  await first.projects.open('proj_b');
  // The second page leaves proj_b without having changed it. Were the film of the page before
  // still taken for the open one, proj_b would get the id and the clip of proj_a.
  await open().projects.open('proj_c');
  expect(storage.loadProject('proj_b')?.flow).toMatchObject({
    projectId: 'proj_b',
    files: [clip('/proj_b.mp4')],
  });
});

test('of films that are opened one after the other only the last one opens', async () => {
  for (const id of ['proj_b', 'proj_c']) saveProject(id, { files: [clip(`/${id}.mp4`)] });
  const { beginAnew, projects } = open();
  // Both calls start before either has read its film. The second begins a newer run, so the first
  // finds after its loading that it is no longer the last and returns false without beginning
  // anew.
  const opened = await Promise.all([projects.open('proj_b'), projects.open('proj_c')]);
  expect([opened, beginAnew.mock.calls.length]).toEqual([[false, true], 1]);
  expect(open().film.getState().projectId).toBe('proj_c');

  const late = open();
  const opening = late.projects.open('proj_b');
  // An empty project goes through the same runs as an opening, so it also overtakes one that is
  // under way. The spy belongs to the page opened just above, hence one call and not two.
  await late.projects.startNew();
  expect([await opening, late.beginAnew.mock.calls.length]).toEqual([false, 1]);
  expect(open().film.getState().files).toEqual([]);
});

test('what the end of a page still changes reaches neither the next film nor its layout', async () => {
  saveProject('proj_b', { files: [clip('/b.mp4')] }, 'layout of b');
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  storage.setItem(LAYOUT, '"layout of a"');
  const flow = open();
  await flow.projects.open('proj_b');
  expect(flow.beginAnew).toHaveBeenCalledOnce();
  // By now the flow key holds proj_b while this page still has proj_a in memory. A late change,
  // the leaving and the closing each could write the old film over the new one.
  flow.film.setState({ generateState: 'error' });
  leavePage();
  flow.close();

  expect(open().film.getState()).toMatchObject({ projectId: 'proj_b', files: [clip('/b.mp4')] });
  expect(storage.loadProject('proj_a')).toMatchObject({
    boardLayout: 'layout of a',
    flow: { files: [clip('/a.mp4')] },
  });
});

test.each([
  ['a new project', null],
  ['another one', 'proj_b'],
])('%s that follows a start at once brings nothing of the film before it', async (_, next) => {
  saveProject('proj_b', { files: [clip('/b.mp4')] });
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  storage.setItem(LAYOUT, '"layout of a"');
  storage = loadStorage();
  storage.startFreshSession();
  const { projects } = open();
  if (next) await projects.open(next);
  else await projects.startNew();

  // The next storage sees only the disk, so writes that are still waiting must be done before it
  // is made.
  storage.finishWrites();
  storage = loadStorage();
  expect(open().film.getState().files).toEqual(next ? [clip('/b.mp4')] : []);
  // Null in both cases: a new project has no layout, and proj_b was saved without one. The layout
  // of the first film must not fill the gap.
  expect(readStored(storage, LAYOUT)).toBeNull();
});

test('a film whose project was removed is saved again for a new one, as its editor is told', async () => {
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const { project, projects } = open();
  project.save();
  // The film has not changed since it was saved, so being unchanged is not reason enough to skip
  // the saving; its project must still be there.
  storage.deleteProject('proj_a');
  await projects.startNew();
  expect(storage.loadProject('proj_a')?.flow).toMatchObject({ files: [clip('/a.mp4')] });
});

test('a new project begins without the page waiting for the film that is left', async () => {
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const { film, projects } = open();
  film.setState({ weddingDate: '2026-06-20' });
  blocked.length = 0;
  await projects.startNew();
  expect(blocked).toEqual([]);
  expect(storage.loadProject('proj_a')?.flow.weddingDate).toBe('2026-06-20');
  expect(open().film.getState().files).toEqual([]);
});

test('a film that cannot make room for another one goes on', async () => {
  saveProject('proj_b', { files: [clip('/b.mp4')] });
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const flow = open();
  // Reading proj_b still works on a full disk. It is the storing that fails, and then the open
  // film has to keep its place and go on taking changes.
  isDiskFull = true;
  await flow.projects.open('proj_b');
  expect(flow.beginAnew).not.toHaveBeenCalled();
  isDiskFull = false;
  flow.film.setState({ weddingDate: '2026-06-20' });
  leavePage();
  expect(storage.loadProject('proj_a')?.flow.weddingDate).toBe('2026-06-20');
});

test('a new film that is left before it is made takes its speech along, and the name of the one before it', async () => {
  saveProject('proj_a', { files: [clip('/a.mp4')], cloudJobId: 'job_11111111', review: board });
  await storage.request({ op: 'rename', id: 'proj_a', name: 'Noa & Dan' });
  const files = [clip('/new.mp4')];
  // The project id is that of the finished film, but the job is another and there is no review
  // yet: a new film in the making. Left like this it must not replace the board of job_11111111,
  // so it gets a project named after its own job, proj_22222222.
  const made = { projectId: 'proj_a', files, cloudJobId: 'job_22222222' };
  storage.setItem(FLOW, JSON.stringify(made));
  open().documentary.script.change(() => ({ types: ['Speeches'] }));
  // The script is stored some time after the change, and first under the id of the open project.
  // Leaving earlier would not show that it is taken along.
  await vi.waitFor(() => expect(speechOf('proj_a')).toEqual(['Speeches']));
  leavePage();
  expect(speechOf('proj_22222222')).toEqual(['Speeches']);
  expect(storage.loadProject('proj_a')?.flow).toMatchObject({ cloudJobId: 'job_11111111' });
  expect(storage.loadProject('proj_22222222')).toMatchObject({
    name: 'Noa & Dan',
    flow: { ...made, projectId: 'proj_22222222' },
  });
});

test('a new film that was left while it was made is one project once it is there', async () => {
  const files = [clip('/a.mp4')];
  saveProject('proj_a', { files, cloudJobId: 'job_11111111', review: board });
  const made = { projectId: 'proj_a', files, cloudJobId: 'job_22222222' };
  storage.setItem(FLOW, JSON.stringify(made));
  open().documentary.script.change(() => ({ types: ['Speeches'] }));
  await vi.waitFor(() => expect(speechOf('proj_a')).toEqual(['Speeches']));
  leavePage();
  expect(storage.listProjects()).toHaveLength(2);
  expect(speechOf('proj_22222222')).toEqual(['Speeches']);
  // The flow key still has the film under proj_a. Once its review is there it takes that project
  // over, and the one made on leaving has to go, or the same job would be listed twice.
  const { film, project } = open();
  film.setState({ review: board });
  await project.saveMeanwhile();
  expect(storage.listProjects()).toMatchObject([{ id: 'proj_a', cloudJobId: 'job_22222222' }]);
  // An earlier film that comes under its id later would open with it.
  expect(speechOf('proj_22222222')).toBeUndefined();
});

test.each([undefined, 'job_33333333'])(
  'a film that was left and gone on with, now of %s, is not taken for the one that is there',
  async (cloudJobId) => {
    const files = [clip('/a.mp4')];
    // This project has the id that job_22222222 would get, but holds no job or another one. The id
    // alone is therefore no proof that it is a leftover that may be removed.
    saveProject('proj_22222222', { files: [clip('/more.mp4')], cloudJobId });
    const made = { projectId: 'proj_a', files, cloudJobId: 'job_22222222', review: board };
    storage.setItem(FLOW, JSON.stringify(made));
    const { film, project } = open();
    await project.saveMeanwhile();
    film.setState({ weddingDate: '2026-06-20' });
    project.save();
    expect(storage.loadProject('proj_22222222')?.flow.files).toEqual([clip('/more.mp4')]);
  },
);

const cutsUntil = (end: number) => ({
  roundSlots: [{ index: 0, section: 'party', start: 0, end, kind: 'bar' as const }],
});

test.each([
  ['other', 9],
  ['the same', 4],
])(
  'a film that is followed by one with %s cuts stays whole, with the songs, the clips and the cuts of then',
  async (_, end) => {
    // The first song is the one the kept film was made with, the other was chosen for the film
    // after it. The project below holds the other at the top and the first only in its draft and
    // in made.
    const song = { ...NEW_SONG, path: '/first.mp3' };
    const other = { ...NEW_SONG, path: '/other.mp3' };
    const sections = [{ id: 'party', start: 0, end: 4 }];
    const boardWorkspace = { ...cutsUntil(4), roundSongs: [song], roundSections: sections };
    const drafts = [{ round: 1, moviePath: '/1.mp4', createdAt: '', total: 1, picks: [] }].map(
      (round) => ({ ...round, boardWorkspace }),
    );
    const files = [{ ...clip('/a.mp4'), tag: 'party' }];
    // Missing from the current files and found only in made, so it comes back only if the earlier
    // film is put together from there.
    const taken = { ...clip('/taken out.mp4'), tag: 'ceremony' };
    saveProject('proj_a', {
      // All of it was set up for the film that is being made.
      ...{ songs: [other], sections: [{ id: 'party', start: 0, end }], files },
      analysisState: 'error',
      ...{ cloudJobId: 'job_11111111', review: board, drafts },
      boardEdits: { ...cutsUntil(end), roundSongs: [other], activeRoundPath: '/1.mp4' },
      made: { songs: [song], sections, files: [...files, taken], speech: null },
    });
    const made = { projectId: 'proj_a', files, cloudJobId: 'job_22222222', review: board };
    storage.setItem(FLOW, JSON.stringify(made));
    const { project, film } = open();
    await project.saveMeanwhile();
    film.setState({ weddingDate: '2026-06-20' });
    project.save();
    expect(storage.loadProject('proj_a')?.flow).toMatchObject({ cloudJobId: 'job_22222222' });
    // The finished new film takes proj_a, and the one before it moves to an id made from its job:
    // job_11111111 becomes proj_11111111.
    const kept = storage.loadProject('proj_11111111');
    const film1 = restoreFilm(kept?.flow ?? {});
    expect([film1.songs, film1.analysisState]).toEqual([[song], 'idle']);
    expect(film1.files.map(({ path, tag }) => [path, tag])).toEqual([
      ['/a.mp4', 'party'],
      ['/taken out.mp4', 'ceremony'],
    ]);
    // In the first case the next film ends its section at 9, and the kept one must still say 4 for
    // both section and cut. In the second case both ends are 4, so the cuts can't tell the films
    // apart and the songs have to.
    expect([film1.sections[0]?.end, film1.boardEdits.roundSlots?.[0]?.end]).toEqual([4, 4]);
    expect(wantsFitting(film1)).toBe(false);
    // Its couple is known by the project that the wedding began in.
    expect([kept?.weddingId, kept?.flow.stepIndex]).toEqual(['proj_a', 4]);
    const told = { projectId: kept?.id, jobId: 'job_11111111', rounds: 1 };
    expect(storage.loadProject('proj_a')?.flow.earlierFilm ?? null).toEqual(told);
  },
);

test('an earlier film of an earlier version has its own song and clips, not those of the one after it', async () => {
  const [song, next] = ['/own.mp3', '/next.mp3'].map((path) => ({ ...NEW_SONG, path }));
  // There is no made in this record. The song must come from the workspace of the draft, and the
  // clips from submittedFiles, which still lists the one that was taken out.
  const boardWorkspace = { ...cutsUntil(4), roundSongs: [song] };
  const flow = {
    ...{ projectId: 'proj_11111111', cloudJobId: 'job_11111111', review: board },
    ...{ songs: [next], files: [clip('/a.mp4')] },
    submittedFiles: [clip('/a.mp4'), clip('/taken out.mp4')],
    drafts: [{ round: 1, moviePath: '/1.mp4', createdAt: '', total: 1, picks: [], boardWorkspace }],
    boardEdits: { ...cutsUntil(4), roundSongs: [next], activeRoundPath: '/1.mp4' },
  };
  storage.saveProjects([{ id: 'proj_11111111', weddingId: 'proj_a', flow } as ProjectRecord]);
  await open().projects.open('proj_11111111');
  const { songs, files } = open().film.getState();
  expect([...songs, ...files].map(({ path }) => path)).toEqual([
    ...['/own.mp3', '/a.mp4', '/taken out.mp4'],
  ]);
});

test('a film that is made anew several times leaves every one that its user worked on', async () => {
  const drafts = [1, 2].map((round) => ({
    ...{ round, moviePath: `/${round}.mp4`, createdAt: '', total: 1, picks: [] },
    boardWorkspace: {},
  }));
  const film = { files: [clip('/a.mp4')], review: board, drafts };
  const jobs = ['job_11111111', 'job_22222222', 'job_33333333', 'job_44444444'];
  saveProject('proj_a', { ...film, cloudJobId: jobs[0] });
  // Each time from the first film, wherever it is by now.
  for (const cloudJobId of jobs.slice(1)) {
    // Looked up by its job, because each saving of a newer film may have moved it to another id.
    const first = storage.listProjects().find((project) => project.cloudJobId === jobs[0]);
    storage.setItem(FLOW, JSON.stringify({ ...film, projectId: first?.id, cloudJobId }));
    await open().project.saveMeanwhile();
  }
  expect(
    storage
      .listProjects()
      .map(({ cloudJobId }) => cloudJobId)
      .sort(),
  ).toEqual(jobs);
});

test('a board that is given up at any moment of its saving is in its project', async () => {
  const files = [clip('/a.mp4')];
  // Each round gives the board up one microtask later than the round before, from 0 to 39, so that
  // the change hits the saving between different awaits. A project id of its own keeps a round
  // from finding the board of an earlier one.
  for (let steps = 0; steps < 40; steps++) {
    const projectId = `proj_${steps}`;
    storage.setItem(FLOW, JSON.stringify({ projectId, files }));
    const { film, project, close } = open();
    await project.saveMeanwhile();
    film.setState({ review: board, cloudJobId: 'job_11111111' });
    const saved = project.saveMeanwhile();
    for (let step = 0; step < steps; step++) await null;
    film.setState({ review: null, cloudJobId: null });
    await Promise.all([saved, project.saveMeanwhile()]);
    expect(storage.loadProject(projectId)?.flow, `${steps} steps`).toMatchObject({ review: board });
    close();
  }
});

test('every film that was worked on while the disk was full is kept once there is room', async () => {
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const { film, project } = open();
  isDiskFull = true;
  const jobs = ['job_11111111', 'job_22222222', 'job_33333333'];
  // Each film is cleared before the next has its board, and none can be stored meanwhile. All
  // three must be remembered, since one saving after there is room has to bring them all.
  for (const cloudJobId of jobs) {
    film.setState({ review: null, cloudJobId: null, drafts: [] });
    const drafts = [1, 2].map((round) => ({
      ...{ round, moviePath: `/${cloudJobId} ${round}.mp4`, createdAt: '', total: 1, picks: [] },
      boardWorkspace: {},
    }));
    film.setState({ review: board, cloudJobId, drafts });
    await project.saveMeanwhile().catch(() => {});
  }
  isDiskFull = false;
  await project.saveMeanwhile();
  const kept = storage.listProjects().map(({ cloudJobId }) => cloudJobId);
  expect(kept.sort()).toEqual(jobs);
});

test('what is done while a film is being saved stays when its page is left at once', async () => {
  for (let steps = 0; steps < 40; steps++) {
    const projectId = `proj_${steps}`;
    storage.setItem(FLOW, JSON.stringify({ projectId, files: [clip('/a.mp4')] }));
    const { film, project, close } = open();
    film.setState({ weddingDate: '2026-06-20' });
    const saved = project.saveMeanwhile();
    for (let step = 0; step < steps; step++) await null;
    film.setState({ weddingDate: '2026-06-21' });
    leavePage();
    close();
    // The older saving may end only after the page was left. It must not put the 20th back over
    // the 21st.
    await saved;
    const flow = storage.loadProject(projectId)?.flow;
    expect(flow?.weddingDate, `${steps} steps`).toBe('2026-06-21');
  }
});

test('what is done after a new film was given up is kept, and so is the board before it', async () => {
  const flow = { files: [clip('/a.mp4')], cloudJobId: 'job_11111111', review: board };
  saveProject('proj_a', flow);
  storage.setItem(FLOW, JSON.stringify({ ...flow, projectId: 'proj_a' }));
  const { film, project, projects } = open();
  expect(project.hasBoardBehind()).toBe(false);
  film.setState({ review: null, cloudJobId: null, generateState: 'error' });
  const files = [{ ...clip('/a.mp4'), tag: 'party' }, clip('/new.mp4')];
  film.setState({ files });
  expect(project.hasBoardBehind()).toBe(true);
  // Opening the film's own project saves it first, so the new files are read back together with
  // the board that the project kept.
  await projects.open('proj_a');
  expect(open().film.getState()).toMatchObject({ ...flow, files });
});

test('a name that the user chose stays; any other follows the date', () => {
  // Both projects start with the same name and get the same date; only the renamed flag decides
  // whether 2026-06-20 turns the name into 20.06.2026.
  for (const [renamed, name] of [
    [false, '20.06.2026'],
    [true, 'Noa & Dan'],
  ] as const) {
    const flow = restoreFilm({ projectId: 'proj_a', files: [clip('/a.mp4')] });
    storage.saveProjects([{ id: 'proj_a', name: 'Noa & Dan', renamed, flow }]);
    storage.setItem(FLOW, JSON.stringify(flow));
    open().film.setState({ weddingDate: '2026-06-20' });
    leavePage();
    expect(storage.loadProject('proj_a')?.name).toBe(name);
  }
});

test('an upload ends for another film only when its user agrees', async () => {
  saveProject('proj_b', { files: [clip('/b.mp4')] });
  storage.setItem(FLOW, JSON.stringify({ projectId: 'proj_a', files: [clip('/a.mp4')] }));
  const ask = vi.fn(async () => false);
  const { run, projects, beginAnew } = open(ask);
  vi.spyOn(run, 'isSending').mockReturnValue(true);
  expect(await projects.open('proj_b')).toBe(false);
  expect(beginAnew).not.toHaveBeenCalled();
  // Refusing comes before anything is replaced, so the flow key still names the open film and a
  // reload would return to it.
  expect(JSON.parse(storage.getItem(FLOW) ?? '').projectId).toBe('proj_a');
  ask.mockResolvedValue(true);
  expect(await projects.open('proj_b')).toBe(true);
});
