import { Progress } from '../../kit/controls.tsx';

/** What is being done at the moment. */
export interface Activity {
  word: string;
  /** From 0 to 100, null while nobody knows; without it there is no bar. */
  percent?: number | null;
}

export const percentText = ({ percent }: Activity): string =>
  typeof percent === 'number' ? `${percent}%` : '';

export const ActivityBar = ({ word, percent }: Activity) =>
  percent === undefined ? null : (
    <Progress label={word} value={percent === null ? null : percent / 100} />
  );
