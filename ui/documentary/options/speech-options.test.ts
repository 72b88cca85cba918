/*
 * Runs a film's speech options from the inputs given to the state they publish, while storage,
 * disk and service are answered from plain maps and records. A film is opened first, which sets up
 * those answers, and is then given to new speech options until their state is ready. What is
 * remembered of maps and proposals outlives a single test, so films differ in signature and map
 * path. The tests follow the words from reel time to file time, the recorders, a reel that failed,
 * and two ways back from an error.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { ReelManifestRow } from '../../../common/bridge/scans.ts';
import type { SoundType } from '../../../common/films/documentary.ts';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { spokenFile, spokenMap } from '../../../tests/support/spoken-film.ts';

/**
 * The mock's factory is lifted above the imports, so the map it closes over has to be hoisted too.
 * It is not emptied between tests: the record keys hold the film's signature, and that keeps films
 * apart.
 */
const { kept } = vi.hoisted(() => ({ kept: new Map<string, string>() }));
vi.mock('../../projects/storage/tovix-project-storage.ts', () => ({
  tovixProjectStorage: {
    readItem: async (key: string) => kept.get(key) ?? null,
    writeItem: async (key: string, value: string) => void kept.set(key, value),
  },
}));

/**
 * Loaded only once the storage is mocked, since this module pulls it in through the speech
 * excerpts.
 */
const { createSpeechOptions } = await import('./speech-options.ts');
type State = ReturnType<ReturnType<typeof createSpeechOptions>['state']['getState']>;

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Five seconds of a file from its second 10 on. A word at reel second 6 in a row that starts at 5
 * therefore lies at 10 + (6 - 5) = 11 in the file.
 */
const row = (path: string, reelStart: number): ReelManifestRow => ({
  ...{ path, name: path, tag: '', fingerprint: path, sourceStart: 10 },
  ...{ reelStart, duration: 5, sourceDuration: 60 },
});

/** Words of a reel, one a second. */
const transcript = (text: string) => ({
  words: text.split(' ').map((word, start) => ({ text: word, start, end: start + 0.5 })),
});

/**
 * Corrected maps are remembered by map path and proposals by signature. A number used twice would
 * hand one film the answers of another.
 */
let films = 0;

/** A film whose sound lies on two reels, the second file on both of them. */
const openFilm = () => {
  const mapPath = `/maps/${++films}.audio-map.json`;
  const disk = new Map<string, unknown>([
    [
      `${mapPath}.documentary-layout.json`,
      {
        reels: [
          { scanId: 'one', manifest: [row('/a', 0), row('/b', 5)] },
          { scanId: 'two', manifest: [{ ...row('/b', 0), sourceStart: 15 }] },
        ],
      },
    ],
  ]);
  const page = openCloudPage({
    readJsonFile: async (path) => disk.get(path) ?? null,
    // The corrected map is written under its signature and looked for under a name made from the
    // map path. Both start with the film's number here, so what is written is also what a later
    // look finds.
    audioScanWriteMap: async (name, content) => {
      disk.set(`/maps/${name}.audio-map.json`, JSON.parse(content));
      return { ok: true, path: name, size: content.length };
    },
  });
  const reels: Record<string, unknown> = {
    one: { status: 'done', result: transcript('we met in a bar and then we') },
    two: { status: 'done', result: transcript('danced all night.') },
  };
  // Source 1 is the second file sent, '/b'. Its utterances 0 to 1 reach from the end of the first
  // reel into the second, so the excerpt holds only if both reels were joined in order.
  const proposed = { excerpts: [{ source: 1, first: 0, last: 1 }], eligible: [] };
  // Transcripts are answered by the last part of their path, the scan id. The question itself
  // takes two steps: the POST gets an id, and the request after it gets the finished proposal.
  page.answers = ({ method, path }) => {
    if (path.startsWith('/veloran/audio-scan/result/')) return reels[path.split('/').at(-1) ?? ''];
    return method === 'POST' ? { id: path } : { status: 'done', result: proposed };
  };
  // 'Old.' must not show up in any expected words: the corrected map puts the reels' words in its
  // place.
  const heard = spokenMap([spokenFile('/a', 'Old.'), spokenFile('/b', 'Old.')]);
  const map: SpokenMap = { ...heard, signature: String(films), _mapPath: mapPath };
  const files = [
    { path: '/a', name: 'a' },
    { path: '/b', name: 'b' },
  ];
  return { page, disk, reels, map, files };
};

const read = async (
  { map, files }: Pick<ReturnType<typeof openFilm>, 'map' | 'files'>,
  isReady: (state: State) => boolean = ({ options }) => options !== null,
  types: SoundType[] = ['Vows'],
) => {
  // New options on every call, so a second read of one film shares nothing with the first but the
  // modules' memories and the kept records.
  const speech = createSpeechOptions();
  speech.give({ map, files, types });
  await vi.waitFor(() => expect(isReady(speech.state.getState())).toBe(true), { interval: 1 });
  return speech;
};

