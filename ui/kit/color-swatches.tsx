/*
 * Draws each colour as a toggle button in a labelled fieldset. It keeps no state of its own: a
 * click goes to `onChoose`, and the pressed swatch changes when the parent passes another
 * `chosen`.
 */
import './color-swatches.css';
import type { CSSProperties } from 'react';

interface Props {
  label: string;
  /**
   * Each one is also its button's React key, so none may be listed twice.
   */
  colors: string[];
  /** Taken by others: they cannot be chosen. */
  used: string[];
  chosen: string;
  onChoose: (color: string) => void;
}

/** A row of colours, one of them chosen. */
export const ColorSwatches = ({ label, colors, used, chosen, onChoose }: Props) => {
  const taken = new Set(used.map((color) => color.toLowerCase()));
  return (
    <fieldset className="ui-swatches">
      <legend>{label}</legend>
      {colors.map((color) => (
        <button
          key={color}
          type="button"
          title={taken.has(color) ? 'Already used' : undefined}
          aria-label={color}
          aria-pressed={color === chosen}
          disabled={taken.has(color)}
          style={{ '--swatch': color } as CSSProperties}
          onClick={() => onChoose(color)}
        />
      ))}
    </fieldset>
  );
};
