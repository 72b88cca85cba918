/*
 * Builds a documentary from a loud speaker, a quiet one and the loud one again, then measures the
 * rendered film and the timeline written for an editor. In both, the speeches must come out about
 * equally loud. The draft is rendered first, because the editor's timeline is made from the
 * documentary that it returns.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { afterAll, expect, test } from 'vitest';
import { callerOf, testApplication } from '../../tests/support/application.ts';
import { makeMedia, video } from '../../tests/support/media.ts';
import { loudnessOfFilm, loudnessOfTimeline } from '../../tests/support/play-sound.ts';
import { readXmeml } from '../../tests/support/read-timeline.ts';
import { draftChannels } from '../renders/drafts.ts';
import { openEditableFilm } from '../timelines/highlight/editable-film.ts';

const app = testApplication();
afterAll(app.remove);
const folder = app.folders.application;

const SECONDS = 4;

/** A camera whose microphone hears words of a quarter of a second. */
const speaker = (name: string, loudness: number): Promise<string> => {
  // Noise for 0.25 seconds out of every 0.35, so there are pauses between the words as in speech.
  const words = `aevalsrc='${loudness}*(random(0)-0.5)*lt(mod(t,0.35),0.25)':s=48000:d=${SECONDS}`;
  return makeMedia(folder, name, '-f', 'lavfi', '-i', words, ...video(SECONDS, '64x36'));
};

/** In dB, the first half of each speech against the first speech. */
const differences = (heard: number[]): number[] => {
  const levels = [0, 1, 2].map((clip) => {
    // Counts on ten levels a second, so each speech has 40 and its first 20 are taken: 0 to 19, 40
    // to 59, 80 to 99. A gain that rose only slowly would show here.
    const part = heard.slice(10 * SECONDS * clip, 10 * SECONDS * (clip + 0.5));
    return 10 * Math.log10(part.reduce((sum, level) => sum + level ** 2, 0));
  });
  return levels.map((level) => level - (levels[0] as number));
};

test('who spoke far from the microphone is heard from the first word on, also in an editor', async () => {
  mkdirSync(folder, { recursive: true });
  // A tenth of the loudness is 20 dB less, far beyond the 2 dB allowed at the end.
  const [near, far] = await Promise.all([speaker('near.mov', 0.5), speaker('far.mov', 0.05)]);
  // The song is silent, so that only the speeches are measured.
  const song = await makeMedia(folder, 'song.wav', '-f', 'lavfi', '-i', 'anullsrc', '-t', '2');
  const said = (path: string) => ({ path, text: '', ranges: [{ start: 0, end: SECONDS }] });
  const { path, documentary } = await callerOf(app, draftChannels)('veloran-build-draft', {
    ...{ cuts: [{ file: near, start: 0, dur: 1 }], songPath: song, round: 1 },
    documentary: { plan: { clips: [said(near), said(far), said(near)] } },
  });
  const result = await openEditableFilm(app, {
    ...{ editor: 'premiere', documentary },
    clips: [{ file: near, inSec: 0, outSec: 1, duration: 1 }],
  });
  if (!result.ok) throw new Error(result.error);
  const timeline = readXmeml(readFileSync(result.file, 'utf8'));
  for (const heard of [await loudnessOfFilm(path), await loudnessOfTimeline(timeline)])
    expect(Math.max(...differences(heard).map(Math.abs))).toBeLessThan(2);
});
