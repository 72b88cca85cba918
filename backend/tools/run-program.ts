import type { ChildProcess } from 'node:child_process';
import type { Readable, Writable } from 'node:stream';
import { signalChild, startChild } from './children.ts';
import { prepareKeeper } from './left-behind.ts';
import { createTimeLimit } from './time-limit.ts';

export interface ProgramOptions {
  timeoutMs?: number;
  signal?: AbortSignal;
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  onStart?: (child: ChildProcess) => void;
  /** Gives it what it reads. `write` answers once there may be more. */
  feed?: (write: (chunk: Buffer) => Promise<void>) => Promise<void>;
  /**
   * Takes the output piece by piece; nothing is kept for the result then. The program waits while a
   * promise that it answers is open.
   */
  onOutput?: (chunk: Buffer) => void | Promise<void>;
  /** Hears what it writes as errors. */
  onErrors?: (text: string) => void;
  /** Ends the program when its output grows beyond this many bytes. */
  maxOutput?: number;
  /** How many characters of its errors are kept, from their end. */
  keptErrors?: number;
}

export interface ProgramResult {
  /** Null when it did not end by itself. */
  code: number | null;
  output: Buffer;
  /** The end of what it wrote as errors. */
  errors: string;
  timedOut: boolean;
}

const KEPT_ERRORS = 64 * 1024;
const LAST_BREATH_MS = 2000;

/** On a busy computer a program that waited for every piece would mostly wait. */
const FED_AHEAD = 2 ** 24;

/** How a program ended that takes no more is told by itself. */
const feedProgram = async (input: Writable | null, feed: ProgramOptions['feed']): Promise<void> => {
  if (!input || !feed) return;
  let isTaken = true;
  input.on('error', () => {});
  const write = (chunk: Buffer) =>
    new Promise<void>((resolve, reject) => {
      input.write(chunk, (error) => {
        if (error) isTaken = false;
        if (error) reject(error);
      });
      if (input.writableLength < FED_AHEAD) resolve();
      else input.once('drain', resolve);
    });
  try {
    await feed(write);
    input.end();
  } catch (error) {
    if (isTaken) throw error;
  }
};

let lastStart = Promise.resolve();

/**
 * To start a program holds up the back-end for some milliseconds: those of a film's many shots, asked
 * for at once, would do so all in a row, and the window would wait.
 */
const startInTurn = (): Promise<void> => {
  lastStart = lastStart.then(() => new Promise((resolve) => setImmediate(resolve)));
  return lastStart;
};

/** Runs a program to its end. Rejects only when it cannot be started, or `feed` or `onOutput` fails. */
export const runProgram = async (
  program: string,
  args: string[],
  options: ProgramOptions = {},
): Promise<ProgramResult> => {
  const { cwd, env, signal, feed } = options;
  const stdin = feed ? 'pipe' : 'ignore';
  await startInTurn();
  // Two programs started in one turn would hold up the back-end for twice as long.
  if (prepareKeeper()) await startInTurn();
  const child = startChild(program, args, { cwd, env, stdio: [stdin, 'pipe', 'pipe'] });
  options.onStart?.(child);
  const [stdout, stderr] = [child.stdout as Readable, child.stderr as Readable];
  const ended = new Promise<number | null>((resolve, reject) => {
    child.once('close', resolve).once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') error.message = `${program} is not installed (${error.message})`;
      reject(error);
    });
  });
  // Awaited below; until then a failure to start must not count as unhandled.
  ended.catch(() => {});

  let lastBreath: NodeJS.Timeout | undefined;
  let giveUp: (code: null) => void;
  const givenUp = new Promise<null>((resolve) => {
    giveUp = resolve;
  });
  const stop = () => {
    signalChild(child, 'SIGKILL');
    // A program that waits for a drive that went away cannot even be killed.
    lastBreath ??= setTimeout(() => giveUp(null), LAST_BREATH_MS);
  };

  let timedOut = false;
  const onTimeout = () => {
    timedOut = true;
    stop();
  };
  const limit = options.timeoutMs ? createTimeLimit(options.timeoutMs, onTimeout) : undefined;
  if (signal?.aborted) stop();
  signal?.addEventListener('abort', stop, { once: true });

  let errors = '';
  stderr.setEncoding('utf8').on('data', (text: string) => {
    errors = (errors + text).slice(-(options.keptErrors ?? KEPT_ERRORS));
    options.onErrors?.(text);
  });
  const kept: Buffer[] = [];
  let size = 0;
  const read = async () => {
    for await (const chunk of stdout) {
      if (options.onOutput) {
        await options.onOutput(chunk);
        continue;
      }
      size += chunk.length;
      if (options.maxOutput && size > options.maxOutput) return stop();
      kept.push(chunk);
    }
  };

  try {
    const passed = Promise.all([read(), feedProgram(child.stdin, feed)]);
    const code = await Promise.race([passed.then(() => ended), givenUp]);
    return { code, output: Buffer.concat(kept), errors, timedOut };
  } catch (error) {
    stop();
    await Promise.race([ended, givenUp]);
    throw error;
  } finally {
    clearTimeout(lastBreath);
    limit?.forget();
    signal?.removeEventListener('abort', stop);
    stdout.destroy();
    stderr.destroy();
  }
};
