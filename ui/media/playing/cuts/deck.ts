import type { Footage } from './sources.ts';

/** One of the videos that the film's pictures come from: it shows a clip, or waits at its beginning. */
export interface Deck {
  readonly video: HTMLVideoElement;
  /** Of the clip it holds. */
  clipId: string | null;
  footage: Footage | null;
  /** Second of the source that it is to show. */
  wanted: number;
  /** When it last left for another picture; what came to the screen earlier is still the one before. */
  leftAt: number;
  /** The picture at its place has come: a video is there, and says so, a moment before that. */
  isSeen: boolean;
  /** Second of the source at which the last picture begins that came. */
  seenFrom: number;
  isBroken: boolean;
}

/** At its very end a video has no picture. */
const AT_END = 0.04;
const SAME_PICTURE = 0.002;
/** A video counts in whole millionths of a second: what is cut off there may lead to the picture before. */
const ROUNDING = 1e-5;
const HAS_PLACE = 1;
const HAS_PICTURE = 2;

const reachable = ({ video, wanted }: Deck): number => {
  const end = Number.isFinite(video.duration) ? video.duration - AT_END : Infinity;
  return Math.max(0, Math.min(wanted + ROUNDING, end));
};

const isThere = (deck: Deck): boolean =>
  Math.abs(deck.video.currentTime - reachable(deck)) < SAME_PICTURE;

const leave = (deck: Deck): void => {
  Object.assign(deck, { leftAt: performance.now(), isSeen: false });
};

const goTo = (deck: Deck, at: number): void => {
  leave(deck);
  deck.video.currentTime = at;
};

/** Goes to the wanted picture; one that is on its way arrives first. */
const settle = (deck: Deck): void => {
  const { video } = deck;
  if (video.paused && !video.seeking && video.readyState >= HAS_PLACE && !isThere(deck))
    goTo(deck, reachable(deck));
};

export const hasPicture = (deck: Deck): boolean => {
  const { video, isBroken, isSeen } = deck;
  if (isBroken || !isSeen || video.seeking || video.readyState < HAS_PICTURE) return false;
  return !video.paused || isThere(deck);
};

export const createDeck = (onPicture: (deck: Deck) => void, onError: (deck: Deck) => void) => {
  const video = document.createElement('video');
  const deck: Deck = {
    ...{ video, clipId: null, footage: null, wanted: 0 },
    ...{ leftAt: 0, isSeen: false, seenFrom: 0, isBroken: false },
  };
  Object.assign(video, { muted: true, preload: 'auto', playsInline: true, preservesPitch: false });
  const arrive = () => {
    settle(deck);
    if (hasPicture(deck)) onPicture(deck);
  };
  for (const event of ['loadedmetadata', 'loadeddata', 'seeked', 'canplay'])
    video.addEventListener(event, arrive);
  const see: VideoFrameRequestCallback = (_now, { presentationTime, mediaTime }) => {
    video.requestVideoFrameCallback(see);
    deck.seenFrom = mediaTime;
    if (presentationTime >= deck.leftAt) deck.isSeen = true;
    // One that runs is drawn with the film.
    if (video.paused) arrive();
  };
  video.requestVideoFrameCallback(see);
  video.addEventListener('error', () => {
    if (!video.hasAttribute('src')) return;
    deck.isBroken = true;
    onError(deck);
  });
  return deck;
};

interface Cue {
  clipId: string;
  footage: Footage;
  /** Second of the source. */
  at: number;
}

/** Rests at a picture, or on its way there. */
export const restDeck = (deck: Deck, at: number): void => {
  deck.video.pause();
  deck.wanted = at;
  settle(deck);
};

/** Takes another clip. */
export const cueDeck = (deck: Deck, { clipId, footage, at }: Cue): void => {
  const isLoaded = deck.footage === footage && !deck.isBroken;
  Object.assign(deck, { clipId, footage, isBroken: false });
  if (!isLoaded) {
    leave(deck);
    deck.video.src = footage.url;
  }
  restDeck(deck, at);
};

export const emptyDeck = (deck: Deck): void => {
  const { video } = deck;
  Object.assign(deck, { clipId: null, footage: null, isBroken: false });
  video.pause();
  video.removeAttribute('src');
  video.load();
};

/** Further away, a jump is shorter than catching up. */
const MOST_APART = 0.3;
const UNSEEN = 0.008;
const LEAST_RATE = 0.0625;
const MOST_RATE = 16;

/** Plays on with the film: `at` is the source's second by the film's clock. */
export const runDeck = (deck: Deck, at: number, speed: number): void => {
  const { video } = deck;
  deck.wanted = at;
  if (video.seeking || video.readyState < HAS_PICTURE) return;
  // Beyond the source its last picture stands.
  if (video.ended || at >= video.duration) {
    video.pause();
    return;
  }
  const behind = (at - video.currentTime) / speed;
  if (Math.abs(behind) > MOST_APART) {
    goTo(deck, at);
  } else {
    const catchUp = Math.abs(behind) < UNSEEN ? 0 : Math.max(-0.5, Math.min(0.5, behind * 4));
    const rate = Math.max(LEAST_RATE, Math.min(MOST_RATE, speed * (1 + catchUp)));
    if (Math.abs(video.playbackRate - rate) > 0.01 * speed) video.playbackRate = rate;
  }
  // It is refused when it is paused at once.
  if (video.paused) video.play().catch(() => {});
};
