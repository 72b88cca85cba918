import type { StoreApi } from 'zustand/vanilla';
import type { DocumentaryEdit } from '../../common/films/documentary.ts';
import type { FlowState } from '../../common/films/flow.ts';
import type { FootageFile } from '../../common/films/footage.ts';
import type { MadeOf } from '../../common/films/made-of.ts';
import type { DraftRound } from '../../common/films/rounds.ts';
import type { ContractSlot } from '../../common/films/song-contract.ts';
import type { KnownRates } from '../film/model/frame-rate-gate.ts';
import { slotSection } from '../film/model/song-contract.ts';
import type { FilmStore } from '../film/saving.ts';
import { uploadClips } from '../film/upload-clips.ts';
import { type DerivedStore, deriveStore } from '../shared/derive-store.ts';
import { memoLast } from '../shared/memo-last.ts';
import type { BoardSurroundings } from './model/board-pieces.ts';
import { type BoardFile, type BoardSource, filesByCloudName } from './model/board-source.ts';
import type { ClusterSize } from './model/cluster-layout.ts';
import { type FilmEntry, filmEntries, filmSlots } from './model/film-entries.ts';
import { reviewRotations, type SourceRotations } from './model/rotation.ts';
import { filesFromRoundPicks } from './model/round-files.ts';
import { type SectionCluster, sectionClusters } from './model/section-clusters.ts';
import { extraShots, missingShots, type ShotCounts } from './model/shot-counts.ts';
import { DOCUMENTARY, shownDocumentary } from './model/shown-documentary.ts';
import { createFilmEdits } from './model/storage/chosen.ts';

/** The film as the board shows it, with all that follows from the review and the edits. */
export interface ShownFilm {
  /** Which clips are chosen in Storage may be out of date in its edits. */
  source: BoardSource;
  entries: FilmEntry[];
  slots: ContractSlot[];
  missing: ShotCounts;
  extra: ShotCounts;
  /** Those that have anything in the film or beside it, or a place for it. */
  clusters: SectionCluster[];
  /** The film of speeches before it; null without one. */
  documentary: DocumentaryEdit | null;
  rotations: SourceRotations;
}

/** Of all that lies on the board, in its order. */
export const clusterIds = ({ clusters, documentary }: ShownFilm): string[] => [
  ...(documentary ? [DOCUMENTARY] : []),
  ...clusters.map(({ id }) => id),
];

export const shotsIn = ({ entries, documentary }: ShownFilm, id: string): number =>
  id === DOCUMENTARY
    ? (documentary?.items.length ?? 0)
    : entries.filter(({ sectionId }) => sectionId === id).length;

/** How many tiles each of them has when it is open; places that miss a shot are seen too. */
export const clusterSizes = (film: ShownFilm): ClusterSize[] =>
  clusterIds(film).map((id) => {
    const places = film.slots.filter((slot) => slotSection(slot) === id).length;
    return { id, count: Math.max(shotsIn(film, id), places) };
  });

export type ShownFilmStore = DerivedStore<ShownFilm>;

/** Computed when it is asked for, and again only after a change of what it follows from. */
export const createShownFilm = (film: FilmStore, rates: StoreApi<KnownRates>): ShownFilmStore => {
  const filesOf = memoLast((now: FootageFile[], drafts: DraftRound[], made: MadeOf | null) => {
    const own = new Set(now.map(({ path }) => path));
    // What was taken out of the footage is missing in the next film, not in the one that was made of it.
    const files = [...now, ...(made?.files ?? []).filter(({ path }) => !own.has(path))];
    const named = uploadClips({ files, sections: [], review: {} });
    const places = new Map(files.map(({ path }, place) => [path, place]));
    const placeOf = ({ path }: BoardFile) => places.get(path) ?? files.length;
    const known = filesFromRoundPicks(named, drafts, files);
    return filesByCloudName(known.sort((one, other) => placeOf(one) - placeOf(other)));
  });
  const ratesOf = memoLast(
    (fpsByPath: KnownRates['fpsByPath'], inCameraSlowByPath: KnownRates['inCameraSlowByPath']) => ({
      fpsByPath,
      inCameraSlowByPath,
    }),
  );
  const editsOf = createFilmEdits();
  const documentaryOf = memoLast(shownDocumentary);
  const show = memoLast(
    (
      review: FlowState['review'],
      edits: FlowState['boardEdits'],
      files: BoardSource['files'],
      known: KnownRates,
      sections: FlowState['sections'],
      documentary: DocumentaryEdit | null,
    ): ShownFilm => {
      const source = { review, edits, files, rates: known };
      const entries = filmEntries(source);
      const slots = filmSlots(review, edits);
      const places = slots.map((slot) => ({ sectionId: slotSection(slot) }));
      return {
        source,
        entries,
        slots,
        missing: missingShots(entries, slots),
        extra: extraShots(entries, slots),
        clusters: sectionClusters(sections, source, [...entries, ...places]).filter(
          ({ emptyByAssignment }) => !emptyByAssignment,
        ),
        documentary,
        rotations: reviewRotations(review),
      };
    },
  );
  const getState = () => {
    const { review, boardEdits, files, drafts, made, sections } = film.getState();
    const { fpsByPath, inCameraSlowByPath } = rates.getState();
    return show(
      review,
      editsOf(boardEdits),
      filesOf(files, drafts, made),
      ratesOf(fpsByPath, inCameraSlowByPath),
      sections,
      documentaryOf(editsOf(boardEdits), drafts),
    );
  };
  return deriveStore([film, rates], getState);
};

/** What the edits of the film that is shown are made over. */
export const createSurroundings = (shown: ShownFilmStore): (() => BoardSurroundings) => {
  const surroundingsOf = memoLast(
    ({ source: { review, files, rates }, clusters }: ShownFilm): BoardSurroundings => ({
      ...{ review, files, rates, clusters },
    }),
  );
  return () => surroundingsOf(shown.getState());
};
