/*
 * Drives a script from its stored state up and checks what is then listed, selected, planned and
 * played. Project storage, the documentary request and the desktop bridge are replaced in memory,
 * while `open` builds a real store and script over them. `map`, `files`, `stored` and the
 * service's answer are shared by all helpers and set anew before each test. Because `stored`
 * outlives a script, closing one and calling `open` again acts as a restart. `settle` lets pending
 * promises finish before a check.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { SpeechClip, TimeSpan } from '../../../common/films/documentary.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import { spokenFile, spokenMap } from '../../../tests/support/spoken-film.ts';
import { followFiles } from '../../film/model/moved-files.ts';
import { noteReplaced } from '../../media/replaced-files.ts';
import type { DocumentarySpeechResult } from '../model/excerpts.ts';
import { toggleSoundType } from '../model/sound-types.ts';
import { isWordIn } from '../model/words.ts';
import type { StoredScript } from '../stored-script.ts';
import { waitingClips } from './model/lists.ts';
import type { GivenFilm } from './script.ts';

/**
 * Vitest lifts `vi.mock` above the other code, so what its factories use has to be made in
 * `vi.hoisted` to exist by then. `answer` is null until `propose` or a test sets it.
 */
const { kept, service } = vi.hoisted(() => ({
  kept: new Map<string, string>(),
  service: { answer: null as unknown as () => Promise<DocumentarySpeechResult> },
}));
vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    readItem: async (key: string) => kept.get(key) ?? null,
    writeItem: async (key: string, value: string) => void kept.set(key, value),
  },
}));
vi.mock('../requests/request-documentary.ts', () => ({
  // Looks `answer` up at each call, so a test can replace it after the modules have been loaded.
  requestDocumentary: () => service.answer(),
}));

const actions = await import('./actions.ts');
const { createScript } = await import('./script.ts');
const { chooseTypes, createScriptStore } = await import('../stored-script.ts');

/**
 * The checks count on one word a second, each lasting 0.8 s: 'It' is the fourth word, so 'It
 * rained.' runs from 3 to 4.8, and 'He' from 7 to 7.8.
 */
const SAID = 'I met him. It rained. We danced. He cried.';
let run = 0;
let map: SpokenMap;
let files: FootageFile[];
/** As it is written down. */
let stored: Partial<StoredScript>;

/** Each utterance is proposed by itself. */
const propose = (...utterances: number[]) => {
  const runs = (places: number[]) =>
    places.map((place) => ({ source: 0, first: place, last: place }));
  // All four utterances stay eligible whatever is proposed, so propose(1, 3) gives two excerpts
  // but leaves 0 and 2 usable.
  service.answer = async () => ({ excerpts: runs(utterances), eligible: runs([0, 1, 2, 3]) });
};

beforeEach(() => {
  kept.clear();
  stored = {};
  // Answers are kept for as long as the page lives.
  const path = `/film-${++run}.mp4`;
  map = spokenMap([spokenFile(path, SAID)]);
  files = [{ path, name: 'film' }];
  vi.stubGlobal('window', {
    desktopBridge: {
      // Returns the ranges themselves where a file path is expected. With the prefix added below,
      // a preview's address tells what it was cut from, such as media:[{"start":3,"end":4.8}].
      documentaryPreview: async ({ ranges }: { ranges: unknown }) => JSON.stringify(ranges),
      pathToFileUrl: async (file: string) => `media:${file}`,
    },
  });
  // 'He cried.' is left out by default, so tests have eligible speech that is not yet in the
  // script.
  propose(0, 1, 2);
});

/**
 * A timer fires only after the promise callbacks already queued. Under fake timers this would not
 * resolve by itself, so those tests run the timers instead.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve));

/**
 * The order matters: the stored script is loaded before the script is made, and the film is given
 * before `script.open`, which reads it at once. The wait at the end lets the service's answer
 * arrive.
 */
