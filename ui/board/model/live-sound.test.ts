/*
 * Pins the sound that liveAudioOverlays puts around a moment: its stretch of the source, its place
 * on the film and its fades. The cases share one film of two cuts and override fields of the
 * second, which starts ten seconds in. The first cut has no live audio and so adds no sound.
 */
import { expect, test } from 'vitest';
import type { RoundPick } from '../../../common/films/rounds.ts';
import { liveAudioOverlays } from './live-sound.ts';

const film = (moment: Partial<RoundPick>): RoundPick[] => [
  { file: '/a.mp4', start: 0, dur: 10 },
  {
    file: '/vows.mp4',
    start: 100,
    dur: 1,
    slotKind: 'half',
    liveAudio: { event_at: 100, source_duration: 300, label: 'vows' },
    ...moment,
  },
];

test('a moment is heard from five seconds before it until five after', () => {
  expect(liveAudioOverlays(film({}), 60)).toEqual([
    {
      path: '/vows.mp4',
      name: 'Live · vows',
      kind: 'live',
      inSec: 95,
      outSec: 106,
      tlStartSec: 5,
      fadeInSec: 5,
      fadeOutSec: 5,
    },
  ]);
});

test('it stays within its source and the film, in step with the picture at the moment', () => {
  // No film length is passed, so the cuts add up to 10 + 2 = 12, and the sound that starts at 9.5
  // has to end there.
  const [sound] = liveAudioOverlays(
    film({
      speed: 0.5,
      dur: 2,
      liveAudio: { event_at: 100.5, event_end: 101, safe_start: 99, safe_end: 200 },
    }),
  );
  // Slowed down, the moment comes a second into the cut.
  expect(sound).toMatchObject({ tlStartSec: 9.5, inSec: 99, outSec: 101.5 });
  // The moment is at 11, 1.5 seconds after the sound begins, but a fade takes at most half of the
  // 2.5 seconds.
  expect(sound?.fadeInSec).toBe(1.25);
});

test.each<[string, Partial<RoundPick>]>([
  ['in a long shot', { slotKind: 'full' }],
  ['without a moment', { liveAudio: {} }],
  ['without a safe stretch', { liveAudio: { event_at: 100, safe_start: 4, safe_end: 4 } }],
  ['outside its safe stretch', { liveAudio: { event_at: 100, safe_start: 4, safe_end: 9 } }],
])('nothing is heard %s', (_case, moment) => {
  expect(liveAudioOverlays(film(moment), 60)).toEqual([]);
});
