import { spawn } from 'node:child_process';

export type ProgramRun = {
  program: string;
  arguments: string[];
  signal?: AbortSignal | undefined;
  /** Given each piece of output. */
  onOutput?(chunk: Buffer): void;
};

/** Lets waiting calls be answered in the middle of a long calculation. */
export const breathe = (): Promise<void> => new Promise((resolve) => setImmediate(resolve));

/** Runs a program to its end and answers its output, unless `onOutput` takes it. */
export const runProgram = async (run: ProgramRun): Promise<string> => {
  run.signal?.throwIfAborted();
  const child = spawn(run.program, run.arguments, {
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
    ...(run.signal && { signal: run.signal, killSignal: 'SIGKILL' as const }),
  });
  let complaint = '';
  child.stderr.on('data', (chunk) => {
    complaint = `${complaint}${chunk}`.slice(-2000);
  });
  const ended = new Promise<number | null>((resolve, reject) => {
    child.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') error.message = `${run.program} is not installed.`;
      reject(error);
    });
    child.once('close', resolve);
  });
  // Awaited below; until then a failure to start must not count as unhandled.
  ended.catch(() => {});

  const kept: Buffer[] = [];
  try {
    for await (const chunk of child.stdout) {
      if (run.onOutput) run.onOutput(chunk);
      else kept.push(chunk);
      await breathe();
    }
  } catch (error) {
    child.kill('SIGKILL');
    await ended;
    throw error;
  }
  if ((await ended) !== 0) throw new Error(complaint.trim() || `${run.program} failed.`);
  return Buffer.concat(kept).toString('utf8');
};
