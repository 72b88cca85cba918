import type { ChapterWrite, ProjectDiskReply, ProjectDiskRequest } from '../projects/disk-store.ts';
import type { ProjectRecord } from '../projects/highlights-project.ts';
import type { LegacyProject } from '../projects/legacy-project.ts';
import { pushed, request, sync } from './define.ts';

export interface SaveProjectRequest {
  id: string;
  data: LegacyProject;
  returnSnapshot: boolean;
  /**
   * The entry of the pages' storage that has the full movie's own record, which can be megabytes:
   * neither the request nor the answer holds it.
   */
  movieKey?: string;
}

export const projectChannels = {
  'project-disk-store': sync<(request: ProjectDiskRequest) => ProjectDiskReply>({
    rule: 'main',
    guardsItself: true,
  }),
  /** The same questions, without holding up the page. */
  'project-disk-request': request<(request: ProjectDiskRequest) => ProjectDiskReply>({
    rule: 'main',
    guardsItself: true,
  }),
  'project-disk-chapter-write': request<(entry: ChapterWrite) => ProjectDiskReply>({
    rule: 'main',
    guardsItself: true,
  }),
  /** False when refused; the stored record when the caller asks for it. */
  'save-project': request<
    (
      id: string,
      data: LegacyProject,
      options?: { returnSnapshot?: boolean; movieKey?: string },
    ) => boolean | LegacyProject
  >({ rule: 'main' }).packing(
    (id, data, options): SaveProjectRequest => ({
      id,
      data,
      returnSnapshot: options?.returnSnapshot === true,
      ...(options?.movieKey && { movieKey: options.movieKey }),
    }),
  ),
  /** For a page that is being left: nothing else arrives any more. */
  'save-project-sync': sync<(id: string, data: LegacyProject) => boolean>({
    rule: 'main',
  }).packing((id, data) => ({ id, data })),
  'list-projects': request<() => (LegacyProject & { id: string })[]>({ rule: 'main' }),
  /**
   * The Studio reads its film's project too. Who has a full movie of `listedAt` from the list gets
   * its own record, which can be megabytes, only where that is another one.
   */
  'load-project':
    request<
      (id: string, options?: { listedAt?: LegacyProject['savedAt'] }) => LegacyProject | null
    >(),
  'delete-project': request<(id: string) => boolean>({ rule: 'main' }),
  'rename-project': request<(id: string, name: string) => boolean>({ rule: 'main' }).packing(
    (id, name) => ({ id, name }),
  ),
  'save-veloran-project': request<(id: string, data: ProjectRecord) => boolean>({
    isUncalled: true,
    rule: 'main',
  }).packing((id, data) => ({ id, data })),
  'list-veloran-projects': request<() => ProjectRecord[]>({ isUncalled: true, rule: 'main' }),
  'delete-veloran-project': request<(id: string) => boolean>({ isUncalled: true, rule: 'main' }),
};

export const projectEvents = { 'projects-changed': pushed<void>() };
