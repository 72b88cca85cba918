import type { ProgramResult } from './run-program.ts';

/** FFmpeg or FFprobe started, but did not do what was asked. */
export class MediaToolError extends Error {
  /** Null when it did not end by itself. */
  readonly code: number | null;
  /** The end of what it wrote as errors. */
  readonly errors: string;
  /** Ended because it took too long. */
  readonly isLate: boolean;

  constructor(program: string, { code, errors, timedOut }: Omit<ProgramResult, 'output'>) {
    super(timedOut ? `${program} took too long` : errors || `${program} exited with code ${code}`);
    this.code = code;
    this.errors = errors;
    this.isLate = timedOut;
  }
}

export const ranOutOfSpace = (errors: string): boolean =>
  errors.includes('No space left on device');

/** FFmpeg can report success and leave a file that nothing opens; only its messages tell. */
export const leftUnfinished = (errors: string): boolean =>
  ranOutOfSpace(errors) || errors.includes('Error writing trailer');
