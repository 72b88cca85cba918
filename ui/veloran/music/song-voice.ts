/** One song's player among others: it sounds where the film is, whatever it takes to start. */
export interface Voice {
  element: HTMLAudioElement;
  url: string;
  phase: 'silent' | 'waiting' | 'heard';
  /** For so many frames it has sounded where the film is. */
  inStep: number;
}

/** As slow as browsers play: as good as standing, and silent. */
const WAITING_RATE = 0.0625;
/** From that to the usual speed it takes about so many seconds. */
const WAKING = 0.07;
/** Farther off than this it jumps to its place; nearer, it hurries or waits for the others. */
const FAR_OFF = 0.3;
/** Nobody hears two songs this far apart. */
const IN_STEP = 0.003;
/** The film's clock follows a song that has been in step for so many frames. */
const STEADY = 10;

export const createVoice = (blob: Blob): Voice => {
  const url = URL.createObjectURL(blob);
  const element = new Audio(url);
  element.preload = 'metadata';
  // Its pitch hardly changes while it catches up, but keeping it would make it stumble.
  element.preservesPitch = false;
  return { element, url, phase: 'silent', inStep: 0 };
};

export const releaseVoice = ({ element, url }: Voice): void => {
  element.removeAttribute('src');
  element.load();
  URL.revokeObjectURL(url);
};

const place = (element: HTMLAudioElement, time: number): void => {
  if (Math.abs(element.currentTime - time) > 0.001) element.currentTime = time;
};

const start = (element: HTMLAudioElement, rate: number): void => {
  element.playbackRate = rate;
  // At its end it would begin again. It is refused when it is paused at once.
  if (element.paused && !element.ended) element.play().catch(() => {});
};

export const silence = (voice: Voice): void => {
  voice.element.pause();
  voice.phase = 'silent';
};

/** Stands ready at a moment of its song. */
export const standAt = (voice: Voice, time: number): void => {
  silence(voice);
  place(voice.element, time);
};

/** Is set going at a moment of its song that is heard only so many seconds later. */
export const getReady = (voice: Voice, time: number, wait: number): void => {
  if (voice.phase !== 'waiting') place(voice.element, time);
  start(voice.element, wait < WAKING ? 1 : WAITING_RATE);
  voice.phase = 'waiting';
};

/** The speed at which a song catches up that is so many seconds behind: the louder, the gentler. */
const catchUpRate = (behind: number, gain: number): number => {
  if (Math.abs(behind) < IN_STEP) return 1;
  const most = Math.min(0.9, 0.02 / Math.max(0.02, gain ** 2));
  return 1 + Math.min(most, Math.max(-most, 4 * behind));
};

interface Course {
  /** The film jumped: its clock starts anew with this song. */
  jump: boolean;
  /** No other song leads the clock. */
  mayLead: boolean;
}

/** Plays the moment of its song that the film is at; answers whether the clock may follow it. */
export const keepUp = (voice: Voice, time: number, { jump, mayLead }: Course): boolean => {
  const { element, phase } = voice;
  const behind = time - element.currentTime;
  // A song that joins in has to find the others first.
  if (jump) voice.inStep = STEADY;
  else if (phase !== 'heard') voice.inStep = 0;
  else if (voice.inStep < STEADY) voice.inStep = Math.abs(behind) < IN_STEP ? voice.inStep + 1 : 0;
  const isSteady = voice.inStep === STEADY;
  const leads = mayLead && isSteady;
  const isMoving = !element.seeking && !element.ended;
  const isLost = !leads && isMoving && Math.abs(behind) > FAR_OFF;
  if (jump || phase === 'silent' || isLost) place(element, time);
  start(element, leads ? 1 : catchUpRate(behind, element.volume));
  voice.phase = 'heard';
  return isSteady;
};
