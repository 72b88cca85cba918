import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';

/** What the panel of a cut from several cameras says of it. */
export interface MulticamTexts {
  progress: string;
  ready: string;
  reset: string;
  generate: string;
  /** What its parts are called; the ceremony is one whole. */
  unit?: string;
}

export const CEREMONY_TEXTS: MulticamTexts = {
  progress: 'AI is editing your Multicam.',
  ready: 'Ceremony cut is ready',
  reset: 'New ceremony',
  generate: 'Generate',
};

export const PARTY_TEXTS: MulticamTexts = {
  progress: 'AI is syncing your dance rounds.',
  ready: 'Party rounds are ready',
  reset: 'New party',
  generate: 'Generate',
  unit: 'round',
};

export const chapterStatusTexts = ({ engine, name }: FullMovieChapter): MulticamTexts =>
  engine === 'party'
    ? PARTY_TEXTS
    : {
        progress: 'AI is syncing your files.',
        ready: `${name} is ready`,
        reset: 'Start over',
        generate: 'Generate',
        unit: 'file',
      };
