/*
 * Exercises the disk store on a real temporary folder: histories, damaged files, page entries, the
 * takeover of old data, and films that are told by their changes. `open` makes a new store over
 * the same files, as after a restart, so what it answers has to come from the disk and not from
 * memory. Between two stores, tests cut off, replace or remove files by way of `inside`. `A` and
 * `B` share one root folder, but `inside` and `filesIn` look only at what belongs to `A`.
 */
import {
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { FilmMembers, StorageEntry } from '../../common/projects/disk-store.ts';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { NEW_SONG } from '../../ui/film/model/song-list.ts';
import { hashOf } from '../files/hash-of.ts';
import { createProjectDiskStore, ownerFolder } from './project-disk-store.ts';

const A = 'usr_a';
const B = 'usr_b';
const LIST = 'tovix.veloran.projects.v1';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tovix-store-'));
  // The store logs what it cannot read, which many of these tests bring about on purpose.
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => removeFolder(folder));

const open = (owner = A) => createProjectDiskStore(join(folder, 'store'), owner, legacy());
const legacy = () => join(folder, 'legacy');
const inside = (...path: string[]) => join(ownerFolder(join(folder, 'store'), A), ...path);
/**
 * A folder that was not made yet counts as empty. The names are sorted because the order in which
 * a folder is read is not fixed.
 */
const filesIn = (...path: string[]) =>
  existsSync(inside(...path)) ? readdirSync(inside(...path)).sort() : [];
/**
 * The id is also the name and part of the flow, so two projects differ in content unless a test
 * makes them alike.
 */
const project = (id: string, more: Partial<ProjectRecord> = {}): ProjectRecord => ({
  id,
  name: id,
  savedAt: 1,
  flow: { projectId: id },
  ...more,
});
const ids = (store: ReturnType<typeof open>) =>
  store.run({ op: 'list' }).map(({ id }: { id: string }) => id);

test('every distinct content stays in the history, a new time alone adds nothing', () => {
  const store = open();
  store.run({ op: 'save', project: project('p') });
  store.run({ op: 'save', project: project('p', { savedAt: 2 }) });
  expect(filesIn('project-history', 'p')).toHaveLength(1);
  // A new name counts as content, unlike the new `savedAt` before it.
  store.run({ op: 'save', project: project('p', { savedAt: 3, name: 'חתונה' }) });
  expect(filesIn('project-history', 'p')).toHaveLength(2);
  expect(filesIn('projects')).toEqual(['p.json', 'p.json.bak']);

  const done = { review: {}, cloudJobId: 'job_1', drafts: [{ round: 1 }] };
  store.run({ op: 'save', project: project('p', { flow: done }) });
  store.run({
    op: 'save',
    project: project('p', { flow: { ...done, boardEdits: { order: ['a'] } } }),
  });
  // Four contents by now: the first, the new name, the finished film, and that film with board
  // edits. The last two are one finished film, so `completed-history` holds a single file.
  expect(filesIn('project-history', 'p')).toHaveLength(4);
  expect(filesIn('completed-history', 'p')).toHaveLength(1);
  expect(store.run({ op: 'list' })).toEqual([
    expect.objectContaining({ id: 'p', hasBoard: true, cloudJobId: 'job_1', projectId: 'p' }),
  ]);
});

// Job `j` with `/s.mp3` is what is known. Songs that come without paths for the same job get the
// known ones back; an emptied list stays empty, and songs of another job or with paths of their
// own are taken as they come.
test.each([
  ['the same job without paths', { cloudJobId: 'j', songs: [{ name: 'x' }] }, [{ path: '/s.mp3' }]],
  ['another job', { cloudJobId: 'k', songs: [{ name: 'x' }] }, [{ name: 'x' }]],
  ['no songs', { cloudJobId: 'j', songs: [] }, []],
  ['other paths', { cloudJobId: 'j', songs: [{ path: '/t.mp3' }] }, [{ path: '/t.mp3' }]],
])('songs of a flow saved over a known one: %s', (_case, flow, songs) => {
  // Once with the store that saved the known flow, and once with a new one that has to learn it
  // from the disk.
  for (const reopened of [false, true]) {
    const store = open();
    const known = { cloudJobId: 'j', songs: [{ path: '/s.mp3' }] };
    store.run({ op: 'save', project: project('p', { flow: known }) });
    (reopened ? open() : store).run({ op: 'save', project: project('p', { flow }) });
    expect(store.run({ op: 'load', id: 'p' })?.flow.songs).toEqual(songs);
  }
});

