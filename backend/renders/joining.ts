import { open, writeFile } from 'node:fs/promises';
import { withWorkFile, workPath } from '../files/publish.ts';
import { timelineConcatPath } from '../tools/concat-list.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';

const HEAD_BYTES = 4096;

/** What a decoder must know before the first frame, from the head of a film of ours. */
const decoderSettings = async (film: string): Promise<string> => {
  const file = await open(film);
  try {
    const head = Buffer.alloc(HEAD_BYTES);
    await file.read(head, 0, HEAD_BYTES, 0);
    const at = head.indexOf('avcC');
    return at < 4 ? '' : head.toString('hex', at, at - 4 + head.readUInt32BE(at - 4));
  } finally {
    await file.close();
  }
};

/**
 * Films of one encoder join into one sequence, as if they had been encoded at once. FFmpeg would
 * repeat the decoder's settings at every join, where some players then show black; only films whose
 * settings differ need that.
 */
const joinOptions = async (films: string[]): Promise<string[]> => {
  const settings = new Set(await Promise.all(films.map(decoderSettings)));
  return settings.size === 1 ? ['-auto_convert', '0'] : [];
};

type JoinedRun<T> = (joined: MediaInput) => Promise<T>;

/** Lets a run that writes the target read sounds behind each other, as if they were one. */
export const withJoinedSounds = <T>(files: string[], target: string, run: JoinedRun<T>) =>
  withWorkFile(workPath(`${target}.txt`), async (concatList): Promise<T> => {
    const lines = files.map((file) => `file '${timelineConcatPath(file)}'`);
    await writeFile(concatList, lines.join('\n'));
    return run({ concatList });
  });

/** The same for films. */
export const withJoinedFilms = async <T>(
  films: string[],
  target: string,
  run: JoinedRun<T>,
): Promise<T> => {
  const options = await joinOptions(films);
  return withJoinedSounds(films, target, (joined) => run({ ...joined, options }));
};

/** Puts films behind each other without encoding them again. */
export const joinFilms = async (films: string[], target: string): Promise<void> => {
  await withJoinedFilms(films, target, (joined) =>
    runFFmpeg({
      inputs: [joined],
      output: ['-map', '0:v', '-c', 'copy', '-movflags', '+faststart', target],
    }),
  );
};
