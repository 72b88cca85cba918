import { randomUUID } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { appendFile, readdir, readFile, stat } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { brotliDecompressSync, constants, createBrotliCompress } from 'node:zlib';

/**
 * Every state of a project is kept for good: the newest as a file of its own, the earlier ones in
 * packs. A pack is a compressed text with a state on each line, and a state takes little more than
 * what sets it apart from the one before it. Packs only grow, and a state's own file goes when its
 * pack holds it on the disk: whatever ends the application loses none.
 */
const PACK = '.jsonl.br';

/** The end of a damaged pack says nothing without its start: each is there twice. */
const BACKUP = '.bak';

/** A reader goes through all that come before a state. */
const MOST_STATES = 200;

const PACKING = {
  [constants.BROTLI_PARAM_MODE]: constants.BROTLI_MODE_TEXT,
  // The lowest at which a state finds all of the one before it.
  [constants.BROTLI_PARAM_QUALITY]: 4,
  [constants.BROTLI_PARAM_LGWIN]: constants.BROTLI_MAX_WINDOW_BITS,
};

/** Begins a pack. Packs are read in the order of their times. */
const createPack = (folder: string, since: number) => {
  const file = join(folder, `${since}-${randomUUID()}${PACK}`);
  const encoder = createBrotliCompress({ params: PACKING });
  let packed: Buffer[] = [];
  let states = 0;
  encoder.on('data', (part: Buffer) => packed.push(part));
  // Without anyone to hear of it here, an error would end the application.
  encoder.on('error', () => {});
  return {
    folder,
    isFull: () => states >= MOST_STATES,
    /** The state is on the disk then. */
    add: async (state: Buffer): Promise<void> => {
      states += 1;
      encoder.write(state);
      encoder.write('\n');
      await new Promise<void>((done) => encoder.flush(constants.BROTLI_OPERATION_FLUSH, done));
      while (encoder.readableLength > 0) await nextTurn();
      if (encoder.errored) throw encoder.errored;
      const bytes = Buffer.concat(packed);
      packed = [];
      for (const copy of [file, file + BACKUP])
        await appendFile(copy, bytes, { mode: 0o600, flush: true });
    },
    end: () => encoder.destroy(),
  };
};

/** Fills one pack after the other; never goes on with one that another run began. */
const createPacker = () => {
  let pack: ReturnType<typeof createPack> | null = null;
  const end = (): void => {
    pack?.end();
    pack = null;
  };
  return {
    end,
    /** `since` is for a pack that begins with the state. */
    add: async (folder: string, state: Buffer, since: number): Promise<void> => {
      if (pack?.folder !== folder || pack.isFull()) end();
      pack ??= createPack(folder, since);
      try {
        await pack.add(state);
      } catch (error) {
        // Half a state may be at its end.
        end();
        throw error;
      }
    },
  };
};

const namesIn = (folder: string): Promise<string[]> => readdir(folder).catch(() => []);

interface SingleState {
  file: string;
  size: number;
  savedAt: number;
}

const byAge = (one: SingleState, other: SingleState): number => one.savedAt - other.savedAt;

/** The states that have files of their own, the oldest first. */
const singleStates = async (folder: string): Promise<SingleState[]> => {
  const states: SingleState[] = [];
  for (const name of await namesIn(folder)) {
    const file = join(folder, name);
    // It may be packed at this moment.
    const found = name.endsWith('.json') ? await stat(file).catch(() => null) : null;
    if (found) states.push({ file, size: found.size, savedAt: found.mtimeMs });
  }
  return states.sort(byAge);
};

const unpack = (pack: string): Buffer => {
  try {
    // A pack has no end: its project might always have got another state.
    const finishFlush = constants.BROTLI_OPERATION_FLUSH;
    return brotliDecompressSync(readFileSync(pack), { finishFlush });
  } catch {
    return Buffer.of();
  }
};

