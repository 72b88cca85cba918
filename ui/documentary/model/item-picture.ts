/*
 * Reduces an item of the film to one stretch of one source. Speech gives the first range that it
 * plays, and a shot gives its own span with rotation and grade.
 */
import type { DocumentaryItem } from '../../../common/films/documentary.ts';
import type { ColorGrade } from '../../../common/picture/color-grade.ts';
import { baseName } from '../../shared/base-name.ts';
import { clipRanges } from './clips.ts';
import { shotSpan } from './edit.ts';

/** Which stretch of which source stands for an item. */
interface ItemPicture {
  id: string;
  path: string;
  name: string;
  rotation: number | null;
  /** Seconds of the source. */
  start: number;
  /**
   * Length in source seconds, not an end time.
   */
  span: number;
  grade?: ColorGrade;
}

export const itemPicture = (item: DocumentaryItem): ItemPicture => {
  const { id } = item;
  if (item.kind === 'speech') {
    const { path } = item.clip;
    // Ranges 2 to 5 and 8 to 9 give start 2 and span 3; without a range both are 0.
    const { start, end } = clipRanges(item.clip)[0] ?? { start: 0, end: 0 };
    return { id, path, name: baseName(path), rotation: null, start, span: end - start };
  }
  const { file: path, rotation = null, color: grade } = item.shot;
  const { start, end } = shotSpan(item.shot);
  return { id, path, name: baseName(path), rotation, start, span: end - start, grade };
};
