/*
 * Hashes its parts in order with SHA-256, answered as hex.
 */
import { createHash } from 'node:crypto';

export const hashOf = (...parts: (string | Buffer)[]): string => {
  const hash = createHash('sha256');
  // No border is marked: 'ab', 'c' hashes like 'a', 'bc'.
  for (const part of parts) hash.update(part);
  return hash.digest('hex');
};
