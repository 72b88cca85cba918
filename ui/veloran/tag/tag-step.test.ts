/*
 * Runs the Tag step against a real flow, with the computer's answers and the order of the film
 * replaced. openStep stores a film that could succeed, lets the flow read it and returns the step
 * with a few live readers; a test changes one circumstance and presses Generate. The expectations
 * cover the gate of frame rates, missing files and footage, clips without a section, and whether
 * the film was ordered. Some tests change the film, the files or the rates while Generate is
 * waiting or between two presses.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { Song } from '../../../common/films/songs.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { scanOf, smallContract } from '../../../tests/support/film.ts';
import { unreadableFiles } from '../../film/model/frame-rate-gate.ts';
import { stepOf } from '../../film/model/steps.ts';
import { uploadClips } from '../../film/upload-clips.ts';
import { createProjectStorage } from '../../projects/storage/project-storage.ts';
import type { Flow } from '../flow/flow.ts';
import { createHighlights } from '../flow/highlights.ts';
import { createTagStep } from './tag-step.ts';

// Globals stubbed through vi would reach into the next test. The spies need no such care here, as
// they sit on a flow that openStep makes anew.
afterEach(() => {
  vi.unstubAllGlobals();
});

/**
 * Four seconds long, to agree with the one section from 0 to 4 and the beats up to 3.5 in
 * openStep.
 */
const SONG = { path: '/song.mp3', name: 'Song', duration: 4 } as Song;

/**
 * Passing null gives clips without a section. Paths follow the index, so clips(2) is /0.mp4 and
 * /1.mp4, and the tests name missing or unreadable files by these paths.
 */
const clips = (count: number, tag: string | null = 'party'): FootageFile[] =>
  Array.from({ length: count }, (_clip, index) => ({
    path: `/${index}.mp4`,
    name: `${index}.mp4`,
    duration: 5,
    tag,
    tagTouched: true,
  }));

/**
 * What the user's machine answers. The object and its arrays are read again at later calls, so a
 * test can change them after openStep.
 */
interface Computer {
  bpm?: number;
  fps?: number;
  missing?: string[];
  /** Files that do not tell their frame rate. */
  unreadable?: string[];
}

/** The Tag step of a film for which two shots are to be found. */
const openStep = (film: StoredFlow, computer: Computer = {}) => {
  // The frame rate is left out here and read from the computer at each probe, because a test
  // raises it later. The tempo is fixed at this point.
  const { bpm = 128, missing = [], unreadable = [] } = computer;
  openCloudPage({
    // One answer for each path, in the order of the paths.
    checkFilesExist: async (paths: string[]) => paths.map((path) => !missing.includes(path)),
    // A rate of 0 stands for a file that does not tell its rate; the others get 25 unless the test
    // says otherwise.
    probeFramerates: async (paths: string[]) => ({
      ok: true,
      fpsByPath: Object.fromEntries(
        paths.map((path) => [path, unreadable.includes(path) ? 0 : (computer.fps ?? 25)]),
      ),
    }),
  } as never);
  const files = film.files ?? clips(2);
  // The film's own fields come after the defaults and replace them, even with null. The files come
  // last, so that the scan above and the film hold the same list.
  const stored: StoredFlow = {
    stepIndex: 3,
    stepOrderVersion: 1,
    songs: [SONG],
    songAnalyses: { [SONG.path]: { bpm, beats: [0, 0.5, 1, 1.5, 2, 2.5, 3, 3.5] } },
    sections: [{ id: 'party', label: 'Party', start: 0, end: 4 }],
    preflightContract: smallContract(),
    dupScan: scanOf(files),
    ...film,
    files,
  };
  const storage = createProjectStorage({
    browserStorage: {
      ...{ length: 0, key: () => null, setItem: () => {}, removeItem: () => {} },
      // The stored film is returned for whichever flow key is asked for; other keys look as if
      // nothing was stored.
      getItem: (key) => (key.includes('.flow.') ? JSON.stringify(stored) : null),
    },
    bridge: () => undefined,
    owner: () => 'usr_1',
    chapterWriter: () => undefined,
  });
  const flow = createHighlights({
    storage,
    getUserId: () => 'usr_1',
    beginAnew: () => {},
    leave: () => {},
    askToStop: async () => true,
    remove: async () => {},
  });
  // Keeps a test from really making a film, while the calls are still counted. The spy on the scan
  // below has no replacement and lets the call through.
  const order = vi.spyOn(flow.run, 'generate').mockResolvedValue();
  const scan = vi.spyOn(flow.footageScan, 'ensureDupScan');
  const step = createTagStep(flow);
  // TagPage does this in an effect; without the page it has to be done by hand.
  step.open();
  return {
    ...{ flow, step, scan },
    // These are functions because the state changes during a test; a value read here would be the
    // one from before Generate.
    film: () => flow.film.getState(),
    gate: () => flow.frameRates.state.getState().gate,
    // Calling the run is not enough: the flow must have moved on to the grid too.
    isOrdered: () => order.mock.calls.length > 0 && stepOf(flow.film.getState()) === 'grid',
  };
};