const wordsOf = ({ map }: State) =>
  map?.files.map(({ path, words }) => [path, words?.map(({ text, start }) => `${text} ${start}`)]);

test('words lie where they are spoken in their files, and are read and proposed once', async () => {
  const film = openFilm();
  const { state } = await read(film);
  expect(wordsOf(state.getState())).toEqual([
    ['/a', ['we 10', 'met 11', 'in 12', 'a 13', 'bar 14']],
    ['/b', ['and 10', 'then 11', 'we 12', 'danced 15', 'all 16', 'night. 17']],
  ]);
  const [option] = state.getState().options ?? [];
  expect(option).toMatchObject({ path: '/b', text: 'and then we danced all night.', start: 10 });
  // Counted after the first read is complete. The second read has the same map path, signature,
  // types and utterances, so neither transcripts nor proposals may be requested again.
  const calls = film.page.calls.length;
  const again = await read(film);
  expect(again.state.getState().options).toEqual(state.getState().options);
  expect(film.page.calls).toHaveLength(calls);
  // The map stays the same, but a shorter file list changes the footage key and starts a new load.
  // Options are null meanwhile, so an empty list proves that the answer came and its '/b' excerpt
  // was left out.
  again.give({ ...film, types: ['Vows'], files: film.files.slice(0, 1) });
  await vi.waitFor(() => expect(again.state.getState().options).toEqual([]), { interval: 1 });
});

test('a recorder is heard in place of its camera, also when it is another one later', async () => {
  const film = openFilm();
  const withRecorder = (bed: string): SpokenMap => ({
    ...film.map,
    _documentaryReplacement: {
      _transcript: { ...spokenMap([spokenFile(bed, `From ${bed}.`)]), _mapPath: `${bed}.json` },
      _origins: [{ path: bed, originalPath: '/a', name: 'a', duration: 60, matches: [] }],
      files: [{ ...spokenFile('/a', 'Merged.'), audioPath: bed }],
    },
  });
  // Both rounds use the same camera map, which is remembered. The bed's map has its own path and
  // no layout on the disk, so its words stay as given, and 'Merged.' gives way to them.
  for (const bed of ['/bed-1', '/bed-2']) {
    const { state } = await read({ ...film, map: withRecorder(bed) });
    const [first, second] = state.getState().map?.files ?? [];
    expect(first).toMatchObject({ path: '/a', audioPath: bed, words: [{}, { text: `${bed}.` }] });
    // '/b' has no recorder and keeps the cameras' words, three from each reel.
    expect(second?.words).toHaveLength(6);
  }
});

test('a reel that was given up leaves the speech of the others', async () => {
  const film = openFilm();
  film.reels.two = { status: 'failed' };
  // Only a partial map lets a failed reel count as unread; otherwise the whole load would fail.
  // '/a' keeps its five words and '/b' the three from the first reel.
  const { state } = await read({ ...film, map: { ...film.map, partial: true } });
  expect(wordsOf(state.getState())?.map(([, words]) => words?.length)).toEqual([5, 3]);
});

test('sound that could not be read is read again on request', async () => {
  const film = openFilm();
  const { two } = film.reels;
  // Any status but 'done' makes the transcript unavailable for a map that is not partial, so the
  // load ends in an error before a map is published.
  film.reels.two = { status: 'working' };
  const speech = await read(film, ({ error }) => error !== '');
  expect(speech.state.getState()).toMatchObject({ error: 'Sound unavailable', map: null });
  film.reels.two = two;
  speech.retry();
  await vi.waitFor(() => expect(speech.state.getState().options).toHaveLength(1), { interval: 1 });
});

test.each(['its words are read', 'speech is proposed'])(
  'after an outage while %s it is looked at again by itself',
  async (step) => {
    const film = openFilm();
    const answered = fetch;
    // The clock is faked before the end of the outage is worked out, so that both run on the same
    // time.
    vi.useFakeTimers();
    const back = Date.now() + 60_000;
    let isAway = false;
    vi.stubGlobal('fetch', async (url: string, options: RequestInit) => {
      // The outage begins with the first request of the step under test and then holds for every
      // address. Earlier steps get their answers, which places the failure in either the load or
      // the choice.
      isAway ||= url.includes(step === 'speech is proposed' ? '/documentary/speech' : '/result/');
      if (isAway && Date.now() < back) throw new TypeError('Failed to fetch');
      return answered(url, options);
    });
    const speech = createSpeechOptions();
    speech.give({ ...film, types: ['Vows'] });
    await vi.advanceTimersByTimeAsync(30_000);
    expect(speech.state.getState().error).toBe('Sound unavailable');
    // This brings the clock to 80 seconds, 20 past the end of the outage. Nobody calls retry: the
    // options have to start again by themselves and clear the error.
    await vi.advanceTimersByTimeAsync(50_000);
    expect(speech.state.getState()).toMatchObject({ error: '', options: [{ path: '/b' }] });
    speech.close();
  },
);
