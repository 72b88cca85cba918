/*
 * Checks which moves between the steps start the scans of the footage. Each row puts a film on one
 * step, opens another through `open`, and expects one scan where the move goes from the footage
 * step or an earlier one to a later one, and no scan otherwise.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { Making } from '../../film/making.ts';
import { type FlowStepId, stepIndexOf } from '../../film/model/steps.ts';
import { restoreFilm } from '../../film/record.ts';
import { createSteps } from './steps.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each<[from: FlowStepId, to: FlowStepId, isLookedAt: boolean]>([
  ['footage', 'sections', true],
  // Whoever went back for another song goes on from there.
  ['song', 'assign', true],
  ['song', 'footage', false],
  ['footage', 'song', false],
  ['sections', 'assign', false],
])('the way from %s to %s looks at the footage: %s', (from, to, isLookedAt) => {
  vi.useFakeTimers();
  // The frame callback runs at once here, so what is left of the wait for the new page is a timer,
  // which `runAllTimers` fires.
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw());
  // The film has a song, a file, a section and a finished analysis, since `open` does nothing for
  // a step that is locked.
  const film = createStore<FlowState>(() => ({
    ...restoreFilm({
      songs: [{ path: '/a.mp3', name: 'a', duration: 60 }],
      files: [{ path: '/1.mp4', name: '1.mp4' }],
      sections: [{ id: 'party', label: 'Party', start: 0, end: 60 }],
    }),
    analysisState: 'done',
    songAnalysis: {
      ...{ bpm: 120, beats: [], downbeats: [], duration: 60 },
      ...{ segments: [], multi_song: false, music_regions: [] },
    },
    stepIndex: stepIndexOf(from),
  }));
  const startScans = vi.fn();
  const steps = createSteps({
    film,
    startScans,
    music: { analyse: async () => ({}), buildBed: async () => null },
    cutMap: { ensureContract: async () => null },
    making: createStore(() => ({ what: null }) as Making),
    leave: () => {},
  });
  steps.open(to);
  vi.runAllTimers();
  expect(film.getState().stepIndex).toBe(stepIndexOf(to));
  expect(startScans).toHaveBeenCalledTimes(isLookedAt ? 1 : 0);
});
