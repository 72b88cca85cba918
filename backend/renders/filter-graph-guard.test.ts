/*
 * Holds the guard against both lists of graphs and the real FFmpeg. The first tests need no
 * program: they ask the guard about graphs that must pass or be refused. The later ones also run
 * refused graphs in a temporary folder, to prove that FFmpeg does read or write a file there, so
 * the refusals are no mere caution. The clip made before the tests is the file that those graphs
 * try to read.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { getFFmpegPaths } from '../tools/ffmpeg-paths.ts';
import { runProgram } from '../tools/run-program.ts';
import { isFilterComplexSafe, isMapSafe } from './filter-graph-guard.ts';

// Labels may bear the name of a refused filter, as [metadata] does, and commas inside quotes do
// not end a filter. Here deshake has six values, within the ten allowed before a file's name.
test.each([
  '[0:v]trim=start=1:end=3,setpts=PTS-STARTPTS[cut];[cut][1:v]concat=n=2:v=1:a=0[final]',
  "[0:a]asetpts='if(gt(N,SR),N/SR/TB,0)',afade=t=in:d=1,volume=0.5[aout]",
  'curves=preset=lighter,scale=1280:720:flags=lanczos,pad=1280:720:0:0:black,format=yuv420p',
  '[a][b]paletteuse=dither=none;[c]deshake=-1:-1:-1:-1:16:16[d]',
  '[0:v]drawbox=x=1:y=2[metadata];[metadata]hflip[life]',
])('an edit passes: %s', (graph) => expect(isFilterComplexSafe(graph)).toBe(true));

test.each([
  'drawtext=text=hello',
  'SUBTITLES=film.srt',
  'x=concat:a|b',
  'x=file\\:secret',
  'null,zmq',
  'lut1d@a=x.cube',
  "x='/Users/x'",
  'frei0r_src=size=64x64:filter_name=./mine',
  'lensfun=db_path=mine',
  'ocr=datapath=mine',
  'whisper=model=mine',
  'ddagrab',
  'drawvg=f=mine',
  'qrencode=textfile=mine',
  'drawbox=/color=mine',
  "drawbox=x=1:'/color'=mine",
  "sws_flags=' ;qrencode=text=x; '",
  'a'.repeat(200_001),
  null,
])('a graph that reaches out is refused: %.40s', (graph) =>
  expect(isFilterComplexSafe(graph)).toBe(false),
);

test('a stream map is a name or a place, nothing else', () => {
  for (const map of ['[final]:v', '[aout]', '0:a', '0:v:0']) expect(isMapSafe(map)).toBe(true);
  // Without the m flag, $ matches at the very end alone, so even a trailing line break is refused.
  for (const map of ['0:v; rm', '[a b]', '', '0:a\n', 7]) expect(isMapSafe(map)).toBe(false);
});

const folder = mkdtempSync(join(tmpdir(), 'tovix-graphs-'));
afterAll(() => removeFolder(folder));

/**
 * Relative names in a graph are looked up in this folder.
 */
const ffmpeg = (args: string[]) =>
  runProgram(getFFmpegPaths().ffmpeg, ['-v', 'error', '-y', ...args], { cwd: folder });
const red = ['-f', 'lavfi', '-i', 'color=red:size=64x64:rate=5:duration=0.4'];

beforeAll(() => ffmpeg([...red, 'secret.mp4']));

test.each(['mo\\vie=secret.mp4', "mo'vi'e=secret.mp4", "'movie'=secret.mp4"])(
  'refused, since FFmpeg would show a file of this machine: %s',
  async (graph) => {
    expect(isFilterComplexSafe(graph)).toBe(false);
    const shown = await ffmpeg(['-filter_complex', graph, '-f', 'md5', '-']);
    expect([shown.code, shown.output.toString()]).toEqual([0, expect.stringMatching(/^MD5=/)]);
    // The same graph with no.mp4 must fail, which shows that the first run really opened
    // secret.mp4.
    const missing = await ffmpeg([
      '-filter_complex',
      graph.replace('secret', 'no'),
      '-f',
      'md5',
      '-',
    ]);
    expect(missing.code).not.toBe(0);
  },
);

test.each([
  '[0:v]metadata=mode=print:file=NAME',
  'null, metadata=print:a:1:same_str:1:NAME',
  "split[a][b];[a][b]ps'n'r=NAME",
  'split[a][b];[a][b]ssim@x=f=NAME',
  'curves=plot=NAME',
  'split[a][b];[a]palettegen[p];[b][p]paletteuse=none:2:0:0:128:0:NAME',
  'deshake=-1:-1:-1:-1:16:16:mirror:8:125:exhaustive:NAME',
  'vidstabdetect=result=NAME',
])('refused, since FFmpeg would write a file: %s', async (pattern) => {
  // Where a file's name has no option name before it, its place tells: paletteuse gets seven
  // values here and may have six.
  const graph = pattern.replace('NAME', 'written');
  expect(isFilterComplexSafe(graph)).toBe(false);
  const written = join(folder, 'written');
  // The rows share one file name, so what an earlier row wrote must go first.
  rmSync(written, { force: true });
  await ffmpeg([...red, '-filter_complex', graph, '-f', 'null', '-']);
  expect(existsSync(written)).toBe(true);
});
