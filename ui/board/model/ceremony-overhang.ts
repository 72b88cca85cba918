/** How the cameras of a ceremony lie along its sound recorder; by the cameras' ids. */
export interface CeremonySync {
  /** Absent for a ceremony. */
  kind?: string;
  recorder?: unknown;
  /** Cameras that carry the sound themselves. */
  cameraAudio?: unknown[];
  /** Seconds. */
  recDuration?: number;
  mains?: string[];
  /** Where each begins, in seconds of the recorder. */
  offsets?: Record<string, number>;
  durations?: Record<string, number>;
  /** How much slower than the recorder's its clock goes. */
  drift?: Record<string, number>;
  syncRejected?: Record<string, boolean>;
}

/** Seconds that the main cameras go on after the recorder stopped: the film ends without them. */
export const ceremonyCameraOverhang = (sync: CeremonySync | null | undefined): number => {
  const { kind = 'ceremony', recorder, cameraAudio, recDuration = 0 } = sync ?? {};
  const hasRecorder = kind === 'ceremony' && recorder && !cameraAudio?.length;
  if (!hasRecorder || !(recDuration > 0 && Number.isFinite(recDuration))) return 0;
  const { mains = [], offsets = {}, durations = {}, drift = {}, syncRejected = {} } = sync ?? {};
  const ends = mains
    .filter((id) => !syncRejected[id])
    .map((id) => {
      const duration = durations[id] ?? Number.NaN;
      return duration > 0 ? (offsets[id] ?? Number.NaN) + duration * (1 + (drift[id] ?? 0)) : 0;
    })
    .filter(Number.isFinite);
  return Math.max(0, Math.max(0, ...ends) - recDuration);
};
