import type { StoredMovie } from '../../common/projects/stored-movie.ts';
import { changedMembers } from '../film/saved-film.ts';
import type { StorageWrites } from '../projects/storage/project-storage.ts';

/** A movie beside its project, where it is written first. */
export interface MovieCopy {
  key: string;
  /** Tells what changed, while the page goes on; false when a newer one is being written. */
  write(zaze: StoredMovie, still: () => boolean): Promise<boolean>;
  /** Has written all of it when it returns: for a page that is being left. */
  writeNow(zaze: StoredMovie): void;
}

/** A chapter is told by its clips, down to each: one that is tagged does not bring all the others. */
const CHAPTER_LEVELS = 4;

const levelsOf = (name: string): number => (name === 'chapters' ? CHAPTER_LEVELS : 1);

interface Parts {
  projectId: string;
  key: string;
  writes: Pick<StorageWrites, 'request' | 'setItem'>;
  /** Of the next save: of copy and project the later one counts. */
  nextTime: () => number;
}

export const createMovieCopy = ({ projectId: id, key, writes, nextTime }: Parts): MovieCopy => {
  let told: StoredMovie = {};
  let isWhole = true;
  const startOver = (): void => {
    told = {};
    isWhole = true;
  };
  const facts = () => ({ id, type: 'zaze', savedAt: nextTime() });

  const tell = async (zaze: StoredMovie, hasMore = false): Promise<void> => {
    const members = {
      ...changedMembers({}, facts(), () => 0),
      zaze: { members: changedMembers({ ...told }, { ...zaze }, levelsOf) },
    };
    const request = { op: 'change-film' as const, key, members, isWhole, hasMore };
    told = zaze;
    isWhole = false;
    if (!(await writes.request(request))) throw new Error('Something else lies there now');
  };

  /** The movie with its footage, and then one chapter after the other, as they are now. */
  const stepsTo = ({ chapters: now = [], projectLibrary }: StoredMovie): StoredMovie[] => {
    const { chapters = [] } = told;
    const changed = [...now.keys()].filter((place) => now[place] !== chapters[place]);
    const steps = changed.map((place) => ({
      ...told,
      projectLibrary,
      chapters: [...now.slice(0, place + 1), ...chapters.slice(place + 1)],
    }));
    const hasNewFootage = told.projectLibrary !== projectLibrary;
    return hasNewFootage ? [{ ...told, projectLibrary }, ...steps] : steps;
  };

  return {
    key,

    write: async (zaze, still) => {
      try {
        // Chapters hold thousands of clips: all in one task would hold up the page.
        for (const step of stepsTo(zaze).slice(0, -1)) {
          await tell(step, true);
          if (!still()) return false;
        }
        await tell(zaze);
        return still();
      } catch (error) {
        startOver();
        throw error;
      }
    },

    writeNow: (zaze) => {
      startOver();
      writes.setItem(key, JSON.stringify({ ...facts(), zaze }));
    },
  };
};
