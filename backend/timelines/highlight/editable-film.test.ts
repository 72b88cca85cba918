/*
 * Runs the whole export as the page would ask for it, with real generated media and a temporary
 * application folder, and reads the files that are written. The desktop's reveal function and the
 * system's open command are replaced by ones that note their calls, so no window appears. The film
 * and the folders are shared between the tests, and each test adds the editor and whatever else it
 * changes.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { testApplication } from '../../../tests/support/application.ts';
import { makeMedia, tone, video } from '../../../tests/support/media.ts';
import { placePrograms } from '../../../tests/support/programs/index.ts';
import { readXmeml } from '../../../tests/support/read-timeline.ts';
import { xmemlFaults } from '../../../tests/support/xmeml-structure.ts';
import { elementsOf, parseXml, textAt } from '../../../tests/support/xml.ts';
import { probeMedia } from '../../tools/probe-media.ts';
import { type EditableFilmRequest, openEditableFilm } from './editable-film.ts';

const revealed: string[] = [];
const app = testApplication();
app.desktop.revealPath = async (path) => {
  revealed.push(path);
};
afterAll(app.remove);

/**
 * Put on the search path, this open is the one the application finds; it keeps the arguments it
 * was called with.
 */
const programs = placePrograms(join(app.folders.application, 'bin'), 'open');
vi.stubEnv('PATH', programs.searchPath);

let film: Omit<EditableFilmRequest, 'editor'>;
beforeAll(async () => {
  // The date in the folder's name comes back at the front of the export's title.
  const footage = join(app.folders.application, 'Wedding 14.06.2025');
  mkdirSync(footage);
  const [clip, song] = await Promise.all([
    makeMedia(footage, 'C0001.mov', ...tone(6), ...video(6), '-c:a', 'pcm_s16le'),
    makeMedia(footage, 'song & choir.mp3', ...tone(10)),
  ]);
  // The second clip is flagged, which the Final Cut test expects to find as exactly one marker.
  film = {
    clips: [
      { file: clip, inSec: 1, duration: 2, outSec: 3 },
      { file: clip, inSec: 3, duration: 2, outSec: 5, flagged: true },
    ],
    songs: [{ path: song, inSec: 0.5, outSec: 4.5 }],
    round: 2,
  };
});

test('without the editor the timeline is shown, with its sound in a folder beside it', async () => {
  // Both start before either has written its file, so the names must be claimed in a way that
  // holds for parallel runs.
  const results = await Promise.all([
    openEditableFilm(app, { ...film, editor: 'premiere' }),
    openEditableFilm(app, { ...film, editor: 'premiere' }),
  ]);
  // A failed export puts its error text into the list, so the comparison below shows the reason.
  // After sorting, the copy with (2) comes first, because a space sorts before a dot.
  const files = results.map((result) => (result.ok ? result.file : result.error)).sort();
  // Exports at the same time keep out of each other's way.
  const title = '14.06.2025 - Highlights - Round 2';
  expect(files.map((file) => basename(file))).toEqual([`${title} (2).xml`, `${title}.xml`]);
  expect(results[0]).toEqual({ ok: true, manual: true, file: expect.any(String) });
  expect(revealed.toSorted()).toEqual(files);

  const sounds = files.map((file) => {
    const text = readFileSync(file, 'utf8');
    // Only the file name gets the number; the sequence inside keeps the plain title in both.
    expect(textAt(parseXml(text), 'sequence', 'name')).toBe(title);
    const { cuts } = readXmeml(text);
    // Two pictures, their two muted camera sounds, then the song once for each of its channels.
    // The song starts at 0 though the film takes it from 0.5, as the sound file beside the
    // timeline holds only the part in use.
    expect(cuts).toMatchObject([
      { start: 0, end: 2, sourceIn: 1 },
      { start: 2, end: 4, sourceIn: 3 },
      { isMuted: true },
      { isMuted: true },
      { start: 0, end: 4, sourceIn: 0 },
      { start: 0, end: 4, sourceIn: 0 },
    ]);
    const song = cuts.at(-1);
    return song?.file ?? '';
  });
  expect(sounds.map((file) => basename(dirname(file)))).toEqual([
    `${title} - Audio (2).media`,
    `${title} - Audio.media`,
  ]);
  const { streams, format } = await probeMedia(sounds[0] ?? '', ['-show_streams', '-show_format']);
  expect(streams).toMatchObject([{ codec_name: 'pcm_s16le', sample_rate: '48000', channels: 2 }]);
  // The part from 0.5 to 4.5 of the song.
  expect(Number(format.duration)).toBeCloseTo(4, 2);
});

