/*
 * Turns a film and its generate request into the list of files to upload, the record of what the
 * film is made of, and the settings for the service. The upload list comes first, because the
 * other two read cloud names from it. An entry with a role is a song and one without is a clip;
 * both later steps rely on that difference.
 */
import type { MadeFilm } from '../../common/films/made-film.ts';
import type { MediaPoolFilm } from '../../common/projects/media-pool-project.ts';
import { sizeOf } from '../media/size-of.ts';
import { type assignCloudNames, songCloudName } from '../projects/uploads/cloud-names.ts';
import type { WeddingClip } from '../projects/uploads/wedding-upload.ts';
import type { JobSettings } from '../service/job-settings.ts';
import type { MediaPoolGenerateRequest } from './model/generate-request.ts';
import { filmBegin, playedSongs, playedTracks } from './songs.ts';

/** What of a media-pool film goes up, and what the service is told about it. */

/** The project's clips with the names that they keep in their cloud job. */
type NamedClips = ReturnType<typeof assignCloudNames<MediaPoolFilm['mpClips'][number]>>;

/** The clips of a film, each once. */
export const wantedPaths = ({ directSections }: MediaPoolGenerateRequest): string[] => [
  ...new Set(Object.values(directSections).flat()),
];

/**
 * Takes every song that has a path, also one that is switched off; jobSettings tells the service
 * which of them are played.
 */
const songsOf = ({ songPath, song2Path }: MediaPoolFilm, clips: NamedClips) => {
  const taken: { name: string }[] = clips.map(({ cloudName }) => ({ name: cloudName }));
  const songs = [
    { path: songPath, role: 'song1' as const },
    { path: song2Path, role: 'song2' as const },
  ];
  return songs.flatMap(({ path, role }) => {
    if (!path) return [];
    const name = songCloudName({ path }, taken);
    // The second song must see the first one's name as taken too, not just the clips' names.
    taken.push({ name });
    return [{ name, path, role }];
  });
};

export const uploadList = (
  film: MediaPoolFilm,
  request: MediaPoolGenerateRequest,
  clips: NamedClips,
): Promise<WeddingClip[]> => {
  // Should a path occur twice among the clips, the last one's cloud name counts.
  const byPath = new Map(clips.map((clip) => [clip.path, clip]));
  const files = [
    ...wantedPaths(request).flatMap((path) => {
      // A wanted path that is not among the named clips is left out of the upload.
      const clip = byPath.get(path);
      return clip ? [{ name: clip.cloudName, path }] : [];
    }),
    ...songsOf(film, clips),
  ];
  // Sizes are read side by side, yet the result keeps the order of the files: clips first, then
  // songs. One failed reading rejects the whole list.
  return Promise.all(files.map(async (file) => ({ ...file, size: await sizeOf(file.path) })));
};

/**
 * Clips are keyed by cloud name, sources by local path. A source whose size is not above 0 gets no
 * entry, and only the songs that the film plays are recorded.
 */
export const madeFilmOf = (film: MediaPoolFilm, uploads: WeddingClip[]): MadeFilm => ({
  clips: Object.fromEntries(
    uploads.filter(({ role }) => !role).map(({ name, path }) => [name, path]),
  ),
  songs: playedSongs(film),
  sources: Object.fromEntries(
    uploads.flatMap(({ path, size }) => (size > 0 ? [[path, { bytes: size }]] : [])),
  ),
});

/** The service knows the clips by their names alone. */
const byName = <Value>(
  values: Record<string, Value>,
  names: ReadonlyMap<string, string>,
): Record<string, Value> =>
  Object.fromEntries(
    Object.entries(values).flatMap(([path, value]) => {
      const name = names.get(path);
      // A value whose path was not uploaded is dropped, whereas sectionClips below puts 'unknown'
      // there, so that a section keeps its count and order.
      return name ? [[name, value]] : [];
    }),
  );

export const jobSettings = (
  film: MediaPoolFilm,
  request: MediaPoolGenerateRequest,
  uploads: WeddingClip[],
): JobSettings => {
  // Songs are kept out, so a path is only ever translated to a clip's name.
  const names = new Map(uploads.filter(({ role }) => !role).map(({ path, name }) => [path, name]));
  const songName = (role: 'song1' | 'song2') =>
    uploads.find((upload) => upload.role === role)?.name ?? null;
  // When both songs are off, playedTracks falls back to all chosen ones, and both are then
  // reported as enabled.
  const played = playedTracks(film);
  // Starts are sent relative to the first sound: 30 and 226 become 0 and 196. A silent song lying
  // before it would come out negative and is held at 0. Without songs begin is Infinity, and the
  // same Math.max turns both starts into 0.
  const begin = filmBegin(film);
  return {
    songFilename: songName('song1'),
    song2Filename: songName('song2'),
    song1Enabled: played.includes(1),
    song2Enabled: played.includes(2),
    songsPlaced: film.songsPlaced,
    sectionOrder: request.directOrder,
    sectionMeta: request.directMeta,
    songTrimStart: film.songTrimStart,
    songTrimEnd: film.songTrimEnd,
    song1StartTime: Math.max(0, film.song1StartTime - begin),
    song1FadeIn: film.song1FadeIn,
    song1FadeOut: film.song1FadeOut,
    song2TrimStart: film.song2TrimStart,
    song2TrimEnd: film.song2TrimEnd,
    song2StartTime: Math.max(0, film.song2StartTime - begin),
    song2FadeIn: film.song2FadeIn,
    song2FadeOut: film.song2FadeOut,
    crossfadeDuration: film.crossfadeDuration,
    shotCounts: byName(request.shotCounts, names),
    momentPicks: byName(request.momentPicks, names),
    traditional: false,
    sectionClips: Object.fromEntries(
      Object.entries(request.directSections).map(([id, paths]) => [
        id,
        paths.map((path) => names.get(path) ?? 'unknown'),
      ]),
    ),
  };
};
