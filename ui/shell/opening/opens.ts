import { createRuns, type StillCurrent } from '../../shared/latest-run.ts';
import { useProduct } from '../product.ts';
import type { Product } from '../product-names.ts';
import { type AppView, showView } from '../view.ts';

const opens = createRuns();

/**
 * What the user opened last counts, a project or a product, however long something before it takes.
 * The header tells where something is on its way to.
 */
export const beginOpening = (product: Product | null = null): StillCurrent => {
  useProduct.setState({ loading: product });
  return opens.begin();
};

export const endOpening = (still: StillCurrent): void => {
  if (still()) useProduct.setState({ loading: null });
};

/** Nothing that is on its way opens any more. */
export const dropOpening = (): void => {
  opens.drop();
  useProduct.setState({ loading: null });
};

/** To the view that its user chose: a film that is still on its way would cover it a moment later. */
export const goToView = (view: AppView): void => {
  if (view !== 'product') dropOpening();
  showView(view);
};
