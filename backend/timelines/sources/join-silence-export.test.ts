/*
 * Checks how clips are split around pauses, and that a planned ending is held against the cuts
 * only once it contains blackouts.
 */
import { expect, test } from 'vitest';
import { prepareJoinSilenceClips, splitForSilence } from './join-silence-export.ts';

test('a clip goes on behind a pause where it would have been', () => {
  const clips = [
    { file: '/a.mp4', duration: 10, inSec: 0 },
    { file: '/b.mp4', duration: 10, inSec: 5, speed: 0.5, flagged: true },
    { file: '/c.mp4', duration: 2, inSec: 1 },
  ];
  // The second pause takes the end of one clip and the start of the next.
  const pauses = [
    { start: 300, end: 320 },
    { start: 490, end: 510 },
  ];
  // At 25 frames a second the clips meet at frames 250 and 500. The second clip resumes at frame
  // 320, 70 frames or 2.8 s after its start; at half speed that is 1.4 s of source, so it goes on
  // at 6.4 rather than 6.
  const split = splitForSilence(clips, pauses, '/black.mp4');
  const pieces = split.map(({ file, duration, start_in_file, outSec, flagged }) => [
    ...[file, duration, start_in_file, Number(outSec?.toFixed(6)), Boolean(flagged)],
  ]);
  expect(pieces).toEqual([
    ['/a.mp4', 10, 0, 10, false],
    ['/b.mp4', 2, 5, 6, true],
    ['/black.mp4', 0.8, 0, 0.8, false],
    ['/b.mp4', 6.8, 6.4, 9.8, true],
    ['/black.mp4', 0.4, 0, 0.4, false],
    ['/black.mp4', 0.4, 0, 0.4, false],
    ['/c.mp4', 1.6, 1.4, 3, false],
  ]);
});

test('an ending that was planned for other cuts is refused only where it is used', async () => {
  const clips = [{ file: '/a.mp4', duration: 10 }];
  const ending = { schema: 1, fps: 25, video_end: 3, audio_end: 3, output_end: 3 };
  // The very same array comes back, although the ending is 3 s long and the clip 10.
  expect(await prepareJoinSilenceClips(clips, ending, '/nowhere')).toBe(clips);
  const join_blackouts = [{ start: 1, end: 2 }];
  await expect(
    prepareJoinSilenceClips(clips, { ...ending, join_blackouts }, '/nowhere'),
  ).rejects.toThrow('The film cuts do not match the planned ending. Rebuild the song map.');
});
