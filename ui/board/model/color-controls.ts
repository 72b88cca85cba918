/*
 * Builds the panel's view of the shared colour controls: a lookup by key for labels and ranges,
 * two groups that set the order of display, and the text of a control's current value.
 */
import {
  COLOR_CONTROLS,
  type ColorControl,
  type ColorGrade,
} from '../../../common/picture/color-grade.ts';

/** The controls of a shot's colours as the panel shows them. */

interface ControlInfo {
  label: string;
  min: number;
  max: number;
  step: number;
  /** Leaves the picture as it is. */
  fallback: number;
}

/**
 * The object is built from entries, which loses the key type, so the cast restores it.
 */
export const COLOR_CONTROL_INFO = Object.fromEntries(
  COLOR_CONTROLS.map(([key, label, min, max, step, fallback]) => [
    key,
    { label, min, max, step, fallback },
  ]),
) as Record<ColorControl, ControlInfo>;

export const COLOR_GROUPS: readonly { label: string; controls: readonly ColorControl[] }[] = [
  {
    label: 'Light',
    controls: ['exposure', 'contrast', 'highlights', 'shadows', 'whites', 'blacks'],
  },
  { label: 'Color', controls: ['temperature', 'tint', 'saturation'] },
];

/**
 * Exposure keeps two decimals, so 0.5 reads "0.50"; the others are rounded to whole numbers, so
 * 12.4 reads "12".
 */
export const controlText = (control: ColorControl, grade: ColorGrade): string =>
  control === 'exposure' ? grade.exposure.toFixed(2) : String(Math.round(grade[control]));
