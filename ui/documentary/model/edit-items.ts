/*
 * Holds the operations that change a documentary edit. None alters the edit it is given: a change
 * yields a new edit and item list, in which untouched items stay the same objects. An item or
 * place that is not found leaves the edit as it was, while unusable shot times throw. Two time
 * scales meet here: a shot's start and source bounds are seconds of its source, its duration is
 * seconds of the film, and its speed converts between them.
 */
import type {
  CoverShot,
  DocumentaryEdit,
  DocumentaryItem,
  SpeechClip,
} from '../../../common/films/documentary.ts';
import { shotSpan, speedOf } from './edit.ts';

/** What the board does with a documentary; the same edit comes back when nothing happened. */

type CoverItem = Extract<DocumentaryItem, { kind: 'broll' }>;

const CLOSE = 0.001;
/** One frame of the film. */
const SHORTEST = 0.04;

/**
 * Finds nothing for the id of a speech, so the shot operations cannot touch one.
 */
const findCover = ({ items }: DocumentaryEdit, id: string): CoverItem | undefined =>
  items.find((item): item is CoverItem => item.kind === 'broll' && item.id === id);

const withItem = (edit: DocumentaryEdit, next: DocumentaryItem): DocumentaryEdit => ({
  ...edit,
  items: edit.items.map((item) => (item.id === next.id ? next : item)),
});

/** The speech is heard as this clip has it. */
export const changeSpeech =
  (id: string, clip: SpeechClip) =>
  (edit: DocumentaryEdit): DocumentaryEdit => {
    const item = edit.items.find((other) => other.id === id);
    // Clips are compared by identity: an equal copy still makes a new edit.
    return item?.kind === 'speech' && item.clip !== clip ? withItem(edit, { ...item, clip }) : edit;
  };

/** Another shot of the documentary shows the same moment. */
export const brollShotOverlaps = (
  { items }: DocumentaryEdit,
  shot: CoverShot,
  ignoredId?: string,
): boolean => {
  const span = shotSpan(shot);
  return items.some((item) => {
    if (item.kind !== 'broll' || item.id === ignoredId || item.shot.file !== shot.file)
      return false;
    const other = shotSpan(item.shot);
    // Length of the common stretch: 2 to 5 and 4 to 8 share 1 second and overlap, while 2 to 5 and
    // 5 to 8 share 0 and do not.
    return Math.min(span.end, other.end) - Math.max(span.start, other.start) > CLOSE;
  });
};

interface Place {
  /**
   * Wins over beforeId: the shot then takes over this item's place and id.
   */
  replaceId?: string;
  /** Absent: at the end. */
  beforeId?: string | null;
  id?: string;
}

/** The list with an item at its new place; undefined when that place is not there. */
const putBefore = (
  items: DocumentaryItem[],
  item: DocumentaryItem,
  beforeId: string | null | undefined,
): DocumentaryItem[] | undefined => {
  if (!beforeId) return [...items, item];
  const place = items.findIndex(({ id }) => id === beforeId);
  return place < 0 ? undefined : items.toSpliced(place, 0, item);
};

export const insertBrollShot = (
  edit: DocumentaryEdit,
  shot: CoverShot,
  { replaceId, beforeId, id = crypto.randomUUID() }: Place = {},
): DocumentaryEdit => {
  const { file, start, dur } = shot;
  if (!file || !(Number.isFinite(start) && start >= 0) || !(Number.isFinite(dur) && dur > 0))
    throw new Error('Shot unavailable');
  // The item being replaced is left out of the check, since its successor may show part of the
  // same moment.
  if (brollShotOverlaps(edit, shot, replaceId)) return edit;
  const item: CoverItem = {
    kind: 'broll',
    id: replaceId ?? id,
    shot: {
      ...shot,
      speed: speedOf(shot),
      sourceStart: Number.isFinite(shot.sourceStart) ? shot.sourceStart : start,
      sourceEnd: Number.isFinite(shot.sourceEnd) ? shot.sourceEnd : shotSpan(shot).end,
    },
  };
  if (replaceId) return findCover(edit, replaceId) ? withItem(edit, item) : edit;
  const items = putBefore(edit.items, item, beforeId);
  return items ? { ...edit, items } : edit;
};

/** Another shot in an item's place; a shorter one would shorten the film and is not taken. */
export const replaceBrollShot = (
  edit: DocumentaryEdit,
  shot: CoverShot | null | undefined,
  id: string,
): DocumentaryEdit => {
  const item = findCover(edit, id);
  if (!item || !shot || !Number.isFinite(shot.dur)) return edit;
  const { start, sourceStart = start, sourceEnd = Number.NaN } = shot;
  const { dur } = item.shot;
  // Seconds of film that the source can still fill from the start: 10 to 16 at speed 2 gives 3,
  // too little for an item of 4.
  const room = Number.isFinite(sourceEnd) ? (sourceEnd - start) / speedOf(shot) : shot.dur;
  if (Math.min(shot.dur, room) + CLOSE < dur) return edit;
  const end = Number.isFinite(sourceEnd) ? sourceEnd : shotSpan(shot).end;
  // Takes over the old duration, so the film keeps its length and the items after it their times.
  return insertBrollShot(edit, { ...shot, dur, sourceStart, sourceEnd: end }, { replaceId: id });
};

/** Seconds of the source. */
export const trimBrollShot = (
  edit: DocumentaryEdit,
  id: string,
  { start, end }: { start: number; end: number },
): DocumentaryEdit => {
  const item = findCover(edit, id);
  if (!item) return edit;
  const { shot } = item;
  const speed = speedOf(shot);
  const { sourceStart = shot.start, sourceEnd = shotSpan(shot).end } = shot;
  // The shortest length grows with the speed: at speed 2 one frame of film needs 0.08 seconds of
  // source. This also refuses an end before the start.
  const isInside =
    Number.isFinite(start) &&
    Number.isFinite(end) &&
    start >= sourceStart - CLOSE &&
    end <= sourceEnd + CLOSE &&
    end - start >= SHORTEST * speed;
  if (!isInside) throw new Error('Outside shot range');
  // Back to seconds of film: 10 to 16 at speed 2 lasts 3. The source bounds stay, so a trimmed
  // shot can be widened again.
  return withItem(edit, { ...item, shot: { ...shot, start, dur: (end - start) / speed } });
};

export const moveDocumentaryItem = (
  edit: DocumentaryEdit,
  id: string,
  beforeId?: string | null,
): DocumentaryEdit => {
  const item = edit.items.find((candidate) => candidate.id === id);
  if (!item || id === beforeId) return edit;
  // Taken out before its new place is looked up, so the index fits the list it is inserted into.
  const others = edit.items.filter((candidate) => candidate !== item);
  const items = putBefore(others, item, beforeId);
  return items ? { ...edit, items } : edit;
};

/** The last speech stays: without it there is no documentary. */
export const removeDocumentaryItem = (edit: DocumentaryEdit, id: string): DocumentaryEdit => {
  const items = edit.items.filter((item) => item.id !== id);
  const hasSpeech = items.some(({ kind }) => kind === 'speech');
  // An unknown id removes nothing, and the equal lengths then give back the same edit.
  return hasSpeech && items.length < edit.items.length ? { ...edit, items } : edit;
};
