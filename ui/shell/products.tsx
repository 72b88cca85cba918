/*
 * Ties each product mode to the screen that the window shows for it, with how that screen is
 * mounted and scrolled. The screens get their ways of creating, opening and listing projects from
 * here, so they need not know the shell. Full movies and highlights take their key from the store
 * of what is open, and a new key gives them a fresh screen. Full movies and the media pool show a
 * spinner while a project is being reopened.
 */
import type { ComponentType } from 'react';
import { FullMovieScreen } from '../fullmovie/screen/full-movie-screen.tsx';
import { Spinner } from '../kit/controls.tsx';
import { MediaPoolScreen } from '../mediapool/media-pool-screen.tsx';
import { ReelsScreen } from '../reels/reels-screen.tsx';
import { ReelTemplates } from '../reels/templates/reel-templates.tsx';
import { VeloranFlow } from '../veloran/flow/veloran-flow.tsx';
import { localReels } from './local-reels.ts';
import { openFilm, useOpenFilm } from './open-film.ts';
import { beginMovie } from './opening/open-movie.ts';
import { openProject } from './opening/open-project.ts';
import { goToView } from './opening/opens.ts';
import { useReopenedPool } from './opening/reopen-pool.ts';
import { openStudio } from './opening/studio.ts';
import { areReelsEnabled } from './product.ts';
import type { ProductMode } from './product-names.ts';
import { removeWedding } from './projects/removal.ts';
import { useOpenMovie } from './shown-movie.ts';

interface ProductScreen {
  mode: ProductMode;
  Screen: ComponentType<{ visible: boolean }>;
  /** Stays mounted, with its work and its state, while another screen is shown. */
  keepsAlive: boolean;
  /** As long as it likes, under the window's own scrollbar; else it fills the window. */
  scrolls: boolean;
}

/**
 * The opener is handed the removal of a wedding, so the film's side needs no import of it.
 */
const createFilm = () => openFilm(removeWedding);
const showProjects = () => goToView('projects');
/**
 * The new movie's id comes through the callback, and the movie is then opened like any other
 * project.
 */
const createMovie = () => beginMovie((id) => void openProject(id));

/** Each product and the screen it shows in the middle of the window. */
export const productScreens: ProductScreen[] = [
  {
    mode: 'full-movie',
    keepsAlive: true,
    scrolls: false,
    Screen: ({ visible }) => {
      // A changed key makes React mount the screen anew, dropping all local state of the movie
      // before.
      const key = useOpenMovie((open) => open.key);
      const isReopening = useOpenMovie(({ reopening }) => reopening !== null);
      // The movie screen is not mounted meanwhile, so it cannot show or change a movie that is
      // about to be replaced.
      if (isReopening) return <Spinner label="Opening your movie" />;
      return (
        <FullMovieScreen
          key={key}
          visible={visible}
          create={createMovie}
          onShowProjects={showProjects}
        />
      );
    },
  },
  {
    mode: 'highlights',
    keepsAlive: true,
    scrolls: false,
    // Stays mounted while hidden, so it has to be told whether it is visible.
    Screen: ({ visible }) => (
      <VeloranFlow key={useOpenFilm(({ key }) => key)} visible={visible} create={createFilm} />
    ),
  },
  {
    mode: 'reels',
    keepsAlive: false,
    scrolls: false,
    // Mounted only while shown, so it ignores the visible flag. The stored setting is read at each
    // render, and changing it does not cause one.
    Screen: () =>
      areReelsEnabled() ? (
        <ReelTemplates onShowProjects={showProjects} />
      ) : (
        <ReelsScreen reels={localReels} onShowProjects={showProjects} />
      ),
  },
  {
    mode: 'media-pool',
    keepsAlive: false,
    scrolls: false,
    Screen: () => {
      // A non-null id means that a project is still on its way back.
      const isReopening = useReopenedPool(({ id }) => id !== null);
      if (isReopening) return <Spinner label="Opening your project" />;
      return (
        <MediaPoolScreen
          onOpenStudio={() => void openStudio()}
          onOpenProject={(id) => void openProject(id)}
          onShowProjects={showProjects}
        />
      );
    },
  },
];