const open = async (film: Partial<GivenFilm> = {}) => {
  const keeping = createScriptStore({
    kept: { set: (value) => (stored = JSON.parse(JSON.stringify(value))) },
    read: async () => stored,
    rendered: () => null,
  });
  await keeping.load();
  const script = createScript(keeping);
  const told: string[] = [];
  // Holds `map` and `files` as they are at this moment. A test that assigns them later has to pass
  // them to `give`, whose argument wins over `film`, which wins over these.
  const usual: GivenFilm = { map, status: 'done', files, types: ['Vows'], soundEnabled: true };
  const give = (changes: Partial<GivenFilm> = {}) => script.give({ ...usual, ...film, ...changes });
  give();
  const close = script.open((said) => told.push(said));
  await settle();
  const texts = (clips: { text: string }[]) => clips.map(({ text }) => text);
  return {
    ...{ script, keeping, told, give, close },
    // Looks the place up at the time of the call: after a clip is moved or sent back, the same
    // number may mean another clip.
    clip: (place: number) => {
      const found = script.lists.getState().list[place];
      if (!found) throw new Error(`There is no clip ${place}.`);
      return found;
    },
    listed: () => texts(script.lists.getState().list),
    selected: () => texts(script.lists.getState().selected),
    plan: () => stored.plan?.clips ?? [],
  };
};

test('what is proposed first is selected, what comes later only listed', async () => {
  let answer = (_result: DocumentarySpeechResult) => {};
  // The answer is held back so that the state while the service is being asked can be checked:
  // nothing stored as a script yet, and 'preparing' told.
  service.answer = () => new Promise((resolve) => (answer = resolve));
  const first = await open();
  expect(stored.script ?? null).toBeNull();
  expect(first.told.at(-1)).toBe('preparing');
  const runs = [0, 1].map((place) => ({ source: 0, first: place, last: place }));
  answer({ excerpts: runs, eligible: runs });
  await settle();
  expect(first.selected()).toEqual(['I met him.', 'It rained.']);
  expect(first.told.at(-1)).toBe('done');
  first.close();

  propose(1, 3);
  const later = await open({ types: ['Speeches'] });
  // The last plan had it.
  const kept = 'I met him.';
  // 'It rained.' is proposed again and stays selected, 'He cried.' is new and only listed, and 'I
  // met him.' is no longer proposed but stays because it was selected.
  expect(later.listed()).toEqual(['It rained.', 'He cried.', kept]);
  expect(later.selected()).toEqual(['It rained.', kept]);
  expect(stored.plan).toMatchObject({ types: ['Speeches'], clips: [{}, {}] });
});

test('that the film has speech of another type is known until its user has chosen again', async () => {
  const first = await open();
  first.keeping.change(() => ({ types: ['Vows'] }));
  first.keeping.change(chooseTypes(['Speeches']));
  first.close();
  propose(1, 3);
  const { script, clip } = await open({ types: ['Speeches'] });
  expect(stored.selectedFor).toBe('Vows');
  const waiting = () => waitingClips(script.lists.getState()).map(({ text }) => text);
  expect(waiting()).toEqual(['He cried.']);
  // Selecting by hand counts as choosing again: a recorded change clears `selectedFor`, and with
  // it nothing waits any more.
  actions.toggle(script, clip(1));
  expect(waiting()).toEqual([]);
  expect(stored.selectedFor).toBeUndefined();
});

test('speech that is asked for before the film’s own is read is not taken for a second press', async () => {
  let read = (_script: Partial<StoredScript>) => {};
  const keeping = createScriptStore({
    kept: { set: () => {} },
    read: () => new Promise((resolve) => (read = resolve)),
    rendered: () => null,
  });
  const { types } = keeping.state.getState();
  // The choice is made while `read` is still pending. Repeated as a toggle on the types that are
  // read, it would find 'Speeches' there and take it out.
  keeping.change(chooseTypes(toggleSoundType(types, 'Speeches', ['Speeches'])));
  read({ types: ['Speeches'] });
  await settle();
  expect(keeping.state.getState().types).toEqual(['Speeches']);
});

