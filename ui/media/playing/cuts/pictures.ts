import {
  createDeck,
  cueDeck,
  type Deck,
  emptyDeck,
  hasPicture,
  restDeck,
  runDeck,
} from './deck.ts';
import type { Screen } from './screen.ts';
import type { Sources } from './sources.ts';

/** A piece of a source as a film shows it; all times in seconds. */
export interface Cut {
  /** No other cut of the film has it. */
  id: string;
  /** The source's path. */
  file: string;
  /** Of the source. */
  in: number;
  /** Of the film. */
  dur: number;
  speed: number;
}

/** A moment of the film: its cut, and how long that has been seen. */
export interface CutPlace {
  index: number;
  offset: number;
}

/** A film's pictures, from its sources: one cut is seen while the next ones wait at their beginnings. */
export interface Pictures {
  /**
   * Brings the picture of a moment to the screen, to be called for every frame while the film runs;
   * false while it is on its way. Null: the film has none then.
   */
  show(cuts: Cut[], place: CutPlace | null, isRunning: boolean): boolean;
  /** The source can be read again. */
  renew(file: string): void;
  close(): void;
}

interface Parts {
  screen: Screen;
  sources: Sources;
  /** A picture has arrived, or will never. */
  onArrival: () => void;
}

/** A short cut is over before a file is open: several are opened ahead. */
const DECKS = 4;
/** Seconds from a video's start until its pictures move, a little less where it has no sound. */
const HEAD_START = 0.025;
const SAME_PLACE = 0.06;
const SEAMLESS = 0.001;

const sourceTime = (cut: Cut, offset: number): number => cut.in + offset * cut.speed;

/** A cut that goes on where the one before it ends, as after a split. */
const goesOn = (before: Cut | undefined, cut: Cut): boolean =>
  before?.file === cut.file &&
  before.speed === cut.speed &&
  Math.abs(sourceTime(before, before.dur) - cut.in) < SEAMLESS;

/** The cuts that need a video of their own after this one. */
const comingCuts = (cuts: Cut[], index: number): Cut[] =>
  cuts.slice(index + 1, index + DECKS).filter((cut, place) => !goesOn(cuts[index + place], cut));

export const createPictures = ({ screen, sources, onArrival }: Parts): Pictures => {
  const files = new Map<string, string>();
  /** The page cannot play them: their proxies are being made. */
  const awaited = new Set<string>();
  const decks = Array.from({ length: DECKS }, () =>
    createDeck(onArrival, async ({ clipId }) => {
      const file = files.get(clipId ?? '') ?? '';
      awaited.add(file);
      onArrival();
      await sources.ensure(file);
      awaited.delete(file);
      onArrival();
    }),
  );

  const cue = (deck: Deck, { id, file }: Cut, at: number): void => {
    const footage = sources.get(file);
    files.set(id, file);
    if (footage) cueDeck(deck, { clipId: id, footage, at });
  };

  const deckOf = ({ id, file }: Cut): Deck | undefined =>
    decks.find(({ clipId, footage }) => clipId === id && footage === sources.get(file));

  /** The deck whose pictures pass this moment of the source, whichever cut it was for. */
  const passingDeck = ({ id, file }: Cut, at: number): Deck | undefined => {
    const footage = sources.get(file);
    const passing = decks.find(
      (deck) =>
        footage && deck.footage === footage && Math.abs(deck.video.currentTime - at) < SAME_PLACE,
    );
    return passing && Object.assign(passing, { clipId: id });
  };

  /** The videos that the coming cuts do not need. */
  const freeDecks = (coming: Cut[]): Deck[] => {
    const needed = new Set(coming.map(deckOf));
    return decks.filter((deck) => !needed.has(deck));
  };

  const prepare = (coming: Cut[], seen: Deck, isRunning: boolean): void => {
    const free = freeDecks(coming).filter((deck) => deck !== seen);
    for (const deck of free) if (!deck.video.paused) deck.video.pause();
    for (const cut of coming) {
      const deck = deckOf(cut);
      const isStarting = isRunning && deck?.video.paused === false;
      if (deck && !isStarting && (deck.wanted !== cut.in || !deck.video.paused))
        restDeck(deck, cut.in);
      const next = deck ?? free.shift();
      if (!deck && next) cue(next, cut, cut.in);
    }
  };

  return {
    show: (cuts, place, isRunning) => {
      const cut = place && cuts[place.index];
      if (!cut) {
        screen.clear();
        for (const { video } of decks) if (!video.paused) video.pause();
        return true;
      }
      const { index, offset } = place;
      const at = sourceTime(cut, offset);
      const coming = comingCuts(cuts, index);
      // In the middle of its cut a video that runs is not exchanged for its proxy.
      const running = decks.find(({ clipId, isBroken }) => clipId === cut.id && !isBroken);
      const deck = (isRunning && running) || deckOf(cut) || passingDeck(cut, at);
      if (!deck) {
        cue(freeDecks(coming)[0] ?? (decks[0] as Deck), cut, at);
        return false;
      }
      if (isRunning) runDeck(deck, at, cut.speed);
      else if (deck.wanted !== at || !deck.video.paused) restDeck(deck, at);

      const isSeen = hasPicture(deck);
      // A video may run a moment ahead: what its source shows after the cut is not in the film.
      const isOver = isRunning && deck.seenFrom > sourceTime(cut, cut.dur) - SEAMLESS;
      if (isSeen && !isOver) screen.draw(deck.video, deck.footage?.turned ?? 0);
      else if (deck.isBroken) screen.clear();
      if (isSeen || isRunning) prepare(coming, deck, isRunning);
      const [next] = coming;
      const starting = isRunning && cut.dur - offset < HEAD_START && next && deckOf(next);
      if (starting && hasPicture(starting)) runDeck(starting, next.in, next.speed);
      return isSeen || (deck.isBroken && !awaited.has(cut.file));
    },
    renew: (file) => {
      for (const deck of decks)
        if (deck.isBroken && files.get(deck.clipId ?? '') === file) emptyDeck(deck);
      onArrival();
    },
    close: () => {
      for (const deck of decks) emptyDeck(deck);
    },
  };
};
