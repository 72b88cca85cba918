import { join } from 'node:path';
import { isSoundProject } from '../../common/projects/project-shapes.ts';
import { isRecord, type JsonRecord } from '../../common/record.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';
import { customerData } from './customer-data.ts';

/** Every file name made from an id is made only after this test. */
export const isValidProjectId = (value: unknown): value is string =>
  typeof value === 'string' && /^[A-Za-z0-9_-]{1,200}$/.test(value);

/** Where a project's file is; null for what is no project id and never reaches the disk. */
export const localProjectPath = (folder: string, id: unknown): string | null =>
  isValidProjectId(id) ? join(folder, `${id}.json`) : null;

export type OwnerDecision =
  | { allowed: true; changed: boolean; data: JsonRecord }
  | { allowed: false; changed: false; data: null };

const refused: OwnerDecision = { allowed: false, changed: false, data: null };

/** A saved project without an owner belongs to the first owner who reads it. */
export const projectForOwner = (
  data: unknown,
  ownerId: string | null | undefined,
): OwnerDecision => {
  const owner = ownerId?.trim();
  if (!owner || !isRecord(data)) return refused;
  const stored = typeof data.ownerId === 'string' ? data.ownerId.trim() : '';
  if (!stored) return { allowed: true, changed: true, data: { ...data, ownerId: owner } };
  return stored === owner ? { allowed: true, changed: false, data } : refused;
};

/** What no screen could show is as good as cut off: the copy before it may be whole. */
const parseProject = (text: string): unknown => {
  const data: unknown = JSON.parse(text);
  if (!isSoundProject(data)) throw new Error('Not a project');
  return data;
};

/** The cleaned record; null for a file that is another owner's or not there. Throws when it cannot be read. */
export const readProjectFile = (
  filePath: string,
  ownerId: string | null | undefined,
  claimLegacy = true,
): JsonRecord | null => {
  const decision = projectForOwner(readJson(filePath, parseProject), ownerId);
  if (!decision.allowed) return null;
  if (decision.changed && claimLegacy)
    atomicWrite(filePath, JSON.stringify(decision.data, null, 2));
  return customerData(decision.data);
};

/** The same, with null for what cannot be read. */
export const readOwnedLocalProject = (
  ...sent: Parameters<typeof readProjectFile>
): JsonRecord | null => {
  try {
    return readProjectFile(...sent);
  } catch {
    return null;
  }
};