test('no plan is made of a change while nobody knows what may be used', async () => {
  const first = await open();
  const plan = first.plan();
  first.give({ soundEnabled: false, types: ['Speeches'] });
  // The script changes at once, but the plan keeps its three clips while sound is off. Only when
  // the options are known again does it follow, with 3 - 1 = 2 clips.
  actions.toggle(first.script, first.clip(0));
  expect(first.plan()).toEqual(plan);
  expect(first.told.at(-1)).toBe('idle');
  propose(0, 1, 2);
  first.give({ types: ['Speeches'] });
  await settle();
  expect(first.plan()).toHaveLength(2);
});

type Showing = Awaited<ReturnType<typeof open>>;
const REMOVED = { x: 4, y: 5, hidden: true };

/**
 * Expects 'I met him.' in first place and drops its middle word. `words` stays whole, because
 * `wordIndices` 0 and 2 point into it; the ranges hold one span for each word kept.
 */
const shortenFirst = ({ script, clip }: Showing) => {
  const { words, ...whole } = clip(0);
  const ranges = [words[0], words[2]].map((word) => ({ start: 0, end: 0, ...word }));
  actions.shorten(script, { ...whole, words, text: 'I him.', ranges, wordIndices: [0, 2] });
};

const addWords = ({ script }: Showing) => {
  // A single word of the sentence that is not proposed by default, with a fixed id by which a test
  // can find the clip again.
  const clip = { path: map.files[0]?.path ?? '', text: 'He', start: 7, end: 7.8 };
  actions.addFromTranscript(script, { ...clip, id: 'he', ranges: [{ start: 7, end: 7.8 }] });
};

/** What is done to a script of three clips, and what is then in the film. */
const changes: [string, (showing: Showing) => void, string[]][] = [
  ['a clip is left out', ({ script, clip }) => actions.toggle(script, clip(1)), ['I', 'We']],
  ['a clip is shortened', shortenFirst, ['I him.', 'It', 'We']],
  [
    'a clip goes back to the transcript',
    ({ script, clip }) => actions.sendBack(script, clip(0)),
    ['It', 'We'],
  ],
  [
    'a clip is moved by keys',
    ({ script, clip }) => actions.moveByKey(script, clip(0).id, 1),
    ['It', 'I', 'We'],
  ],
  ['words are added', addWords, ['I', 'It', 'We', 'He']],
  [
    'a whole file goes back',
    ({ script }) => actions.resetTranscript(script, map.files[0]?.path ?? '', { x: 1, y: 2 }),
    [],
  ],
  [
    'a card of the transcript is removed',
    ({ script }) => script.change((all) => ({ ...all, transcriptPositions: { a: REMOVED } })),
    ['I', 'It', 'We'],
  ],
];

test.each(changes)('%s, undone, redone, and there after a restart', async (_what, act, film) => {
  const first = await open();
  const before = first.script.state.getState();
  act(first);
  // Compares first words only, unless the expected text has a space: 'It rained.' is checked as
  // 'It', but 'I him.' in full, since its first word would not show the cut.
  const starts = (texts: string[]) =>
    texts.map((text, place) => (film[place]?.includes(' ') ? text : text.split(' ')[0]));
  expect(starts(first.selected())).toEqual(film);
  const after = first.script.state.getState();
  expect(after).not.toEqual(before);
  first.script.step('undo');
  // `toBe` asks for the very object that was recorded, not an equal copy.
  expect(first.script.state.getState()).toBe(before);
  first.script.step('redo');
  // Closing clears the undo steps, so both directions are tried before it. What was redone is what
  // the next opening reads.
  first.close();

  const again = await open();
  expect(starts(again.selected())).toEqual(film);
  // `after` takes the same trip through JSON as the stored script, so its undefined fields do not
  // count as lost. `returned` is not compared.
  const { returned, ...choices } = JSON.parse(JSON.stringify(after));
  expect(again.script.state.getState()).toMatchObject(choices);
  expect(again.plan()).toHaveLength(film.length);
});