test('a film that can succeed is ordered at once', async () => {
  const { step, isOrdered } = openStep({});
  // The second press comes before the first has finished, as with a double click.
  await Promise.all([step.generate(), step.generate()]);
  expect(isOrdered()).toBe(true);
});

test('clips of a section that was removed stay at home, until it is back', async () => {
  // Clips 0 and 1 belong to Party, and clip 2 to a section that the film does not have.
  const files = clips(3).map((file, index) => ({ ...file, tag: index < 2 ? 'party' : 'cake' }));
  const { flow, film } = openStep({ files });
  const sent = () => uploadClips(film()).map(({ name }) => name);
  expect(sent()).toEqual(['0.mp4', '1.mp4']);
  const [party] = film().sections;
  const cake = { id: 'cake', label: 'Cake', start: 3, end: 4 };
  // Party ends at 3 to make room for Cake from 3 to 4. The third clip kept its tag all along, so
  // it goes along again.
  flow.cutMap.changeSections([{ ...party, id: 'party', end: 3 }, cake]);
  expect(sent()).toHaveLength(3);

  // Tags that point to no existing section count as none, so the user is asked for tags although
  // both clips carry one.
  const { step } = openStep({ files: clips(2, 'cake') });
  await step.generate();
  expect(step.state.getState().asksForTags).toBe(true);
});

test('too little footage is told section by section, and counted clip by clip from then on', async () => {
  // Index 0 is falsy, so the first clip alone is tagged. Two shots are needed, which leaves one
  // missing.
  const files = clips(4, null).map((file, index) => ({ ...file, tag: index ? null : 'party' }));
  const { flow, step, isOrdered } = openStep({ files });
  // The shortage exists already, but it is not shown before Generate reveals it.
  expect(step.shownShortages()).toEqual([]);
  await step.generate();
  expect(step.shownShortages()).toMatchObject([{ label: 'Party', missing: 1 }]);
  expect(step.state.getState().attention).toBe('capacity');
  const tag = (count: number) =>
    flow.footage.changeFiles(
      files.map((file, index) => ({ ...file, tag: index < count ? 'party' : null })),
    );
  // With no tagged clip both shots are missing, and with two none is. The count follows without
  // another press.
  tag(0);
  expect(step.shownShortages()).toMatchObject([{ missing: 2 }]);
  tag(2);
  expect(step.shownShortages()).toEqual([]);
  // Enough footage does not order the film by itself; Generate has to be pressed again.
  expect(isOrdered()).toBe(false);
  await step.generate();
  expect(isOrdered()).toBe(true);
});

test('the setup of a chapter tells what is missing before anything is pressed', () => {
  const { step } = openStep({ files: clips(1) });
  expect(step.shownShortages()).toEqual([]);
  // Setting the chapter is enough to reveal the shortage: Generate is never called in this test.
  step.state.setState({ chapter: { ready: true, busy: false } });
  expect(step.shownShortages()).toMatchObject([{ label: 'Party', missing: 1 }]);
});

