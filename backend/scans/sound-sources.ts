import { createHash } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';

const sha1 = (text: string): string => createHash('sha1').update(text).digest('hex');

interface FileState {
  size: number;
  mtimeMs: number;
}

/** Of a file as it was, or would be, at a path. */
export const fingerprintAt = (path: string, { size, mtimeMs }: FileState): string =>
  sha1([resolve(path), size, mtimeMs].join('\0'));

/** Tells a source and its state; rejects when it cannot be reached. */
export const soundFingerprint = async (path: string): Promise<string> =>
  fingerprintAt(path, await stat(path));

/** Tells a set of sources, silent ones included, whatever their order. */
export const scanSignature = (sources: { fingerprint: string }[]): string =>
  sha1(
    sources
      .map(({ fingerprint }) => fingerprint)
      .sort()
      .join('\n'),
  );
