import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { LeaseEvent } from './upload-lease.ts';

const MAX_BYTES = 256 * 1024;

/** One line for each notable event of a lease, never with a token or an address in it. */
export const createUploadLeaseLog = (userData: string, version: string) => {
  const folder = join(userData, 'logs');
  const file = join(folder, 'upload-lease.jsonl');

  return ({ jobId, event, ...details }: LeaseEvent): void => {
    mkdirSync(folder, { recursive: true });
    const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    if (size > MAX_BYTES) renameSync(file, `${file}.previous`);
    const at = new Date().toISOString();
    const line = { at, version, platform: process.platform, jobId, event, ...details };
    appendFileSync(file, `${JSON.stringify(line)}\n`, { mode: 0o600 });
  };
};
