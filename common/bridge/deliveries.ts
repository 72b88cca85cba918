import type { DeliveryMetadata } from '../delivery-name.ts';
import type { WrittenFilm } from '../films/written-film.ts';
import { request } from './define.ts';
import type { Failure } from './failure.ts';

/** Where a cloud film's HD version lies, or will. */
export type HdOutputPath =
  /** One that was made may have been moved or deleted since. */
  { ok: true; outPath: string; exists: boolean; wasMade: boolean } | Failure;

/** Ends the refusal to save a film in the place of a file that it is made of. */
export const OWN_SOURCE = 'is part of this film. Choose another name.';

export const DISK_FULL = 'The disk is full. Free some space and try again.';

export const WRITE_PROTECTED = 'Nothing can be written to that folder. Choose another one.';

export interface FilmCopyRequest {
  moviePath: string;
  /** The files that it is made of. */
  sources: string[];
  /** Without its ending. */
  suggestedName?: string;
}

export type FilmCopyResult = { ok: true; file: string } | { ok: true; canceled: true } | Failure;

export interface TimelineVideoRequest {
  outputDir: string;
  /** In the film's order. */
  clipPaths: string[];
  outputName?: string;
}

export const deliveryChannels = {
  /** False also where another film lies in its place, or its drive is away. */
  'is-film-there': request<(film: WrittenFilm) => boolean>(),
  /** Where a copy of a film lies that was exported; null: there is none, or none any more. */
  'find-film-copy': request<(moviePath: string) => string | null>(),
  'hd-output-path': request<
    (
      jobId: string,
      metadata?: Pick<DeliveryMetadata, 'weddingDate' | 'projectName'> &
        Pick<WrittenFilm, 'sources'>,
    ) => HdOutputPath
  >().packing((jobId, metadata) => ({ ...metadata, jobId })),
  'export-draft-movie': request<(film: FilmCopyRequest) => FilmCopyResult>(),
  /** Answers the film's path. */
  'export-timeline-video': request<(film: TimelineVideoRequest) => string>({ isUncalled: true }),
};