test('a damaged project opens from its last good copy, which the next save leaves alone', () => {
  const store = open();
  for (const name of ['first', 'second'])
    store.run({ op: 'save', project: project('p', { name }) });
  // After two saves the file holds `second` and its `.bak` holds `first`. Cut to 20 bytes, the
  // file is no JSON any more.
  truncateSync(inside('projects', 'p.json'), 20);
  expect(open().run({ op: 'load', id: 'p' })?.name).toBe('first');
  // This store wrote the file whole and must notice that it has changed since; otherwise it would
  // move the cut-off file over `first`.
  store.run({ op: 'save', project: project('p', { name: 'third' }) });
  expect(store.run({ op: 'load', id: 'p' })?.name).toBe('third');
  expect(JSON.parse(readFileSync(inside('projects', 'p.json.bak'), 'utf8')).name).toBe('first');
});

test('what cannot be read or is another’s hides only itself and is never lost', () => {
  const store = open();
  for (const id of ['good', 'broken', 'foreign']) store.run({ op: 'save', project: project(id) });
  store.run({ op: 'write', key: 'tovix.veloran.flow.v2', value: 'kept' });
  const foreign = JSON.stringify(project('foreign', { ownerId: B }));
  // A project of `B` in the folder of `A`: it must be neither shown nor changed from here.
  writeFileSync(inside('projects', 'foreign.json'), foreign);
  writeFileSync(inside('projects', 'broken.json'), '{"id":');
  writeFileSync(inside('state', 'broken.json'), '');
  mkdirSync(legacy());
  writeFileSync(join(legacy(), 'old.json'), '{');
  // Without this file the next store looks into the legacy folder again, where it meets the
  // damaged `old.json`.
  rmSync(inside('legacy-imported.json'));

  const again = open();
  expect(again.run({ op: 'list' })).toMatchObject([
    { id: 'good' },
    { id: 'broken', isDamaged: true },
  ]);
  expect(again.run({ op: 'keys' })).toEqual(['tovix.veloran.flow.v2']);
  expect(again.run({ op: 'load', id: 'foreign' })).toBeNull();
  // `broken` was saved only once and has no copy to open from, so loading it throws, whereas
  // another owner's project is answered like one that is not there.
  expect(() => again.run({ op: 'load', id: 'broken' })).toThrow();
  expect(() => again.run({ op: 'save', project: project('foreign') })).toThrow();
  // Asked to delete another owner's project, the store does not throw, and the file is unchanged
  // below.
  again.run({ op: 'delete', id: 'foreign' });
  expect(readFileSync(inside('projects', 'broken.json'), 'utf8')).toBe('{"id":');
  expect(readFileSync(inside('projects', 'foreign.json'), 'utf8')).toBe(foreign);

  // Its film is still open, and makes a new file for itself.
  again.run({ op: 'save', project: project('broken') });
  expect(open().run({ op: 'load', id: 'broken' })).toMatchObject(project('broken'));
  // The damaged file went to the trash with its content before the new one took its place.
  const [kept = ''] = filesIn('trash');
  expect(readFileSync(inside('trash', kept), 'utf8')).toBe('{"id":');
});

test('the index follows files that were changed, added or taken away elsewhere', () => {
  const store = open();
  for (const id of ['a', 'b']) store.run({ op: 'save', project: project(id) });
  const edited = project('a', { ownerId: A, name: 'edited', savedAt: 9 });
  writeFileSync(inside('projects', 'a.json'), JSON.stringify(edited));
  // `a` has `savedAt` 9 and `c` has 5, so the list, newest first, begins with `a`; `b` has no file
  // any more and drops out.
  writeFileSync(inside('projects', 'c.json'), JSON.stringify({ ...edited, id: 'c', savedAt: 5 }));
  rmSync(inside('projects', 'b.json'));
  expect(open().run({ op: 'list' })).toMatchObject([{ id: 'a', name: 'edited' }, { id: 'c' }]);
  writeFileSync(inside('index.json'), 'not an index');
  // With no usable index the list is made from the project files and comes out the same.
  expect(ids(open())).toEqual(['a', 'c']);
  // The text that was no index must not have been kept as the copy.
  expect(readFileSync(inside('index.json.bak'), 'utf8')).not.toBe('not an index');
});

