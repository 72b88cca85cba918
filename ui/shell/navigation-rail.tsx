/*
 * Draws the application's side rail, one button for each entry of a fixed list. It keeps no state:
 * the active view comes in from outside, and a click hands the view's id back.
 */
import './navigation-rail.css';
import type { ReactNode } from 'react';
import type { AppView } from './view.ts';

/** Drawn here, since the symbols of fonts differ from machine to machine. */
const items: { id: AppView; tooltip: string; size: number; shape: ReactNode }[] = [
  {
    id: 'product',
    tooltip: 'Media Pool',
    size: 18,
    shape: <path d="M3 3h18v18H3zM12 3v18M3 12h18" />,
  },
  {
    id: 'projects',
    tooltip: 'Projects',
    size: 15,
    shape: <path d="M1.5 1.5h21v21h-21zM1.5 12l10.5 10.5M1.5 1.5l21 21M12 1.5l10.5 10.5" />,
  },
  {
    id: 'crm',
    tooltip: 'CRM',
    size: 18,
    shape: <path d="M3 6h18M3 12h18M3 18h18" />,
  },
];

interface Props {
  active: AppView;
  /**
   * Called for the view that is already active, too.
   */
  onSelect: (id: AppView) => void;
}

/**
 * All shapes share a 24-unit box, and the size evens out their margins: 18 units drawn at 18
 * pixels give 13.5 pixels, 21 units at 15 give about 13.1. The visible label is hidden from screen
 * readers, since aria-label already names the button.
 */
export const NavigationRail = ({ active, onSelect }: Props) => (
  <aside className="app-rail">
    <nav aria-label="Views">
      {items.map(({ id, tooltip, size, shape }) => (
        <button
          key={id}
          type="button"
          className="sidebar-item"
          title={tooltip}
          aria-label={tooltip}
          aria-current={id === active ? 'page' : undefined}
          onClick={() => onSelect(id)}
        >
          <svg viewBox="0 0 24 24" width={size} height={size} aria-hidden="true">
            {shape}
          </svg>
          <span aria-hidden="true">{tooltip}</span>
        </button>
      ))}
    </nav>
    <div data-tovix-broll-home="" />
  </aside>
);
