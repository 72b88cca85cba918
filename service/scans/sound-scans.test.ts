/*
 * Checks the way from sound to punctuated text at several depths: through a running service,
 * through transcribe alone, and through the single steps that find voices, part sentences and drop
 * doubtful ones. The tests with synthesised speech are skipped where a voice or the recogniser is
 * missing; the others use made-up levels and word times.
 */
import { mkdtemp, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { waveFile } from '../../scripts/sample/song.ts';
import { canSpeak, SPEECH_RATE, speak } from '../../scripts/sample/voices.ts';
import { makeMedia } from '../../tests/support/media.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { buildAudioMap } from '../../ui/film/model/audio-map.ts';
import { openTestHouse } from '../test-client.ts';
import { hasRecogniser } from './recogniser.ts';
import { punctuated, sentencesIn, understood } from './sentences.ts';
import { transcribe } from './speech.ts';
import { inTurns } from './turns.ts';
import { findVoices } from './voice-spans.ts';

test.skipIf(!(await canSpeak()) || !(await hasRecogniser()))(
  'spoken words come back at the time they were said',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'tovix-speech-'));
    const house = await openTestHouse();
    try {
      const { samples, lines } = await speak([['slt', 'We celebrate this wedding.']], 3);
      const wave = join(folder, 'reel.wav');
      await writeFile(wave, waveFile(samples, SPEECH_RATE));
      const reel = await makeMedia(folder, 'reel.mp3', '-i', wave, '-ar', '16000');
      const token = await house.signIn('ada@example.com');
      const { scanId, uploadUrl } = (
        await house.call('POST', '/veloran/audio-scan/upload', { size: 1 }, token)
      ).data;
      await house.call('PUT', uploadUrl, await readFile(reel));
      await house.call('POST', '/veloran/audio-scan/start', { scanId }, token);
      const result = `/veloran/audio-scan/result/${scanId}`;
      const { words } = await vi.waitFor(
        async () => {
          const { data } = await house.call('GET', result, undefined, token);
          expect(data.status).toBe('done');
          return data.result;
        },
        { timeout: 30_000 },
      );
      expect(words.at(-1).text).toBe('wedding.');
      // The first word is moved 0.06 s ahead of where it was recognised, so the lead should lie
      // around that, with some room for the recogniser's own error.
      const early = (lines[0]?.start ?? 0) - words[0].start;
      // Cut there to the nearest frame, a film still has the whole first sound.
      expect(early).toBeGreaterThan(0.02);
      expect(early).toBeLessThan(0.1);
      expect(Math.abs(words.at(-1).end - (lines[0]?.end ?? 0))).toBeLessThan(0.1);
    } finally {
      await house.end();
      removeFolder(folder);
    }
  },
);

test.skipIf(!(await canSpeak()) || !(await hasRecogniser()))(
  'who was recorded softly is heard to the last word',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'tovix-soft-'));
    const wave = join(folder, 'recorder.wav');
    const line = 'We will dance in the kitchen every evening.';
    const { samples } = await speak([['slt', line, 2]], 2);
    // Depends on the sample's index alone, so each run hears the same noise. Adding 43,758 keeps
    // the sum from falling below zero, where % would give negative remainders.
    const noise = (at: number) => 0.002 * (((Math.sin(517_001 * at) * 43_758 + 43_758) % 1) - 0.5);
    const soft = samples.map((value, at) => 0.01 * (value + noise(at)));
    await writeFile(wave, waveFile(soft, SPEECH_RATE));
    const { words } = await transcribe(wave, new AbortController().signal);
    expect(words.map(({ text }) => text).join(' ')).toBe(line);
    removeFolder(folder);
  },
);

test('voices stand out from what is heard behind them, and are parted where someone pauses', () => {
  const speaks = (time: number) => (time >= 2 && time < 4) || (time >= 5 && time < 30);
  // Speech dips for 0.05 s in each quarter second, a fifth of the time. The quiet share of 15 %
  // therefore finds -45 even amid speech, and -25 exceeds the threshold of -36.
  const levelAt = (time: number) => (speaks(time) && time % 0.25 < 0.2 ? -25 : -45);
  const levels = Float32Array.from({ length: 4000 }, (_, at) => levelAt(at / 100));
  // Speech from 5 s to 30 s is longer than a span may be. With its margin it begins at frame 485,
  // so the cut is sought from 1485 up to 2485 and falls on this quietest frame.
  levels[1700] = -60;
  const spans = findVoices(levels).map(({ start, end }) => [Math.round(start), Math.round(end)]);
  expect(spans).toEqual([
    [2, 4],
    [5, 17],
    [17, 30],
  ]);
});

test('speech comes as whole sentences, however long someone speaks', () => {
  const phrases = [
    'we met in the',
    'rain',
    'do you remember',
    'i had no umbrella and',
    'you had two',
  ];
  // The 0.5 s after "remember" end a sentence, since 0.4 s are enough there; the 0.6 s after "and"
  // do not, since such a word needs a full second.
  const pauses = [0.1, 0.6, 0.5, 0.6, 0.6];
  let time = 1;
  const heard = [...phrases, ...phrases, ...phrases].flatMap((phrase, place) => {
    const words = phrase.split(' ').map((text) => {
      time += 0.5;
      return { text, start: time - 0.5, end: time, sureness: 0.8 };
    });
    time += pauses[place % pauses.length] ?? 0;
    return words;
  });
  const textsOf = (seconds: number) => {
    const sentences = sentencesIn(heard).map((sentence) => punctuated(sentence, seconds));
    const row = { path: 'a', name: 'a', fingerprint: '', tag: '', reelStart: 0, sourceStart: 0 };
    const manifest = [{ ...row, duration: seconds, sourceDuration: seconds }];
    const [file] = buildAudioMap({ words: inTurns(sentences) }, manifest).files;
    return file?.utterances?.map(({ text }) => text);
  };
  const whole = 'We met in the rain. Do you remember? I had no umbrella and you had two.';
  // After two sentences a turn has lasted 4.7 s, less than the 5 s that close it, so the third
  // still joins. By then it has lasted 9.8 s, and the next round opens a new turn.
  expect(textsOf(99)).toEqual([whole, whole, whole]);
  const end = heard.at(-1)?.end ?? 0;
  expect(textsOf(end)?.at(-1)).toBe(whole.slice(0, -1));
});

test('what nobody said is left out, what was said softly beside other speech is not', () => {
  const say = (text: string, from: number, sureness: number) =>
    text.split(' ').map((word, at) => {
      const start = from + at / 2;
      return { text: word, start, end: start + 0.5, sureness };
    });
  // The greeting alone would fail at 0.2, but its neighbour starts 1 s later and lifts the mean
  // over all eight words to 0.725.
  const toast = [say('good evening', 1, 0.2), say('we have known him for years', 3, 0.9)];
  // Neither has a neighbour within 5 s: the first fails at 0.3, the second is sure enough but only
  // a murmur.
  const music = [say('who boo', 20, 0.3), say('ooh', 40, 0.9)];
  expect(understood([...toast, ...music])).toEqual(toast);
});
