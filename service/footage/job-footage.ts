import { readFile } from 'node:fs/promises';
import { normalizeSectionId } from '../../common/films/section-id.ts';
import { type Job, uploadKey } from '../jobs/job.ts';
import { finite, listOf, recordOf } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Files } from '../storage/files.ts';
import { watchOnce } from './kept-measures.ts';
import type { Source } from './moments.ts';
import { compareSketches, type Watched } from './watching.ts';

const DUPLICATE_MAP = 'duplicate_groups.json';
const MAPS = [DUPLICATE_MAP, 'audio_map.json'];
const SLOW_MOTION_FPS = 50;
const WATCHED_AT_ONCE = 4;

/** A source of the job, whether or not it was uploaded and could be read. */
export type Footage = { file: string; size: number; place: number; section: string };

export const readFootage = ({ uploads, settings }: Job, sections: string[]): Footage[] => {
  const tags = recordOf(settings.sourceTags);
  const sources = uploads
    .map(({ filename, size }, place) => ({ file: filename, size, place }))
    .filter(({ file }) => file !== settings.songFilename && !MAPS.includes(file));
  const untagged = Object.keys(tags).length === 0;
  return sources.map((source, index) => ({
    ...source,
    // Without any tags the day is taken to run through the sections in the order it was filmed.
    section: untagged
      ? (sections[Math.floor((index * sections.length) / sources.length)] ?? '')
      : normalizeSectionId(tags[source.file]),
  }));
};

/** Which sources show the same thing, as the footage scan found before the upload. */
const readAlike = async (job: Job, files: Files): Promise<Map<string, string>> => {
  const place = job.uploads.findIndex(({ filename }) => filename === DUPLICATE_MAP);
  if (place < 0) return new Map();
  const map = recordOf(JSON.parse(await readFile(files.path(uploadKey(job.id, place)), 'utf8')));
  return new Map(
    listOf(map.file_groups).flatMap((group, index) =>
      listOf(group).map((file): [string, string] => [String(file), `group ${index}`]),
    ),
  );
};

/** Two cameras beside each other, or the same view filmed twice. */
const SAME_VIEW = 0.95;

/**
 * Names what each source shows: the group that the scan put it in, or one with the same picture in its
 * middle, or else the first of those. The scan takes the day in parts, and wants all of a clip to be the same.
 */
export const viewsAlike = (
  sources: { file: string; watched: Watched }[],
  scanned: Map<string, string> = new Map(),
): Map<string, string> => {
  const views = sources.map(({ file, watched: { sketches } }) => ({
    file,
    sketch: sketches[Math.floor(sketches.length / 2)] ?? [],
  }));
  return new Map(
    views.map(({ file, sketch }) => {
      const alike = views.filter((view) => compareSketches(view.sketch, sketch) > SAME_VIEW);
      const known = [file, ...alike.map((view) => view.file)].find((name) => scanned.has(name));
      return [file, scanned.get(known ?? '') ?? alike[0]?.file ?? ''];
    }),
  );
};

export const watchFootage = async (
  job: Job,
  footage: Footage[],
  files: Files,
  onWatched: (share: number) => void,
  signal: AbortSignal,
): Promise<Source[]> => {
  const watched = new Map<string, Watched>();
  const waiting = footage.filter(({ file }) => !job.skipped.includes(file));
  const all = waiting.length;
  const work = async (): Promise<void> => {
    for (let next = waiting.shift(); next; next = waiting.shift()) {
      try {
        watched.set(next.file, await watchOnce(files, uploadKey(job.id, next.place), signal));
      } catch (error) {
        signal.throwIfAborted();
        console.warn(`${next.file} of ${job.id} could not be watched:`, (error as Error).message);
      }
      onWatched((all - waiting.length) / all);
    }
  };
  await Promise.all(Array.from({ length: WATCHED_AT_ONCE }, work));

  const seen = footage.flatMap((source) => {
    const known = watched.get(source.file);
    return known ? { ...source, watched: known } : [];
  });
  const alike = viewsAlike(seen, await readAlike(job, files));
  const media = recordOf(job.settings.sourceMedia);
  // The page decides on slow motion for a whole film; only then do fast sources last twice as long.
  const slowFilm = recordOf(job.settings.approvedSongContract).auto_slow !== false;
  return seen.map(({ file, section, watched }) => {
    const { source_fps, in_camera_slow } = recordOf(media[file]);
    const fast = (finite(source_fps) ?? 0) >= SLOW_MOTION_FPS && in_camera_slow !== true;
    return { file, section, watched, slows: slowFilm && fast, alike: alike.get(file) ?? '' };
  });
};

/** Why no shot of a section could be found. */
export const refuseSection = (label: string, footage: Footage[], sources: Source[]): never => {
  if (footage.length === 0)
    return refuse(422, `No clip is tagged ${label}. Tag some, or take this section out.`);
  if (sources.length === 0)
    return refuse(422, `The clips in ${label} could not be read. Check whether they still play.`);
  return refuse(422, `No clip in ${label} is long enough for its shots. Add longer clips there.`);
};
