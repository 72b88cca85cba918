/*
 * Works out the wedding dates of full movies and the names shown for movies and jobs.
 * `chapterDateRecords` makes a record for each part of a movie, `undatedPaths` lists the footage
 * of those lacking a date, and `withGuessedDates` fills them in once capture times are known. The
 * two naming functions then read the finished records. Nothing here asks for capture times; the
 * caller fetches them between the second and third step.
 */
import type { FullMovieProject } from '../../../common/projects/full-movie-project.ts';
import {
  fullMovieOf,
  isFullMovie,
  type LegacyProject,
} from '../../../common/projects/legacy-project.ts';
import { chaptersOf } from '../../projects/jobs/chapters.ts';
import { multicamAliasMap } from '../../projects/jobs/clip-aliases.ts';
import { isFullMovieJob } from '../../projects/jobs/job-kinds.ts';
import {
  type DatedJob,
  guessWeddingDate,
  jobWeddingDate,
  normalizeDatedProjectName,
} from '../../projects/library/wedding-date.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { eachAlone } from '../../shared/each-alone.ts';

/** Full movies are named by the wedding's day, which their chapters or their footage tell. */

interface DatedPart {
  cloudJobId?: string | null;
  weddingDate?: string | null;
  cameras?: { files?: string[] }[];
  files?: { path?: string }[] | null;
}

export type CaptureTimes = Record<string, number | null>;

export const chapterDateRecords = (projects: LegacyProject[]): DatedJob[] =>
  eachAlone(projects.filter(isFullMovie), (movie) => {
    const record = ({ cloudJobId, weddingDate, cameras, files }: DatedPart): DatedJob => {
      // Camera files win over the plain list: cameras holding a and b next to a listed c give the
      // paths a and b. Entries without a path are dropped.
      const filmed = (cameras ?? []).flatMap((camera) => camera.files ?? []);
      const listed = (files ?? []).flatMap(({ path }) => path ?? []);
      return {
        projectId: movie.id,
        jobId: cloudJobId,
        date: weddingDate,
        paths: filmed.length > 0 ? filmed : listed,
        aliases: Object.keys(multicamAliasMap(cameras ?? [])),
      };
    };
    const own: DatedPart = fullMovieOf(movie) ?? {};
    // Older fields on the movie itself stand in where its own part has no job id or date.
    const ceremony = {
      ...own,
      cloudJobId: own.cloudJobId ?? movie.cloudJobId,
      weddingDate: own.weddingDate ?? movie.weddingDate,
    };
    // Each chapter gives up to two parts, its multicam and its flow, with the intro used only if
    // there is no flow.
    const parts = chaptersOf(movie).flatMap(({ multicam, flow, intro }) => [
      multicam,
      flow ?? intro,
    ]);
    return [movie.zaze && ceremony, ...parts].flatMap((part) =>
      part ? [record(part as DatedPart)] : [],
    );
  });

/** Footage whose capture times would tell a missing date. */
export const undatedPaths = (records: DatedJob[]): string[] => [
  ...new Set(records.filter(({ date }) => !date).flatMap(({ paths }) => paths ?? [])),
];

/**
 * A date that is already known is never replaced by a guess.
 */
export const withGuessedDates = (records: DatedJob[], times: CaptureTimes): DatedJob[] =>
  records.map((record) =>
    record.date ? record : { ...record, date: guessWeddingDate(record.paths ?? [], times) },
  );

export const shownJobName = (job: CloudJob, records: DatedJob[]): string =>
  isFullMovieJob(job)
    ? normalizeDatedProjectName(job.name, jobWeddingDate(job, records), job.createdAt)
    : (job.name ?? '').replace(/\s*· Veloran$/, '');

/**
 * The movie's own date comes first, then the first dated record with its id.
 */
export const shownMovieName = (movie: FullMovieProject, records: DatedJob[]): string => {
  const dated = records.find(({ projectId, date }) => projectId === movie.id && date);
  return normalizeDatedProjectName(
    movie.name ?? '',
    movie.weddingDate ?? dated?.date,
    movie.createdAt ?? movie.savedAt ?? '',
  );
};
