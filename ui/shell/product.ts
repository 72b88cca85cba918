import { create } from 'zustand';
import { safeLocalStorage } from '../shared/safe-local-storage.ts';
import { type Product, type ProductMode, readProduct, storedProduct } from './product-names.ts';
import { readResumeProduct } from './resume.ts';
import { showView } from './view.ts';

const MODE_KEY = 'tovix.productMode.v1';
const REELS_KEY = 'tovix.flags.reelsTemplates';

interface ProductState {
  mode: ProductMode;
  /** The product that is being switched to. */
  loading: Product | null;
}

const remember = ({ mode }: ProductState): void => {
  try {
    safeLocalStorage?.setItem(MODE_KEY, storedProduct(mode));
  } catch {
    // The next start opens the product before it.
  }
};

const firstMode = (): ProductMode => {
  const stored = safeLocalStorage?.getItem(MODE_KEY);
  return readResumeProduct() ?? readProduct(stored) ?? (stored ? 'media-pool' : 'highlights');
};

export const useProduct = create<ProductState>(() => ({ mode: firstMode(), loading: null }));

remember(useProduct.getState());
useProduct.subscribe(remember);

export const areReelsEnabled = (): boolean => safeLocalStorage?.getItem(REELS_KEY) === '1';

/** Shows a product with whatever is open in it. */
export const showProduct = (mode: ProductMode): void => {
  useProduct.setState({ mode });
  showView('product');
};
