/*
 * Runs the frame rate gate against a fake bridge that records each path it is asked for. Time is
 * faked, so the waits inside the gate pass at once. The tests change the film's files or the set
 * of replaced files, let time run, and look at the rates and at what was read.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import { restoreFilm } from '../../film/record.ts';
import { noteReplaced } from '../../media/replaced-files.ts';
import type { Footage } from '../footage/footage.ts';
import { createFrameRateGate } from './frame-rates.ts';

let asked: string[];

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  // Takes the first path alone, as the gate asks for one file per call.
  const probeFramerates = async ([path = '']: string[]) => {
    asked.push(path);
    // The drive is gone, and says nothing.
    if (path.startsWith('/dead')) await new Promise(() => {});
    return { ok: true, fpsByPath: { [path]: 50 }, inCameraSlowByPath: { [path]: false } };
  };
  vi.stubGlobal('window', { desktopBridge: { probeFramerates } });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const filesIn = (folder: string): FootageFile[] =>
  ['A.mp4', 'B.mp4'].map((name) => ({ name, path: `${folder}/${name}` }));

/**
 * The gate follows the film from the start, so the first reading is already under way when this
 * returns.
 */
const open = (folder: string) => {
  const film = createStore<FlowState>(() => restoreFilm({ files: filesIn(folder) }));
  const footage = { leaveOut: () => {} } as unknown as Footage;
  const rates = createFrameRateGate({ film, footage, music: { analyse: async () => null } });
  return { film, rates, close: rates.follow() };
};

test('clips that are found elsewhere are not read again', async () => {
  const { film, rates, close } = open('/card');
  await vi.advanceTimersByTimeAsync(10);
  film.setState({ files: filesIn('/archive') });
  const places = filesIn('/card').map(({ path, name }) => [path, `/archive/${name}`] as const);
  // The new files have just started a probe, but it reads nothing before its turn comes. This call
  // must follow without a wait: it moves the known rates and begins a newer probe, which finds
  // nothing left to read.
  rates.moveFiles(new Map(places));
  await vi.advanceTimersByTimeAsync(1000);
  expect(rates.state.getState()).toMatchObject({
    probe: 'ready',
    fpsByPath: { '/archive/B.mp4': 50 },
  });
  expect(asked).toEqual(['/card/A.mp4', '/card/B.mp4']);
  close();
});

test('a drive that is gone holds up no clips that were found elsewhere', async () => {
  const { film, rates, close } = open('/dead');
  await vi.advanceTimersByTimeAsync(10);
  film.setState({ files: filesIn('/archive') });
  // Far less than the limit for a silent file. The old probe is given up at the next look, which
  // frees the turn for the new one.
  await vi.advanceTimersByTimeAsync(1000);
  expect(rates.state.getState().probe).toBe('ready');
  close();
});

test('clips in whose places others lay are read once they are there again', async () => {
  const { close } = open('/card');
  noteReplaced(new Set(['/card/A.mp4']));
  await vi.advanceTimersByTimeAsync(1000);
  // Emptying the set is what brings A back. B was not in it and keeps its rate, so it is not read
  // twice.
  noteReplaced(new Set());
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toEqual(['/card/A.mp4', '/card/B.mp4', '/card/A.mp4']);
  close();
});
