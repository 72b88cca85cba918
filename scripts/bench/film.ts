/*
 * Measures how long the page is kept busy, in milliseconds rather than as a quotient. The first
 * row tags clips in a film of 500 on a bare page; the second walks the application from choosing
 * songs to the finished board and keeps the longest task met on the way. Each sets up a stage of
 * its own and removes it even after a failure. The lighter FFmpeg is put in place after the first
 * row and taken away after the second.
 */
import { linkSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { StoredFlow } from '../../common/films/flow.ts';
import { setStage, signIn } from '../../tests/app/harness.ts';
import { testToken } from '../../tests/support/application.ts';
import { openBarePage } from '../../tests/support/bare-page.ts';
import { scanOf } from '../../tests/support/film.ts';
import lightenFFmpeg from '../../tests/support/light-ffmpeg.ts';
import { makeMedia, video } from '../../tests/support/media.ts';
import { buildForPage } from '../../tests/support/page-bundle.ts';
import { longestPageTask } from '../../tests/support/page-tasks.ts';
import { buttonsOf, generateFilm, walkToTags } from '../../tests/support/walk-road.ts';
import { makeColourDay } from '../sample/colour-clips.ts';
import { makeSong } from '../sample/song.ts';
import { canSpeak, SPEECH_RATE, speak } from '../sample/voices.ts';
import { median, type Row } from './rows.ts';

/**
 * Half an hour, given once to the scan and once more to the wait for the board, not shared between
 * them.
 */
const LONGEST_ROAD_MS = 30 * 60_000;
const CLIPS = 500;
const CHANGES = 40;

/**
 * Size and date rise with the index, so no two files look like the same one. Tags go round in
 * threes: clip 4 is a ceremony. The three sections take 20 seconds each, from 0 to 60.
 */
const largeFilm = (): StoredFlow => {
  const files = Array.from({ length: CLIPS }, (_, index) => ({
    path: `/Volumes/Wedding/20.06.2026/Camera A/C${1000 + index}.MP4`,
    name: `C${1000 + index}.MP4`,
    duration: 12.48,
    size: 123_456_789 + index,
    lastModified: 1_700_000_000_000 + index,
    tag: ['outdoor', 'ceremony', 'party'][index % 3],
    tagTouched: true,
    taggedAt: 1_700_000_000_000,
  }));
  const sections = ['outdoor', 'ceremony', 'party'].map((id, index) => ({
    ...{ id, label: id, start: index * 20, end: index * 20 + 20 },
  }));
  return { projectId: 'proj_bench', stepOrderVersion: 1, files, sections, dupScan: scanOf(files) };
};

const oneChange = async (): Promise<Row> => {
  const stage = await setStage();
  try {
    const [run, { script }] = await Promise.all([
      openBarePage(stage),
      buildForPage('flow-page.ts'),
    ]);
    const tokens = {
      access_token: testToken('usr_bench'),
      refresh_token: 'r',
      email_verified: true,
    };
    const session = { tokens: { ...tokens, token_type: 'bearer' }, email: 'bench@example.com' };
    // The session is stored before the script runs, so the page's code finds it there from its
    // first line.
    await run(`desktopBridge.authSecureSave(${JSON.stringify(session)})`);
    // The trailing 0 becomes the value of the evaluation, in place of whatever the script's last
    // statement leaves.
    await run(`${script}; 0`);
    // The film travels inside the expression as JSON, which the page reads as an ordinary object
    // literal.
    const times = await run<number[]>(`tagClips(${JSON.stringify(largeFilm())}, ${CHANGES})`);
    return {
      name: `milliseconds until the page is free after a clip of ${CLIPS} was tagged`,
      // The fastest shows the work itself, not what else the machine had to do.
      ratio: Math.min(...times),
      goal: { atMost: 2 },
      detail: `${median(times).toFixed(1)} ms in the middle of ${CHANGES}`,
    };
  } finally {
    await stage.remove();
  }
};

const COPIES = 6;

/** More footage than colours: each clip lies there under several names. */
const fillCards = async (folder: string): Promise<string[]> => {
  const clips = await makeColourDay(folder, 10, { seconds: 2.5 });
  // A clip a.mp4 gives a-0.mp4 to a-5.mp4, and the name without a number is not handed on. Hard
  // links take no room for further footage, but they need one file system and names that are still
  // free.
  return clips.flatMap((clip) =>
    Array.from({ length: COPIES }, (_, copy) => {
      const path = clip.replace(/\.mp4$/, `-${copy}.mp4`);
      linkSync(clip, path);
      return path;
    }),
  );
};

const makeToast = async (folder: string): Promise<string> => {
  const { samples } = await speak([
    ['rms', 'I have known him since we were seven years old'],
    ['rms', 'please raise your glass to my best friend and her husband'],
  ]);
  const sound = join(folder, 'toast.f32');
  await writeFile(sound, samples);
  // Raw samples carry no header, so their format, rate and single channel have to be named before
  // the input.
  const heard = ['-f', 'f32le', '-ar', `${SPEECH_RATE}`, '-ac', '1', '-i', sound];
  return makeMedia(folder, 'Toast.mp4', ...heard, ...video(8), '-shortest');
};

/** With footage that nobody has looked at or listened to before, and then with its speech as well. */
const wholeRoad = async (): Promise<Row> => {
  const stage = await setStage();
  try {
    const { page } = await stage.launch();
    await page.setViewportSize({ width: 1440, height: 900 });
    await signIn(stage, page, 'bench@example.com');
    const clips = await fillCards(stage.folder);
    const isSpoken = await canSpeak();
    // One answer decides both things: without a voice there is no toast among the clips, and the
    // step that chooses speech is left out as well.
    if (isSpoken) clips.push(await makeToast(stage.folder));
    const songs = await Promise.all([
      makeSong(stage.folder, 'One.mp3', { bpm: 120, seconds: 16.5 }),
      makeSong(stage.folder, 'Two.mp3', { bpm: 126, seconds: 15, key: 3 }),
    ]);
    const chooseSpeech = async () => {
      await buttonsOf(page)(/Footage$/).click();
      await buttonsOf(page)(/^Speeches$/).click();
      await buttonsOf(page)(/Tag$/).click();
    };
    // The order of the entries is the order of the walk, and each stretch starts from the page
    // that the one before has left. They are functions so that nothing begins until its own
    // measurement does.
    const stretches = {
      'songs, footage and sections': () => walkToTags(stage, page, { songs, clips }),
      ...(isSpoken && { 'the choice of speech': chooseSpeech }),
      'the scan': () => generateFilm(page, LONGEST_ROAD_MS),
      'from Generate to the board': () =>
        buttonsOf(page)(/^GENERATE$/).waitFor({ timeout: LONGEST_ROAD_MS }),
    };
    const longest: [string, number][] = [];
    for (const [name, walk] of Object.entries(stretches))
      longest.push([name, await longestPageTask(page, walk, { byClock: true })]);
    return {
      name: `milliseconds of the page's longest task from ${clips.length} clips to their film`,
      ratio: Math.max(...longest.map(([, time]) => time)),
      goal: { atMost: 50 },
      detail: longest.map(([name, time]) => `${name} ${Math.round(time)} ms`).join(', '),
    };
  } finally {
    await stage.remove();
  }
};

export async function* rows(): AsyncGenerator<Row> {
  yield await oneChange();
  // Only the page's tasks count: their films need not wait for 200 libraries with each program.
  const restoreFFmpeg = lightenFFmpeg();
  try {
    yield await wholeRoad();
  } finally {
    // Runs after a failed road too, so that benches later in the same process get the usual FFmpeg
    // back. There may be nothing to restore.
    restoreFFmpeg?.();
  }
}
