import { createStore, type StoreApi } from 'zustand/vanilla';
import type { StudioEdit } from './model/edit.ts';
import type { StudioShot } from './model/shots.ts';
import { START_ZOOM } from './model/timeline.ts';

export interface StudioState {
  /** Null until the film is open. */
  edit: StudioEdit | null;
  /** Why it cannot be opened. */
  failure: string | null;
  shots: StudioShot[];
  /** Sources of the film that cannot be reached. */
  offline: ReadonlySet<string>;
  saved: 'saved' | 'dirty' | 'saving';
  canUndo: boolean;
  canRedo: boolean;
  /** The clip that the inspector shows. */
  selectedId: string | null;
  /** The next shot that is picked takes the selected clip's moment. */
  isReplacing: boolean;
  /** Pixels of the timeline for a second. */
  zoom: number;
  isSnapping: boolean;
  /** Of the monitor's music, 0 to 1. */
  volume: number;
  isMuted: boolean;
  /** Shown on the monitor in place of the film. */
  previewed: StudioShot | null;
  isPreviewPreparing: boolean;
  /** The film is on its way to a file or an editor. */
  isExporting: boolean;
  /** Percent of the film that is rendered; null while none is. */
  exported: number | null;
}

export type StudioStore = StoreApi<StudioState>;

export const createStudioStore = (): StudioStore =>
  createStore<StudioState>(() => ({
    ...{ edit: null, failure: null, shots: [], offline: new Set<string>() },
    ...{ saved: 'saved', canUndo: false, canRedo: false },
    ...{ selectedId: null, isReplacing: false, zoom: START_ZOOM, isSnapping: true },
    ...{ volume: 1, isMuted: false },
    ...{ previewed: null, isPreviewPreparing: false, isExporting: false, exported: null },
  }));
