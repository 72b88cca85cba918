import { readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createMemory } from '../../common/memory.ts';
import { publishFile } from '../files/publish.ts';
import { readVersion, type SourceVersion } from '../renders/sources.ts';
import type { Run } from '../run.ts';
import type { BrightColours } from '../tools/bright-colours.ts';

/** What a clip tells of itself. */
interface ClipFacts {
  /** When it was recorded, in milliseconds since the epoch; null: its camera did not say. */
  created: number | null;
  /** Pictures a second. */
  rate: number;
  inCameraSlow: boolean;
  /** Seconds; 0 where nothing tells. */
  length: number;
  /** Null for usual ones. */
  colours: BrightColours | null;
}

type KnownClip = Omit<SourceVersion, 'path'> & Partial<ClipFacts>;

const MOST_CLIPS = 10_000;
const WRITE_AFTER_MS = 2000;

/**
 * Keeps what was found out of clips over restarts, until their files change: a full movie asks for
 * thousands each time it opens, and their drive may be slow.
 */
export const createClipFacts = (file: string, most = MOST_CLIPS) => {
  const read = (): Map<string, KnownClip> => {
    try {
      return new Map(JSON.parse(readFileSync(file, 'utf8')));
    } catch {
      return new Map();
    }
  };
  let clips: Map<string, KnownClip> | null = null;
  const answers = createMemory<KnownClip>({ most });

  const clipOf = ({ path, ...version }: SourceVersion): KnownClip => {
    clips ??= read();
    const known = clips.get(path);
    const isSame = known?.size === version.size && known.mtimeMs === version.mtimeMs;
    const clip = isSame ? known : version;
    // Those that nobody asked for of late make room.
    clips.delete(path);
    clips.set(path, clip);
    const [oldest] = clips.keys();
    if (oldest !== undefined && clips.size > most) clips.delete(oldest);
    return clip;
  };

  let isToWrite = false;
  const write = (): void => {
    isToWrite = false;
    const text = JSON.stringify([...(clips ?? [])]);
    // Without the file the next start looks again.
    publishFile(file, (work) => writeFile(work, text)).catch(() => {});
  };
  const writeLater = (): void => {
    if (!isToWrite) setTimeout(write, WRITE_AFTER_MS).unref();
    isToWrite = true;
  };

  /** Looks only where the fact is not known yet, and again after a look that failed. */
  return async <Name extends keyof ClipFacts>(
    path: string,
    name: Name,
    look: () => Promise<ClipFacts[Name]>,
  ): Promise<ClipFacts[Name]> => {
    const version = await readVersion(path);
    const clip = await answers(JSON.stringify([name, version]), async () => {
      const found = clipOf(version);
      if (found[name] === undefined) {
        Object.assign(found, { [name]: await look() });
        writeLater();
      }
      return found;
    });
    return clip[name] as ClipFacts[Name];
  };
};

export type AskClip = ReturnType<typeof createClipFacts>;

const memories = new Map<string, AskClip>();

/** The one memory of a run's user-data folder. */
export const clipFactsOf = ({ folders }: Pick<Run, 'folders'>): AskClip => {
  const file = join(folders.userData, 'clip-facts.json');
  const memory = memories.get(file) ?? createClipFacts(file);
  memories.set(file, memory);
  return memory;
};