test('a finished chapter that got another song is counted for that song', () => {
  const before = smallContract();
  // The finished film had one shot, which the one clip would fill. The stored cuts for the new
  // song have two, so a shortage of 1 proves that those were counted.
  before.slots = before.slots.slice(0, 1);
  const { step } = openStep({
    ...{ files: clips(1), chapterStorageId: 'outro_1', boardPlanInput: '[[],[]]' },
    ...{ review: { tovix_edit: {}, song_contract: before }, cloudJobId: 'job_1' },
  });
  expect(step.missing.shortages()).toMatchObject([{ label: 'Party', missing: 1 }]);
});

test('a slow song with footage that cannot be slowed leads to another song', async () => {
  // At 100 BPM the clips of 25 frames per second hold up the film, while the default of 128 lets
  // the same clips pass.
  const { step, gate, film, isOrdered } = openStep({}, { bpm: 100 });
  await step.generate();
  expect([gate(), isOrdered()]).toEqual(['blocked', false]);
  step.switchSong();
  expect([gate(), stepOf(film())]).toEqual(['pending-song', 'song']);
});

test.each([
  [
    'another one has its place',
    ({ music }: Flow) => music.changeSongs([{ ...SONG, path: '/faster.mp3' }]),
  ],
  [
    'the clips are others, which can be slowed',
    ({ footage }: Flow) => footage.changeFiles(clips(4).slice(2)),
  ],
])('nothing is said of a slow song once %s', async (_case, change) => {
  // Kept in a variable so that the rate can be raised to 50 after the first press. The new clips
  // are /2.mp4 and /3.mp4, whose rates were not asked for before.
  const computer = { bpm: 100, fps: 25 };
  const { flow, step, gate } = openStep({}, computer);
  // Lets the gate react to changes of the film without a press; it is stopped at the end of the
  // test.
  const stop = flow.frameRates.follow();
  await step.generate();
  expect(gate()).toBe('blocked');
  computer.fps = 50;
  change(flow);
  await vi.waitFor(() => expect(gate()).toBe('idle'));
  stop();
});

test.each([
  ['a clip', '/1.mp4', { songs: [], clips: 1 }],
  ['a song', SONG.path, { songs: ['Song'], clips: 0 }],
])('%s that is not there holds up the film until it is back', async (_what, path, missingFiles) => {
  // The stub holds this very array, so it is emptied in place later. Assigning a new one would
  // leave the file missing.
  const missing = [path];
  const { flow, step, gate, isOrdered } = openStep({}, { missing });
  await step.generate();
  expect(flow.footage.state.getState().reach).toBe('offline');
  expect(step.state.getState()).toMatchObject({ attention: 'notice', missingFiles });
  // Missing files stop Generate before the rates are judged, so the gate stays idle.
  expect([gate(), isOrdered()]).toEqual(['idle', false]);
  missing.length = 0;
  await step.generate();
  expect(step.state.getState().missingFiles).toEqual({ songs: [], clips: 0 });
  expect(isOrdered()).toBe(true);
});

test('two of forty clips may be unreadable: the film goes on without them', async () => {
  const { step, film, isOrdered } = openStep(
    { files: clips(40) },
    { unreadable: ['/3.mp4', '/7.mp4'] },
  );
  await step.generate();
  // Both clips are taken out of the film and remembered by name, which leaves 38 of the 40.
  expect(film().fpsSkippedFiles.map(({ name }) => name)).toEqual(['3.mp4', '7.mp4']);
  expect([film().files.length, isOrdered()]).toEqual([38, true]);
});

test('more unreadable clips hold up the film until they can be read', async () => {
  // One of two clips is half of the footage, against one in twenty in the test before, and here
  // neither clip is dropped.
  const unreadable = ['/0.mp4'];
  const { flow, step, gate, film, isOrdered } = openStep({}, { unreadable });
  await step.generate();
  expect([gate(), film().files.length]).toEqual(['probe-error', 2]);
  const { fpsByPath } = flow.frameRates.state.getState();
  expect(unreadableFiles(film().files, fpsByPath)).toMatchObject([{ name: '0.mp4' }]);
  unreadable.length = 0;
  // The retry asks for the rates again; by now the emptied array makes the clip readable.
  await step.generate({ retryProbe: true });
  expect([gate(), isOrdered()]).toEqual(['idle', true]);
});

