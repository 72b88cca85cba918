import { memo } from 'react';
import styles from './poster-tile.module.css';
import { type PosterRequest, usePoster } from './use-poster.ts';

export const PosterTile = memo((request: PosterRequest) => {
  const { element, url, transform } = usePoster(request);
  return (
    <div
      ref={element}
      className={styles.poster}
      style={{ backgroundImage: url ? `url(${JSON.stringify(url)})` : undefined, transform }}
    />
  );
});
