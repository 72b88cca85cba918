/*
 * Makes the proposal for a film from an approved cut map: it watches the footage, fills the slots
 * section by section, applies the editor's wishes, and writes the result as JSON. Spares and
 * Storage are chosen last, from what the film leaves over. One growing list of taken moments links
 * these steps, so their order decides who gets the best footage. Missing slots or a section that
 * cannot be cast end the job with a refusal, while a song that cannot be heard does not.
 */
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import { arrange } from '../../cutting/arrangement.ts';
import { castSlots, type Shot } from '../../cutting/casting.ts';
import { centreMarks, makeRoomForMarks, placeWanted } from '../../cutting/wanted-moments.ts';
import { readFootage, refuseSection, watchFootage } from '../../footage/job-footage.ts';
import {
  chooseMoment,
  isShort,
  MOMENT_SECONDS,
  type Moment,
  type Source,
} from '../../footage/moments.ts';
import { type Job, resultKey, uploadKey } from '../../jobs/job.ts';
import type { MakeJob } from '../../jobs/jobs.ts';
import { finite, listOf, recordOf } from '../../requests/fields.ts';
import { refuse } from '../../requests/refusal.ts';
import { timesOf } from '../../songs/contracts.ts';
import type { Slot } from '../../songs/cut-map.ts';
import { hearStrength, type Strength } from '../../songs/strength.ts';
import type { Files } from '../../storage/files.ts';
import { breathe } from '../../work/breathe.ts';
import type { FilmKind } from '../film-kind.ts';
import { contractWithSlots } from './film-contract.ts';
import { followFilmWishes, readFilmWishes } from './film-wishes.ts';
import { describeProposal } from './review.ts';
import { openRevisions } from './revisions/revisions.ts';

const MOST_IN_STORAGE = 200;
const FEWEST_SPARES = 3;

/** How strong the music is all through the film; even when it cannot be heard. */
const hearSong = async (job: Job, files: Files, signal: AbortSignal): Promise<Strength> => {
  const { songFilename, songTrimStart } = job.settings;
  const place = job.uploads.findIndex(({ filename }) => filename === songFilename);
  // Without the song among the uploads every moment of the music counts as equally strong, and the
  // film is still made.
  if (place < 0) return () => 0;
  try {
    const path = files.path(uploadKey(job.id, place));
    return await hearStrength(path, finite(songTrimStart) ?? 0, signal);
  } catch (error) {
    // An abort must end the job here, or it would pass for a song that cannot be heard.
    signal.throwIfAborted();
    console.warn(`The song of ${job.id} could not be heard:`, (error as Error).message);
    return () => 0;
  }
};

/**
 * The list in taken belongs to the caller and grows with each moment found, so later searches see
 * it.
 */
type Search = {
  sources: Source[];
  length: number;
  most: number;
  taken: Moment[];
  /** Also other parts of short clips that are shown or offered already. */
  parts?: boolean;
  signal: AbortSignal;
};

/** The best moments that are not taken yet, as long as there are any; they are taken then. */
const takeMore = async (search: Search): Promise<Moment[]> => {
  const { sources, length, most, taken, signal, parts = false } = search;
  // A short clip counts as used up once any moment of it is taken, unless parts is set.
  const isFree = (source: Source) =>
    parts || !isShort(source) || taken.every((moment) => moment.source !== source);
  const more: Moment[] = [];
  // A most of zero or less finds nothing, which findSpares relies on once it has enough.
  while (more.length < most) {
    const choice = chooseMoment(sources.filter(isFree), length, taken);
    if (!choice || choice.uses > 0) break;
    // The next choice is made against this list, so the moment has to be in it before the loop
    // goes round.
    taken.push(choice.moment);
    more.push(choice.moment);
    await breathe();
    signal.throwIfAborted();
  }
  return more;
};