test('projects are there although their index cannot be written, as on a full disk', () => {
  // A folder in the place of the index makes each attempt to write it fail.
  mkdirSync(inside('index.json'), { recursive: true });
  const store = open();
  for (const id of ['a', 'b']) store.run({ op: 'save', project: project(id) });
  store.run({ op: 'delete', id: 'b' });
  // The first list comes from the running store, the second from one that has only the project
  // files to go by.
  expect([ids(store), ids(open())]).toEqual([['a'], ['a']]);
});

test('a film that its project goes on without is found as it was finished, also once that is packed', async () => {
  const song = (name: string) => [{ ...NEW_SONG, path: `/${name}.mp3` }];
  // `rounds` is the number of drafts, which grows with each finished round of a job.
  const made = (job: string, rounds: number) => ({
    ...{ cloudJobId: job, review: {}, drafts: Array.from({ length: rounds }, () => ({})) },
  });
  // The third and the fifth state change only the songs, while job and rounds stay the same. They
  // belong to a film still to come and must not pass for the finished one.
  const states: StoredFlow[] = [
    { ...made('job_1', 1), songs: song('first') },
    { ...made('job_1', 2), songs: song('second') },
    // Set up for the next film.
    { ...made('job_1', 2), songs: song('next') },
    { ...made('job_2', 1), songs: song('next') },
    { ...made('job_2', 1), songs: song('one to come') },
  ];
  const store = open();
  for (const flow of states) store.run({ op: 'save', project: project('p', { flow }) });
  const songOf = (jobId: string) =>
    open().run({ op: 'finished-film', id: 'p', jobId })?.flow.songs?.[0]?.path;
  // `job_1` was last finished with round 2 and `/second.mp3`, `job_2` with `/next.mp3`; there was
  // no `job_3`.
  const found = ['/second.mp3', '/next.mp3', undefined];
  expect(['job_1', 'job_2', 'job_3'].map(songOf)).toEqual(found);
  // Packing goes on after the saves have returned: the test waits up to ten seconds until the five
  // states lie in three files, then asks for the same films again.
  await vi.waitFor(() => expect(filesIn('project-history', 'p')).toHaveLength(3), 10_000);
  expect(['job_1', 'job_2', 'job_3'].map(songOf)).toEqual(found);
  // An earlier version did not note it with the film.
  expect(open().run({ op: 'load', id: 'p' })?.flow.made?.songs).toEqual(song('next'));
});

test('a deleted project is in the trash, its history stays', () => {
  const store = open();
  store.run({ op: 'save', project: project('p') });
  store.run({ op: 'delete', id: 'p' });
  expect(ids(store)).toEqual([]);
  expect(store.run({ op: 'load', id: 'p' })).toBeNull();
  expect(filesIn('trash')).toEqual([expect.stringMatching(/^p-\d+\.json$/)]);
  expect(filesIn('project-history', 'p')).toHaveLength(1);
  // Deleting what is already gone is answered with true as well.
  expect(store.run({ op: 'delete', id: 'p' })).toBe(true);
});

