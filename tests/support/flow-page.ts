import type { StoredFlow } from '../../common/films/flow.ts';
import { FLOW_KEY } from '../../common/projects/storage-keys.ts';
import { createFilmKeys } from '../../ui/film/keys.ts';
import { tovixProjectStorage } from '../../ui/projects/storage/tovix-project-storage.ts';
import { getUserId, hydrateAuth } from '../../ui/service/session.ts';
import { createHighlights } from '../../ui/veloran/flow/highlights.ts';

/** Runs in a signed-in page: a film at work, without its screens. */

/** Between changes, so that each is one of its own. */
const PAUSE_MS = 400;

/** Once the page is free; timers would wait for some milliseconds more. */
const nextTask = () =>
  new Promise<void>((begin) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      begin();
    };
    port2.postMessage(null);
  });

/** Tags one clip after the other; answers for how many milliseconds each kept the page busy. */
const tagClips = async (stored: StoredFlow, count: number): Promise<number[]> => {
  await hydrateAuth();
  const keys = createFilmKeys(tovixProjectStorage, getUserId);
  tovixProjectStorage.setItem(keys.userScopedKey(FLOW_KEY), JSON.stringify(stored));
  const { film, footage, saving, open } = createHighlights({
    storage: tovixProjectStorage,
    getUserId,
    beginAnew: () => {},
    leave: () => {},
    askToStop: async () => true,
    remove: async () => {},
  });
  const close = open();
  const times: number[] = [];
  for (let change = 0; change < count; change++) {
    await new Promise((later) => setTimeout(later, PAUSE_MS));
    const { files } = film.getState();
    const tagged = files.map((file, index) => (index === change ? { ...file, tag: 'new' } : file));
    const start = performance.now();
    footage.changeFiles(tagged);
    void saving.begin();
    await nextTask();
    times.push(performance.now() - start);
  }
  close();
  return times;
};

Object.assign(window, { tagClips });
