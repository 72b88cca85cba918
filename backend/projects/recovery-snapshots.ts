/*
 * Stored flows are gathered for given job or project ids, first from three folders of the owner's
 * own and then from two that owners share. Each file is screened for the ids before it is parsed,
 * and its record is walked before the next file is read. The folder decides whether a record
 * without an owner is trusted, and the walk hands that trust down.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { StoredFlow } from '../../common/films/flow.ts';
import { isForeignKey, isVeloranKey } from '../../common/projects/storage-keys.ts';
import { isRecord } from '../../common/record.ts';
import { fileHolds } from '../files/file-holds.ts';
import { textOf } from '../files/read-json.ts';
import { ownerFolder } from './project-disk-store.ts';

interface Wanted {
  jobIds?: string[];
  projectIds?: string[];
}

/**
 * Null is no record, so the walk passes over text that does not parse.
 */
const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};

const namesIn = (folder: string): string[] => {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
};

/** One file after the other: together, the films of some years fill the memory. */
function* recordsHolding(folder: string, ids: string[]): Generator<unknown> {
  const names = namesIn(folder);
  for (const ending of ['.json', '.json.bak']) {
    for (const name of names.filter((name) => name.endsWith(ending))) {
      try {
        const file = join(folder, name);
        if (fileHolds(file, ids)) yield JSON.parse(textOf(readFileSync(file)));
      } catch {
        // The others are looked through all the same.
      }
    }
  }
}

/**
 * Every stored flow of an owner, previous copies included, that belongs to one of the cloud jobs or
 * projects. Folders that all owners share are trusted only where a record names its owner.
 */
export const recoverySnapshots = (
  userData: string,
  ownerId: string,
  { jobIds = [], projectIds = [] }: Wanted,
): { flow: StoredFlow }[] => {
  // An empty id would match flows whose own id is empty.
  const ids = [...jobIds, ...projectIds].filter(Boolean);
  if (!ownerId || ids.length === 0) return [];
  const jobs = new Set<unknown>(jobIds.filter(Boolean));
  const projects = new Set<unknown>(projectIds.filter(Boolean));
  const found: { flow: StoredFlow }[] = [];

  const inspect = (value: unknown, trusted: boolean): void => {
    if (Array.isArray(value)) {
      for (const item of value) inspect(item, trusted);
      return;
    }
    // A record that names someone else is dropped with all that lies in it, even in a trusted
    // folder.
    if (!isRecord(value) || (value.ownerId && value.ownerId !== ownerId)) return;
    const { key, value: text } = value;
    // A store entry is only a wrapper: the flow is in its text, and the key may show that it
    // belongs to another owner.
    if (typeof key === 'string' && typeof text === 'string') {
      if (isVeloranKey(key) && !isForeignKey(key, ownerId)) inspect(parsed(text), trusted);
      return;
    }
    if (!trusted && value.ownerId !== ownerId) return;
    if (jobs.has(value.cloudJobId) || projects.has(value.projectId)) found.push({ flow: value });
    const chapters = Array.isArray(value.chapters) ? value.chapters : [];
    // A match does not end the walk, as its parts can match too. They are trusted because the
    // record around them has passed the owner check.
    for (const part of [value.flow, value.intro, value.zaze, ...chapters]) inspect(part, true);
  };

  const owned = ownerFolder(join(userData, 'project-store'), ownerId);
  for (const place of ['state', 'projects', 'migration-backup'])
    for (const record of recordsHolding(join(owned, place), ids)) inspect(record, true);
  for (const place of ['saved_projects', 'veloran_projects'])
    for (const record of recordsHolding(join(userData, place), ids)) inspect(record, false);
  return found;
};
