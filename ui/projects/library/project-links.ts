/*
 * Finds the project of the other product for a flow: its full movie or its highlights.
 * findLinkedProject goes from explicit links to links back and last to shared footage, and gives
 * null when the answer is not unique. Separately, createLinkMemo keeps the last switch for each
 * product in memory, so that a caller can ask whether a flow, owner and destination are still the
 * same.
 */
import type { StoredFlow } from '../../../common/films/flow.ts';
import {
  notedFiles,
  type SourceFile,
  sharedSources,
  withNotes,
} from '../../../common/media/source.ts';
import {
  fullMovieOf,
  isFullMovie,
  type LegacyProject,
} from '../../../common/projects/legacy-project.ts';
import { libraryFromChapters } from './footage-library.ts';
import { footageOf } from './footage-tags.ts';

/** Which full movie and which highlights project are of the same wedding. */

export type LinkKind = 'movie' | 'highlights';

/**
 * One common file is too weak a sign that two projects belong together.
 */
const LEAST_SHARED_FILES = 2;

/** Only one candidate is an answer. */
const theOnly = <T>(candidates: T[]): T | null =>
  candidates.length === 1 ? (candidates[0] ?? null) : null;

/**
 * A full movie has its files spread over chapters and cameras, so they are collected first and
 * then joined with the notes kept in its sources.
 */
const sourcesOf = (project: LegacyProject): SourceFile[] => {
  if (!isFullMovie(project)) return footageOf(project.flow ?? {});
  const { chapters = [], cameras, sources } = fullMovieOf(project) ?? {};
  const { files } = libraryFromChapters(chapters, cameras);
  const paths = files.map(({ path }) => path);
  return withNotes(paths, files, notedFiles(sources));
};

/** The project that a candidate says it belongs to. */
const linkOf = (project: LegacyProject, kind: LinkKind): string | null | undefined =>
  kind === 'movie' ? fullMovieOf(project)?.sharedHighlightsId : project.flow?.sharedMovieId;

/**
 * The flow needs a project id, because links back are compared with it. For highlights, flows that
 * are or were a chapter's are no candidates.
 */
export const findLinkedProject = <Project extends LegacyProject>(
  flow: StoredFlow,
  projects: (Project | null)[],
  kind: LinkKind,
): Project | null => {
  if (!flow?.projectId) return null;
  const candidates = projects
    .filter((project) => project !== null)
    .filter((project) =>
      kind === 'movie'
        ? project.type === 'zaze'
        : project.flow && !project.flow.chapterStorageId && !project.flow.formerChapter,
    );

  const link =
    kind === 'movie'
      ? (flow.sharedMovieId ?? flow.formerChapter?.movieId)
      : flow.highlightProjectId;
  if (link) {
    // A named project that is gone gives null; footage is not tried, as it could lead to a project
    // other than the one named.
    return candidates.find(({ id, flow: own }) => id === link || own?.projectId === link) ?? null;
  }

  const linkedBack = candidates.filter((project) => linkOf(project, kind) === flow.projectId);
  // Several links back are as unclear as none, but they too end the search before footage is
  // compared.
  if (linkedBack.length > 0) return theOnly(linkedBack);

  const own = footageOf(flow);
  // Candidates with a link are left out: none links to this flow at this point, so they belong to
  // another project.
  return theOnly(
    candidates.filter(
      (project) =>
        !linkOf(project, kind) &&
        sharedSources(own, sourcesOf(project)).length >= LEAST_SHARED_FILES,
    ),
  );
};

export type LinkProduct = 'full-movie' | 'highlights';

export interface LinkDestination {
  key?: string | null;
  id?: string | null;
}

export interface LinkMemo {
  remember(
    kind: LinkProduct,
    owner: string | null,
    flow: StoredFlow,
    destination: LinkDestination,
  ): void;
  matches(
    kind: LinkProduct,
    owner: string | null,
    flow: StoredFlow,
    destination: LinkDestination,
  ): boolean;
}

/**
 * Contains the project, its link and all file paths, without duplicates and sorted, so a new order
 * of files changes nothing while an added file or another link does.
 */
const signatureOf = (kind: LinkProduct, flow: StoredFlow): string => {
  const link = kind === 'full-movie' ? flow.sharedMovieId : flow.highlightProjectId;
  const files = [...(flow.files ?? []), ...footageOf(flow)];
  const paths = new Set(files.filter((file) => file?.path).map(({ path }) => path));
  return JSON.stringify([flow.projectId, link ?? null, [...paths].sort()]);
};

/** Where the last switch between the products led. */
export const createLinkMemo = (): LinkMemo => {
  const remembered = new Map<
    LinkProduct,
    { owner: string | null; signature: string; destination: LinkDestination }
  >();
  return {
    remember: (kind, owner, flow, destination) => {
      // An incomplete switch is ignored and the one remembered before stays. A complete one
      // replaces the last of its kind.
      if (!flow?.projectId || !(destination?.key || destination?.id)) return;
      remembered.set(kind, { owner, signature: signatureOf(kind, flow), destination });
    },
    matches: (kind, owner, flow, destination) => {
      const last = remembered.get(kind);
      if (!last || last.owner !== owner || last.signature !== signatureOf(kind, flow ?? {})) {
        return false;
      }
      const { key, id } = last.destination;
      // A remembered key decides alone; the id is compared only when there was no key.
      return key ? destination?.key === key : destination?.id === id;
    },
  };
};
