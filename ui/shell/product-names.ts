export type Product = 'highlights' | 'full-movie' | 'reels';

/** Only projects of older versions still open the media pool: no switch leads there. */
export type ProductMode = Product | 'media-pool';

/** The page's storage keeps the names that the first versions gave the products. */
const STORED: Record<ProductMode, string> = {
  highlights: 'veloran',
  'full-movie': 'zaze',
  reels: 'reel',
  'media-pool': 'highlights',
};

const products: Product[] = ['highlights', 'full-movie', 'reels'];

export const storedProduct = (mode: ProductMode): string => STORED[mode];

export const readProduct = (stored: string | null | undefined): Product | null =>
  products.find((product) => STORED[product] === stored) ?? null;
