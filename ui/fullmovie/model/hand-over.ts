/** What a chapter's panel gives to the screen that holds it. */
export interface ChapterApi {
  /** The chapter has all it needs to run. */
  ready: boolean;
  run(): void | Promise<void>;
  /** Resolves false when the chapter cannot run yet. */
  preflight?(): Promise<boolean>;
}

/** How far a running chapter is. */
export interface ChapterProgress {
  pct: number;
  stage: string;
  uploadProgress?: number | null;
}

export const isSameProgress = (
  one: ChapterProgress | null | undefined,
  other: ChapterProgress | null | undefined,
): boolean =>
  one?.pct === other?.pct &&
  one?.stage === other?.stage &&
  one?.uploadProgress === other?.uploadProgress;
