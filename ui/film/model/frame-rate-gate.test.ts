/*
 * Checks which verdict evaluateFpsGate gives for a mix of footage, song and opening shot, and
 * which unreadable files tolerableUnknownRateFiles lets go. The rates given to clips become files
 * named by their place, so the key in slowed is the file of the first rate. Each row of the first
 * table overrides an input whose rates and song are ready; the later tests work with shares of a
 * clip count.
 */
import { expect, test } from 'vitest';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { ContractSlot, SongContract } from '../../../common/films/song-contract.ts';
import type { Song, SongAnalysis } from '../../../common/films/songs.ts';
import {
  evaluateFpsGate,
  type FpsGateInput,
  tolerableUnknownRateFiles,
} from './frame-rate-gate.ts';

/**
 * A rate of 0 makes a file that was asked and could not be read, since its path is still a key of
 * fpsByPath.
 */
const clips = (...rates: number[]): Pick<FpsGateInput, 'files' | 'fpsByPath'> => {
  const files = rates.map((_rate, index) => ({ path: `/${index}.mp4`, name: `${index}.mp4` }));
  return {
    files,
    fpsByPath: Object.fromEntries(files.map(({ path }, index) => [path, rates[index] as number])),
  };
};

const openingSlot = (end: number): SongContract => ({
  slots: [{ start: 0, end, opening_slot: true } as ContractSlot],
  content_sections: [],
});

const slowed = { '/0.mp4': true };
const slow = { bpm: 100 };
const fast = { bpm: 128 };

// Beats 0.6 s apart make 60 / 0.6 = 100 a minute, the tempo of slow. An opening of 3 s is over the
// limit of 2.001 s, but one of exactly 2.001 s is not: the comparison is strict.
test.each<[string, string, SongAnalysis, Partial<FpsGateInput>]>([
  ['25 fps cannot follow a slow song', 'blocked', slow, clips(25)],
  ['the camera slowed it', 'allowed', slow, { ...clips(25), inCameraSlowByPath: slowed }],
  ['50 fps can be slowed', 'allowed', slow, clips(50)],
  ['a fast song takes any footage', 'allowed', fast, clips(25)],
  [
    'a song without a tempo is as slow as its beats',
    'blocked',
    { beats: Array.from({ length: 9 }, (_beat, index) => index * 0.6) },
    clips(25),
  ],
  [
    'a long opening shot asks all footage to be fast',
    'blocked',
    fast,
    { ...clips(50, 48), contract: openingSlot(3) },
  ],
  [
    'and none of it to be slowed before',
    'blocked',
    fast,
    { ...clips(60), inCameraSlowByPath: slowed, contract: openingSlot(3) },
  ],
  [
    'with a long opening shot the tempo says nothing',
    'allowed',
    slow,
    { ...clips(50), contract: openingSlot(3) },
  ],
  [
    'an opening shot of 2.001 s is short',
    'allowed',
    fast,
    { ...clips(25), contract: openingSlot(2.001) },
  ],
  ['a rate is unknown', 'retry', fast, clips(25, 0)],
  ['rates are being read', 'wait', fast, { ...clips(25), probeState: 'probing' }],
  ['the song is being heard', 'wait-song', fast, { ...clips(25), analysisState: 'running' }],
])('%s: %s', (_case, outcome, analysis, input) => {
  const song = { path: '/song.mp3' } as Song;
  expect(
    evaluateFpsGate({
      files: [],
      fpsByPath: {},
      inCameraSlowByPath: {},
      probeState: 'ready',
      analysisState: 'done',
      songs: [song],
      analyses: { [song.path]: analysis },
      ...input,
    }),
  ).toBe(outcome);
});

// Two of forty are 0.05, just the allowed share; three are 0.075. One after three earlier ones
// makes four, over the fixed limit. The last case divides 2 by 31, as the file skipped before is
// added to the thirty.
test.each([
  ['two of forty', 40, 2, 0, 2],
  ['three of forty are too many', 40, 3, 0, 0],
  ['a fourth is too much, however many there are', 400, 1, 3, 0],
  ['with those before it the second is one too many of thirty', 30, 1, 1, 0],
])('unreadable files are left out: %s', (_case, count, unreadable, before, skipped) => {
  const { files, fpsByPath } = clips(
    ...Array.from({ length: count }, (_clip, index) => (index < unreadable ? 0 : 25)),
  );
  expect(tolerableUnknownRateFiles(files, fpsByPath, before)).toHaveLength(skipped);
});

test('a section that lives on an unreadable file keeps it', () => {
  const { files, fpsByPath } = clips(0, ...Array.from({ length: 39 }, () => 25));
  const [first, ...others] = files as [FootageFile, ...FootageFile[]];
  const tagged = (tag: string) => [
    { ...first, tag },
    ...others.map((file) => ({ ...file, tag: 'party' })),
  ];
  // One of forty is within both limits, so the tag decides. The second expectation holds only if
  // normalizeSectionId gives dance and party the same id.
  expect(tolerableUnknownRateFiles(tagged('ceremony'), fpsByPath)).toEqual([]);
  expect(tolerableUnknownRateFiles(tagged('dance'), fpsByPath)).toHaveLength(1);
});
