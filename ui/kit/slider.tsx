/*
 * Draws a range input whose value the caller holds, and hands its stylesheet two shares of the
 * track, one for the value and one for where the fill starts.
 */
import './slider.css';
import type { CSSProperties, InputHTMLAttributes } from 'react';

type Given = 'type' | 'min' | 'max' | 'step' | 'value' | 'defaultValue' | 'onChange' | 'style';

type Props = Omit<InputHTMLAttributes<HTMLInputElement>, Given> & {
  /** The slider's name for assistive technology. */
  label: string;
  value: number;
  min?: number;
  max?: number;
  step?: number;
  /** The value that the track's fill starts from. */
  origin?: number;
  onChange: (value: number) => void;
};

export const Slider = ({
  label,
  value,
  min = 0,
  max = 1,
  step = 0.01,
  origin = min,
  className = '',
  onChange,
  ...rest
}: Props) => {
  // From -1 to 1, a place of 0 gives 0.5. Places outside are held to 0 or 1, and an empty range
  // gives 0 instead of dividing by zero.
  const shareOf = (place: number) =>
    max > min ? Math.min(1, Math.max(0, (place - min) / (max - min))) : 0;
  const style = { '--value': shareOf(value), '--origin': shareOf(origin) } as CSSProperties;
  return (
    <input
      aria-label={label}
      {...rest}
      type="range"
      className={`ui-slider ${className}`}
      min={min}
      max={max}
      step={step}
      value={value}
      style={style}
      onChange={(event) => onChange(event.target.valueAsNumber)}
    />
  );
};
