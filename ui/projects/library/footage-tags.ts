/*
 * Carries the tags of footage files from one film to another by file path. Edits are stamped with
 * a time by preserveTagStamps; latestTagsByPath then picks the strongest tag for a path among many
 * flows, and applyRememberedTags fills it into files nobody has decided on. The flows to learn
 * from are gathered out of storage by findStoredFlows. Inputs are left unmodified, and lists go
 * through mapSame and withChanges so that unchanged data can keep its identity.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { FlowLike } from '../../../common/projects/flow-like.ts';
import { fullMovieOf, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import { baseName } from '../../shared/base-name.ts';
import { mapSame, withChanges } from '../../shared/keep-identity.ts';
import { readStored } from '../../shared/stored-json.ts';
import {
  type ProjectStorage,
  type ReadableStorage,
  storageKeys,
} from '../storage/project-storage.ts';
import { findFilmsWith } from './films-with.ts';

/** A file tagged once keeps its tag wherever it shows up again. */

export interface RememberedTag {
  /**
   * Null records that the file went up with a film without a tag.
   */
  tag: string | null;
  /**
   * The submission time if there is one, else the time of tagging, and 0 when neither is known.
   */
  taggedAt: number;
  submitted: boolean;
  moments?: number[];
}

/** What went up with a film counts before what the flow shows since. */
export const footageOf = ({ made, submittedFiles, files }: FlowLike): FootageFile[] =>
  (made?.files ?? submittedFiles ?? files ?? []).filter((file) => file?.path);

/** Stamps every decision on a tag between two versions of a file list. */
export const preserveTagStamps = (
  previous: FootageFile[] | null | undefined,
  next: FootageFile[],
  now = Date.now(),
): FootageFile[] => {
  if (!Array.isArray(next)) return next;
  // If a path occurs twice in the previous list, its last entry is the one compared.
  const before = new Map((previous ?? []).map((file) => [file?.path, file]));
  return mapSame(next, (file) => {
    if (!file?.path) return file;
    const known = before.get(file.path);
    // Null, undefined and an empty tag count as the same, so a change among them is no decision.
    if (known && (known.tag || null) === (file.tag || null)) {
      // The next list may arrive without stamps, so the known ones are put back; otherwise an old
      // decision would lose its time and look undecided.
      return withChanges(file, {
        ...(known.taggedAt && { taggedAt: known.taggedAt }),
        ...(known.tagTouched && { tagTouched: true }),
      });
    }
    // A known file gets here with its tag changed or removed, which is stamped. A new file is
    // stamped only if it already has a tag.
    return known || file.tag ? withChanges(file, { taggedAt: now, tagTouched: true }) : file;
  });
};

/**
 * Submitted beats unsubmitted whatever the times. Between equals the later wins, and the strict
 * comparison keeps the first of two with the same time.
 */
const isStronger = (tag: RememberedTag, known: RememberedTag): boolean =>
  tag.submitted === known.submitted ? tag.taggedAt > known.taggedAt : tag.submitted;

/**
 * A submitted file without a tag takes part too and can win: with party tagged at 9 in one film
 * and no tag submitted at 3 in another, the entry is null, so applyRememberedTags leaves the file
 * open.
 */
export const latestTagsByPath = (flows: FlowLike[]): Map<string, RememberedTag> => {
  const latest = new Map<string, RememberedTag>();
  for (const { path, tag, taggedAt, submittedAt, moments } of flows.flatMap(footageOf)) {
    if (!tag && !submittedAt) continue;
    const remembered: RememberedTag = {
      tag: tag || null,
      taggedAt: Number(submittedAt || taggedAt) || 0,
      submitted: Boolean(submittedAt),
      ...(moments?.length && { moments }),
    };
    const known = latest.get(path);
    if (!known || isStronger(remembered, known)) latest.set(path, remembered);
  }
  return latest;
};

/** A chapter's page shows no other sections than its own: clips of others stay open there. */
export const tagsOfSections = (
  remembered: Map<string, RememberedTag>,
  sections: Section[],
): Map<string, RememberedTag> => {
  // Both sides are normalized, since a stored tag and a section id may be written differently.
  const ids = new Set(sections.map(({ id }) => normalizeSectionId(id)));
  return new Map([...remembered].filter(([, { tag }]) => tag && ids.has(normalizeSectionId(tag))));
};

