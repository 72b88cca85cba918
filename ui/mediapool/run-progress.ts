/** How far a queued film is, for a bar that never stands still and never goes back. */

/** Where the upload ends and the service's work begins. */
export const QUEUED_PCT = 30;
/** The service's work ends here; the HD film takes the rest. */
const SERVED_PCT = 95;
export const HD_PCT = 96;

const SPAN = SERVED_PCT - QUEUED_PCT;

/** So far it creeps by itself, in this time. */
const CREEP_PCT = 15;
const CREEP_SECONDS = 300;
/** Of the way to its target with each step. */
const STEP = 0.08;

export const nextProgress = (shown: number, served: number, seconds: number): number => {
  const fromService = QUEUED_PCT + (served / 100) * SPAN;
  const fromTime = QUEUED_PCT + Math.min(1, seconds / CREEP_SECONDS) * CREEP_PCT;
  const target = Math.max(shown, Math.min(SERVED_PCT, Math.max(fromService, fromTime)));
  return shown + (target - shown) * STEP;
};

const STAGES: [below: number, stage: string][] = [
  [5, 'Starting'],
  [25, 'Scanning'],
  [55, 'Analyzing'],
  [80, 'Selecting'],
];

export const stageAt = (shown: number): string => {
  const served = ((shown - QUEUED_PCT) * 100) / SPAN;
  return STAGES.find(([below]) => served < below)?.[1] ?? 'Rendering';
};
