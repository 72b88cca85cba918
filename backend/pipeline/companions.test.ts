/*
 * Runs the real companion programs on small generated clips and songs, and checks the finished
 * films instead of the calls that made them. Each clip has a colour of its own, so reading the
 * colours back from a film tells which clip is shown when. The clips, the song and the application
 * folder are made once and shared by the tests. Films come from three channels: the highlights
 * pipeline, a reel of picked clips and a reel from a template.
 */
import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ReelSlot, ReelTemplate } from '../../common/bridge/pipeline.ts';
import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { beatTimes, makeSong } from '../../scripts/sample/song.ts';
import type { ShellWindow } from '../../shell/types.ts';
import { callerOf, testApplication, testCaller } from '../../tests/support/application.ts';
import { makeMedia, tone } from '../../tests/support/media.ts';
import { createReelBoard } from '../../ui/reels/board/board.ts';
import { probeMedia } from '../tools/probe-media.ts';
import { pipelineChannels } from './pipeline-channels.ts';

/** The programs beside the application make real films. */

vi.setConfig({ testTimeout: 300_000 });

const main = testCaller();
const app = testApplication({ mainWindow: () => ({ page: main.page }) as ShellWindow });
afterAll(app.remove);
const call = callerOf(app, pipelineChannels);
const folder = app.folders.application;

let clips: string[];
let songPath: string;
beforeAll(async () => {
  // The application under test has a folder of its own, so the companions must be copied there
  // before a channel can start them.
  cpSync(join(import.meta.dirname, '../../companions'), join(folder, 'companions'), {
    recursive: true,
  });
  clips = await makeColourClips(folder, 3, { seconds: 4 });
  songPath = await makeMedia(folder, 'song.wav', ...tone(9));
});

const SHOWN = ['-show_format', '-show_streams'];

/**
 * Reduces a film to the indexes of its clips in the order shown. A missing film becomes an empty
 * path.
 */
const clipsIn = async (film: string | null) =>
  (await readColourShots(film ?? '')).map(({ clip }) => clip);

test('a highlights film goes through the sections and lasts as long as its music', async () => {
  const [first, second, third] = clips as [string, string, string];
  // `party` is named first on purpose: the film must still open with `preparation`. That gives
  // third, second, first, which are the indexes 2, 1, 0 below.
  const { code, outputPath, logPath } = await call('run-pipeline', {
    projectId: 'wedding',
    sections: { party: [first], preparation: [third, second] },
    songPath,
    songTrimStart: 1,
    songTrimEnd: 7,
  });
  // Compared as a pair so that a failing run shows its log beside the exit code.
  expect([code, readFileSync(logPath, 'utf8')]).toEqual([0, expect.any(String)]);
  expect(await clipsIn(outputPath)).toEqual([2, 1, 0]);
  const { streams } = await probeMedia(outputPath ?? '', SHOWN);
  expect(streams).toMatchObject([{ width: 1920, height: 1080 }, { codec_type: 'audio' }]);
  // The song is trimmed from 1 to 7, which leaves 6 seconds; picture and sound may each be off by
  // less than half a second.
  for (const { duration } of streams) expect(Number(duration)).toBeCloseTo(6, 0);
  const rows = JSON.parse(readFileSync(join(outputPath ?? '', '../selected_clips.json'), 'utf8'));
  expect((rows as SelectedClipRow[]).map((row) => row.section_idx)).toEqual([0, 0, 1]);
  // One message may carry several lines, so they are split before looking for single ones.
  const told = main.pushed.flatMap(([, payload]) => (payload as { data: string }).data.split('\n'));
  for (const line of ['PROGRESS_PCT:0', 'TOVIX_STAGE:Rendering', 'PROGRESS_PCT:100'])
    expect(told).toContain(line);
});

