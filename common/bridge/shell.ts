/*
 * Declares what the shell and its pages say to each other: a deep link to follow, and the place
 * and state of the Storage window. A page can ask for the link or the geometry, and both are also
 * pushed as events in the same shape.
 */
import { message, pushed, request } from './define.ts';

export interface DeepLinkRecord {
  destination: 'projects' | 'home';
  jobId: string | null;
}

/** In screen coordinates. */
export interface ScreenArea {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Where the pages of the main window and of the Storage window lie. */
export interface StorageWindowGeometry {
  main: ScreenArea | null;
  storage: ScreenArea | null;
  maximized: boolean;
}

/**
 * Shared by the five `storage-window-*` channels, so one change here alters who may call them all.
 */
const owner = { rule: 'storage-owner', guardsItself: true } as const;

export const shellChannels = {
  'consume-app-deep-link': request<() => DeepLinkRecord | null>({ rule: 'main' }),
  'storage-window-pointer': message<(down: boolean) => void>(owner),
  'storage-window-state': request<() => StorageWindowGeometry | null>(owner),
  'storage-window-bounds': message<(bounds: ScreenArea) => void>(owner),
  'storage-window-show': message<() => void>(owner),
  'storage-window-maximize': message<() => void>(owner),
};

export const shellEvents = {
  'app-deep-link': pushed<DeepLinkRecord>(),
  'storage-window-geometry': pushed<StorageWindowGeometry>(),
};