test('entries of the pages come back as they went in', () => {
  const key = `tovix.veloran.fullMovie.x.${A}`;
  // An empty text, escapes with line separators and half of a surrogate pair, JSON that is
  // shortened on reading, and a text that only looks like it.
  const values = [
    '',
    JSON.stringify({ path: 'C:\\Users\\דנה', text: 'a\n"b"\x1f\u2028\t', lone: '\ud83d' }),
    '{"qualityReviewKey":"long signature","more":1}',
    'not JSON, "qualityReviewKey":"x"',
  ];
  const read = values.map((value) => {
    open().run({ op: 'write', key, value });
    return open().run({ op: 'read', key });
  });
  // The long signature comes back as `true`. The fourth value holds the same member name but is no
  // JSON, so it is left as it is.
  expect(read).toEqual([values[0], values[1], '{"qualityReviewKey":true,"more":1}', values[3]]);
  const store = open();
  // 900 Hebrew letters take 1,800 bytes, more than the 1,024 that are read from a file's start to
  // find its key. The key then has to come from the whole entry.
  const long = `tovix.analysisReuse.v1.${'ש'.repeat(900)}`;
  store.run({ op: 'write', key: long, value: 'x' });
  expect(open().run({ op: 'keys' }).sort()).toEqual([long, key]);
  const file = inside('state', `${hashOf(long)}.json`);
  linkSync(file, `${file}.bak`); // as a kill in the middle of a write leaves it
  store.run({ op: 'remove', key: long });
  // The second removal finds no file and must do nothing.
  store.run({ op: 'remove', key: long });
  expect(store.run({ op: 'keys' })).toEqual([key]);
  expect(store.run({ op: 'read', key: long })).toBeNull();
  // The first is no key of the project store; the other two name `B` as their owner, after a dot
  // and after a colon.
  for (const wrong of ['tovix-theme', `tovix.veloran.flow.v2.${B}`, `tovix.veloran.x:${B}`])
    expect(() => store.run({ op: 'write', key: wrong, value: 'x' })).toThrow();
});

// All four are sound JSON, so parsing alone does not give them away: the key and the value must
// both be texts, and the key must fit the file's name.
test.each([
  ['nothing', null],
  ['a list', []],
  ['another’s name', { key: 7, value: 'x' }],
  ['no text', { key: 'tovix.veloran.x', value: {} }],
])('an entry that became %s is read from its copy', (_what, entry) => {
  const store = open();
  const key = 'tovix.veloran.x';
  for (const value of ['first', 'second']) store.run({ op: 'write', key, value });
  writeFileSync(inside('state', `${hashOf(key)}.json`), JSON.stringify(entry));
  expect(open().run({ op: 'keys' })).toEqual([key]);
  // The second write left `first` as the file's copy.
  expect(open().run({ op: 'read', key })).toBe('first');
});

test('an entry that is lost with its copy is as none, and what is left of it stays', () => {
  const key = 'tovix.veloran.x';
  // Written only once, so there is no copy to turn to.
  open().run({ op: 'write', key, value: 'first' });
  const file = inside('state', `${hashOf(key)}.json`);
  writeFileSync(file, '{"key":"tovix.vel');
  // This read also moves the remains to `.damaged`; the write after it starts a new file and
  // leaves them alone.
  expect(open().run({ op: 'read', key })).toBeNull();
  open().run({ op: 'write', key, value: 'second' });
  expect(open().run({ op: 'read', key })).toBe('second');
  expect(readFileSync(`${file}.damaged`, 'utf8')).toBe('{"key":"tovix.vel');
});

test('a film that does not tell its owner any more stays with whose folder it is in', () => {
  open().run({ op: 'save', project: project('p') });
  writeFileSync(inside('projects', 'p.json'), JSON.stringify(project('p')));
  expect(ids(open())).toEqual(['p']);
});

test('of old page entries only what is refused for its content stays behind', () => {
  const entries: StorageEntry[] = [
    [`${LIST}.signed-out`, 'not a list'],
    [
      LIST,
      JSON.stringify([
        project('mine', { savedAt: 5 }),
        project('theirs', { ownerId: B }),
        { id: 'no-flow' },
        null,
      ]),
    ],
    [`${LIST}.${A}`, JSON.stringify([project('mine', { savedAt: 4, name: 'older' })])],
    [`tovix.veloran.flow.v2.${B}`, 'theirs'],
    ['tovix.veloran.flow.v2.signed-out', '{"files":[]}'],
  ];
  // Only entries that were taken over whole are answered. `LIST` is missing although `mine` came
  // from it, since it also holds records that were refused.
  const moved = [`${LIST}.${A}`, 'tovix.veloran.flow.v2.signed-out'];
  const store = open();
  expect(store.run({ op: 'migrate', entries })).toEqual(moved);
  // `mine` stood in two lists: the one saved at 5 wins over `older`, saved at 4.
  expect(store.run({ op: 'load', id: 'mine' })?.name).toBe('mine');
  expect(store.run({ op: 'read', key: 'tovix.veloran.flow.v2.signed-out' })).toBe('{"files":[]}');

  store.run({ op: 'delete', id: 'mine' });
  // `LIST` stayed behind and is offered again, but must not bring back the project that was
  // deleted meanwhile.
  expect(open().run({ op: 'migrate', entries: entries.slice(0, 2) })).toEqual([]);
  expect(ids(open())).toEqual([]);
  // An entry that was already taken over is answered as moved once more.
  expect(open().run({ op: 'migrate', entries: entries.slice(4) })).toEqual(moved.slice(1));
});

