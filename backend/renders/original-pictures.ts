import { areBright, scaleFromBright } from '../tools/bright-colours.ts';
import { HD_COLOURS, SIGNED, withoutTeeth } from '../tools/filters.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { readSource } from './sources.ts';

const PICTURE = /^\[(\d+):v(?::0)?\]/;
const FITTED = ',format=yuv420p';

/** A `scale` filter of a picture for whoever knows no brighter colours than those of HD, and no halves. */
export const scaleOriginal = async (file: string, scale: string): Promise<string> => {
  const unknown = { colours: '', isInterlaced: false };
  const { colours, isInterlaced } = await readSource(file).catch(() => unknown);
  const whole = withoutTeeth(isInterlaced);
  if (!areBright(colours)) return whole + scale;
  return `${whole}${scaleFromBright(scale, colours)},scale=${HD_COLOURS}${FITTED},${SIGNED}`;
};

/**
 * The graph of a plan that was made for small copies: those have whole pictures in the colours of HD, in
 * whatever way a camera filmed the originals.
 */
export const forOriginals = async (graph: string, inputs: MediaInput[]): Promise<string> => {
  const chains = graph.split(';').map(async (chain) => {
    const [label = '', place] = PICTURE.exec(chain) ?? [];
    const input = inputs[Number(place)];
    if (!input || !('file' in input)) return chain;
    const { colours, isInterlaced } = await readSource(input.file);
    const whole = label + withoutTeeth(isInterlaced) + chain.slice(label.length);
    if (!areBright(colours)) return whole;
    const usual = `${scaleFromBright('scale=iw:ih', colours)},scale=${HD_COLOURS}`;
    return whole.replace(FITTED, `,${usual}${FITTED},${SIGNED}`);
  });
  return (await Promise.all(chains)).join(';');
};
