/*
 * Turns an approved cut map and the footage of a job into a review: the chosen shots, spares to
 * swap them for, and further moments for storage. The footage is watched first, then every section
 * gets its shots, then its spares, and last the storage is filled from all sources. `taken` and
 * `keys` run through these steps. The result is written once, at the very end, so a job that fails
 * or is aborted before that leaves no review.
 */
import { normalizeSectionId } from '../../common/films/section-id.ts';
import { listOf, recordOf } from '../ground/fields.ts';
import type { Files } from '../ground/files.ts';
import { rounded } from '../ground/numbers.ts';
import { refuse } from '../ground/refusal.ts';
import { type MakeJob, resultKey } from '../jobs/jobs.ts';
import type { Slot } from '../songs/cut-map.ts';
import { readFootage, watchFootage } from './job-footage.ts';
import {
  fillSlots,
  findSpares,
  MOMENT_SECONDS,
  type Moment,
  type Source,
  VERY_LONG_SOURCE,
} from './moments.ts';
import { rate } from './watching.ts';

const SPARES_FOR_SHOT = 3;
const MOST_IN_STORAGE = 200;

/** Seconds and how good they are, all through a source. */
const scoreCurve = ({ watched }: Source): [number, number][] => {
  // Very long sources get a point every five seconds instead of each second. A rest shorter than a
  // step is dropped: 10.5 seconds give ten points, from 0 to 9.
  const step = watched.duration < VERY_LONG_SOURCE ? 1 : 5;
  return Array.from({ length: Math.floor(watched.duration / step) }, (_, index) => {
    const second = index * step;
    return [second, rounded(rate(watched, second, second + step).score)];
  });
};

/** Cuts the film: for every slot of the approved cut map a moment of the footage tagged for it. */
export const makeHighlights =
  (files: Files): MakeJob =>
  async (job, report, signal) => {
    const contract = recordOf(job.settings.approvedSongContract);
    const slots = listOf(contract.slots) as Slot[];
    if (slots.length === 0) refuse(422, 'The cut map of this film is missing.');
    // Each section once, in the order of its first slot; the rows of the film are grouped in this
    // order.
    const sections = [...new Set(slots.map(({ section }) => normalizeSectionId(section)))];
    const media = recordOf(job.settings.sourceMedia);

    const footage = readFootage(job, sections);
    // A share from 0 to 1 becomes 5 to 85, which stays below the 88 reported next.
    const watching = (share: number) => report(5 + share * 80, 'Watching the footage');
    const sources = await watchFootage(job, footage, files, watching, signal);
    report(88, 'Choosing the moments');

    // Handed to each search for moments, of the film, the spares and the storage alike; nothing in
    // this function adds to it.
    const taken: Moment[] = [];
    const keys = new Set<string>();
    const keyAt = (file: string, start: number) => `${file}@${start.toFixed(3)}`;
    const rowOf = (moment: Moment, rank: number, kind: string) => {
      const { file, section } = moment.source;
      // The board tells shots apart by key: one shown twice begins a millisecond later.
      let start = rounded(moment.start);
      // A second shot from 12.5 in the same file gets 12.501 and its own key, while its end stays.
      // This needs `rounded` to keep three decimals: if it were coarser, the start would fall back
      // to 12.5 and the loop would not end.
      while (keys.has(keyAt(file, start))) start = rounded(start + 0.001);
      keys.add(keyAt(file, start));
      // The media record of the file is spread last, so its fields win over those of the same
      // name.
      return {
        section_rank: rank,
        key: keyAt(file, start),
        file,
        section_id: section,
        start,
        end: rounded(moment.end),
        score: rounded(moment.score),
        stability: rounded(moment.stability),
        slot_kind: kind,
        ...recordOf(media[file]),
      };
    };

    const film: ReturnType<typeof rowOf>[] = [];
    for (const section of sections) {
      const wanted = slots.filter((slot) => normalizeSectionId(slot.section) === section);
      const own = sources.filter((source) => source.section === section);
      // Moments are matched to `wanted` by their index below, so both must have the same order.
      const moments = await fillSlots(wanted, own, taken);
      const label = wanted[0]?.section_label || section;
      if (!moments)
        return refuse(
          422,
          `No clip in ${label} is long enough for its shots. Add longer clips there.`,
        );
      // Ranks start at 1 and run on through the sections.
      for (const [index, moment] of moments.entries())
        film.push(rowOf(moment, film.length + 1, wanted[index]?.kind ?? 'half'));
      signal.throwIfAborted();
    }

    // A second loop, because the ranks of spares follow those of the whole film: after 12 shots
    // the first spare is 13.
    const spares: typeof film = [];
    // From the rank of a shot to the ranks of its spares. Shots 1, 2 and 3 with spares 4, 5 and 6
    // get [4, 5, 6], [5, 6, 4] and [6, 4, 5]; if 4 is the only spare, all three get [4].
    const replacements: Record<string, number[]> = {};
    for (const section of sections) {
      const own = sources.filter((source) => source.section === section);
      const shots = film.filter((row) => row.section_id === section);
      // Spares are asked for at the length of the section's longest shot, so that they can stand
      // in for the shorter ones too.
      const longest = Math.max(...shots.map(({ start, end }) => end - start));
      const found = await findSpares(own, longest, shots.length, taken);
      const rows = found.map((moment, index) =>
        rowOf(moment, film.length + spares.length + index + 1, shots[0]?.slot_kind ?? 'half'),
      );
      spares.push(...rows);
      // Each shot begins at another spare, so that two of them are not offered the same one first.
      for (const [index, { section_rank }] of shots.entries())
        replacements[section_rank] = [...rows.slice(index), ...rows.slice(0, index)]
          .slice(0, SPARES_FOR_SHOT)
          .map((row) => row.section_rank);
      signal.throwIfAborted();
    }

    const storage = await findSpares(sources, MOMENT_SECONDS, MOST_IN_STORAGE, taken);
    signal.throwIfAborted();
    const review = {
      schema: 'tovix_review_v1',
      selections: [...film, ...spares],
      tovix_edit: {
        order: film.map((row) => row.section_rank),
        replacements,
        annotations: [],
        preference_reports: [],
      },
      sources: footage.map(({ file, section, size }) => ({
        file,
        section_id: section,
        ...(size > 0 && { size }),
      })),
      rotations: {},
      score_curves: Object.fromEntries(sources.map((source) => [source.file, scoreCurve(source)])),
      selector: { window_seconds: MOMENT_SECONDS, moment_policy: 'duration_5_10_v1' },
      storage_candidates: storage.map(({ source, start, end }) => ({
        file: source.file,
        section_id: source.section,
        start: rounded(start),
        end: rounded(end),
        ...recordOf(media[source.file]),
      })),
      song_contract: contract,
    };
    // The name returned must be the one in the key, as it tells which result was stored.
    await files.write(resultKey(job.id, 'selectedClipsUrl'), JSON.stringify(review));
    return ['selectedClipsUrl'];
  };
