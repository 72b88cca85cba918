import type { FullMovieProject, FullMovieState } from './full-movie-project.ts';
import type { MediaPoolProject } from './media-pool-project.ts';
import type { ReelProject } from './reel-project.ts';
import { readMovie } from './stored-movie.ts';

/** A project with a file of its own, known by its `type`. */
export type LegacyProject = MediaPoolProject | ReelProject | FullMovieProject;

export const isFullMovie = (project: LegacyProject): project is FullMovieProject =>
  project.type === 'zaze';

export const fullMovieOf = (project: LegacyProject): FullMovieState | undefined =>
  isFullMovie(project) && project.zaze ? readMovie(project.zaze) : undefined;
