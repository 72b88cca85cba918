import {
  type FilmPlace,
  locateFilmTime,
  type StudioClip,
  type StudioEdit,
  sourceTime,
} from '../model/edit.ts';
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

/** The film's pictures: one clip is seen while the next ones wait at their beginnings. */
export interface Pictures {
  /** Brings the picture of a time to the screen; false while it is on its way. */
  show(edit: StudioEdit, time: number, isRunning: boolean): boolean;
  /** The source can be read again. */
  renew(file: string): void;
}

interface Parts {
  screen: Screen;
  sources: Sources;
  /** A picture has arrived, or will never. */
  onArrival: () => void;
}

/** A short clip is over before a file is open: several are opened ahead. */
const DECKS = 4;
/** Seconds from a video's start until its pictures move, a little less where it has no sound. */
const HEAD_START = 0.025;
const SAME_PLACE = 0.06;
const SEAMLESS = 0.001;

/** A clip that goes on where the one before it ends, as after a split. */
const goesOn = (before: StudioClip | undefined, clip: StudioClip): boolean =>
  before?.file === clip.file &&
  before.speed === clip.speed &&
  Math.abs(sourceTime(before, before.dur) - clip.in) < SEAMLESS;

/** The clips that need a video of their own after this one. */
const comingClips = ({ clips }: StudioEdit, { index }: FilmPlace): StudioClip[] =>
  clips
    .slice(index + 1, index + DECKS)
    .filter((clip, place) => !goesOn(clips[index + place], clip));

export const createPictures = ({ screen, sources, onArrival }: Parts): Pictures => {
  const files = new Map<string, string>();
  const decks = Array.from({ length: DECKS }, () =>
    createDeck(onArrival, async ({ clipId }) => {
      onArrival();
      await sources.ensure(files.get(clipId ?? '') ?? '');
      onArrival();
    }),
  );

  const cue = (deck: Deck, { id, file }: StudioClip, at: number): void => {
    const footage = sources.get(file);
    files.set(id, file);
    if (footage) cueDeck(deck, { clipId: id, footage, at });
  };

  const deckOf = ({ id, file }: StudioClip): Deck | undefined =>
    decks.find(({ clipId, footage }) => clipId === id && footage === sources.get(file));

  /** The deck whose pictures pass this moment of the source, whichever clip it was for. */
  const passingDeck = ({ id, file }: StudioClip, at: number): Deck | undefined => {
    const footage = sources.get(file);
    const passing = decks.find(
      (deck) =>
        footage && deck.footage === footage && Math.abs(deck.video.currentTime - at) < SAME_PLACE,
    );
    return passing && Object.assign(passing, { clipId: id });
  };

  /** The videos that the coming clips do not need. */
  const freeDecks = (coming: StudioClip[]): Deck[] => {
    const needed = new Set(coming.map(deckOf));
    return decks.filter((deck) => !needed.has(deck));
  };

  const prepare = (coming: StudioClip[], seen: Deck, isRunning: boolean): void => {
    const free = freeDecks(coming).filter((deck) => deck !== seen);
    for (const deck of free) if (!deck.video.paused) deck.video.pause();
    for (const clip of coming) {
      const deck = deckOf(clip);
      const isStarting = isRunning && deck?.video.paused === false;
      if (deck && !isStarting && (deck.wanted !== clip.in || !deck.video.paused))
        restDeck(deck, clip.in);
      const next = deck ?? free.shift();
      if (!deck && next) cue(next, clip, clip.in);
    }
  };

  return {
    show: (edit, time, isRunning) => {
      const place = locateFilmTime(edit, time);
      if (!place) {
        screen.clear();
        return true;
      }
      const { clip, offset } = place;
      const at = sourceTime(clip, offset);
      const coming = comingClips(edit, place);
      // In the middle of its clip a video that runs is not exchanged for its proxy.
      const running = decks.find(({ clipId, isBroken }) => clipId === clip.id && !isBroken);
      const deck = (isRunning && running) || deckOf(clip) || passingDeck(clip, at);
      if (!deck) {
        cue(freeDecks(coming)[0] ?? (decks[0] as Deck), clip, at);
        return false;
      }
      if (isRunning) runDeck(deck, at, clip.speed);
      else if (deck.wanted !== at || !deck.video.paused) restDeck(deck, at);

      const isSeen = hasPicture(deck);
      if (isSeen) screen.draw(deck.video, deck.footage?.turned ?? 0);
      else if (deck.isBroken) screen.clear();
      if (isSeen || isRunning) prepare(coming, deck, isRunning);
      const [next] = coming;
      const starting = isRunning && clip.dur - offset < HEAD_START && next && deckOf(next);
      if (starting && hasPicture(starting)) runDeck(starting, next.in, next.speed);
      return isSeen || deck.isBroken;
    },
    renew: (file) => {
      for (const deck of decks)
        if (deck.isBroken && files.get(deck.clipId ?? '') === file) emptyDeck(deck);
      onArrival();
    },
  };
};
