/*
 * Carries a film job from its uploads to three results: the small film, the list of its cuts and
 * the plan for the large one. Music comes first, because the sections are laid out on it; the
 * sections decide which footage is watched, and the shots are chosen from that. Film, list and
 * plan all draw on the same counted cuts, which keeps them in step to the frame.
 */
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { Shot } from '../../cutting/casting.ts';
import { watchFootage } from '../../footage/job-footage.ts';
import { resultKey, uploadKey } from '../../jobs/job.ts';
import type { MakeJob } from '../../jobs/jobs.ts';
import type { Files } from '../../storage/files.ts';
import { rounded } from '../../work/numbers.ts';
import type { FilmKind } from '../film-kind.ts';
import { castFilm } from './cast-film.ts';
import { countCuts, frameOf } from './film-cuts.ts';
import { renderFilm } from './render-film.ts';
import { type FilmCut, planFilm } from './render-plan.ts';
import { footageOf, readSections } from './section-clips.ts';
import { readSoundtrack } from './soundtrack.ts';

const FULL_SIZE = { width: 1920, height: 1080 };
/** What a camera shakes more than this, an editor may want to steady. */
const STEADY = 0.5;

/** Makes a film of the clips in its sections, and the plan by which the same is made at full size. */
const makeFilm =
  (files: Files): MakeJob =>
  async (job, report, signal) => {
    report(2, 'Listening to the music');
    const music = await readSoundtrack(job, files, signal);
    const sections = readSections(job, music);
    const footage = footageOf(job, sections);
    // A share from 0 to 1 moves the progress from 5 to 55; rendering later takes it from 60 to 99.
    const watching = (share: number) => report(5 + share * 50, 'Watching the footage');
    const sources = await watchFootage(job, footage, files, watching, signal);
    report(58, 'Choosing the moments');
    const shots = await castFilm({ settings: job.settings, music, sections, footage, sources });
    // castFilm is given no signal, so a job cancelled meanwhile stops here.
    signal.throwIfAborted();

    const pathOf = (file: string) =>
      files.path(uploadKey(job.id, footage.find((clip) => clip.file === file)?.place ?? -1));
    const cuts = await countCuts(shots, pathOf, job.settings.rotTags, signal);

    const pictureEnd = frameOf(shots.at(-1)?.slot.end ?? 0);
    // Music of 8.5 s has room for 212 whole frames at 25 a second; if the picture ends at frame
    // 200, 12 black ones follow. Rounding may carry the picture past the music, hence the floor of
    // zero.
    const blackFrames = Math.max(0, Math.floor(music.duration * FILM_FPS) - pictureEnd);
    const film = { songs: music.songs, cuts, blackFrames };
    const rendering = (share: number) => report(60 + share * 39, 'Rendering');
    await renderFilm(job, files, film, rendering, signal);

    const placeOf = ({ slot }: Shot) => sections.find(({ id }) => id === slot.section)?.place ?? 0;
    const rows = shots.map((shot, at) => {
      // Cuts and shots share their index. The listed start comes from the counted frame, not from
      // the chosen moment, so it names the picture that is really shown.
      const { file, firstFrame, sourceFps, frames } = cuts[at] as FilmCut;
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
    await write('renderSpecUrl', planFilm(film, FULL_SIZE));
    return ['resultUrl', 'selectedClipsUrl', 'renderSpecUrl'];
  };

export const mediaPool: FilmKind = { jobs: { mode: undefined, make: makeFilm } };
