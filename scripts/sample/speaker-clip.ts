import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { TimeSpan } from '../../common/films/documentary.ts';
import { makeMedia } from '../../tests/support/media.ts';

const PICTURES = fileURLToPath(new URL('pictures', import.meta.url));

const FPS = 25;
/** A mouth opens and closes so often in a second. */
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

/** A camera on a tripod in front of someone who speaks. */
export const makeSpeakerClip = (
  folder: string,
  name: string,
  { picture, speaking, sound, from, seconds, filmedAt }: SpeakerClip,
): Promise<string> => {
  const view = (file: string) => ['-framerate', `${FPS}`, '-i', join(PICTURES, `${file}.jpg`)];
  const hold = 'scale=960:540,format=yuv420p,loop=-1:1,setpts=N';
  const isSpeaking = (speaking?.times ?? [])
    .map(({ start, end }) => `between(t,${start - from},${end - from})`)
    .join('+');
  const opens = `(${isSpeaking || 0})*lt(mod(t*${SYLLABLES},1),0.55)`;
  return makeMedia(
    folder,
    name,
    ...view(picture),
    ...view(speaking?.picture ?? picture),
    ...['-ss', `${from}`, '-i', sound],
    '-filter_complex',
    `[0]${hold}[shut];[1]${hold}[open];[shut][open]overlay=enable='${opens}'[film]`,
    ...['-map', '[film]', '-map', '2:a', '-ac', '2', '-b:a', '128k', '-t', `${seconds}`],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '22'],
    ...['-g', `${2 * FPS}`, '-threads', '1'],
    ...['-metadata', `creation_time=${filmedAt.toISOString()}`],
  );
};
