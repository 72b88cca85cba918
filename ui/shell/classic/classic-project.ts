import { create } from 'zustand';
import type { ClassicFilm, LegacyProject } from '../../../common/projects/records.ts';

/** The media-pool film that is open; its id is its own, whatever other products open. */
interface ClassicProject {
  /** Null until it is saved for the first time. */
  id: string | null;
  name: string;
  film: ClassicFilm;
  outputPath: string | null;
}

const SECTIONS = ['preparation', 'outside_photoshoot', 'reception', 'ceremony', 'party'];

const emptyFilm = (): ClassicFilm => ({
  mpClips: [],
  mpSections: {},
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
});

export const useClassicProject = create<ClassicProject>(() => ({
  id: null,
  name: '',
  film: emptyFilm(),
  outputPath: null,
}));

/** What the record does not tell is as in a new project, not as in the one that was open. */
export const openClassicProject = (id: string, project: LegacyProject): void => {
  const film = emptyFilm();
  for (const member of Object.keys(film) as (keyof ClassicFilm)[])
    if (project[member] !== undefined) Object.assign(film, { [member]: project[member] });
  film.song1Enabled = project.song1Enabled ?? Boolean(film.songPath);
  film.song2Enabled = project.song2Enabled ?? Boolean(film.song2Path);
  const { name = '', outputPath = null } = project;
  useClassicProject.setState({ id, name, film, outputPath });
};
