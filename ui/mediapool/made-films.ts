import type { MadeFilm, MadeSong } from '../../common/films/made-film.ts';
import type { MediaPoolFilm, MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { clipMapOf, safeCloudFileName } from '../projects/uploads/cloud-names.ts';
import type { JobSettings } from '../service/job-settings.ts';
import type { CloudJob } from '../service/jobs.ts';
import { baseName } from '../shared/base-name.ts';
import { filmOf } from './project.ts';
import {
  playedSongs,
  SONG_MEMBERS,
  songMembers,
  songOf,
  TRACKS,
  type Track,
  withSecondSongFollowing,
} from './songs.ts';

/** What a job's film was made of, whatever is in its project now. */

const isSong = (path: string | null, name: string): boolean => {
  const own = baseName(path ?? '');
  return path !== null && (own === name || `tovix-song-${safeCloudFileName(own)}` === name);
};

/** The song of a job, if the project still has it. */
const songOfJob = (film: MediaPoolFilm, track: Track, name: string | null | undefined) => {
  // Jobs of the first versions do not tell.
  const has = (other: Track) =>
    name === undefined ? other === track : isSong(songOf(film, other).path, name ?? '');
  const found = [track, ...TRACKS].find(has);
  const { path = null, duration = null } = found ? songOf(film, found) : {};
  return songMembers(track, { path, duration });
};

/** Versions that kept no record of a film told its job where its songs lie. */
const songsByJob = (film: MediaPoolFilm, settings: JobSettings): MadeSong[] => {
  const members = TRACKS.flatMap((track) => Object.values(SONG_MEMBERS[track]));
  const told = members.flatMap((member) => {
    const value = (settings as Partial<MediaPoolFilm>)[member];
    return value === undefined ? [] : [[member, value]];
  });
  const made: MediaPoolFilm = {
    ...film,
    ...Object.fromEntries(told),
    ...songOfJob(film, 1, settings.songFilename),
    ...songOfJob(film, 2, settings.song2Filename),
    crossfadeDuration: settings.crossfadeDuration ?? film.crossfadeDuration,
  };
  const songsPlaced =
    Boolean(settings.songsPlaced) || made.song1StartTime > 0 || made.song2StartTime > 0;
  // Their films began with the timeline, be it silent there.
  return playedSongs(withSecondSongFollowing({ ...made, songsPlaced }), 0);
};

export const madeFilmOf = (
  { jobId, settings }: Pick<CloudJob, 'jobId' | 'settings'>,
  project: MediaPoolProject,
): MadeFilm => {
  const known = project.madeFilms?.[jobId];
  if (known?.sources) return known;
  const film = filmOf(project);
  return {
    clips: known?.clips ?? clipMapOf(film.mpClips),
    songs: known?.songs ?? songsByJob(film, settings ?? {}),
    // Older versions noted nothing with their films.
    sources: Object.fromEntries(
      film.mpClips.map(({ path, bytes, duration }) => [path, { bytes, duration }]),
    ),
  };
};
