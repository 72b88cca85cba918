import { memo } from 'react';
import type { ColorGrade } from '../../../common/picture/color-grade.ts';
import { useGradedPoster } from './graded-poster.ts';
import styles from './poster-tile.module.css';
import { type PosterRequest, usePoster } from './use-poster.ts';

interface Props extends PosterRequest {
  /** The colours that the user gave the shot. */
  grade?: ColorGrade | null;
  /** The address of a picture to show until its own arrives. */
  fallback?: string | null;
}

export const PosterTile = memo(({ grade, fallback, ...request }: Props) => {
  const { element, url, transform } = usePoster(request);
  const plain = url ?? fallback;
  const shown = useGradedPoster(plain, grade) ?? plain;
  return (
    <div
      ref={element}
      className={styles.poster}
      style={{ backgroundImage: shown ? `url(${JSON.stringify(shown)})` : undefined, transform }}
    />
  );
});
