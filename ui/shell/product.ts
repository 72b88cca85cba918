import { create } from 'zustand';
import { safeLocalStorage } from '../shared/safe-local-storage.ts';
import { isProduct, type Product, readResumeProduct } from './resume.ts';
import { showView } from './view.ts';

/** "highlights" is the media pool, which only projects of older versions still open. */
export type ProductMode = Product | 'highlights';

const MODE_KEY = 'tovix.productMode.v1';
const REELS_KEY = 'tovix.flags.reelsTemplates';

interface ProductState {
  mode: ProductMode;
  /** The product that is being switched to. */
  loading: Product | null;
}

const remember = ({ mode }: ProductState): void => {
  try {
    safeLocalStorage?.setItem(MODE_KEY, mode);
  } catch {
    // The next start opens the product before it.
  }
};

const firstMode = (): ProductMode => {
  const mode = readResumeProduct() ?? safeLocalStorage?.getItem(MODE_KEY);
  if (!mode) return 'veloran';
  return isProduct(mode) ? mode : 'highlights';
};

export const useProduct = create<ProductState>(() => ({ mode: firstMode(), loading: null }));

remember(useProduct.getState());
useProduct.subscribe(remember);

export const areReelsEnabled = (): boolean => safeLocalStorage?.getItem(REELS_KEY) === '1';

/** Shows a product with whatever is open in it. */
export const showProduct = (mode: ProductMode): void => {
  useProduct.setState({ mode });
  showView('media-pool');
};
