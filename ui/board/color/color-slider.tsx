/*
 * Draws one slider with its label and value, and tells its owner where a pull begins. The first
 * change after a pull has ended calls onBeginChange before onChange, so the owner can take the
 * rest of that pull as one step.
 */
import { useRef } from 'react';
import type { ColorControl, ColorGrade } from '../../../common/picture/color-grade.ts';
import { Slider } from '../../kit/slider.tsx';
import { COLOR_CONTROL_INFO, controlText } from '../model/color-controls.ts';

interface Props {
  id: ColorControl;
  value: number;
  /** Comes before the first change of a pull. */
  onBeginChange: () => void;
  onChange: (value: number) => void;
}

/** One control of a shot's colours; a double click sets it back. */
export const ColorSliderRow = ({ id, value, onBeginChange, onChange }: Props) => {
  const { label, min, max, step, fallback } = COLOR_CONTROL_INFO[id];
  // A ref lasts from one draw to the next without causing one.
  const isPulled = useRef(false);
  const end = () => {
    // Runs on pressing as well as on release, so each press of a key or the pointer starts a new
    // pull.
    isPulled.current = false;
  };
  const change = (next: number) => {
    if (!isPulled.current) onBeginChange();
    isPulled.current = true;
    onChange(next);
  };
  return (
    <div className="vel-colorrow">
      <span aria-hidden="true">{label}</span>
      <output className={value === fallback ? '' : 'is-set'}>
        {controlText(id, { [id]: value } as ColorGrade).replace('-', '−')}
      </output>
      <Slider
        label={label}
        {...{ min, max, step, value }}
        origin={Math.max(min, 0)}
        onChange={change}
        onPointerDown={end}
        onKeyDown={end}
        onPointerUp={end}
        onBlur={end}
        onDoubleClick={() => {
          // Ended before and after, so that setting back is a step apart from any pull.
          end();
          change(fallback);
          end();
        }}
      />
    </div>
  );
};
