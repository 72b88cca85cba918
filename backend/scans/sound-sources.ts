import { createHash } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';

const sha1 = (text: string): string => createHash('sha1').update(text).digest('hex');

/** Tells a source and its state; rejects when it cannot be reached. */
export const soundFingerprint = async (path: string): Promise<string> => {
  const { size, mtimeMs } = await stat(path);
  return sha1([resolve(path), size, mtimeMs].join('\0'));
};

/** Tells a set of sources, silent ones included, whatever their order. */
export const scanSignature = (sources: { fingerprint: string }[]): string =>
  sha1(
    sources
      .map(({ fingerprint }) => fingerprint)
      .sort()
      .join('\n'),
  );
