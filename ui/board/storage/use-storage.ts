/*
 * Gives components the board's Storage, and what it shows as a value that renders them anew when
 * it changes.
 */
import { useSyncExternalStore } from 'react';
import { useBoard } from '../context.ts';
import type { ShownStorage } from '../model/storage/shown.ts';
import type { ClipStorage } from './storage.ts';

export const useStorage = (): ClipStorage => useBoard().storage;

/** What the panel shows now. */
export const useShownStorage = (): ShownStorage => {
  const { film, view, shown, storage } = useBoard();
  // What is shown is derived from four stores, so a change in each has to be heard.
  const subscribe = (listener: () => void) => {
    const stops = [
      film.subscribe(listener),
      view.subscribe(listener),
      shown.subscribe(listener),
      storage.state.subscribe(listener),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  };
  // React compares snapshots by identity, so shown has to return the same object until something
  // changes, or rendering would not end.
  return useSyncExternalStore(subscribe, storage.shown);
};
