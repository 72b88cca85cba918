/*
 * Turns plain text into the transcript of a file, with times that can be told by counting words,
 * and gathers such files into a map.
 */
import type { TranscriptWord } from '../../common/films/documentary.ts';
import type { SpokenFile, SpokenMap } from '../../common/films/sound-map.ts';

/** A word each second; a sentence ends an utterance. */
export const spokenFile = (path: string, text: string): SpokenFile => {
  const words = text
    .split(' ')
    .map((word, place): TranscriptWord => ({ text: word, start: place, end: place + 0.8 }));
  const utterances: SpokenFile['utterances'] = [];
  let first = 0;
  for (const [place, word] of words.entries()) {
    // "Hi there. Bye now." gives utterances from 0 to 1.8 and 2 to 3.8. Words after the last
    // closing mark stay in words but belong to no utterance.
    if (!/[.?!]$/.test(word.text)) continue;
    const said = words.slice(first, place + 1);
    utterances.push({ start: first, end: word.end, text: said.map((one) => one.text).join(' ') });
    first = place + 1;
  }
  // The name is the path without its first character, so paths are expected as "/a.mp4".
  return { path, fingerprint: path, name: path.slice(1), words, utterances };
};

export const spokenMap = (files: SpokenFile[]): SpokenMap => ({
  ...{ schema: 'tovix_audio_map_v1', signature: files.map(({ path }) => path).join(), files },
});
