import { execFileSync } from 'node:child_process';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { vi } from 'vitest';

/** For `withScriptedFFmpeg`: newer versions fail where no frame came. */
export const FAILS_WITHOUT_FRAMES = '"$FFMPEG" "$@"; for last; do :; done; test -s "$last"';

/** Puts a script in the place of FFmpeg, which it may still start by `"$FFMPEG" "$@"`. */
export const withScriptedFFmpeg = async <T>(
  folder: string,
  script: string,
  use: () => Promise<T>,
): Promise<T> => {
  const programs = mkdtempSync(join(folder, 'programs-'));
  writeFileSync(join(programs, 'ffmpeg'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  vi.stubEnv('FFMPEG', execFileSync('which', ['ffmpeg'], { encoding: 'utf8' }).trim());
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
  try {
    return await use();
  } finally {
    vi.unstubAllEnvs();
  }
};