test('a reel shows the picked clips in their order and changes them on the beats of its song', async () => {
  const [first, second] = clips as [string, string];
  const song = { bpm: 100, seconds: 12 };
  const reel = { songPath: await makeSong(folder, 'beats.wav', song), songStart: 4, length: 5 };
  // As a phone signs its colours, in which players would show the whole reel.
  const signature = ['-bsf:v', 'h264_metadata=transfer_characteristics=18'];
  // The stream is copied, not encoded again: only the colour signature differs from the second
  // clip, which is why its shots still read as clip 1.
  const copied = ['-i', second, '-c', 'copy', ...signature];
  const camcorder = await makeMedia(folder, 'camcorder.mts', ...copied);
  // Of equal names, as the cards of two cameras have them.
  const picked = [camcorder, first].map((path) => ({ name: 'C0001', path }));
  const { outputPath } = await call('run-reel', { ...reel, clips: picked, allowReuse: true });
  const shots = await readColourShots(outputPath ?? '');
  // Two clips fill three shots, so the first picked one comes again, as `allowReuse` permits.
  expect(shots.map(({ clip }) => clip)).toEqual([1, 0, 1]);
  // Beats are counted from the song's start but shots from the reel's, which begins 4 seconds into
  // the song.
  const beats = beatTimes(song).map((beat) => beat - reel.songStart);
  // The first shot starts with the reel and needs no beat. `from` counts frames at 25 a second, so
  // 0.03 seconds is less than one frame.
  for (const { from } of shots.slice(1))
    expect(Math.min(...beats.map((beat) => Math.abs(beat - from / 25)))).toBeLessThan(0.03);
  const { format, streams } = await probeMedia(outputPath ?? '', SHOWN);
  expect(Number(format.duration)).toBeCloseTo(5, 1);
  // The odd signature of the source must not reach the finished reel.
  expect(streams[0]).toMatchObject({ width: 1080, height: 1920, color_transfer: 'bt709' });

  // Without leave to come again they make a shorter reel, in place of standing still at its end.
  const ends = picked.map((clip, place) => ({ ...clip, start: place ? 3 : 2 }));
  const once = await call('run-reel', { ...reel, clips: ends });
  expect(await clipsIn(once.outputPath)).toEqual([1, 0]);
  const [seconds = 0, last = 0] = once.cuts;
  // The clips last 4 seconds and start at 2 and 3, so 2 and 1 seconds are left: 3 in all, though 5
  // were asked for. The sum must be exact, while each cut may move to a beat.
  expect([seconds + last, seconds, last]).toEqual([3, expect.closeTo(2, 0), expect.closeTo(1, 0)]);
});

test('a template makes a reel, with a board of the shots behind it', async () => {
  const templates = await call('reels-list-templates');
  expect(templates.map(({ template_id }) => template_id)).toEqual([
    ...['first-dance', 'party', 'the-day', 'whole-story'],
  ]);
  const [template] = templates as [ReelTemplate, ...ReelTemplate[]];
  // As short as a reel can be: two shots.
  const short = { ...template, duration_seconds: 2, slots: template.slots?.slice(0, 1) };
  // A copy of the first slot, moved to second 1, so that two slots fill the two seconds.
  const second = { ...short.slots?.[0], start_seconds: 1 };
  short.slots?.push(second as (typeof short.slots)[number]);
  writeFileSync(join(template.root, 'template.json'), JSON.stringify(short));
  const staged = await call('reels-stage-footage', { files: clips });
  const made = await call('run-reel-template', {
    templateRoot: template.root,
    footageDir: staged?.dir ?? '',
  });
  expect(made).toMatchObject({ code: 0, error: null });
  expect(made.board?.slots.map(({ start_seconds }) => start_seconds)).toEqual([0, 1]);
  const board = createReelBoard(made.board);
  const shownFirst = () => board.state.getState().manifest.slots[0]?.primary?.candidate_id;
  // Taken before the replacement, as `replace` wants the slot that is to change.
  const [slot] = board.state.getState().manifest.slots;
  board.replace(slot as ReelSlot, 'C0002-01');
  expect(shownFirst()).toBe('C0002-01');
  board.step('undo');
  // Undo must bring back the candidate that the run itself had chosen, not merely empty the slot.
  expect(shownFirst()).toBe('C0001-01');
  const { format } = await probeMedia(made.outputPath ?? '', SHOWN);
  expect(Number(format.duration)).toBeCloseTo(2, 0);
});

test('without clips that can be read a run fails and leaves no film', async () => {
  // A failing pipeline is an ordinary result with code 1; the call does not reject.
  const made = await call('run-pipeline', { projectId: 'empty', videosPath: '/gone', songPath });
  expect(made).toMatchObject({ code: 1, outputPath: null });
});
