/*
 * Saves states of one project into a fresh temporary folder and reads them back from the files
 * left there. Two tests save through a projects store and wait until packing has caught up; the
 * other two lay out single files with chosen times and pack them directly. Reading back may give a
 * state twice, as each pack has a copy, so results go through a Set before they are compared.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { createHighlightsProjects } from './highlights-projects.ts';
import { createKeptStates, statesBackwards } from './kept-states.ts';

const OWNER = 'usr_a';
const ID = 'proj_a';

let root: string;
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'tovix-states-'));
});
afterEach(() => removeFolder(root));

/**
 * Without a name this is the project's folder itself, as join skips empty parts.
 */
const inside = (name = '') => join(root, 'project-history', ID, name);
const filesOf = (folder: string, ending: string) =>
  readdirSync(join(root, folder, ID)).filter((name) => name.endsWith(ending));

const clips = Array.from({ length: 2000 }, (_, clip) => ({ path: `/Tag 1/C${clip * 7919}.mp4` }));

/** Each with another clip tagged, and a new round now and then. */
const saveStates = async (from: number, to: number): Promise<void> => {
  // A new instance for each call, as after a restart.
  const projects = createHighlightsProjects(root, OWNER);
  for (let state = from; state < to; state++) {
    const files = clips.map((clip, index) => (index === state ? { ...clip, tag: 'חתונה' } : clip));
    const drafts = [{ round: Math.floor(state / 5) }];
    projects.put({ id: ID, savedAt: state, flow: { files, drafts, review: {} } as never });
  }
  // Packing goes on after put has returned; it is done once the newest state alone has a file of
  // its own.
  await vi.waitFor(() => expect(filesOf('project-history', '.json')).toHaveLength(1));
};

const readBack = (): number[] => {
  const states: number[] = [];
  for (const json of statesBackwards(inside())) {
    const { savedAt, flow } = JSON.parse(json);
    expect(flow.files).toHaveLength(clips.length);
    // savedAt is also the index of the tagged clip, so a state with another's content fails here.
    expect(flow.files[savedAt].tag).toBe('חתונה');
    states.push(savedAt);
  }
  // Without a comparator 10 would sort before 2.
  return [...new Set(states)].sort((one, other) => one - other);
};

const upTo = (count: number) => Array.from({ length: count }, (_, state) => state);

const halve = (file: string) => truncateSync(file, Math.floor(statSync(file).size / 2));

test('each state takes the room of its change, and is read back whole with half of any file missing', async () => {
  await saveStates(0, 20);
  await saveStates(20, 30);
  expect(readBack()).toEqual(upTo(30));
  expect(filesOf('completed-history', '.json')).toHaveLength(1);
  const project = readFileSync(join(root, 'projects', `${ID}.json`));
  const [newest = ''] = filesOf('project-history', '.json');
  expect(readFileSync(inside(newest)).equals(project)).toBe(true);

  const packs = readdirSync(inside()).filter((name) => name !== newest);
  const sizes = packs.map((name) => statSync(inside(name)).size);
  // The sum counts the backup copies too, and is still less than one project file. With no packs
  // at all, reduce would throw.
  expect(sizes.reduce((sum, size) => sum + size)).toBeLessThan(project.length);
  for (const name of packs) {
    const whole = readFileSync(inside(name));
    halve(inside(name));
    expect(readBack()).toEqual(upTo(30));
    // Made whole again, so that one file at a time is damaged and its twin has to stand in.
    writeFileSync(inside(name), whole);
  }
});

test('states that an earlier version left in files of their own are packed a little at a time', async () => {
  const files = upTo(10).map((state) => inside(`${state}.json`));
  mkdirSync(inside(), { recursive: true });
  files.forEach((file, state) => {
    writeFileSync(file, JSON.stringify({ savedAt: state, text: 'x'.repeat(1000) }));
    // States are ordered by file time, and these are written almost at once; state 3 gets second
    // 3.
    utimesSync(file, state, state);
  });
  const saved = () =>
    [...statesBackwards(inside())].map((json): number => JSON.parse(json).savedAt);
  const left: number[] = [];
  for (let start = 0; start < 3; start++) {
    await createKeptStates([join(root, 'project-history')]).packOlder(4500);
    left.push(filesOf('project-history', '.json').length);
    expect([...new Set(saved())].reverse()).toEqual(upTo(10));
  }
  // A state is 1023 bytes, so 4500 runs out with the fifth: 4500 - 5 * 1023 = -615. The next run
  // packs the other four, and the newest always stays a file.
  expect(left).toEqual([5, 1, 1]);
});

test('what an earlier run left is not taken for newer than what was saved before it was packed', async () => {
  const write = (state: number): string => {
    const file = inside(`${state}.json`);
    writeFileSync(file, JSON.stringify({ savedAt: state }));
    utimesSync(file, state, state);
    return file;
  };
  mkdirSync(inside(), { recursive: true });
  for (const left of upTo(3)) write(left);
  const states = createKeptStates([join(root, 'project-history')]);
  // Following 4 packs 3, in a pack named by the present time.
  for (const saved of [3, 4]) states.follow([write(saved)]);
  await vi.waitFor(() => expect(filesOf('project-history', '.json')).not.toContain('3.json'));
  await states.packOlder(1000);
  const saved = [...statesBackwards(inside())].map((json): number => JSON.parse(json).savedAt);
  // The pack of 0 to 2 is named by the time of state 0, and so is read after that of 3. Named by
  // the present time, it would give 4, 2, 1, 0, 3.
  expect([...new Set(saved)]).toEqual([4, 3, 2, 1, 0]);
});

test('a project that is damaged with the copy before it opens as it was packed last', async () => {
  await saveStates(0, 6);
  for (const ending of ['json', 'json.bak'])
    writeFileSync(join(root, 'projects', `${ID}.${ending}`), Buffer.alloc(1000));
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const projects = createHighlightsProjects(root, OWNER);
  projects.open();
  // State 5 has no pack yet, and its own file shares its content with the overwritten project
  // file; 4 is the last one packed.
  expect(projects.load(ID)?.savedAt).toBe(4);
  expect(projects.list()).toMatchObject([{ id: ID, savedAt: 4 }]);
  projects.put({ id: ID, savedAt: 9, flow: projects.load(ID)?.flow } as never);
  // A new instance has to find on the disk what was saved over the damaged files.
  expect(createHighlightsProjects(root, OWNER).load(ID)?.savedAt).toBe(9);
  vi.restoreAllMocks();
});
