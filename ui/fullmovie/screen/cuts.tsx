import { PosterTile } from '../../media/posters/poster-tile.tsx';

/** No even number: of cuts that change between two cameras, all would be of one. */
const MOST_CUTS = 19;

export interface ShownCut {
  file: string;
  /** Seconds into the file. */
  at: number;
  /** Seconds in the film. */
  length: number;
}

/** A film at a glance: cuts from all of it, as wide as they are long. */
export const Cuts = ({ cuts }: { cuts: ShownCut[] }) => {
  const step = Math.max(1, cuts.length / MOST_CUTS);
  const shown = cuts.filter(
    (_, index) => Math.floor(index / step) !== Math.floor((index - 1) / step),
  );
  return (
    <div className="hm-cuts" aria-hidden="true">
      {shown.map(({ file, at, length }) => (
        <div key={`${file} ${at}`} style={{ flexGrow: length }}>
          <PosterTile path={file} clipId={file} at={at} lazy />
        </div>
      ))}
    </div>
  );
};
