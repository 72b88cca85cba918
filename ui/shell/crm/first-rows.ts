import { useDeferredValue } from 'react';

/** More than a window shows. */
const FIRST_ROWS = 16;

/** Of hundreds of rows the first are there at once, and the others follow without holding them up. */
export const useFirstRows = <Row>(rows: readonly Row[]): readonly Row[] =>
  rows.slice(0, useDeferredValue(Number.POSITIVE_INFINITY, FIRST_ROWS));
