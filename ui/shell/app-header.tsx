import './app-header.css';
import type { ReactNode } from 'react';
import { Logo } from '../service/logo/logo.tsx';
import type { Product, ProductMode } from './product-names.ts';

interface Props {
  onLogoClick?: () => void;
  rightSlot?: ReactNode;
  productMode?: ProductMode;
  loadingProduct?: Product | null;
  onProductChange?: (product: Product) => void;
  highlightsEnabled?: boolean;
  reelsEnabled?: boolean;
}

interface ItemProps {
  label: string;
  tooltip?: string;
  active: boolean;
  enabled?: boolean;
  loading?: boolean;
  onClick?: () => void;
}

const ProductItem = ({
  label,
  tooltip,
  active,
  enabled = true,
  loading = false,
  onClick,
}: ItemProps) => (
  <button
    type="button"
    className="ui-tab product-item"
    title={tooltip}
    aria-current={active || undefined}
    aria-disabled={!enabled || undefined}
    data-clickable={Boolean(enabled && onClick)}
    onClick={enabled ? onClick : undefined}
  >
    {loading && <span className="product-loading" role="status" aria-label={`Loading ${label}`} />}
    <span data-label={label}>{label}</span>
    {!enabled && <small>Soon</small>}
  </button>
);

const hasWindowButtons = (): boolean => /mac/i.test(navigator.platform);

export const AppHeader = ({
  onLogoClick,
  rightSlot,
  productMode = 'highlights',
  loadingProduct = null,
  onProductChange,
  highlightsEnabled = true,
  reelsEnabled = false,
}: Props) => {
  const change = (product: Product) => onProductChange && (() => onProductChange(product));
  return (
    <header className="app-header" data-window-buttons={hasWindowButtons()}>
      <div className="app-header-start">
        {onLogoClick ? (
          <button type="button" className="app-logo" onClick={onLogoClick}>
            <Logo />
          </button>
        ) : (
          <span className="app-logo">
            <Logo />
          </span>
        )}
      </div>
      <nav className="product-switcher" aria-label="Products">
        <ProductItem
          label="Highlights"
          tooltip={highlightsEnabled ? 'Highlights' : 'Soon'}
          active={productMode === 'highlights' || productMode === 'media-pool'}
          enabled={highlightsEnabled}
          loading={loadingProduct === 'highlights'}
          onClick={change('highlights')}
        />
        <ProductItem
          label="Full movie"
          active={productMode === 'full-movie'}
          loading={loadingProduct === 'full-movie'}
          onClick={change('full-movie')}
        />
        <ProductItem
          label="Reels"
          tooltip="Soon"
          active={productMode === 'reels'}
          enabled={reelsEnabled}
          onClick={change('reels')}
        />
      </nav>
      <div className="app-header-end">{rightSlot}</div>
    </header>
  );
};
