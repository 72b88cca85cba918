import { mapTexts } from '../../../common/map-texts.ts';
import { SEPARATOR } from './scan-records.ts';

/** A path, or a moment of a clip as Storage calls it: the path and the second where it starts. */
const CALLED = /^(.*?)(@\d+\.\d{3})?$/s;

/** Answers the same with files called by the paths where they lie now. */
export type FollowFiles = <Value>(value: Value) => Value;

/**
 * For all of a film that calls files by their paths: its rounds, its scan, the sections they had when
 * it was made.
 */
export const followFiles = (moved: Map<string, string>): FollowFiles => {
  const renamed = (name: string): string => {
    const [, path = name, moment = ''] = CALLED.exec(name) ?? [];
    return moved.get(name) ?? `${moved.get(path) ?? path}${moment}`;
  };
  return (value) => mapTexts(value, (text) => text.split(SEPARATOR).map(renamed).join(SEPARATOR));
};
