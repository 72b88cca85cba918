import type { StoredFlow } from '../../common/films/flow.ts';
import { FLOW_KEY } from '../../common/projects/storage-keys.ts';
import { tovixProjectStorage } from '../../ui/projects/storage/tovix-project-storage.ts';
import { getUserId, hydrateAuth } from '../../ui/service/session.ts';
import { createFlow } from '../../ui/veloran/flow/flow.ts';
import { createFilmKeys } from '../../ui/veloran/flow/keys.ts';

/** Runs in a signed-in page: a film at work, without its screens. */

const openFlow = async (film: StoredFlow) => {
  await hydrateAuth();
  const keys = createFilmKeys(tovixProjectStorage, getUserId);
  tovixProjectStorage.setItem(keys.userScopedKey(FLOW_KEY), JSON.stringify(film));
  const flow = createFlow({
    storage: tovixProjectStorage,
    getUserId,
    reload: () => {},
    leave: () => {},
  });
  flow.open();
  return flow;
};

declare global {
  interface Window {
    openFlow: typeof openFlow;
    flow: Awaited<ReturnType<typeof openFlow>>;
  }
}

window.openFlow = openFlow;
