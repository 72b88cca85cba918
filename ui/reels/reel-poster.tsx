import { shimmerStyles } from '../kit/footage-styles.ts';
import { type PosterRequest, usePoster } from '../media/posters/use-poster.ts';

interface Props extends PosterRequest {
  /** An upright picture in a wide frame is seen whole instead of filling it. */
  isWhole?: boolean;
}

/** A picture of a shot, which fills its parent; it shimmers until it is there. */
export const ReelPoster = ({ isWhole, ...request }: Props) => {
  const { element, url, missing } = usePoster(request);
  const isAwaited = Boolean(request.path) && !url && !missing;
  return (
    <div
      ref={element}
      className={isAwaited ? shimmerStyles.shimmer : ''}
      style={
        url
          ? {
              height: '100%',
              background: `center / ${isWhole ? 'contain' : 'cover'} no-repeat url(${JSON.stringify(url)})`,
            }
          : undefined
      }
    />
  );
};
