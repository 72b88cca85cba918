import { pushed, request, sync } from './define.ts';

export const projectChannels = {
  'project-disk-store': sync<(request: unknown) => unknown>({ rule: 'main', guardsItself: true }),
  'project-disk-chapter-write': request<
    (entry: { ownerId: string; key: string; value: string }) => unknown
  >({ rule: 'main', guardsItself: true }),
  'save-project': request<
    (id: string, data: unknown, options?: { returnSnapshot?: unknown }) => unknown
  >({ rule: 'main' }).packing((id, data, options) => ({
    id,
    data,
    returnSnapshot: options?.returnSnapshot === true,
  })),
  'list-projects': request<() => unknown>({ rule: 'main' }),
  'load-project': request<(id: string) => unknown>({ rule: 'main' }),
  'delete-project': request<(id: string) => unknown>({ rule: 'main' }),
  'rename-project': request<(id: string, name: string) => unknown>({ rule: 'main' }).packing(
    (id, name) => ({ id, name }),
  ),
  'save-veloran-project': request<(id: string, data: unknown) => unknown>({
    rule: 'main',
  }).packing((id, data) => ({ id, data })),
  'list-veloran-projects': request<() => unknown>({ rule: 'main' }),
  'delete-veloran-project': request<(id: string) => unknown>({ rule: 'main' }),
};

export const projectEvents = { 'projects-changed': pushed<void>() };
