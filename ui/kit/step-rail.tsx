import './step-rail.css';
import { ArrowLeft } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from './controls.tsx';

export interface RailStep<Id extends string> {
  id: Id;
  label: string;
  /** The step cannot be shown yet, or not now. */
  locked?: boolean;
}

interface Props<Id extends string> {
  steps: readonly RailStep<Id>[];
  current: Id;
  onStep: (id: Id) => void;
  /** Without it there is no way back at the moment. */
  onBack?: () => void;
  /** What stands at the rail's end. */
  children?: ReactNode;
}

/** Below the header: the steps of the work, the one on screen, and the way back. */
export const StepRail = <Id extends string>({
  steps,
  current,
  onStep,
  onBack,
  children,
}: Props<Id>) => {
  const at = steps.findIndex(({ id }) => id === current);
  return (
    <nav className="vel-steprail" aria-label="Steps">
      <IconButton
        className="vel-back"
        size="small"
        label="Back"
        disabled={!onBack}
        onClick={onBack}
      >
        <ArrowLeft aria-hidden="true" />
      </IconButton>
      {steps.map(({ id, label, locked = false }, index) => {
        const states = { 'is-active': index === at, 'is-done': index < at, 'is-locked': locked };
        const shown = Object.entries(states).flatMap(([name, holds]) => (holds ? name : []));
        return (
          <button
            key={id}
            type="button"
            className={['vel-stepchip', ...shown].join(' ')}
            aria-current={index === at ? 'step' : undefined}
            aria-disabled={locked || undefined}
            onClick={locked ? undefined : () => onStep(id)}
          >
            <span className="vel-stepnum">{index + 1}</span>
            <span data-label={label}>{label}</span>
          </button>
        );
      })}
      <div className="vel-railend">{children}</div>
    </nav>
  );
};