test('a clip can be restored that was shortened before the service proposed others', async () => {
  const first = await open();
  shortenFirst(first);
  first.close();
  propose(3);
  const { script, clip, listed } = await open({ types: ['Speeches'] });
  expect(listed()).toEqual(['He cried.', 'I him.', 'It rained.', 'We danced.']);
  // Sentence 0 is no longer among the proposals here, so its whole text has to come back without
  // them.
  actions.restore(script, clip(1).id);
  expect(listed()[1]).toBe('I met him.');
});

/** As another transcript of the same sound has it. */
const hearAgain = (later: number) => {
  // Start and end move by the same amount, so lengths stay; a file without words or utterances
  // gets an empty list.
  const move = <Spoken extends TimeSpan>(spoken: Spoken[] = []) =>
    spoken.map((one) => ({ ...one, start: one.start + later, end: one.end + later }));
  // Builds on the current `map`, so shifts add up: after two calls with 0.06 the words lie 0.12 s
  // later than at first.
  map = {
    ...map,
    signature: `${map.signature} again`,
    files: map.files.map((file) => ({
      ...file,
      words: move(file.words),
      utterances: move(file.utterances),
    })),
  };
};

test.each([-0.06, 0.06])(
  'words that are timed anew by %d s stay as they are in the script',
  async (later) => {
    const first = await open();
    shortenFirst(first);
    const before = first.plan();
    hearAgain(later);
    // More footage came while the script was open.
    first.give({ map });
    await settle();
    // The plan keeps the times it had and does not follow the shifted words.
    expect(first.plan()).toEqual(before);
    first.close();
    hearAgain(later);
    const { plan, clip, script } = await open();
    expect(plan()).toEqual(before);
    // Reads the newest map at the ranges of the plan. For the shortened clip that must give 'I
    // him.', so neither may 'met' slip in nor a kept word fall out through the shift.
    const heard = ({ ranges }: SpeechClip) =>
      map.files[0]?.words?.filter((word) => ranges.some((range) => isWordIn(word, range)));
    for (const spoken of plan())
      expect(
        heard(spoken)
          ?.map(({ text }) => text)
          .join(' '),
      ).toBe(spoken.text);
    const place = script.lists.getState().list.findIndex(({ text }) => text === 'I him.');
    expect(clip(place).words.map(({ text }) => text)).toEqual(['I', 'met', 'him.']);
  },
);

test('footage that was found elsewhere keeps its script, and what can be taken back of it', async () => {
  const first = await open();
  shortenFirst(first);
  actions.moveByKey(first.script, first.clip(0).id, 1);
  const texts = first.selected();
  const [{ path = '' } = {}] = map.files;
  const moved = followFiles(new Map([[path, '/archive/film.mp4']]));
  first.keeping.moveFiles(moved);
  // The film that was given still has the old path at this point, and the plan must not lose its
  // clips in between.
  expect(first.plan()).toHaveLength(3);
  [map, files] = [moved({ ...map, signature: 'moved' }), moved(files)];
  first.give({ map, files });
  await settle();
  expect(first.selected()).toEqual(texts);
  expect(new Set(first.plan().map((clip) => clip.path))).toEqual(new Set(['/archive/film.mp4']));
  // Two steps, the move by key and the shortening, were recorded under the old path and have to
  // work under the new one.
  first.script.step('undo');
  first.script.step('undo');
  expect(first.selected()).toEqual(['I met him.', 'It rained.', 'We danced.']);
});

test('a clip is heard from the recorder that was chosen after it', async () => {
  const first = await open();
  addWords(first);
  first.close();
  const [file] = map.files;
  if (file) map = { ...map, signature: 'recorded', files: [{ ...file, audioPath: '/bed.m4a' }] };
  const { plan } = await open();
  // Three proposed clips and the added word: clips from the transcript take the recorder's sound
  // too.
  expect(plan()).toHaveLength(4);
  for (const clip of plan()) expect(clip.audioPath).toBe('/bed.m4a');
});

