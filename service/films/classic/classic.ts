/*
 * Makes a classic film out of a job's clips and music, and writes two documents that describe it.
 * The music is cut into slots, each section fills its slots with moments from its own clips, and
 * the shots become cuts counted in frames. The preview, the list of clips and the full-size plan
 * are all derived from those same cuts, so they agree. Shots and cuts are matched by index, so
 * neither may be reordered once the cuts are counted.
 */
import { type Job, type MakeJob, resultKey, uploadKey } from '../../jobs/jobs.ts';
import { FILM_FPS } from '../../songs/cut-grid.ts';
import { buildContract, type Slot } from '../../songs/cut-map.ts';
import type { Files } from '../../storage/files.ts';
import { rounded } from '../../work/numbers.ts';
import { arrange } from '../arrangement.ts';
import { castSlots, type Shot } from '../casting.ts';
import { type Footage, refuseSection, watchFootage } from '../job-footage.ts';
import type { Source } from '../moments.ts';
import { countCuts, frameOf } from './film-cuts.ts';
import { renderFilm } from './render-film.ts';
import { type FilmCut, planFilm } from './render-plan.ts';
import { footageOf, readSections, type SectionClips } from './section-clips.ts';
import { readSoundtrack, type Soundtrack } from './soundtrack.ts';
import { centreMarks, placeWanted } from './wanted-moments.ts';

const FULL_SIZE = { width: 1920, height: 1080 };
/** What a camera shakes more than this, an editor may want to steady. */
const STEADY = 0.5;

/**
 * Just the slots of the contract are used, so the song, kinds and silences are passed empty.
 */
const cutMusic = (music: Soundtrack, sections: SectionClips[]): Slot[] => {
  const { duration, rhythm, turns, joins } = music;
  const contract = buildContract({
    ...{ song: '', duration, ...rhythm, turns, joins },
    ...{ sections, kinds: {}, trailingSilence: 0, silences: [] },
  });
  return contract.slots as Slot[];
};

/** A moment for every cut, section by section. */
const castFilm = async (
  job: Job,
  music: Soundtrack,
  sections: SectionClips[],
  footage: Footage[],
  sources: Source[],
): Promise<Shot[]> => {
  // Cut once for the whole film; each section then picks out its slots by id.
  const slots = cutMusic(music, sections);
  const film: Shot[] = [];
  for (const { id, label, files } of sections) {
    const own = sources.filter(({ file }) => files.includes(file));
    // Marked moments and requested shots choose their slots first; casting fills what they leave
    // open.
    const wanted = placeWanted(
      slots.filter(({ section }) => section === id),
      own,
      job.settings,
    );
    // Compared by identity: placeWanted has to hand back the very slot objects it was given, or a
    // slot would be filled twice.
    const open = slots.filter(
      (slot) => slot.section === id && !wanted.some((shot) => shot.slot === slot),
    );
    // Moments of earlier sections count as seen too, since a clip may belong to more than one
    // section.
    const seen = [...film, ...wanted].map(({ moment }) => moment);
    const cast =
      (await castSlots(open, own, music.rhythm.beats, seen)) ??
      refuseSection(
        label,
        footage.filter(({ file }) => files.includes(file)),
        own,
      );
    film.push(...centreMarks(await arrange([...wanted, ...cast], own, music.strength)));
  }
  // Wanted and cast shots were mixed, and the end of the picture is read from the last shot, so
  // the order must be that of the slots.
  return film.sort((a, b) => a.slot.start - b.slot.start);
};

/** Makes a film of the clips in its sections, and the plan by which the same is made at full size. */
export const makeClassic =
  (files: Files): MakeJob =>
  async (job, report, signal) => {
    report(2, 'Listening to the music');
    const music = await readSoundtrack(job, files, signal);
    const sections = readSections(job, music.duration);
    const footage = footageOf(job, sections);
    // Watching takes the progress from 5 to 55: half of it reports 30.
    const watching = (share: number) => report(5 + share * 50, 'Watching the footage');
    const sources = await watchFootage(job, footage, files, watching, signal);
    report(58, 'Choosing the moments');
    const shots = await castFilm(job, music, sections, footage, sources);
    // Casting is not given the signal, so a job cancelled meanwhile stops here, before any
    // rendering.
    signal.throwIfAborted();

    const pathOf = (file: string) =>
      files.path(uploadKey(job.id, footage.find((clip) => clip.file === file)?.place ?? -1));
    const cuts = await countCuts(shots, pathOf, job.settings.rotTags, signal);

    const pictureEnd = frameOf(shots.at(-1)?.slot.end ?? 0);
    // Fills up to the end of the music. At 25 frames a second, 60.5 seconds hold 1512 whole
    // frames; a picture that ends at 1500 leaves 12 black ones. A picture longer than the music
    // leaves none.
    const blackFrames = Math.max(0, Math.floor(music.duration * FILM_FPS) - pictureEnd);
    const film = { songs: music.songs, cuts, blackFrames };
    const rendering = (share: number) => report(60 + share * 39, 'Rendering');
    await renderFilm(job, files, film, rendering, signal);

    const placeOf = ({ slot }: Shot) => sections.find(({ id }) => id === slot.section)?.place ?? 0;
    const rows = shots.map((shot, at) => {
      const { file, firstFrame, sourceFps, frames } = cuts[at] as FilmCut;
      // Taken from the frames that are cut, not from the length of the slot, so that rounding to
      // frames shows in the document as well.
      const duration = frames / FILM_FPS;
      return {
        ...{ file, start_in_file: rounded(firstFrame / sourceFps), duration },
        ...{ duration_source: duration, speed: 1, section_idx: placeOf(shot) },
        needs_stabilization: shot.moment.stability < STEADY,
        start_in_video: shot.slot.start,
      };
    });
    const write = (name: 'selectedClipsUrl' | 'renderSpecUrl', document: unknown) =>
      files.write(resultKey(job.id, name), JSON.stringify(document));
    await write('selectedClipsUrl', rows);
    // The same cuts as in the preview, planned at another size.
    await write('renderSpecUrl', planFilm(film, FULL_SIZE));
    return ['resultUrl', 'selectedClipsUrl', 'renderSpecUrl'];
  };
