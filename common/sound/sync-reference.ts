import FFT from 'fft.js';
import { normalize, risesOf, runningSums } from './normalize.ts';

/** A recording that others are placed against. */
export interface SyncReference {
  values: Float64Array;
  rises: Float64Array;
  /** Running sums of the values and of their squares. */
  sums: { values: Float64Array; squares: Float64Array };
  /** The spectra of its stretches by their length; see `spectraOf`. */
  spectra: Map<number, Float64Array[]>;
}

export const createReference = <Metadata extends object = object>(
  envelope: Float64Array,
  metadata?: Metadata,
): SyncReference & Metadata => {
  const values = normalize(envelope);
  const squares = values.map((value) => value ** 2);
  return {
    ...(metadata as Metadata),
    values,
    rises: risesOf(values),
    sums: { values: runningSums(values), squares: runningSums(squares) },
    spectra: new Map(),
  };
};

const transforms = new Map<number, FFT>();

export const transformOf = (length: number): FFT => {
  const transform = transforms.get(length) ?? new FFT(length);
  transforms.set(length, transform);
  return transform;
};

const LENGTHS_KEPT = 2;

/**
 * The spectra of the reference's stretches, each half its length behind the one before, the first
 * beginning so much before the reference. Two go through each transform: one as its real part, the
 * next as its imaginary part.
 */
export const spectraOf = ({ values, spectra }: SyncReference, length: number): Float64Array[] => {
  const known = spectra.get(length);
  if (known) return known;
  const made: Float64Array[] = [];
  const stretches = new Float64Array(2 * length);
  for (let start = -length / 2; start < values.length; start += length) {
    stretches.fill(0);
    for (const part of [0, 1]) {
      const from = start + (part * length) / 2;
      const to = Math.min(values.length, from + length);
      for (let at = Math.max(0, from); at < to; at++)
        stretches[2 * (at - from) + part] = values[at] as number;
    }
    const spectrum = new Float64Array(2 * length);
    transformOf(length).transform(spectrum, stretches);
    made.push(spectrum);
  }
  const [oldest] = spectra.keys();
  if (spectra.size >= LENGTHS_KEPT && oldest !== undefined) spectra.delete(oldest);
  spectra.set(length, made);
  return made;
};
