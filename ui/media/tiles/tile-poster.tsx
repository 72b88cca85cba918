import { useState } from 'react';
import { shimmerStyles } from '../../kit/footage-styles.ts';
import { usePoster } from '../posters/use-poster.ts';

interface Props {
  clipId: string;
  path: string;
}

/** The picture of a tile: it shimmers until it is there, and stays calm when there is none. */
export const TilePoster = ({ clipId, path }: Props) => {
  const { element, url, missing } = usePoster({ path, clipId, lazy: true });
  const isAwaited = !url && !missing;
  const [isLate] = useState(isAwaited);
  return (
    <div
      ref={element}
      className={`mp-poster ${isAwaited ? shimmerStyles.shimmer : ''}`}
      data-late={isLate}
      style={url ? { backgroundImage: `url(${JSON.stringify(url)})` } : undefined}
    />
  );
};
