import { create } from 'zustand';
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

const readLocal = (key: string): string | null => {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
};

const remember = ({ mode }: ProductState): void => {
  try {
    localStorage.setItem(MODE_KEY, mode);
  } catch {
    // The next start opens the product before it.
  }
};

const firstMode = (): ProductMode => {
  const mode = readResumeProduct() ?? readLocal(MODE_KEY);
  if (!mode) return 'veloran';
  return isProduct(mode) ? mode : 'highlights';
};

export const useProduct = create<ProductState>(() => ({ mode: firstMode(), loading: null }));

remember(useProduct.getState());
useProduct.subscribe(remember);

export const areReelsEnabled = (): boolean => readLocal(REELS_KEY) === '1';

export const switchProduct = (product: Product): void => {
  if (product === 'reel' && !areReelsEnabled()) return;
  useProduct.setState({ mode: product });
  showView('media-pool');
};
