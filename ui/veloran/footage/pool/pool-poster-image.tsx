import { useState } from 'react';
import { shimmerStyles } from '../../../kit/footage-styles.ts';
import { usePoster } from '../../../media/posters/use-poster.ts';

interface Props {
  clipId: string;
  path: string;
}

/** The picture of a card: it shimmers until it is there, and stays calm when there is none. */
export const PoolPosterImage = ({ clipId, path }: Props) => {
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
