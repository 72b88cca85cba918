/*
 * Holds the order of the steps and turns a stored step number into a position that is valid in
 * that order.
 */
import type { FlowState, StoredFlow } from '../../../common/films/flow.ts';

export const FLOW_STEPS = [
  { id: 'song', label: 'Song' },
  { id: 'footage', label: 'Footage' },
  { id: 'sections', label: 'Sections' },
  { id: 'assign', label: 'Tag' },
  { id: 'grid', label: 'Export' },
] as const;

export type FlowStepId = (typeof FLOW_STEPS)[number]['id'];

/** Written with every film; films without it had Footage before Song. */
export const STEP_ORDER_VERSION = 1;

export const stepIndexOf = (id: FlowStepId): number =>
  FLOW_STEPS.findIndex((step) => step.id === id);

/**
 * An index outside the list falls back to the first step.
 */
export const stepOf = ({ stepIndex }: FlowState): FlowStepId =>
  (FLOW_STEPS[stepIndex] ?? FLOW_STEPS[0]).id;

/** The step on which a stored film opens. */
export const restoreStepIndex = (
  { stepIndex, stepOrderVersion }: Pick<StoredFlow, 'stepIndex' | 'stepOrderVersion'>,
  steps: number = FLOW_STEPS.length,
): number => {
  if (typeof stepIndex !== 'number' || !Number.isFinite(stepIndex)) return 0;
  // Clamping comes before the swap below, so a stored -3 counts as 0.
  const index = Math.min(Math.max(0, Math.trunc(stepIndex)), steps - 1);
  // Without a version the first two steps trade places: 1 opens at 0 and 0 at 1, while 2 and above
  // stay.
  return !stepOrderVersion && index < 2 ? 1 - index : index;
};
