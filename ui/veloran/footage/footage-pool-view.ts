import { createFootagePortalView } from './footage-portal-view.tsx';
import { FootageStoreContext } from './footage-store-context.ts';
import { FootagePool } from './pool/footage-pool.tsx';

/** The footage pool as screens show it; in a footage store all pools share a root. */
export const FootagePoolView = createFootagePortalView(FootagePool, FootageStoreContext);
