import { message, pushed, request } from './define.ts';

export interface DeepLinkRecord {
  destination: 'projects' | 'home';
  jobId: string | null;
}

export const shellChannels = {
  'consume-app-deep-link': request<() => DeepLinkRecord | null>({ rule: 'main' }),
  'storage-window-pointer': message<(down: boolean) => void>({
    rule: 'storage-owner',
    guardsItself: true,
  }),
  'storage-window-state': request<() => unknown>({ rule: 'storage-owner', guardsItself: true }),
  'storage-window-bounds': message<(bounds: unknown) => void>({
    rule: 'storage-owner',
    guardsItself: true,
  }),
  'storage-window-show': message<() => void>({ rule: 'storage-owner', guardsItself: true }),
  'storage-window-maximize': message<() => void>({ rule: 'storage-owner', guardsItself: true }),
};

export const shellEvents = {
  'app-deep-link': pushed<DeepLinkRecord>(),
  'storage-window-geometry': pushed<unknown>(),
};
