import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';

/** The chapters of a wedding day that begins anew, in the order of the film. */
export const DEFAULT_CHAPTERS: FullMovieChapter[] = [
  { id: 'opening', name: 'Intro', engine: null },
  { id: 'reception', name: 'Reception', engine: null },
  { id: 'ceremony', name: 'Ceremony Multicam', engine: 'zaze' },
  { id: 'party', name: 'Party', engine: 'multicam' },
  { id: 'closing', name: 'Outro', engine: null },
];

const NAMES: Record<string, string[]> = {
  opening: ['intro', 'opening'],
  reception: ['reception'],
  ceremony: ['ceremony', 'ceremony multicam', 'chuppah', 'huppah', 'hupa'],
  party: ['party', 'dances', 'dancing'],
  closing: ['outro', 'closing'],
};

/** The default chapter that a user means by a name. */
export const chapterForName = (name: string): FullMovieChapter | undefined => {
  const word = name.trim().toLowerCase().replace(/\s+/g, ' ');
  return DEFAULT_CHAPTERS.find(({ id }) => NAMES[id]?.includes(word));
};

export const chapterKind = ({ id }: FullMovieChapter): 'intro' | 'outro' | null => {
  if (id === 'opening') return 'intro';
  return id === 'closing' ? 'outro' : null;
};

export type ChapterMode = 'montage' | 'multicam' | 'live';

/** How a chapter is made; null for the ceremony, and where it is not chosen yet. */
export const chapterMode = (chapter: FullMovieChapter): ChapterMode | null => {
  const { id, engine, modePending } = chapter;
  if (modePending) return null;
  if (engine === 'live') return 'live';
  if (engine === 'multicam' || (id === 'party' && engine !== 'zaze')) return 'multicam';
  if (chapterKind(chapter)) return 'montage';
  if (engine === 'party') return 'multicam';
  return engine === 'zaze' ? null : 'montage';
};

/** These two can be switched between a cut and whole recordings. */
export const isReceptionOrPartyChapter = ({ id }: FullMovieChapter): boolean =>
  id === 'reception' || id === 'party';

/** The user has given the chapter anything to work on. */
export const chapterHasInputs = (chapter: FullMovieChapter): boolean => {
  const { live, multicam, flow } = chapter;
  const mode = chapterMode(chapter);
  if (mode === 'live') return Boolean(live?.files?.length);
  if (mode === 'multicam')
    return (
      Boolean(multicam?.audioFile) ||
      (multicam?.cameras ?? []).some(({ files }) => files?.length > 0)
    );
  return Boolean(flow?.songs?.length || flow?.files?.length);
};

const migrateChapter = ({ intro, ...stored }: FullMovieChapter): FullMovieChapter => {
  const chapter: FullMovieChapter = { ...stored };
  if (intro && !chapter.flow) chapter.flow = intro;
  if (chapter.engine === 'party' && !chapter.multicam && !chapter.party) chapter.engine = null;
  if (chapter.party && !chapter.multicam) {
    chapter.multicam = chapter.party;
    delete chapter.party;
  }
  if (chapter.live?.recorder) {
    const { recorder, ...live } = chapter.live;
    chapter.live = { ...live, recorders: live.recorders ?? [recorder] };
  }
  const isKnown = ['live', 'multicam', 'party', 'zaze'].includes(chapter.engine ?? '');
  if (chapter.id === 'party' && !isKnown) chapter.engine = 'multicam';
  if (chapter.id === 'ceremony' && chapter.name === 'Ceremony') chapter.name = 'Ceremony Multicam';
  return chapter;
};

/** Chapters as any version saved them; without a list the movie begins anew. */
export const migrateChapterList = (chapters?: FullMovieChapter[] | null): FullMovieChapter[] =>
  chapters?.map(migrateChapter) ?? DEFAULT_CHAPTERS;
