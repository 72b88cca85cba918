import { shimmerStyles } from '../kit/footage-styles.ts';
import { type PosterRequest, usePoster } from '../media/posters/use-poster.ts';

/** A picture of a shot, which fills its parent; it shimmers until it is there. */
export const ReelPoster = (request: PosterRequest) => {
  const { element, url, missing } = usePoster(request);
  const isAwaited = Boolean(request.path) && !url && !missing;
  return (
    <div
      ref={element}
      className={isAwaited ? shimmerStyles.shimmer : ''}
      style={
        url
          ? { height: '100%', background: `center / cover url(${JSON.stringify(url)})` }
          : undefined
      }
    />
  );
};
