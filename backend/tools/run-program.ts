import { spawn } from 'node:child_process';
import { assertMayStart, childProcesses } from './children.ts';

export interface ProgramOptions {
  /** Killed when the application quits. */
  registered?: boolean;
  /** Leads a process group, so that its own children end with it. */
  ownGroup?: boolean;
  timeoutMs?: number;
  signal?: AbortSignal;
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  /** Takes the output piece by piece; nothing is kept for the result then. */
  onOutput?: (chunk: Buffer) => void;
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

/** Runs a program to its end. Rejects only when it cannot be started. */
export const runProgram = (
  program: string,
  args: string[],
  options: ProgramOptions = {},
): Promise<ProgramResult> =>
  new Promise((resolve, reject) => {
    assertMayStart();
    const child = spawn(program, args, {
      cwd: options.cwd,
      env: options.env,
      detached: options.ownGroup && process.platform !== 'win32',
      stdio: ['ignore', 'pipe', 'pipe'],
      windowsHide: true,
    });
    if (options.registered) childProcesses.add(child);
    const chunks: Buffer[] = [];
    let size = 0;
    let errors = '';
    let timedOut = false;
    const kill = () => child.kill('SIGKILL');
    const timer =
      options.timeoutMs &&
      setTimeout(() => {
        timedOut = true;
        kill();
        // A program that waits for a drive that went away cannot even be killed.
        resolve({ code: null, output: Buffer.concat(chunks), errors, timedOut });
      }, options.timeoutMs);
    const settle = () => {
      if (timer) clearTimeout(timer);
      options.signal?.removeEventListener('abort', kill);
      childProcesses.delete(child);
    };
    if (options.signal?.aborted) kill();
    options.signal?.addEventListener('abort', kill, { once: true });
    child.stdout.on('data', (chunk: Buffer) => {
      if (options.onOutput) return options.onOutput(chunk);
      size += chunk.length;
      if (options.maxOutput && size > options.maxOutput) return kill();
      chunks.push(chunk);
    });
    child.stderr.on('data', (chunk: Buffer) => {
      errors = (errors + chunk.toString('utf8')).slice(-(options.keptErrors ?? KEPT_ERRORS));
    });
    child.on('error', (error) => {
      settle();
      reject(error);
    });
    child.on('close', (code) => {
      settle();
      resolve({ code, output: Buffer.concat(chunks), errors, timedOut });
    });
  });
