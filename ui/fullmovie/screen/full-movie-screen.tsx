/*
 * Puts the movie's page together: the head, the list of chapter cards, the film bar and the dock.
 * FullMovieScreen creates the movie once and provides it through context, from which the parts
 * below read its stores. Changes to the list go through movie.changeChapters, while the viewed
 * chapter and the one being named are set straight in the stores. Visibility is passed down, since
 * the screen can stay mounted while it is not seen.
 */
import './full-movie.css';
import { Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { PageHead } from '../../kit/page-head.tsx';
import { useReordering } from '../../kit/reordering.ts';
import { ShowProjects } from '../../kit/show-projects.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { MovieContext, useMovie, useRecord } from '../context.ts';
import { coupleOfMovie } from '../couple-of-movie.ts';
import { newChapter, orderChapters } from '../model/chapter-list.ts';
import { ChapterDock } from '../monitor/chapter-dock.tsx';
import type { Movie } from '../movie.ts';
import { ChapterCard } from './chapter-card.tsx';
import { FilmBar } from './film-bar.tsx';
import { useOneByOne } from './one-by-one.ts';

/** Between the heads of two cards, their edges included. */
const CARD_GAP = 10;

const Chapters = ({ visible }: { visible: boolean }) => {
  const movie = useMovie();
  const chapters = useRecord((record) => record.chapters);
  const reorder = useReordering({
    keys: chapters.map(({ id }) => id),
    gap: CARD_GAP,
    handle: '.hm-head',
    // The viewed chapter is cleared only on the call that begins a move; the new order of ids is
    // applied on each call.
    onMove: (ids, begins) => {
      if (begins) movie.record.setState({ viewedChapterId: null });
      movie.changeChapters((list) => orderChapters(list, ids));
    },
  });
  // Ids join this set one at a time in idle moments, so a long list of cards does not begin its
  // work all at once.
  const begun = useOneByOne(chapters.map(({ id }) => id));
  const add = (): void => {
    const chapter = newChapter();
    // Both ids are set before the chapter joins the list, so that its card finds them in place
    // when it first renders.
    movie.screen.setState({ namingId: chapter.id });
    movie.record.setState({ viewedChapterId: chapter.id });
    movie.changeChapters((list) => [...list, chapter]);
  };
  return (
    <>
      <ol className="hm-chapters">
        {chapters.map((chapter, place) => (
          <ChapterCard
            key={chapter.id}
            chapter={chapter}
            place={place}
            hasBegun={begun.has(chapter.id)}
            isOnScreen={visible}
            reordering={reorder(chapter.id)}
          />
        ))}
      </ol>
      <button type="button" className="hm-add" onClick={add}>
        <Plus aria-hidden="true" />
        Add chapter
      </button>
    </>
  );
};

/** Files are dropped where something takes them, and nowhere else. */
const useRefusedDrops = (visible: boolean): void =>
  useEffect(() => {
    // The listener is on the whole window, so a hidden screen must not keep it: it would refuse
    // files meant for what is shown instead.
    if (!visible) return;
    const refuse = (event: DragEvent): void => {
      // Drags that carry no files, such as a card being moved within the page, are left alone.
      if (!event.dataTransfer?.types.includes('Files')) return;
      // The browser heeds dropEffect on a dragover only when its default is prevented.
      event.preventDefault();
      event.dataTransfer.dropEffect = 'none';
    };
    // Capturing on the window runs this before the handlers of elements inside, so one that takes
    // files can still set its own dropEffect afterwards.
    window.addEventListener('dragover', refuse, true);
    return () => window.removeEventListener('dragover', refuse, true);
  }, [visible]);

interface Props {
  /** Begins the movie; it ends with the component. */
  create: () => Movie;
  visible: boolean;
  onShowProjects: () => void;
}

const Screen = ({ visible, onShowProjects }: Omit<Props, 'create'>) => {
  const movie = useMovie();
  const isStarting = useStore(movie.screen, (screen) => screen.isStarting);
  const viewedId = useRecord((record) => record.viewedChapterId);
  const couple = useProjectsAndJobs((listed) => coupleOfMovie(movie.projectId, listed));
  useRefusedDrops(visible);
  // Runs when another chapter is viewed, not on each render, so the user's own scrolling is not
  // undone. With 'nearest', a card already in full view does not move.
  useEffect(() => {
    if (viewedId)
      document.getElementById(`chapter-${viewedId}`)?.scrollIntoView({ block: 'nearest' });
  }, [viewedId]);
  return (
    <div className="hm" data-fm data-visible={visible} inert={isStarting}>
      <div className="hm-page">
        <PageHead
          title="Full movie"
          line={couple || 'The complete wedding film, chapter by chapter.'}
        >
          <ShowProjects onShowProjects={onShowProjects} />
        </PageHead>
        <Chapters visible={visible} />
      </div>
      <FilmBar />
      <ChapterDock visible={visible} />
    </div>
  );
};

/** The whole wedding day in chapters, each made in its own way. */
export const FullMovieScreen = ({ create, ...props }: Props) => {
  // React calls create for the first render only; a different function passed later does not
  // replace the movie.
  const [movie] = useState(create);
  // What open returns goes to React as the effect's cleanup, so the arrow must keep returning it.
  useEffect(() => movie.open(), [movie]);
  return (
    <MovieContext value={movie}>
      <Screen {...props} />
    </MovieContext>
  );
};
