import FFT from 'fft.js';

/** Power spectrum of `size` samples, a power of two. */
export const createSpectrum = (size: number) => {
  const transform = new FFT(size);
  const window = Float64Array.from(
    { length: size },
    (_, index) => 0.5 - 0.5 * Math.cos((2 * Math.PI * index) / size),
  );
  const windowed = new Float64Array(size);
  const spectrum = new Float64Array(2 * size);
  const power = new Float64Array(size / 2);

  /** The answer is overwritten by the next call. */
  return (samples: Float32Array, offset: number): Float64Array => {
    for (let index = 0; index < size; index++)
      windowed[index] = (samples[offset + index] as number) * (window[index] as number);
    transform.realTransform(spectrum, windowed);
    for (let k = 0; k < size / 2; k++)
      power[k] = (spectrum[2 * k] as number) ** 2 + (spectrum[2 * k + 1] as number) ** 2;
    return power;
  };
};
