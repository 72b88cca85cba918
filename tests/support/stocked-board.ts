import type { BoardEdits } from '../../common/films/board-edits.ts';
import type { BoardRow, Review } from '../../common/films/review.ts';
import type { ContractSlot } from '../../common/films/song-contract.ts';
import { type BoardSurroundings, readPieces } from '../../ui/board/model/board-pieces.ts';
import { filesByCloudName } from '../../ui/board/model/board-source.ts';
import { sectionClusters } from '../../ui/board/model/section-clusters.ts';
import { storageClipId } from '../../ui/board/model/storage/clip.ts';
import { storageSessionFromReview } from '../../ui/board/model/storage/fill.ts';

const SECTIONS = ['preparation', 'outdoor', 'party'];

/** Sections one after the other, each of so many cuts of a second. */
export const slotsOf = (counts: number[]): ContractSlot[] => {
  let start = 0;
  return counts.flatMap((count, section) =>
    Array.from({ length: count }, () => {
      start += 1;
      return { section: SECTIONS[section], start: start - 1, end: start, kind: 'half' as const };
    }),
  );
};

/** Three sections of four cuts, each with a file of its own and four moments of it in Storage. */
const review: Review = {
  selections: SECTIONS.flatMap((section_id, place) =>
    [0, 1, 2, 3].map((shot): BoardRow => {
      const [file, start] = [`${section_id}.mp4`, shot * 4];
      const section_rank = place * 10 + shot + 1;
      return { section_rank, key: `${file}@${start}`, file, section_id, start, end: start + 2 };
    }),
  ),
  sources: SECTIONS.map((section_id) => ({ file: `${section_id}.mp4`, section_id })),
  song_contract: { auto_slow: false, slots: slotsOf([4, 4, 4]), content_sections: [] },
  storage_candidates: SECTIONS.flatMap((section_id) =>
    [0, 1, 2, 3].map((moment) => ({
      file: `${section_id}.mp4`,
      section_id,
      start: moment * 4 + 2,
      end: moment * 4 + 4,
    })),
  ),
};

const files = filesByCloudName(
  SECTIONS.map((name) => ({
    path: `/day/${name}.mp4`,
    name: `${name}.mp4`,
    cloudName: `${name}.mp4`,
    duration: 20,
  })),
);

/** A board with something in each of its places. */
export const stockedBoard = (): { board: BoardSurroundings; edits: BoardEdits } => ({
  board: {
    review,
    files,
    rates: { fpsByPath: {}, inCameraSlowByPath: {} },
    clusters: sectionClusters(
      SECTIONS.map((id) => ({ id })),
      { review, files },
      [],
    ),
  },
  edits: { brollSession: storageSessionFromReview(undefined, review, files) },
});

/** The ids of all clips, place by place. */
export const clipsOnBoard = (board: BoardSurroundings, edits: BoardEdits): string[] =>
  [...readPieces(board, edits).values()]
    .flat()
    .flatMap(({ clip }) => (clip ? storageClipId(clip) : []));