test('speech of the transcript can be shortened though a recorder understands it differently', async () => {
  const first = await open();
  addWords(first);
  first.close();
  map = {
    ...map,
    files: map.files.map((file) => ({
      ...file,
      audioPath: '/rec.wav',
      words: file.words?.map((word) => (word.text === 'He' ? { ...word, text: 'Eve' } : word)),
    })),
  };
  const { script } = await open();
  const added = script.lists.getState().list.find(({ id }) => id === 'he');
  // The clip takes the new sound file but keeps its own word 'He', although the map now has 'Eve'
  // at that time.
  expect(added).toMatchObject({ text: 'He', audioPath: '/rec.wav', words: [{ text: 'He' }] });
});

test('a sentence that the script holds or held is not listed again when a recorder hears it elsewhere', async () => {
  const first = await open();
  actions.sendBack(first.script, first.clip(0));
  const before = first.listed();
  first.close();
  // Shifts both ends by 0.06 s, so no sentence can be recognised by equal times.
  const later = (span: TimeSpan) => ({ ...span, start: span.start + 0.06, end: span.end + 0.06 });
  const heard = map.files.map((file) => ({
    ...file,
    audioPath: '/bed.m4a',
    utterances: file.utterances?.map((spoken) => ({ ...spoken, ...later(spoken) })),
    words: file.words?.map((word) => ({ ...word, ...later(word) })),
  }));
  map = { ...map, signature: 'recorded', files: heard };
  // All four are proposed, also the one sent back and the two still in the script; only 'He
  // cried.' may join the list.
  propose(0, 1, 2, 3);
  const again = await open();
  expect(again.listed().toSorted()).toEqual([...before, 'He cried.'].toSorted());
  expect(again.selected()).toEqual(before);
  const [removed] = again.script.lists.getState().selected;
  if (removed) actions.sendBack(again.script, removed);
  expect(again.listed().toSorted()).toEqual([...before.slice(1), 'He cried.'].toSorted());
});

test('no speech is heard from another wedding’s clip that took the place of its own', async () => {
  const { script, clip } = await open();
  noteReplaced(new Set([clip(0).path]));
  actions.togglePlaying(script, clip(0));
  await settle();
  // Put back before the check, so that a failing one leaves no path noted for later tests.
  noteReplaced(new Set());
  const { clip: heard, notice } = script.playing.state.getState();
  expect([heard, notice]).toEqual([null, 'Clip unavailable.']);
});

test('of two clips that are played quickly the second is heard', async () => {
  const { script, clip } = await open();
  const { playing } = script;
  const heard: unknown[] = [];
  // Notes each clip that the player holds, however briefly, so the first clip would show up even
  // if the second replaced it at once.
  playing.state.subscribe(({ clip: held }) => held && heard.push(held.id));
  actions.togglePlaying(script, clip(0));
  actions.togglePlaying(script, clip(1));
  await settle();
  expect(heard).toEqual([clip(1).id]);
  expect(playing.state.getState().clip).toMatchObject({ start: 3, end: 4.8, autoplay: true });

  // A clip that is gone by then fails nobody.
  actions.sendBack(script, clip(1));
  playing.fail();
  expect(playing.state.getState()).toMatchObject({ clip: null, notice: '' });
  script.step('undo');
  actions.togglePlaying(script, clip(1));
  await settle();

  // This page cannot show what the camera wrote.
  playing.fail();
  await settle();
  // The preview holds nothing but the clip's ranges, so it starts at 0 where the camera's file
  // started at 3.
  const preview = { url: 'media:[{"start":3,"end":4.8}]', start: 0, autoplay: true };
  expect(playing.state.getState().clip).toMatchObject(preview);
  // The preview was the second attempt; when it fails too, the clip is given up and the notice
  // appears.
  playing.fail();
  expect(playing.state.getState()).toMatchObject({ clip: null, notice: 'Clip unavailable.' });
});

