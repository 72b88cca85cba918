import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { BoardRow, Review } from '../../../common/films/review.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { ContractSlot } from '../../../common/films/song-contract.ts';
import { slotSection } from '../../film/model/song-contract.ts';
import { boardRowKey, boardRows, proposalRows, rankOf, rowsByRank } from './board-rows.ts';
import { type BoardSource, fileOfRow } from './board-source.ts';
import { speedForShot } from './clip-speed.ts';
import { selectedShotTiming, storageEditWindow } from './edit-window.ts';

/** One cut of the film as the board shows it. */
export interface FilmEntry {
  /** The shot's identity in the edits. */
  name: string;
  /** Of the proposal's shot that it stands for. */
  primaryRank: number;
  primaryName: string;
  /** Of the shot that is shown. */
  currentRank: number;
  sectionId: string;
  /** Where the proposal had it. */
  originSectionId: string;
  /** The shot's place in its section, and in the whole film. */
  slotIndex: number;
  overallIndex: number;
  slot: ContractSlot | null;
  /** Seconds of the film. */
  duration: number;
  /** Second of the source. */
  renderStart: number;
  /** To be replaced by the next film. */
  excluded: boolean;
  /** The user brought it in. */
  added: boolean;
  /** The shot as it is known, and as the film cuts it. */
  rawRow: BoardRow;
  row: BoardRow;
}

/** The film's cut map: the board's own, else the review's. */
export const filmSlots = (review: Review | null, { roundSlots }: BoardEdits): ContractSlot[] =>
  roundSlots ?? review?.song_contract?.slots ?? [];

/** In the order in which the film comes to its sections. */
export const slotsBySection = (slots: ContractSlot[]): Map<string, ContractSlot[]> => {
  const sections = new Map<string, ContractSlot[]>();
  for (const slot of slots) {
    const section = slotSection(slot);
    sections.set(section, [...(sections.get(section) ?? []), slot]);
  }
  for (const [section, own] of sections)
    sections.set(
      section,
      own.toSorted((a, b) => a.start - b.start),
    );
  return sections;
};

const SHORTEST_SLOT = 0.04;
const SHORTEST_SHOT = 0.2;
/** A moment of the review is this long; shorter cuts take its middle. */
const MOMENT_SECONDS = 2;

type Cast = Pick<FilmEntry, 'name' | 'primaryRank' | 'primaryName' | 'added' | 'rawRow'> & {
  sectionId: string;
  originSectionId: string;
};

const isSubstitute = ({ name, primaryName }: Cast): boolean => name !== primaryName;

/** Which shots the film has, in its order. */
const castFilm = (review: Review | null, edits: BoardEdits): Cast[] => {
  const { order = [], added = [], removed = [], moved = {}, substitutions = {} } = edits;
  const rows = boardRows(review, edits);
  const byRank = rowsByRank(rows);
  const byName = new Map(rows.map((row) => [boardRowKey(row), row]));

  const cast = (primary: BoardRow, shown: BoardRow, isAdded: boolean): Cast => {
    const name = boardRowKey(shown);
    return {
      name,
      primaryRank: rankOf(primary),
      primaryName: boardRowKey(primary),
      added: isAdded,
      rawRow: shown,
      sectionId: normalizeSectionId(moved[name] ?? primary.section_id),
      originSectionId: normalizeSectionId(primary.section_id),
    };
  };

  const proposal = proposalRows(review).map((row) => {
    const substitute = byRank.get(Number(substitutions[String(rankOf(row))] ?? Number.NaN));
    return cast(row, substitute ?? row, false);
  });
  // A shot that stands in for another has no second place as itself.
  const lent = new Set(proposal.filter(isSubstitute).map(({ name }) => name));
  const film = proposal.filter((shot) => isSubstitute(shot) || !lent.has(shot.name));
  const names = new Set(film.map(({ name }) => name));
  for (const name of added) {
    const row = byName.get(name);
    if (!row || names.has(name)) continue;
    names.add(name);
    film.push(cast(row, row, true));
  }
  const gone = new Set(removed);
  const left = film.filter(({ name }) => !gone.has(name));
  if (order.length === 0) return left;
  const places = new Map(order.map((name, place) => [name, place]));
  const placeOf = ({ name }: Cast) => places.get(name) ?? order.length;
  return left.toSorted((a, b) => placeOf(a) - placeOf(b));
};

const ownLength = ({ start, end }: BoardRow): number =>
  Math.max(SHORTEST_SHOT, Number(end) - Number(start) || MOMENT_SECONDS);

/** The film as the board shows it: one entry for each cut. */
export const filmEntries = (source: BoardSource): FilmEntry[] => {
  const { review, edits, files } = source;
  const sections = slotsBySection(filmSlots(review, edits));
  const sectionOrder = [...sections.keys()];
  const placeOf = ({ sectionId }: Cast) =>
    sectionOrder.includes(sectionId) ? sectionOrder.indexOf(sectionId) : sectionOrder.length;
  const excluded = new Set(edits.excluded);
  const counts = new Map<string, number>();

  return castFilm(review, edits)
    .toSorted((a, b) => placeOf(a) - placeOf(b))
    .map((cast, overallIndex) => {
      const { name, sectionId } = cast;
      const slotIndex = counts.get(sectionId) ?? 0;
      counts.set(sectionId, slotIndex + 1);
      const slot = sections.get(sectionId)?.[slotIndex] ?? null;
      const duration = slot
        ? Math.max(SHORTEST_SLOT, slot.end - slot.start)
        : ownLength(cast.rawRow);
      const path = fileOfRow(files, cast.rawRow)?.path;
      const cutLength = (row: BoardRow) => ({
        duration,
        speed: speedForShot(source, { duration, path, row }),
      });
      const kind = slot?.kind ?? cast.rawRow.slot_kind;
      const rawRow = storageEditWindow(cast.rawRow, cutLength(cast.rawRow), kind);
      const start = Number(rawRow.start) || 0;
      const centred = rawRow.broll
        ? start
        : start + (MOMENT_SECONDS - Math.min(duration, MOMENT_SECONDS)) / 2;
      const renderStart =
        selectedShotTiming(rawRow, cutLength(rawRow), { lenient: true })?.start ??
        Math.max(0, centred);
      return {
        ...cast,
        currentRank: rankOf(rawRow),
        slotIndex,
        overallIndex,
        slot,
        duration,
        renderStart,
        excluded: excluded.has(name),
        rawRow,
        row: {
          ...rawRow,
          start: renderStart,
          end: renderStart + duration,
          section_id: sectionId,
          section_slot_index: slotIndex,
          slot_kind: kind ?? 'half',
        },
      };
    });
};
