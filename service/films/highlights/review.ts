import type { PreferenceReport } from '../../../common/films/documentary.ts';
import type { BoardRow, StorageCandidate } from '../../../common/films/review.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { SlotKind } from '../../../common/films/song-contract.ts';
import type { Shot } from '../../cutting/casting.ts';
import type { Footage } from '../../footage/job-footage.ts';
import {
  footageFor,
  isShort,
  MOMENT_SECONDS,
  type Moment,
  momentStep,
  type Source,
  VERY_LONG_SOURCE,
} from '../../footage/moments.ts';
import { rate } from '../../footage/watching.ts';
import { type Fields, recordOf } from '../../requests/fields.ts';
import { rounded } from '../../work/numbers.ts';

export type Proposal = {
  contract: Fields;
  /** What the application told about each source, by its name. */
  media: Fields;
  footage: Footage[];
  sources: Source[];
  /** The film, in its order. */
  shots: Shot[];
  /** Other moments for the shots of a section, the best first. */
  spares: Moment[];
  storage: Moment[];
  /** What became of the editor's wishes. */
  reports: PreferenceReport[];
};

const SPARES_FOR_SHOT = 3;

/** Seconds and how good they are, all through a source. */
const scoreCurve = ({ watched }: Source): [number, number][] => {
  const step = watched.duration < VERY_LONG_SOURCE ? 1 : 5;
  return Array.from({ length: Math.floor(watched.duration / step) }, (_, index) => {
    const second = index * step;
    return [second, rounded(rate(watched, second, second + step).score)];
  });
};

/** Makes the rows of the board, whose ranks and keys are each there once. */
const createRows = (media: Fields) => {
  const keys = new Set<string>();
  const keyAt = (file: string, start: number) => `${file}@${start.toFixed(3)}`;
  return (moment: Moment, section: string, kind: string) => {
    const { file } = moment.source;
    // The board tells shots apart by key: one shown twice begins a millisecond later.
    let start = rounded(moment.start);
    while (keys.has(keyAt(file, start))) start = rounded(start + 0.001);
    keys.add(keyAt(file, start));
    return {
      section_rank: keys.size,
      key: keyAt(file, start),
      file,
      section_id: section,
      start,
      end: rounded(moment.end),
      score: rounded(moment.score),
      stability: rounded(moment.stability),
      slot_kind: kind as SlotKind,
      ...recordOf(media[file]),
    } satisfies BoardRow;
  };
};

/** A wish may bring another part of the day into a section. */
const sectionOf = ({ slot }: Shot): string => normalizeSectionId(slot.section);

/** Ranks of the spares that are long enough for a shot, each shot beginning at another one. */
const findReplacements = (
  film: { shot: Shot; rank: number }[],
  spares: { moment: Moment; rank: number }[],
): Record<string, number[]> => {
  const inSection = new Map<string, number>();
  return Object.fromEntries(
    film.map(({ shot, rank }) => {
      const section = sectionOf(shot);
      const turn = inSection.get(section) ?? 0;
      inSection.set(section, turn + 1);
      const length = shot.slot.end - shot.slot.start;
      const fitting = spares.filter(
        ({ moment: { source, start, end } }) =>
          source.section === section && end - start >= footageFor(source, length) - 0.001,
      );
      const first = fitting.length > 0 ? turn % fitting.length : 0;
      const inTurn = [...fitting.slice(first), ...fitting.slice(0, first)];
      return [rank, inTurn.slice(0, SPARES_FOR_SHOT).map((spare) => spare.rank)];
    }),
  );
};

const candidateOf = ({ source, start, end }: Moment, media: Fields): StorageCandidate => ({
  file: source.file,
  section_id: source.section,
  start: rounded(start),
  end: rounded(end),
  // The rest of a long recording is other moments, which may be in the film.
  ...(!isShort(source) && {
    moment_start: Math.floor(start / momentStep(source)) * momentStep(source),
  }),
  ...recordOf(media[source.file]),
});

/** What the board is filled from. */
export const describeProposal = (proposal: Proposal): Fields => {
  const { contract, media, footage, sources } = proposal;
  const rowOf = createRows(media);
  const film = proposal.shots.map((shot) => ({
    shot,
    row: rowOf(shot.moment, sectionOf(shot), shot.slot.kind),
  }));
  const spares = proposal.spares.map((moment) => ({
    moment,
    row: rowOf(moment, moment.source.section, 'half'),
  }));
  return {
    schema: 'tovix_review_v1',
    selections: [...film, ...spares].map(({ row }) => row),
    tovix_edit: {
      order: film.map(({ row }) => row.section_rank),
      replacements: findReplacements(
        film.map(({ shot, row }) => ({ shot, rank: row.section_rank })),
        spares.map(({ moment, row }) => ({ moment, rank: row.section_rank })),
      ),
      annotations: [],
      preference_reports: [proposal.reports],
    },
    sources: footage.map(({ file, section, size }) => ({
      file,
      section_id: section,
      ...(size > 0 && { size }),
    })),
    rotations: {},
    score_curves: Object.fromEntries(sources.map((source) => [source.file, scoreCurve(source)])),
    selector: { window_seconds: MOMENT_SECONDS, moment_policy: 'duration_5_10_v1' },
    storage_candidates: proposal.storage.map((moment) => candidateOf(moment, media)),
    song_contract: contract,
  };
};