test('a clip is open before it is played; one that the pointer only crossed stays closed', async () => {
  const { script, clip } = await open();
  const { playing } = script;
  const opened: unknown[] = [];
  playing.state.subscribe(({ ready: [newest] }) => opened.push(newest?.id));
  // Not awaited, so the second approach overtakes it while it is still under way.
  const crossed = playing.approach(clip(0));
  await Promise.all([crossed, playing.approach(clip(1))]);
  expect(opened).toEqual([clip(1).id]);

  // What is pressed is what was opened: another address or place would be opened anew.
  const [ready] = playing.state.getState().ready;
  actions.togglePlaying(script, clip(1));
  await settle();
  const { url, start } = ready ?? {};
  expect(playing.state.getState().clip).toMatchObject({ url, start, autoplay: true });
});

test('of the clips whose Play is in sight a few are open, until it is out of sight', async () => {
  const { script, clip } = await open();
  // Switched on only after `open`, whose `settle` needs the real timer.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { playing } = script;
  const ready = () => playing.state.getState().ready.map(({ id }) => id);
  const offered = ['a', 'b', 'c', 'd'].map((id) => ({ ...clip(0), id }));
  const withdraw = offered.map((one) => playing.offer(one));
  await vi.runAllTimersAsync();
  // Three are held open, newest first, and 'd' waits. Withdrawing 'a' frees a place, which gives
  // d, c, b.
  expect(ready()).toEqual(['c', 'b', 'a']);
  withdraw[0]?.();
  await vi.runAllTimersAsync();
  expect(ready()).toEqual(['d', 'c', 'b']);
  // 'a' is withdrawn a second time here, which has to do no harm.
  for (const end of withdraw) end();
  await vi.runAllTimersAsync();
  expect(ready()).toEqual([]);
});

test('a clip of which words were cut is heard without a halt the first time it is played', async () => {
  const { script, clip } = await open();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { playing } = script;
  const ranges = [
    { start: 0, end: 1 },
    { start: 2, end: 3 },
  ];
  const cut = { ...clip(0), ranges };
  playing.offer(cut);
  await vi.runAllTimersAsync();
  const url = `media:${JSON.stringify(ranges)}`;
  expect(playing.state.getState().ready).toMatchObject([{ url }]);
  await playing.load(cut, true);
  // The two ranges last 1 s each and are joined in the preview, so it ends at 2, not at 3. The
  // address is the one made ready by `offer`.
  expect(playing.state.getState().clip).toMatchObject({ url, start: 0, end: 2 });
});

test('the empty monitor shows the clip under the pointer; one of the script keeps its place', async () => {
  const { script, clip } = await open();
  const { playing, view } = script;
  const shown = () => playing.state.getState().clip?.id;
  const point = async (path: string) => {
    actions.showPointed(script, { path, name: 'a', duration: 60 });
    await settle();
  };
  // Without a monitor, pointing at a clip loads nothing.
  view.setState({ hasMonitor: false });
  await point('/day/a.mp4');
  expect(shown()).toBeUndefined();
  view.setState({ hasMonitor: true });
  await point('/day/a.mp4');
  await point('/day/b.mp4');
  expect(shown()).toBe('/day/b.mp4');
  actions.togglePlaying(script, clip(0));
  await settle();
  await point('/day/a.mp4');
  expect(shown()).toBe(clip(0).id);
});

test('out of sight no clip plays on, and the monitor comes back with it', async () => {
  const { script, clip } = await open();
  const { playing, view } = script;
  const { id } = clip(0);
  // Flips the report as a real player would, so pausing and resuming can be read from it.
  const toggle = () => playing.report.setState((report) => ({ playing: !report.playing }));
  playing.control.current = { toggle };
  view.setState({ hasMonitor: true });
  playing.report.setState({ id, playing: true });
  actions.toggleMonitor(script);
  expect([view.getState().hasMonitor, playing.report.getState().playing]).toEqual([false, false]);
  actions.togglePlaying(script, clip(0));
  expect([view.getState().hasMonitor, playing.report.getState().playing]).toEqual([true, true]);

  // Its preview is still being made.
  actions.togglePlaying(script, clip(1));
  // Hidden while the second clip is still loading: it arrives afterwards, but with `autoplay`
  // false, so it does not start unseen.
  actions.toggleMonitor(script);
  await settle();
  expect(playing.state.getState().clip).toMatchObject({ id: clip(1).id, autoplay: false });
});
