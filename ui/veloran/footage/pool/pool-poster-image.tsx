import { shimmerStyles } from '../../../kit/footage-styles.ts';
import { usePoster } from '../../../media/posters/use-poster.ts';

interface Props {
  clipId: string;
  path: string;
}

/** The picture of a card: it shimmers until it is there, and stays calm when there is none. */
export const PoolPosterImage = ({ clipId, path }: Props) => {
  const { element, url, missing } = usePoster({ path, clipId, lazy: true });
  return (
    <div ref={element} className="mp-poster">
      {!url && !missing && <div className={shimmerStyles.shimmer} />}
      <div
        className="mp-picture"
        data-shown={Boolean(url)}
        style={{ backgroundImage: url ? `url(${JSON.stringify(url)})` : undefined }}
      />
    </div>
  );
};