test('nothing is said of an unreadable clip once it is removed', async () => {
  const { flow, step, gate } = openStep({}, { unreadable: ['/0.mp4'] });
  const stop = flow.frameRates.follow();
  await step.generate();
  expect(gate()).toBe('probe-error');
  // Leaves /1.mp4, whose rate is known, so the gate can return to idle without another press.
  flow.footage.changeFiles(clips(2).slice(1));
  await vi.waitFor(() => expect(gate()).toBe('idle'));
  stop();
});

test('clips that come while the song is heard are waited for', async () => {
  const { flow, step, gate } = openStep({});
  const { songAnalyses } = flow.film.getState();
  // The promise's executor runs at once and puts its resolver here, so the test decides when the
  // song has been heard.
  let hear = (_analyses: typeof songAnalyses) => {};
  vi.spyOn(flow.music, 'analyse').mockReturnValue(
    new Promise((heard) => {
      hear = heard;
    }),
  );
  const stop = flow.frameRates.follow();
  const generating = step.generate();
  // Generate must have got as far as the song before the files change, or the third clip would
  // simply be part of the first look.
  await vi.waitFor(() => expect(gate()).not.toBe('idle'));
  flow.film.setState({ files: clips(3) });
  hear(songAnalyses);
  await generating;
  expect(gate()).toBe('idle');
  stop();
});

test('a song that takes the place of the one that is heard is waited for', async () => {
  const { flow, step, gate } = openStep({});
  const other = { ...SONG, path: '/other.mp3' };
  // Replaced for one call: the song changes while the first is being heard, and that call ends
  // with null. A later call reaches the real method.
  vi.spyOn(flow.music, 'analyse').mockImplementationOnce(async () => {
    // The new song takes over the old analysis under its own path, so it has the same tempo and
    // passes the gate.
    const [heard] = Object.values(flow.film.getState().songAnalyses);
    flow.film.setState({ songs: [other], songAnalyses: { [other.path]: heard } as never });
    return null;
  });
  await step.generate();
  expect(gate()).toBe('idle');
});

test('clips without a section are asked for, once they are scanned', async () => {
  // The null replaces the default scan. As long as the scan is not there, Generate starts it and
  // does not ask for tags yet.
  const unscanned = openStep({ files: clips(2, null), dupScan: null });
  await unscanned.step.generate();
  expect(unscanned.scan).toHaveBeenCalledWith({ retry: true });
  expect(unscanned.step.state.getState().asksForTags).toBe(false);
  const { step, isOrdered } = openStep({ files: clips(2, null) });
  await step.generate();
  expect([step.state.getState().asksForTags, isOrdered()]).toEqual([true, false]);
});

test('cuts that are asked for at the last moment may still need other footage', async () => {
  const { flow, step, gate, isOrdered } = openStep({ preflightContract: null });
  const contract = smallContract();
  // One shot over the whole four seconds in place of the two of the default cuts.
  contract.slots = [{ start: 0, end: 4, section: 'party', opening_slot: true }];
  // The stub has to store the cuts as well as return them, since other parts read them from the
  // film.
  vi.spyOn(flow.cutMap, 'ensureContract').mockImplementation(async () => {
    flow.film.setState({ preflightContract: contract });
    return contract;
  });
  await step.generate();
  expect([gate(), isOrdered()]).toEqual(['blocked', false]);
});

test('a film that is made already is shown, whatever has happened to its files', async () => {
  const review = { tovix_edit: {}, song_contract: smallContract() };
  // The snapshot agrees with the tags of the two default clips, so the film that was made still
  // fits them.
  const boardAssignmentSnapshot = { '/0.mp4': 'party', '/1.mp4': 'party' };
  const { step, film, scan } = openStep(
    { review, boardAssignmentSnapshot, cloudJobId: 'job_1' },
    { missing: ['/0.mp4'] },
  );
  await step.generate();
  // The step is looked at instead of the order, because a film that is already made is just
  // opened, even with a clip missing.
  expect(stepOf(film())).toBe('grid');
  expect(scan).not.toHaveBeenCalled();
});
