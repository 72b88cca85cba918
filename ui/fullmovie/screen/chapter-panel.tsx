import type { ComponentType } from 'react';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { LiveChapter } from '../live/live-chapter.tsx';
import { type ChapterMode, chapterMode } from '../model/chapters.ts';
import { MontageChapter } from '../montage/montage-chapter.tsx';
import { CeremonyChapter, MulticamChapter } from '../multicam/multicam-chapter.tsx';

export interface PanelProps {
  chapter: FullMovieChapter;
  /** Its card is open and seen; the panel works on while it is not. */
  visible: boolean;
}

/** What makes each kind of chapter. */
const PANELS: Partial<Record<ChapterMode | 'ceremony', ComponentType<PanelProps>>> = {
  montage: MontageChapter,
  multicam: MulticamChapter,
  ceremony: CeremonyChapter,
  live: LiveChapter,
};

export const ChapterPanel = (props: PanelProps) => {
  const { chapter } = props;
  const Panel = PANELS[chapterMode(chapter) ?? 'ceremony'];
  return Panel && !chapter.modePending ? <Panel {...props} /> : null;
};