/** Other moments for the shots of a section, long enough for any of them where there are such. */
const findSpares = async (
  shots: Shot[],
  search: Pick<Search, 'sources' | 'taken' | 'signal'>,
): Promise<Moment[]> => {
  // Needs at least one shot, since the maximum of nothing is -Infinity.
  const longest = Math.max(...shots.map(({ slot }) => slot.end - slot.start));
  const spares: Moment[] = [];
  const fill = async (wanted: number, parts: boolean) => {
    for (const length of [longest, MOMENT_SECONDS]) {
      // Each pass asks only for what is still lacking. With four shots and one spare of the
      // longest length, the second pass asks for three of MOMENT_SECONDS.
      const most = wanted - spares.length;
      spares.push(...(await takeMore({ ...search, length, most, parts })));
    }
  };
  await fill(shots.length, false);
  // Another part of a clip that is in the film is better than nothing to exchange it for.
  await fill(FEWEST_SPARES, true);
  return spares;
};

/** Cuts the film: for every slot of the approved cut map a moment of the footage tagged for it. */
const makeHighlights =
  (files: Files): MakeJob =>
  async (job, report, signal) => {
    const contract = recordOf(job.settings.approvedSongContract);
    const slots = listOf(contract.slots) as Slot[];
    if (slots.length === 0) refuse(422, 'The cut map of this film is missing.');
    const music = recordOf(contract.music_analysis ?? contract.allin1);
    // Sections are compared in normalised form throughout, in the order in which the song first
    // reaches them.
    const sections = [...new Set(slots.map(({ section }) => normalizeSectionId(section)))];

    const footage = readFootage(job, sections);
    // Watching takes the progress from 5 to 85: a share of 0.5 is reported as 45.
    const watching = (share: number) => report(5 + share * 80, 'Watching the footage');
    const sources = await watchFootage(job, footage, files, watching, signal);
    const strength = await hearSong(job, files, signal);
    report(88, 'Choosing the moments');

    const beats = timesOf(music.beats);
    const arranged: Shot[] = [];
    for (const section of sections) {
      const own = sources.filter((source) => source.section === section);
      const cuts = slots.filter((slot) => normalizeSectionId(slot.section) === section);
      const inSection = makeRoomForMarks(cuts, own, job.settings, beats);
      const wanted = placeWanted(inSection, own, job.settings);
      // Slots are matched as objects, so a wanted shot has to carry the very slot it was given
      // from inSection.
      const open = inSection.filter((slot) => wanted.every((shot) => shot.slot !== slot));
      const seen = wanted.map(({ moment }) => moment);
      const cast =
        (await castSlots(open, own, beats, seen)) ??
        refuseSection(
          inSection[0]?.section_label || section,
          footage.filter((source) => source.section === section),
          own,
        );
      // Centring comes after arranging, as it works on the slot in which each moment ended up.
      arranged.push(...centreMarks(await arrange([...wanted, ...cast], own, strength)));
      signal.throwIfAborted();
    }
    // A section can return later in the song, so shots gathered by section must be put in film
    // order before wishes are followed.
    arranged.sort((a, b) => a.slot.start - b.slot.start);
    const wishes = await readFilmWishes(job, files);
    const { shots, reports } = followFilmWishes(wishes, job, {
      shots: arranged,
      footage,
      sources,
    });

    // Starts with the film as the wishes left it; the spares and then Storage add to it, so
    // neither offers a moment twice.
    const taken = shots.map(({ moment }) => moment);
    const spares: Moment[] = [];
    for (const section of sections) {
      // The slot decides the section here, because a wish may have put footage of another section
      // into it.
      const own = shots.filter(({ slot }) => normalizeSectionId(slot.section) === section);
      const ofSection = sources.filter((source) => source.section === section);
      spares.push(...(await findSpares(own, { sources: ofSection, taken, signal })));
      signal.throwIfAborted();
    }

    const storage = await takeMore({
      sources,
      length: MOMENT_SECONDS,
      most: MOST_IN_STORAGE,
      taken,
      signal,
    });

    const review = describeProposal({
      ...{ footage, sources, shots, spares, storage, reports },
      media: recordOf(job.settings.sourceMedia),
      contract: contractWithSlots(
        contract,
        shots.map(({ slot }) => slot),
      ),
    });
    await files.write(resultKey(job.id, 'selectedClipsUrl'), JSON.stringify(review));
    return ['selectedClipsUrl'];
  };

export const highlights: FilmKind = {
  jobs: { mode: 'veloran', make: makeHighlights },
  open: openRevisions,
};
