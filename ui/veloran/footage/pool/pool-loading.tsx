/*
 * Turns the progress of an import into a headline, a line of text and a bar. With a total of 0 it
 * says that it is still looking for files.
 */
import { loaderStyles as styles } from '../../../kit/footage-styles.ts';
import type { ImportProgress } from './imports.ts';

interface Props extends ImportProgress {
  label?: string;
}

/** Covers the window while footage is read. */
export const PoolLoadingOverlay = (props: Props) => {
  const { loaded, total, label = 'Preparing your footage' } = props;
  const found = loaded === 0 ? `Analyzing ${total} files...` : `${loaded} of ${total} ready`;
  // A fixed 5 percent until the first file is ready, which also avoids dividing 0 by 0. With 1 of
  // 8 ready, 12.5 is rounded to 13.
  const share = loaded === 0 ? 5 : Math.round((loaded / total) * 100);
  return (
    <div className={styles.layer} role="status">
      <div className={styles.card}>
        <div className={styles.orbBox}>
          <div className={styles.orb} />
        </div>
        <h2 className={styles.title}>{label}</h2>
        <p className={styles.sub}>{total === 0 ? 'Looking for video files' : found}</p>
        <div className={styles.bar}>
          <div className={styles.fill} style={{ width: `${share}%` }} />
        </div>
        <p className={styles.hint}>{loaded === 0 ? 'This may take a moment' : 'Almost there...'}</p>
      </div>
    </div>
  );
};