test('the editor that is there gets the timeline', async () => {
  // An empty folder of this name is enough for the editor to count as installed.
  const application = join(app.folders.applications, 'Final Cut Pro.app');
  mkdirSync(application, { recursive: true });
  const chapter = { name: '14.06.2025 - First dance - Round 7', label: 'First dance' };
  // The given name is used whole as the file name, in place of the title made from folder and
  // round.
  const named = { ...film, round: undefined, ...chapter };
  const result = await openEditableFilm(app, { ...named, editor: 'fcp' });
  const file = join(app.folders.userData, 'exports', `${named.name}.fcpxml`);
  expect(result).toEqual({ ok: true, opened: true, file });
  // The call may be noted only after the export has returned, hence the wait.
  await vi.waitFor(() =>
    expect(programs.stateOf('open').opened).toEqual(['-a', application, file]),
  );
  expect(elementsOf(parseXml(readFileSync(file, 'utf8')), 'marker')).toHaveLength(1);
});

test('a documentary comes before the film, with its recorder, its music and its camera', async () => {
  const folder = app.folders.application;
  const [camera, recorder, music, speech] = await Promise.all([
    makeMedia(folder, 'vows.mov', ...tone(6), ...video(6), '-c:a', 'pcm_s16le'),
    makeMedia(folder, 'recorder.wav', ...tone(9)),
    makeMedia(folder, 'calm.mp3', ...tone(5)),
    makeMedia(folder, 'speeches.mp4', ...tone(4), ...video(4)),
  ]);
  // No sound file is made at this path; its name leads to the sync file, vows-synced.json.
  const audioPath = join(folder, 'vows-synced.wav');
  const ranges = [{ start: 1, end: 4 }];
  const documentary = {
    path: speech,
    duration: 4,
    plan: { music, clips: [{ path: camera, audioPath, text: 'I do', ranges }] },
    breaths: [{ afterClip: 0, shots: [{ file: camera, start: 0, dur: 1 }] }],
  };
  const open = () => openEditableFilm(app, { ...film, documentary, round: 4, editor: 'premiere' });
  // First without the sync file: the export must fail and name what it lacks. The same request
  // then succeeds once the file is written.
  await expect(open()).rejects.toThrow('vows-synced.json');

  const match = { start: 0, end: 9, offset: 2, recorder };
  const sync = { originalPath: camera, matches: [match] };
  writeFileSync(join(folder, 'vows-synced.json'), JSON.stringify(sync));
  const result = await open();
  // If the export failed, reading its error text as a path throws with that text in the message.
  const text = readFileSync(result.ok ? result.file : result.error, 'utf8');
  expect(xmemlFaults(text)).toEqual([]);
  const { cuts, length } = readXmeml(text);
  // Three seconds of speech, one of the shot after it and four of the film.
  expect(length).toBe(8);
  const heard = cuts.filter(({ isMuted }) => !isMuted);
  // The first four rows are pictures, which are not muted either. A file with two channels appears
  // twice. The music of about five seconds starts again some 1.25 before its end and runs to 6,
  // two seconds into the film's song.
  expect(heard.map(({ file, start, end }) => [basename(file), start, end])).toEqual([
    ['vows.mov', 0, 3],
    ['vows.mov', 3, 4],
    ['C0001.mov', 4, 6],
    ['C0001.mov', 6, 8],
    ['vows.mov', 0, 3],
    ['recorder.wav', 0, 3],
    ['recorder.wav', 0, 3],
    // The music begins again, and goes on until the song has come.
    ...Array(2).fill(['3-calm.wav', 0, 5]),
    ...Array(2).fill(['4-calm.wav', 3.8, 6]),
    ...Array(2).fill(['2-song & choir.wav', 4, 8]),
  ]);
});

// The message names only the file, without its folder.
test('a song that is gone ends the export with a word on it', async () => {
  const songs = [{ path: '/gone/song.mp3', inSec: 0, outSec: 4 }];
  await expect(openEditableFilm(app, { ...film, songs, editor: 'premiere' })).rejects.toThrow(
    'Cannot read original media: song.mp3. Reconnect the source and export again.',
  );
});
