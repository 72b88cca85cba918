import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { TimeSpan } from '../../common/films/documentary.ts';
import { makeMedia } from '../../tests/support/media.ts';

const PICTURES = fileURLToPath(new URL('pictures', import.meta.url));

const FPS = 25;
/** A mouth opens so often in a second, and stays open for half of the time. */
const SYLLABLES = 4;

export interface SpeakerClip {
  picture: string;
  /** The same with an open mouth, and when it speaks. */
  speaking?: { picture: string; times: TimeSpan[] };
  /** What is heard where the camera stands; it is switched on so many seconds after the sound begins. */
  sound: string;
  from: number;
  seconds: number;
  filmedAt: Date;
}

/** The pictures one after the other, each for its time, as FFmpeg reads them. */
const pictureList = ({ picture, speaking, from, seconds }: SpeakerClip): string => {
  const lines = ['ffconcat version 1.0'];
  let time = from;
  const showUntil = (end: number, file: string) => {
    if (end <= time) return;
    lines.push(`file '${join(PICTURES, `${file}.jpg`)}'`, `duration ${end - time}`);
    time = end;
  };
  for (const { start, end } of speaking?.times ?? [])
    for (let at = start; at < end; at += 1 / SYLLABLES) {
      showUntil(at, picture);
      showUntil(at + 0.5 / SYLLABLES, speaking?.picture ?? picture);
    }
  showUntil(from + seconds, picture);
  return lines.join('\n');
};

/** A camera on a tripod in front of someone who speaks. */
export const makeSpeakerClip = async (
  folder: string,
  name: string,
  clip: SpeakerClip,
): Promise<string> => {
  const { sound, from, seconds, filmedAt } = clip;
  const list = join(folder, `${name}.pictures`);
  await writeFile(list, pictureList(clip));
  const path = await makeMedia(
    folder,
    name,
    ...['-f', 'concat', '-safe', '0', '-i', list, '-ss', `${from}`, '-i', sound],
    ...['-vf', `scale=960:540,format=yuv420p,fps=${FPS},tpad=stop=-1:stop_mode=clone`],
    ...['-map', '0:v', '-map', '1:a', '-ac', '2', '-b:a', '128k', '-t', `${seconds}`],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '22'],
    ...['-g', `${2 * FPS}`, '-threads', '1'],
    ...['-metadata', `creation_time=${filmedAt.toISOString()}`],
  );
  await rm(list);
  return path;
};
