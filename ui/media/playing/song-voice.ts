import type { Song } from '../../../common/films/songs.ts';
import { songGainAt, songGainBends } from './model/song-gain.ts';

/**
 * One song's player among others. Players start when they like: each is set going a little early, and
 * a delay has its song heard at its time in the film, to the sample. All times in seconds.
 */
export interface Voice {
  element: HTMLAudioElement;
  url: string;
  delay: DelayNode;
  gain: GainNode;
  /** The moment of its file at which it was set going; null while it rests. */
  from: number | null;
  /** When the file's first moment left the player, by the context's clock; null until it sounds. */
  origin: number | null;
  /** The song is heard where the film is. */
  isInPlace: boolean;
}

const LONGEST_DELAY = 3;
/** Readings of a steady player differ by less. */
const STUMBLED = 0.01;
const AT_END = 0.1;
/** A gain that jumps would crackle. */
const SMOOTH = 0.005;

export const createVoice = (context: AudioContext, blob: Blob): Voice => {
  const url = URL.createObjectURL(blob);
  const element = new Audio(url);
  element.preload = 'metadata';
  const delay = context.createDelay(LONGEST_DELAY);
  const gain = context.createGain();
  gain.gain.value = 0;
  context.createMediaElementSource(element).connect(delay).connect(gain);
  gain.connect(context.destination);
  return { element, url, delay, gain, from: null, origin: null, isInPlace: false };
};

export const releaseVoice = ({ element, url, gain }: Voice): void => {
  gain.disconnect();
  element.removeAttribute('src');
  element.load();
  URL.revokeObjectURL(url);
};

const mute = ({ gain: { gain } }: Voice): void => {
  gain.cancelScheduledValues(0);
  gain.value = 0;
};

const place = (element: HTMLAudioElement, time: number): void => {
  if (Math.abs(element.currentTime - time) > 0.001) element.currentTime = time;
};

export const rest = (voice: Voice): void => {
  if (voice.from === null) return;
  voice.element.pause();
  mute(voice);
  Object.assign(voice, { from: null, origin: null, isInPlace: false });
};

/** Rests ready at a moment of its song. */
export const standAt = (voice: Voice, time: number): void => {
  rest(voice);
  place(voice.element, time);
};

/** Plays from a moment of its song, unheard until it is in place. */
export const setGoing = (voice: Voice, time: number): void => {
  standAt(voice, time);
  voice.from = time;
  // Playing is refused when it is paused at once.
  voice.element.play().catch(() => {});
};

/** The song cannot be heard any more: its file is no music, or at its end. */
export const isSpent = ({ element }: Voice): boolean => element.error !== null || element.ended;

/** Finds out when what it plays leaves the player. */
export const listen = (voice: Voice): void => {
  const { element, from, origin } = voice;
  const { context } = voice.gain;
  const now = context.currentTime;
  const time = element.currentTime;
  if (from === null || element.seeking || element.paused || time <= from) return;
  // Near the file's end its clock stands still before it is over.
  if (time > element.duration - AT_END) return;
  // The page was held up between both readings.
  if (context.currentTime !== now) return;
  const read = now - time;
  const hasStumbled = origin !== null && read > origin + STUMBLED;
  voice.origin = origin === null || hasStumbled ? read : Math.min(origin, read);
};

/** When the film began, by the context's clock and by what is heard of a song in place. */
export const filmBeginBy = ({ origin, delay }: Voice, { startTime, trimStart }: Song): number =>
  (origin ?? 0) + delay.delayTime.value + trimStart - startTime;

/** Has a song's loudness follow its curve from now on. */
export const fade = (voice: Voice, song: Song, filmBegin: number): void => {
  const { gain, context } = voice.gain;
  const now = context.currentTime;
  const arrives = song.startTime + (voice.from ?? 0) - song.trimStart;
  const first = Math.max(now + SMOOTH - filmBegin, arrives);
  const [start, ...bends] = songGainBends(song);
  const from = Math.max(first, start);
  gain.cancelScheduledValues(0);
  gain.setValueAtTime(gain.value, Math.max(now, filmBegin + from - SMOOTH));
  gain.linearRampToValueAtTime(songGainAt(song, from), filmBegin + from);
  for (const bend of bends)
    if (bend > from) gain.linearRampToValueAtTime(songGainAt(song, bend - 1e-6), filmBegin + bend);
  gain.setValueAtTime(0, filmBegin + Math.max(from, bends[2]));
};

/** Has a song that sounds heard at its time in the film; false when it is too late for that. */
export const fitIn = (voice: Voice, song: Song, filmBegin: number): boolean => {
  const { delay, isInPlace } = voice;
  const behind = filmBegin - filmBeginBy(voice, song);
  if (isInPlace && Math.abs(behind) < STUMBLED) return true;
  const wanted = delay.delayTime.value + behind;
  if (wanted < 0 || wanted > LONGEST_DELAY) return false;
  const { sampleRate } = delay.context;
  // Between two samples it would lose its heights.
  delay.delayTime.value = Math.round(wanted * sampleRate) / sampleRate;
  voice.isInPlace = true;
  fade(voice, song, filmBegin);
  return true;
};
