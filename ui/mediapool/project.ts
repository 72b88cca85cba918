import { create } from 'zustand';
import type { MediaPoolFilm, MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { defaultSections } from './model/sections.ts';
import { readPool } from './model/stored-pool.ts';
import { areSongsLaid, withFittingCrossfade, withSecondSongFollowing } from './songs.ts';

/** The media-pool project that is open; its id is its own, whatever other products open. */
export interface MediaPool {
  /** Null until it is saved for the first time. */
  id: string | null;
  name: string;
  film: MediaPoolFilm;
  /** Where footage is to come from. */
  footageFolder: string | null;
  /** The cloud job of its last film. */
  cloudJobId: string | null;
  /** Its last film, on this computer or at the service. */
  outputPath: string | null;
  /** One that was made before and is on screen in place of the last. */
  earlierFilm: { jobId: string; path: string | null } | null;
  /** A film is on screen, not what it is made of. */
  showsResult: boolean;
  /** Why its last film was not made. */
  error: string | null;
  /** Another one for each project that is opened: its editor begins anew. */
  opening: number;
}

const SECTIONS = ['preparation', 'outside_photoshoot', 'reception', 'ceremony', 'party'];

const emptyFilm = (): MediaPoolFilm => ({
  mpClips: [],
  mpSections: defaultSections(),
  sections: Object.fromEntries(SECTIONS.map((id) => [id, []])),
  sectionOrder: SECTIONS,
  sectionMeta: Object.fromEntries(SECTIONS.map((id) => [id, { type: id }])),
  songPath: null,
  song1Enabled: false,
  songTrimStart: 0,
  songTrimEnd: null,
  song1Duration: null,
  song1StartTime: 0,
  song1FadeIn: 0,
  song1FadeOut: 0,
  song2Path: null,
  song2Enabled: false,
  song2TrimStart: 0,
  song2TrimEnd: null,
  song2Duration: null,
  song2StartTime: 0,
  song2FadeIn: 0,
  song2FadeOut: 0,
  crossfadeDuration: 0,
  songsPlaced: false,
  madeFilms: {},
});

let openings = 0;

const emptyProject = (): MediaPool => ({
  id: null,
  name: '',
  film: emptyFilm(),
  footageFolder: null,
  cloudJobId: null,
  outputPath: null,
  earlierFilm: null,
  showsResult: false,
  error: null,
  opening: ++openings,
});

/** Only here do songs count without having been switched on: a reset leaves both off. */
const firstProject = (): MediaPool => {
  const project = emptyProject();
  return { ...project, film: { ...project.film, song1Enabled: true, song2Enabled: true } };
};

export const useMediaPool = create<MediaPool>(firstProject);

/** What the record does not tell is as in a new project, not as in the one that was open. */
export const filmOf = (project: MediaPoolProject): MediaPoolFilm => {
  const film = emptyFilm();
  // Null tells something only where a new project has it.
  for (const member of Object.keys(film) as (keyof MediaPoolFilm)[])
    if ((project[member] ?? film[member]) !== film[member])
      Object.assign(film, { [member]: project[member] });
  Object.assign(film, readPool(project));
  film.song1Enabled = project.song1Enabled ?? Boolean(film.songPath);
  film.song2Enabled = project.song2Enabled ?? Boolean(film.song2Path);
  // Songs of older versions that both begin at 0 have no places of their own.
  film.songsPlaced ||= film.song1StartTime + film.song2StartTime > 0 && areSongsLaid(film);
  return withSecondSongFollowing(withFittingCrossfade(film));
};

export const openMediaPool = (id: string, project: MediaPoolProject): void => {
  const { name = '', cloudJobId = null, outputPath = null, failure: error = null } = project;
  const showsResult = Boolean(outputPath);
  useMediaPool.setState({
    ...emptyProject(),
    id,
    name,
    film: filmOf(project),
    cloudJobId,
    outputPath,
    showsResult,
    error,
  });
};

/** Answers how to ask, after a wait, whether the project is still the one that was open before it. */
export const noteOpenProject = (): (() => boolean) => {
  const { opening } = useMediaPool.getState();
  return () => useMediaPool.getState().opening === opening;
};

export const closeMediaPool = (): void => useMediaPool.setState(emptyProject());

export const changeFilm = (change: Partial<MediaPoolFilm>): void =>
  useMediaPool.setState(({ film }) => ({
    film: withSecondSongFollowing(withFittingCrossfade({ ...film, ...change })),
  }));
