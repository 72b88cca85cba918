import type { FullMovieChapter, FullMovieState } from '../../common/projects/full-movie-project.ts';
import { changedMembers } from '../film/saved-film.ts';
import type { StorageWrites } from '../projects/storage/project-storage.ts';

interface Copy {
  id: string;
  type: 'zaze';
  savedAt: number;
  zaze: FullMovieState;
}

/** A movie beside its project, where it is written first. */
export interface MovieCopy {
  key: string;
  /** Tells what changed, while the page goes on; false when a newer one is being written. */
  write(zaze: FullMovieState, still: () => boolean): Promise<boolean>;
  /** Has written all of it when it returns: for a page that is being left. */
  writeNow(zaze: FullMovieState): void;
}

interface Parts {
  projectId: string;
  key: string;
  writes: Pick<StorageWrites, 'request' | 'setItem'>;
}

export const createMovieCopy = ({ projectId: id, key, writes }: Parts): MovieCopy => {
  let told: Partial<Copy> = {};
  let isWhole = true;
  const startOver = (): void => {
    told = {};
    isWhole = true;
  };
  const copyOf = (zaze: FullMovieState): Copy => ({ id, type: 'zaze', savedAt: Date.now(), zaze });

  const tell = async (copy: Copy, hasMore = false): Promise<void> => {
    const members = changedMembers({ ...told }, { ...copy }, (name) => (name === 'zaze' ? 1 : 0));
    const request = { op: 'change-film' as const, key, members, isWhole, hasMore };
    told = copy;
    isWhole = false;
    if (!(await writes.request(request))) throw new Error('Something else lies there now');
  };

  /** The movie with one chapter after the other as it is now, but for the last that changed. */
  const stepsTo = (now: FullMovieChapter[]): FullMovieChapter[][] => {
    const before = told.zaze?.chapters ?? [];
    const changed = [...now.keys()].filter((place) => now[place] !== before[place]);
    return changed
      .slice(0, -1)
      .map((place) => [...now.slice(0, place + 1), ...before.slice(place + 1)]);
  };

  return {
    key,

    write: async (zaze, still) => {
      try {
        // Chapters hold thousands of clips: all in one task would hold up the page.
        for (const chapters of stepsTo(zaze.chapters ?? [])) {
          await tell(copyOf({ ...zaze, chapters }), true);
          if (!still()) return false;
        }
        await tell(copyOf(zaze));
        return still();
      } catch (error) {
        startOver();
        throw error;
      }
    },

    writeNow: (zaze) => {
      startOver();
      writes.setItem(key, JSON.stringify(copyOf(zaze)));
    },
  };
};
