import { createHash } from 'node:crypto';
import { readFile, stat, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { UploadReceipt, UploadReceiptToSave } from '../../common/bridge/uploads.ts';
import { publishFile } from '../files/publish.ts';

/** Any change of the file, its place or the signed-in owner gives another key. */
const receiptKey = async (ownerId: string, file: string): Promise<string> => {
  const path = resolve(file);
  const { size, mtimeMs, ctimeMs } = await stat(path);
  return createHash('sha256')
    .update(JSON.stringify([ownerId, path, size, mtimeMs, ctimeMs]))
    .digest('hex');
};

/** Null when nobody is signed in or the file cannot be read. */
export const readUploadReceipt = async (
  folder: string,
  ownerId: string | null,
  file: string,
): Promise<UploadReceipt | null> => {
  if (!ownerId) return null;
  const key = await receiptKey(ownerId, file).catch(() => null);
  if (!key) return null;
  try {
    const { jobId, filename } = JSON.parse(await readFile(join(folder, `${key}.json`), 'utf8'));
    return { key, jobId, filename };
  } catch {
    return { key };
  }
};

/** Saves nothing when the file changed since its key was read; an upload never fails over it. */
export const saveUploadReceipt = async (
  folder: string,
  ownerId: string | null,
  { file, key, jobId, filename }: UploadReceiptToSave,
): Promise<void> => {
  try {
    if (!ownerId || (await receiptKey(ownerId, file)) !== key) return;
    await publishFile(join(folder, `${key}.json`), (work) =>
      writeFile(work, JSON.stringify({ jobId, filename })),
    );
  } catch {}
};