export const applyRememberedTags = (
  files: FootageFile[],
  remembered: Map<string, RememberedTag>,
  now = Date.now(),
): FootageFile[] =>
  mapSame(files, (file) => {
    const known = remembered.get(file?.path);
    // What one film left out may have its place in another.
    if (!known?.tag || file.tag || file.tagTouched) return file;
    // Only a submitted tag marks the file as touched. The present time stands in for a remembered
    // time of 0.
    return withChanges(file, {
      tag: known.tag,
      rememberedTag: known.tag,
      taggedAt: known.taggedAt || now,
      ...(known.submitted && { tagTouched: true }),
      ...(known.moments && { moments: known.moments }),
    });
  });

/**
 * A missing tag becomes an empty key, and letter case is ignored.
 */
const textKey = (tag: unknown): string => String(tag ?? '').toLowerCase();

/** Copies of the files that have one of the tags, fit for another flow. */
export const filesWithTags = (
  flow: FlowLike,
  tags: unknown[],
  keyOf: (tag: unknown) => string = textKey,
): FootageFile[] => {
  const wanted = new Set(tags.map(keyOf));
  const copies = new Map<string, FootageFile>();
  for (const file of footageOf(flow)) {
    const { path, name, duration, tag, taggedAt, submittedAt, moments } = file;
    const { earlierPaths, movedAt, bytes } = file;
    // The first matching file of a path is kept. Untagged files are skipped before the key is
    // compared, so an empty key among the wanted ones cannot match them.
    if (!tag || !wanted.has(keyOf(tag)) || copies.has(path)) continue;
    // Fields are named one by one instead of spreading the file, so whatever belongs to the old
    // flow's job, such as cloudName, stays behind.
    copies.set(path, {
      path,
      name: name || baseName(path),
      duration: Number(duration) || 0,
      ...(bytes && { bytes }),
      tag,
      sourceTag: null,
      ...(submittedAt && { submittedAt, tagTouched: true }),
      ...(moments && { moments }),
      ...(taggedAt && { taggedAt }),
      ...(movedAt && { earlierPaths, movedAt }),
    });
  }
  return [...copies.values()];
};

export interface StoredFlowKeys {
  /**
   * A key counts if it starts with this and ends with ownerSuffix: flow and .usr_a match
   * flow.other.usr_a but not flow.other.usr_b.
   */
  flowPrefix: string;
  ownerSuffix: string;
  projectsKey: string;
  /** The flow that is being edited. */
  exceptKey?: string;
}

/** Every flow of the page's own storage that holds files. */
export const collectStoredFlows = (
  storage: ReadableStorage,
  { flowPrefix, ownerSuffix, projectsKey, exceptKey }: StoredFlowKeys,
): FlowLike[] => {
  const flows = storageKeys(storage)
    .filter((key) => key.startsWith(flowPrefix) && key.endsWith(ownerSuffix) && key !== exceptKey)
    .map((key) => readStored<FlowLike>(storage, key));
  const projects = readStored<(LegacyProject | null)[]>(storage, projectsKey);
  // The stored value may be missing or of another shape, and single projects may be null.
  for (const project of Array.isArray(projects) ? projects : []) {
    const chapters = (project && fullMovieOf(project)?.chapters) ?? [];
    flows.push(
      project?.flow ?? null,
      ...chapters.map((chapter) => chapter.flow ?? null),
      ...chapters.map(({ live }) =>
        live ? { files: live.footage, submittedFiles: live.submittedFiles } : null,
      ),
    );
  }
  // Nulls come from unreadable keys and from projects or chapters without a flow. The second check
  // looks at files alone, so a flow with nothing but submittedFiles is left out.
  return flows.filter((flow) => flow !== null).filter(({ files }) => Boolean(files?.length));
};

/** What the owner's other films know of these files, found without holding up the page. */
export const findStoredFlows = async (
  storage: ProjectStorage,
  files: FootageFile[],
  keys: StoredFlowKeys,
): Promise<FlowLike[]> => {
  // Without the project storage the page's own storage is read directly. Otherwise findFilmsWith
  // searches, and of the keys it is given exceptKey alone.
  if (!storage.available) return collectStoredFlows(storage, keys);
  return findFilmsWith(storage, files, keys.exceptKey);
};
