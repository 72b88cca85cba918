import type {
  BrollCandidate,
  BrollPreparation,
  BuiltDocumentary,
  DocumentaryBuildRequest,
  DocumentaryPlan,
  TimeSpan,
} from '../films/documentary.ts';
import { request } from './define.ts';

/** A film of speeches and the pictures over and between them. */

export interface BrollRequest {
  plan: DocumentaryPlan;
  candidates: BrollCandidate[];
  /** The highlights' own where it is absent. */
  fps?: number;
  highlights?: string;
  /** Without one no progress is told. */
  progressId?: string;
}

export interface SpeechFilmRequest extends DocumentaryBuildRequest {
  plan: DocumentaryPlan;
  /** The film that it goes before. */
  highlights: string;
  progressId?: string;
}

/** Absent where the plan has no clips. */
export interface SpeechFilm {
  path: string;
  documentary?: BuiltDocumentary & { highlightsPath?: string };
}

export interface SpeechPreviewRequest {
  file: string;
  /** Heard in place of the camera. */
  audioFile?: string | null;
  ranges: TimeSpan[];
}

export const documentaryChannels = {
  'documentary-broll-prepare': request<(input: BrollRequest) => BrollPreparation>(),
  'documentary-build': request<(input: SpeechFilmRequest) => SpeechFilm>({ isUncalled: true }),
  /** Answers the film's path. */
  'documentary-preview': request<(input: SpeechPreviewRequest) => string>(),
};