test('an older unowned project becomes the first owner’s alone', () => {
  mkdirSync(legacy());
  const save = (id: string, record: object) =>
    writeFileSync(join(legacy(), `${id}.json`), JSON.stringify(record));
  // The record tells neither id nor owner: the id comes from the file's name, and the owner is the
  // first one to open the store.
  save('unowned', { flow: {}, savedAt: 3 });
  save('theirs', { id: 'theirs', flow: {}, ownerId: B });
  expect(ids(open(A))).toEqual(['unowned']);
  expect(ids(open(B))).toEqual(['theirs']);
  // It names `A` as its owner but comes too late: the legacy folder is taken over once for each
  // owner.
  save('late', { flow: {}, ownerId: A });
  expect(ids(open(A))).toEqual(['unowned']);
});

test('a new name leaves the film as it was saved last', () => {
  const store = open();
  store.run({ op: 'save', project: project('p', { flow: { stepIndex: 4 } }) });
  const rename = (id: string) => store.run({ op: 'rename', id, name: 'Lake' });
  expect([rename('p'), rename('gone')]).toEqual([true, false]);
  expect(open().run({ op: 'load', id: 'p' })).toMatchObject({
    ...{ name: 'Lake', renamed: true, flow: { stepIndex: 4 } },
  });
  expect(ids(store)).toEqual(['p']);
  // The film's own save had begun before, with the name of then.
  store.run({ op: 'save', project: project('p', { savedAt: 2 }) });
  // The late save brought the name `p`, yet `Lake` stays, while the new `savedAt` is taken over.
  expect(store.run({ op: 'list' })).toMatchObject([{ name: 'Lake', savedAt: 2 }]);
});

test('a film is changed member by member, and saved as a project from what is there', () => {
  const key = `tovix.veloran.flow.v2.${A}`;
  const facts = { id: 'p', savedAt: 1 };
  const store = open();
  // Members are JSON texts; null takes a member away. `isWhole` begins a new film instead of
  // changing the one that is there.
  const change = (members: FilmMembers, isWhole = false) =>
    store.run({ op: 'change-film', key, members, isWhole });
  const save = () =>
    store.run({ op: 'save-film', key, project: facts, without: ['sharedMovieId'] });
  // Nothing lies under the key yet, so there is no film to change or to save.
  expect([change({ stepIndex: '1' }), save()]).toEqual([false, false]);
  const file = (path: string) => JSON.stringify({ path });
  // A list is told by its length and only those items that changed.
  const files = { length: 3, items: { 0: file('a'), 1: file('b'), 2: file('c') } };
  change({ stepIndex: '1', songs: '[]', sharedMovieId: '"m"', files }, true);
  // Length 2 drops `c`, item 1 becomes `B`, and `a` stays without being told again; `songs` is
  // gone.
  change({ stepIndex: '2', songs: null, files: { length: 2, items: { 1: file('B') } } });
  const kept = [{ path: 'a' }, { path: 'B' }];
  const stored = { stepIndex: 2, sharedMovieId: 'm', files: kept };
  expect(JSON.parse(open().run({ op: 'read', key }) ?? '')).toEqual(stored);
  expect(save()).toBe(true);
  // `without` keeps `sharedMovieId` out of the project, though the page's entry still has it.
  expect(open().run({ op: 'load', id: 'p' })?.flow).toEqual({ stepIndex: 2, files: kept });

  // Another film lies there now: changes of the old one must not mix with it.
  store.run({ op: 'write', key, value: '{"stepIndex":0}' });
  expect([change({ stepIndex: '3' }), save()]).toEqual([false, false]);
  expect(store.run({ op: 'read', key })).toBe('{"stepIndex":0}');
});

