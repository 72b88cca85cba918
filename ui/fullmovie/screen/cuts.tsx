import { PosterTile } from '../../media/posters/poster-tile.tsx';

const MOST_CUTS = 19;

export interface ShownCut {
  file: string;
  /** Seconds into the file. */
  at: number;
  /** Seconds in the film. */
  length: number;
}

/**
 * Cuts from all of the film, each from another place of its stretch: cameras take turns, and the first
 * ones of all stretches could be of one camera.
 */
const cutsFromAll = (cuts: ShownCut[]): ShownCut[] => {
  const count = Math.min(cuts.length, MOST_CUTS);
  const stretch = cuts.length / count;
  return Array.from({ length: count }, (_, index) => {
    const from = Math.floor(index * stretch);
    return cuts[from + (index % Math.floor(stretch))] as ShownCut;
  });
};

/** A film at a glance: cuts from all of it, as wide as they are long. */
export const Cuts = ({ cuts }: { cuts: ShownCut[] }) => (
  <div className="hm-cuts" aria-hidden="true">
    {cutsFromAll(cuts).map(({ file, at, length }) => (
      <div key={`${file} ${at}`} style={{ flexGrow: length }}>
        <PosterTile path={file} clipId={file} at={at} lazy />
      </div>
    ))}
  </div>
);
