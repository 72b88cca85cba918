import { renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import { runFFmpeg } from '../../../backend/tools/run-ffmpeg.ts';
import { makeColourClips } from '../../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../../scripts/sample/song.ts';
import { timeTone } from '../../../scripts/sample/told-times.ts';
import { heardFar, record, speechLoudness } from '../../support/speech.ts';
import { markSong } from '../marked-songs.ts';

export const SONG = { bpm: 120, seconds: 8 };
/** An outro has the first, until its user takes the other; each has so many seconds. */
export const SONGS = { 'Last dance.wav': SONG.seconds, 'Farewell.wav': 12 };
export const CLIP_SECONDS = 3;
export const SPOKEN_SECONDS = 14;

/** Of one couple, by what they are filmed for: their colours stand in this order. */
export const CLIPS = { ceremony: 2, speech: 1, evening: 2, outro: 4, spare: 6 };
export const CLIPS_OF_COUPLE = Object.values(CLIPS).reduce((sum, count) => sum + count);

export const range = (from: number, count: number): number[] =>
  Array.from({ length: count }, (_, index) => from + index);

/** Of one couple, by its first clip. */
export const clipsFor = (purpose: keyof typeof CLIPS, firstClip: number): number[] => {
  const before = Object.keys(CLIPS).indexOf(purpose);
  const after = Object.values(CLIPS).slice(0, before);
  return range(firstClip + after.reduce((sum, count) => sum + count, 0), CLIPS[purpose]);
};

/** Each couple's cameras call them the same. */
export const fileOfClip = (clip: number): string => {
  const place = clip % CLIPS_OF_COUPLE;
  if (place < CLIPS.ceremony) return `CAM${place + 1}.mp4`;
  const others = CLIPS.ceremony + CLIPS.speech;
  return place < others ? 'SPEECH.mp4' : `V${place - others + 1}.mp4`;
};

/** Nobody stops a recorder at the same moment of two weddings: for each clip before, it runs on for longer. */
export const RUNS_ON = 0.01;

/**
 * What cameras across the room film while somebody speaks. The recorder alone has a tone by which it is
 * told from them, and from other recorders: that of the first camera's clip.
 */
const makeSpoken = async (into: string, clips: number[], recorder: string): Promise<void> => {
  const [firstClip = 0] = clips;
  const seconds = SPOKEN_SECONDS;
  const said = speechLoudness(seconds, 41 + firstClip);
  const near = await record(into, 'near.wav', said);
  const room = await record(into, 'room.wav', heardFar(said, { from: 0, seconds }));
  const mix =
    '[0]aresample=32000[said];[1]volume=0.25[tone];[said][tone]amix=normalize=0:duration=first' +
    `,apad=pad_dur=${(firstClip + 1) * RUNS_ON}`;
  await runFFmpeg({
    inputs: [{ file: near }, { lavfi: timeTone(firstClip, seconds) }],
    output: ['-filter_complex', mix, join(into, recorder)],
  });
  const options = { seconds, after: firstClip, tellsTime: true };
  for (const [index, file] of (await makeColourClips(into, clips.length, options)).entries())
    await runFFmpeg({
      inputs: [{ file }, { file: room }],
      output: ['-c:v', 'copy', '-c:a', 'aac', join(into, fileOfClip(firstClip + index))],
    });
};

const LATE = 0.48;

/** As some cameras have it: the first sound belongs to a later picture than the first. */
const beginSoundLate = async (clip: string): Promise<void> => {
  const whole = `${clip}.whole.mp4`;
  renameSync(clip, whole);
  const output = ['-c:v', 'copy', '-af', `atrim=start=${LATE}`, '-c:a', 'aac', clip];
  await runFFmpeg({ inputs: [{ file: whole }], output });
};

/** All that was recorded of a couple. */
export const makeFootage = async (into: string, firstClip: number): Promise<void> => {
  for (const [place, [name, seconds]] of Object.entries(SONGS).entries())
    await markSong(await makeSong(into, name, { ...SONG, seconds, key: 5 * place }), place);
  await makeSpoken(into, clipsFor('ceremony', firstClip), 'REC.wav');
  await makeSpoken(into, clipsFor('speech', firstClip), 'TOAST.wav');
  const [first = 0] = clipsFor('evening', firstClip);
  const count = CLIPS.evening + CLIPS.outro + CLIPS.spare;
  const options = { seconds: CLIP_SECONDS, after: first, hasSound: true, tellsTime: true };
  for (const [index, clip] of (await makeColourClips(into, count, options)).entries())
    renameSync(clip, join(into, fileOfClip(first + index)));
  await beginSoundLate(join(into, fileOfClip(first)));
};

/** Colours that no couple has. */
const LONG_CLIPS = { after: 3 * CLIPS_OF_COUPLE, count: 2 };
/** The shortest that several cameras are cut of. */
const LONG_SECONDS = 605;

export const LONG = { clips: range(LONG_CLIPS.after, LONG_CLIPS.count), seconds: LONG_SECONDS };

export const makeLongRecordings = async (into: string): Promise<string[]> => {
  const said = speechLoudness(LONG_SECONDS, 7);
  const recorder = await record(into, 'R.wav', said);
  const { after, count } = LONG_CLIPS;
  const picture = { seconds: LONG_SECONDS, fps: 5, size: '160x90' };
  const clips = await makeColourClips(into, count, { ...picture, after });
  const cameras = await Promise.all(
    clips.map(async (file) => {
      const camera = join(into, `Long ${basename(file)}`);
      const output = ['-c:v', 'copy', '-c:a', 'aac', camera];
      await runFFmpeg({ inputs: [{ file }, { file: recorder }], output });
      return camera;
    }),
  );
  return [...cameras, recorder];
};