test('a film that is told by its changes is kept once with the same film saved whole', () => {
  const key = `tovix.veloran.flow.v2.${A}`;
  const change = (members: FilmMembers, isWhole = false) =>
    store.run({ op: 'change-film', key, members, isWhole });
  const store = open();
  const drafts = { length: 3, items: { 0: '{"round":1}', 1: '{"round":2}', 2: '{"round":3}' } };
  const speeds = (members: FilmMembers) => ({
    boardEdits: { members: { shotSpeeds: { members } } },
  });
  const film = { review: '{}', cloudJobId: '"חתונה"', drafts, made: 'null' };
  change({ ...film, ...speeds({ b: '1' }) }, true);
  // A JavaScript object puts the name 7 before `b` although it was added later. Such a difference
  // in order must not make a second content of the same film.
  change(speeds({ 7: '0.5' }));
  store.run({ op: 'save-film', key, project: { id: 'p', name: '"p"', savedAt: 1 }, without: [] });

  const again = open();
  const whole = again.run({ op: 'load', id: 'p' }) as ProjectRecord;
  expect(whole.flow).toMatchObject({ drafts: [{ round: 1 }, { round: 2 }, { round: 3 }] });
  again.run({ op: 'save', project: { ...whole, savedAt: 2 } });
  // Saved whole by two stores with new times only, so the histories below still hold one file
  // each.
  open().run({ op: 'save', project: { ...whole, savedAt: 3 } });
  expect(filesIn('project-history', 'p')).toHaveLength(1);
  expect(filesIn('completed-history', 'p')).toHaveLength(1);

  // What is no JSON would take the project with it.
  expect(() => change({ songs: '[1' })).toThrow();
  // After the change that threw, even a sound one is refused: the store no longer builds on what
  // it had.
  expect(change({ songs: '[]' })).toBe(false);
});

test('a film that is opened and changed by nobody keeps its place among the projects', () => {
  const key = `tovix.veloran.flow.v2.${A}`;
  open().run({ op: 'save', project: project('looked-at') });
  open().run({ op: 'save', project: project('other', { savedAt: 2 }) });
  const store = open();
  // Does what opening a film does: tells it whole under the page's key and then saves it as a
  // project.
  const save = (stepIndex: string, savedAt: number) => {
    const members = { projectId: '"looked-at"', stepIndex };
    store.run({ op: 'change-film', key, members, isWhole: true });
    const { flow: _flow, ...facts } = project('looked-at', { savedAt });
    store.run({ op: 'save-film', key, project: facts, without: [] });
    return ids(store);
  };
  store.run({
    op: 'save',
    project: project('looked-at', { flow: { projectId: 'looked-at', stepIndex: 1 } }),
  });
  // `other` was saved at 2. Step 1 is what was stored, so the time 3 is not taken over and
  // `looked-at` stays behind; step 2 is a change, and 4 brings it to the front.
  expect([save('1', 3), save('2', 4)]).toEqual([
    ['other', 'looked-at'],
    ['looked-at', 'other'],
  ]);
});

test('what another program wrote into a project is kept before the next save takes its place', () => {
  open().run({ op: 'save', project: project('p') });
  const edited = JSON.stringify({ ...project('p', { name: 'edited' }), ownerId: A });
  // Removed first, so that the text goes into a new file: writing in place would change each other
  // name linked to the same file.
  rmSync(inside('projects', 'p.json'));
  writeFileSync(inside('projects', 'p.json'), edited);
  open().run({ op: 'save', project: project('p', { name: 'next' }) });
  const kept = filesIn('project-history', 'p').map(
    (name) => JSON.parse(readFileSync(inside('project-history', 'p', name), 'utf8')).name,
  );
  // `edited` never passed through a save, and is in the history beside the two contents that did.
  expect(kept.sort()).toEqual(['edited', 'next', 'p']);
});
