/*
 * Picks the clip that stands for a project in lists, going through the places where each kind of
 * project keeps its footage until one has a file. The path is found first; the notes on that file
 * are then looked up among the project's own sources. Old and half-filled projects come through
 * here, so most steps allow for missing members.
 */
import { notedFiles, type SourceFile, withNotes } from '../../../common/media/source.ts';
import type {
  FullMovieChapter,
  MulticamCamera,
} from '../../../common/projects/full-movie-project.ts';
import { fullMovieOf, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import type { ReelSnapshot } from '../../../common/projects/reel-project.ts';
import { montageOf } from '../../projects/jobs/chapters.ts';
import { filesOf, resolvePicks } from '../../reels/model/picks.ts';

/**
 * A reel with nothing picked still has a picture: that of its first clip.
 */
const firstShotOf = (reel: ReelSnapshot): string | undefined =>
  (resolvePicks(reel)[0] ?? reel.clips[0])?.path;

/**
 * Cameras without files are passed over: with none in the first and /b.mp4 in the second, this
 * gives /b.mp4.
 */
const firstOfCameras = (cameras: MulticamCamera[] | null | undefined): string | undefined =>
  (cameras ?? []).flatMap(({ files }) => files ?? [])[0];

/**
 * The montage goes before the live footage, and that before the cameras.
 */
const firstOfChapter = (chapter: FullMovieChapter): string | undefined =>
  montageOf(chapter)?.files?.[0]?.path ??
  chapter.live?.files?.[0] ??
  firstOfCameras(chapter.multicam?.cameras);

const notesOf = (project: LegacyProject): SourceFile[] => {
  if (project.type === 'reel') return project.reel ? filesOf(project.reel) : [];
  const movie = fullMovieOf(project);
  const flows = [project.flow, ...(movie?.chapters ?? []).map(montageOf)];
  // Of each flow the first file is enough, since no later one is ever chosen to stand for the
  // project.
  return [
    ...((project.type === undefined && project.mpClips) || []),
    ...notedFiles(movie?.sources),
    ...flows.flatMap((flow) => flow?.files?.slice(0, 1) ?? []),
  ];
};

/** The clip that stands for a project in lists. */
export const firstClipOf = (project: LegacyProject): string | undefined => {
  if (project.type === 'reel') return project.reel && firstShotOf(project.reel);
  const [clip] = (project.type === undefined && project.mpClips) || [];
  const movie = fullMovieOf(project);
  // The order decides: the project's own clips come before those of the movie, and the movie's
  // cameras serve only when no chapter has a file.
  return (
    clip?.path ??
    project.flow?.files?.[0]?.path ??
    movie?.files?.[0]?.path ??
    movie?.chapters?.map(firstOfChapter).find(Boolean) ??
    firstOfCameras(movie?.cameras)
  );
};

/** The same with what is noted of it: another wedding's may lie in its place. */
export const firstSourceOf = (project: LegacyProject): SourceFile | undefined => {
  // Without a path there is nothing to look up, and the project has no source.
  const path = firstClipOf(project);
  return path ? withNotes([path], notesOf(project))[0] : undefined;
};
