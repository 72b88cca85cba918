import { areBright, scaleFromBright } from '../tools/bright-colours.ts';
import { HD_COLOURS, SIGNED } from '../tools/filters.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { readSource } from './sources.ts';

const PICTURE = /^\[(\d+):v(?::0)?\]/;
const FITTED = ',format=yuv420p';

/** The graph of a plan that was made for small copies, which have the colours of HD whatever a phone filmed in. */
export const withBrightClips = async (graph: string, inputs: MediaInput[]): Promise<string> => {
  const chains = graph.split(';').map(async (chain) => {
    const input = inputs[Number(PICTURE.exec(chain)?.[1])];
    if (!input || !('file' in input)) return chain;
    const { colours } = await readSource(input.file);
    if (!areBright(colours)) return chain;
    const usual = `${scaleFromBright('scale=iw:ih', colours)},scale=${HD_COLOURS}`;
    return chain.replace(FITTED, `,${usual}${FITTED},${SIGNED}`);
  });
  return (await Promise.all(chains)).join(';');
};
