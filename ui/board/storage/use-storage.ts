import { useSyncExternalStore } from 'react';
import { useBoard } from '../use-board.ts';
import type { ClipStorage, ShownStorage } from './storage.ts';

export const useStorage = (): ClipStorage => useBoard().storage;

/** What the panel shows now. */
export const useShownStorage = (): ShownStorage => {
  const { film, shown, storage } = useBoard();
  const subscribe = (listener: () => void) => {
    const stops = [
      film.subscribe(listener),
      shown.subscribe(listener),
      storage.state.subscribe(listener),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  };
  return useSyncExternalStore(subscribe, storage.shown);
};
