import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow, Review } from '../../../common/films/review.ts';
import type { RevisionResult, RoundPick } from '../../../common/films/rounds.ts';
import type { NotePicture, RevisionNotes } from '../../kit/notes/model/notes.ts';
import type { BoardFile } from './board-source.ts';
import { roundWorkspaceFromDraft } from './round-workspaces.ts';

/** A round is changed by words and pictures: the service says which shots take which places. */

/** One shot of the round as the service gets it. */
interface BaselineCut {
  /** The clip's name in the cloud job. */
  file: string;
  start: number;
  dur: number;
  speed: number;
  sectionId: string;
  liveAudio: boolean;
}

export interface RevisionRequest {
  jobId: string;
  baseline: BaselineCut[];
  notes: string;
  images: string[];
}

export interface RevisionChange {
  /** The clip's name in the cloud job. */
  file: string;
  /** Place of the shot that it replaces. */
  slot: number;
  start: number;
  rotation: number | null;
}

/** What the service made of a request. */
export interface Revision {
  revisionId: string;
  changes: RevisionChange[];
  results: RevisionResult[];
}

const MARK_PARTS = 256;

/** Tells a picture from others by its end, where its checksum is, and by so many characters of it. */
const markOf = ({ name, data }: NotePicture): string[] => {
  const step = Math.ceil(data.length / MARK_PARTS);
  const parts = Array.from({ length: MARK_PARTS }, (_, part) => data.charAt(part * step));
  return [name, String(data.length), parts.join(''), data.slice(-MARK_PARTS)];
};

/** What was sent, in few words: the pictures themselves may be as large as the film's record. */
export const sentNotes = ({ text, images }: Pick<RevisionNotes, 'text' | 'images'>): string =>
  JSON.stringify([text, images.map(markOf)]);

/** There is something to send that was not refused already. Asked with each letter that is typed. */
export const arePending = (notes: RevisionNotes): boolean => {
  const { text, images, applied } = notes;
  if (text.trim() === '' && images.length === 0) return false;
  // Other words are enough to know: large pictures would hold up the typing.
  const hasSameWords = applied?.startsWith(`[${JSON.stringify(text)},`);
  return !hasSameWords || applied !== sentNotes(notes);
};

export const revisionBaseline = (picks: RoundPick[], files: BoardFile[]): BaselineCut[] => {
  const names = new Map(files.map(({ path, cloudName }) => [path, cloudName]));
  return picks.map(({ file, start, dur, speed = 1, sectionId = '', liveAudio }) => {
    const name = names.get(file);
    if (!name) throw new Error('A source file is unavailable. Your round is unchanged.');
    return { file: name, start, dur, speed, sectionId, liveAudio: Boolean(liveAudio) };
  });
};

const REVISED_RANKS = -9_600_000;

/** A shot of an earlier revision that was moved by hand since keeps the rank of its old place. */
const freeRank = (picks: RoundPick[], slot: number): number => {
  const taken = new Set(picks.map(({ selectionRank }) => selectionRank));
  let rank = REVISED_RANKS - slot;
  while (taken.has(rank)) rank -= picks.length;
  return rank;
};

const pathsByName = (files: BoardFile[]): Map<string, string> => {
  const paths = new Map<string, string>();
  for (const { cloudName, path } of files) {
    if ((paths.get(cloudName) ?? path) !== path) throw new Error('Ambiguous source file.');
    paths.set(cloudName, path);
  }
  return paths;
};

/** The place of a shot in the film, without what belongs to the old shot and to no other. */
const placeOf = ({ rotationKey, color, ...place }: RoundPick): RoundPick => ({
  ...place,
  liveAudio: null,
});

export const applyRevisionChanges = (
  picks: RoundPick[],
  { revisionId, changes }: Revision,
  files: BoardFile[],
): RoundPick[] => {
  const paths = pathsByName(files);
  const revised = new Map<number, RoundPick>();
  for (const { file: name, slot, start, rotation } of changes) {
    const [file, old] = [paths.get(name), picks[slot]];
    const isSound = Number.isFinite(start) && start >= 0;
    if (!file || !old || !isSound || revised.has(slot))
      throw new Error('The changes could not be restored. Your round is unchanged.');
    // A shot that is only turned stays what it is, with its sound and colours.
    const isTurned = old.file === file && old.start === start;
    revised.set(
      slot,
      isTurned
        ? { ...old, rotation }
        : {
            ...placeOf(old),
            file,
            name,
            start,
            rotation,
            sourceDur: old.dur * (old.speed ?? 1),
            boardKey: `revision:${revisionId}:${slot}`,
            selectionRank: freeRank(picks, slot),
          },
    );
  }
  return picks.map((pick, slot) => revised.get(slot) ?? pick);
};

/** Each revision gives the shots in its places the same ranks: those of an earlier one must go. */
const withoutOldShots = (
  rows: Record<string, BoardRow> | undefined,
  picks: RoundPick[],
): Record<string, BoardRow> => {
  const names = new Map(picks.map(({ selectionRank, boardKey }) => [selectionRank, boardKey]));
  return Object.fromEntries(
    Object.entries(rows ?? {}).filter(([name, { section_rank }]) => {
      const taker = names.get(section_rank);
      return taker === undefined || taker === name;
    }),
  );
};

/** The edits that made a film, as they would make it with other shots in its places. */
export const revisedEdits = (
  edits: BoardEdits,
  picks: RoundPick[],
  review: Review | null,
): BoardEdits => {
  const { addedRows, removedRows } = edits;
  const { roundSlots, roundSections, roundContract, roundSongs, roundSpeech } = edits;
  const base: BoardEdits = {
    ...edits,
    addedRows: withoutOldShots(addedRows, picks),
    removedRows: withoutOldShots(removedRows, picks),
  };
  return {
    ...roundWorkspaceFromDraft({ picks }, review, base),
    ...{ roundSlots, roundSections, roundContract, roundSongs, roundSpeech },
  };
};
