/*
 * Makes clips of people who speak with synthesised voices: a scene of vows and a toast. Each
 * scene's lines are spoken once into a single run of samples, and the times of those lines then
 * decide when a speaker's mouth is open, so picture and sound agree. Three cameras share one
 * distant sound of the vows, while a recorder keeps a closer one; the toast has one camera. Both
 * scenes work side by side in one scratch folder that is removed at the end, and nothing is made
 * where FFmpeg lacks the voices.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { makeMedia } from '../../tests/support/media.ts';
import { waveFile } from './song.ts';
import { makeSpeakerClip } from './speaker-clip.ts';
import { canSpeak, type Line, SPEECH_RATE, type Speech, speak } from './voices.ts';

/** A reading, the rings, a silent prayer: shorter ceremonies are not cut from several cameras. */
const BETWEEN = 180;

/**
 * The third value is the silence after a line in seconds; without it speak() takes 0.9. The three
 * long pauses alone make 540 seconds. The voices rms and slt must match those in CAMERAS, or the
 * mouths in those pictures stay shut.
 */
const VOWS: Line[] = [
  ['awb', 'Welcome to all of you.'],
  ['awb', 'Today we are here to see two people get married.'],
  ['awb', 'Please hold hands, and say what you have to say.', BETWEEN],
  ['rms', 'I take you to be my wife.', 1.2],
  ['rms', 'Since the day we met, you have been my home.'],
  ['rms', 'I promise to love you, and to make you laugh every day.', 1.2],
  ['rms', 'When the road is hard I will hold your hand.'],
  ['rms', 'And I will always save you the last piece of cake.', BETWEEN],
  ['slt', 'With all my heart I take you to be my husband.', 1.2],
  ['slt', 'You are my best friend, and the best part of every day.'],
  ['slt', 'I will listen to you, even when we are late.', 1.2],
  ['slt', 'We will dance in the kitchen every evening.'],
  ['slt', 'And I will stand beside you for the rest of my life.', BETWEEN],
  ['awb', 'From this day on you are husband and wife.'],
  ['awb', 'You may kiss.', 20],
];

const TOAST: Line[] = [
  ['awb', 'Good evening, everybody.', 1.5],
  ['awb', 'I have known him since we were seven years old.'],
  ['awb', 'Every day he shared his lunch with me.', 1.2],
  ['awb', 'In all these years I have learned one thing about him.'],
  ['awb', 'If he loves you, he will drive through the night to help you.', 1.5],
  ['awb', 'Last summer he called me in the middle of the night.'],
  ['awb', 'He said that he had met the woman he wanted to marry.', 1.2],
  ['awb', 'I had never heard him so happy.'],
  ['awb', 'When I met her, I understood why.', 1.5],
  ['awb', 'She danced on the table, and then she paid for us all.'],
  ['awb', 'Since that night the two of them have been my family.', 1.5],
  ['awb', 'I want to thank you for letting us be here today.'],
  ['awb', 'Ladies and gentlemen, please raise your glasses to the happy couple.', 4],
];

/** They are switched on one after the other, when the recorder runs already. */
const CAMERAS = [
  { card: 'Camera A', name: 'A0101.mp4', picture: 'ceremony-02', from: 1.4 },
  { card: 'Camera B', name: 'B0101.mp4', picture: 'vows-groom', voice: 'rms', from: 3.72 },
  { card: 'Camera C', name: 'C0101.mp4', picture: 'vows-bride', voice: 'slt', from: 7.04 },
];
/**
 * The first line begins at 6 seconds, so camera C, switched on at 7.04, misses its start.
 */
const BEFORE_VOWS = 6;
const BEFORE_TOAST = 2;

/** No place is quite silent; a microphone some steps away hears the room's walls as well. */
const IN_ROOM = 'amix=2:normalize=0:duration=first';
const CLOSE = `[0][1]${IN_ROOM}`;
/**
 * Input 0 is the voices and input 1 the noise. The voices get half their volume and an echo after
 * 30 ms; the noise is added afterwards and keeps its level.
 */
const FROM_AFAR = `[0]volume=0.5,aecho=0.9:0.6:30:0.1[voices];[voices][1]${IN_ROOM}`;
/**
 * The noise has no end of its own; duration=first in IN_ROOM stops the mix with the voices. The
 * fixed seed gives the same noise each time.
 */
const ROOM = 'anoisesrc=colour=pink:amplitude=0.002:seed=1:sample_rate=48000';

/**
 * Months count from zero, so 5 is June. filmedAt(13, 3.72) is 13:40:03.720 UTC, which keeps the
 * cameras' offsets in their dates.
 */
const filmedAt = (hour: number, seconds: number): Date =>
  new Date(Date.UTC(2026, 5, 20, hour, 40) + 1000 * seconds);

/**
 * Without a voice this is undefined, and spreading that adds nothing: camera A shows one still
 * throughout.
 */
const mouthOf = (picture: string, { lines }: Speech, voice?: string) =>
  voice && {
    speaking: {
      picture: `${picture}-speaking`,
      times: lines.filter((line) => line.voice === voice),
    },
  };

const makeCeremony = async (folder: string, scratch: string): Promise<void> => {
  const speech = await speak(VOWS, BEFORE_VOWS);
  const recorder = join(folder, 'Recorder');
  await mkdir(recorder, { recursive: true });
  const voices = join(scratch, 'vows.wav');
  await writeFile(voices, waveFile(speech.samples, SPEECH_RATE));
  // The list ends with the option's name, so the filter graph must be the next argument.
  const heard = ['-i', voices, '-f', 'lavfi', '-i', ROOM, '-filter_complex'];
  await makeMedia(recorder, 'REC0001.wav', ...heard, CLOSE);
  const sound = await makeMedia(scratch, 'afar.wav', ...heard, FROM_AFAR);
  const length = speech.samples.length / SPEECH_RATE;
  await Promise.all(
    CAMERAS.map(async ({ card, name, picture, voice, from }, place) => {
      await mkdir(join(folder, card), { recursive: true });
      // Each clip ends `place` seconds before the sound does: A at its end, B one second and C two
      // seconds earlier.
      await makeSpeakerClip(join(folder, card), name, {
        ...{ picture, sound, from, seconds: length - from - place, filmedAt: filmedAt(13, from) },
        ...mouthOf(picture, speech, voice),
      });
    }),
  );
};

const makeToast = async (folder: string, scratch: string): Promise<void> => {
  const speech = await speak(TOAST, BEFORE_TOAST);
  const sound = join(scratch, 'toast.wav');
  await writeFile(sound, waveFile(speech.samples, SPEECH_RATE));
  await mkdir(folder, { recursive: true });
  await makeSpeakerClip(folder, 'A0201.mp4', {
    ...{ picture: 'toast', sound, from: 0, filmedAt: filmedAt(19, 0) },
    seconds: speech.samples.length / SPEECH_RATE,
    ...mouthOf('toast', speech, 'awb'),
  });
};

/** Films the vows with three cameras and a sound recorder, and a toast with one; false without voices. */
export const makeSpeeches = async (folder: string): Promise<boolean> => {
  if (!(await canSpeak())) return false;
  const scratch = await mkdtemp(join(tmpdir(), 'tovix-speeches-'));
  try {
    await Promise.all([
      makeCeremony(join(folder, 'Ceremony'), scratch),
      makeToast(join(folder, 'Speeches'), scratch),
    ]);
    return true;
  } finally {
    await rm(scratch, { recursive: true, force: true });
  }
};