/** The lines of a pack, the newest first. All together they may be longer than a string can be. */
function* linesBackwards(pack: string): Generator<string> {
  const text = unpack(pack);
  // Behind the last end of a line is half a state, or nothing.
  for (let end = text.lastIndexOf('\n'); end >= 0; ) {
    const start = text.subarray(0, end).lastIndexOf('\n') + 1;
    yield text.toString('utf8', start, end);
    end = start - 1;
  }
}

const sizeNow = (file: string): number => statSync(file, { throwIfNoEntry: false })?.size ?? 0;

/** The JSON of each state in a project's folder, the newest first; some may come twice. */
export function* statesBackwards(folder: string): Generator<string> {
  const names = existsSync(folder) ? readdirSync(folder).sort().reverse() : [];
  const singles = names.filter((name) => name.endsWith('.json')).map((name) => join(folder, name));
  const ages = new Map(singles.map((file) => [file, -statSync(file).mtimeMs]));
  for (const file of singles.sort((a, b) => (ages.get(a) ?? 0) - (ages.get(b) ?? 0)))
    yield readFileSync(file, 'utf8');
  const packs = new Set(names.map((name) => join(folder, name.replace(BACKUP, ''))));
  for (const pack of packs) {
    if (!pack.endsWith(PACK)) continue;
    // One that was cut off has only the older ones.
    const copies = [pack, pack + BACKUP].sort((a, b) => sizeNow(b) - sizeNow(a));
    for (const copy of copies) yield* linesBackwards(copy);
  }
}

/** The last state that `parse` takes, for a project whose file is lost with the copy before it. */
export const lastKeptState = <State>(
  folder: string,
  parse: (text: string) => State,
): State | null => {
  for (const text of statesBackwards(folder)) {
    try {
      return parse(text);
    } catch {
      // The newest one is the project's file under another name, and as damaged.
    }
  }
  return null;
};

/** Of one project after the other, the oldest first. */
async function* olderStates(folders: string[]): AsyncGenerator<SingleState> {
  const projects = await Promise.all(folders.map(namesIn));
  for (const project of new Set(projects.flat())) {
    const states = await Promise.all(folders.map((folder) => singleStates(join(folder, project))));
    yield* states.flatMap((own) => own.slice(0, -1)).sort(byAge);
  }
}

/**
 * Each of the folders has one for each project; the first folder gets the packs. They are to end with its
 * own states, the latest: those of the others, as the one with the last round, are packed before them.
 */
export const createKeptStates = (folders: [string, ...string[]]) => {
  /** The newest state's file in each project's folder. */
  const newest = new Map<string, string>();
  const packer = createPacker();
  let work = Promise.resolve();

  const isNewest = (file: string): boolean => newest.get(dirname(file)) === file;

  const pack = async (file: string, { add }: typeof packer, since = Date.now()): Promise<void> => {
    if (isNewest(file) || !existsSync(file)) return;
    try {
      await add(join(folders[0], basename(dirname(file))), await readFile(file), since);
      // Its project may have come back to it meanwhile.
      if (!isNewest(file)) rmSync(file, { force: true });
    } catch (error) {
      // It may be gone by now, with its folder.
      if (existsSync(file)) console.error('[project-store]', `${file} stays as it is:`, error);
    }
  };

  return {
    /** Hears of the files of a project's newest state; those of the state before it are packed. */
    follow: (files: string[]): void => {
      for (const file of files.toReversed()) {
        const before = newest.get(dirname(file));
        newest.set(dirname(file), file);
        if (before && before !== file) work = work.then(() => pack(before, packer));
      }
    },

    /** Packs what earlier versions and runs left in files of their own, up to so many bytes. */
    packOlder: async (most: number): Promise<void> => {
      const ownPacker = createPacker();
      let left = most;
      for await (const { file, size, savedAt } of olderStates(folders)) {
        // What is saved meanwhile is newer, and may have its pack already.
        await pack(file, ownPacker, Math.floor(savedAt));
        left -= size;
        if (left <= 0) break;
      }
      ownPacker.end();
    },
  };
};
