import { compareSketches, type Sketch, sketchPicture } from '../../../footage/watching.ts';
import { refuse } from '../../../requests/refusal.ts';
import { footageOf, type Round, sourceOf } from './round.ts';

export const MOST_PICTURES = 6;
const MOST_BYTES = 8 * 1024 * 1024;

/** The bytes of a picture that came as the text of an address. */
export const decodePicture = (address: unknown): Buffer => {
  const [head = '', content = ''] = typeof address === 'string' ? address.split(',', 2) : [];
  if (!/^data:image\/[\w.+-]+;base64$/i.test(head))
    refuse(422, 'One of the attached files is no picture.');
  const bytes = Buffer.from(content, 'base64');
  return bytes.length <= MOST_BYTES ? bytes : refuse(413, 'A picture may have 8 MB at most.');
};

/** Less alike are two views of one room. */
const SAME_VIEW = 0.85;

/** The shot of the round that a picture was taken from. */
const findShot = (picture: Sketch, round: Round): number | undefined => {
  let best = { place: -1, likeness: SAME_VIEW };
  for (const [place, cut] of round.before.entries()) {
    const sketches = sourceOf(round, cut)?.watched.sketches ?? [];
    const seen = sketches.slice(Math.floor(cut.start), Math.ceil(cut.start + footageOf(cut)) + 1);
    const likeness = Math.max(0, ...seen.map((sketch) => compareSketches(picture, sketch)));
    if (likeness > best.likeness) best = { place, likeness };
  }
  return best.place >= 0 ? best.place : undefined;
};

/** The places of the shots in the given pictures; one that cannot be read shows none. */
export const findPictured = async (
  paths: string[],
  round: Round,
  signal: AbortSignal,
): Promise<number[]> => {
  const places = new Set<number>();
  for (const path of paths) {
    const sketch = await sketchPicture(path, signal).catch(() => undefined);
    signal.throwIfAborted();
    const place = sketch && findShot(sketch, round);
    if (place !== undefined) places.add(place);
  }
  return [...places].sort((a, b) => a - b);
};
