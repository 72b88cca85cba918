import type { FlowState } from '../../../common/films/flow.ts';
import { mapTexts } from '../../../common/map-texts.ts';
import { SEPARATOR } from './scan-records.ts';

/** A path, or a moment of a clip as Storage calls it: the path and the second where it starts. */
const CALLED = /^(.*?)(@\d+\.\d{3})?$/s;

/**
 * A film whose files lie elsewhere now, with all that calls them by their paths: its rounds, its scan,
 * the sections they had when it was made.
 */
export const withMovedFiles = (film: FlowState, moved: Map<string, string>): FlowState => {
  const renamed = (name: string): string => {
    const [, path = name, moment = ''] = CALLED.exec(name) ?? [];
    return moved.get(name) ?? `${moved.get(path) ?? path}${moment}`;
  };
  return mapTexts(film, (text) => text.split(SEPARATOR).map(renamed).join(SEPARATOR));
};
