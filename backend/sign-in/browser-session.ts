/*
 * Starts a watcher program, waits until it is ready or given up, and then opens the address. The
 * two talk in lines: the program says ready, tracking, unavailable or closed, and is told opened
 * and finish. Losing the program ends only the watching; a reported closed window also calls
 * onClose.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { codedError } from '../../common/coded-error.ts';

const START_LIMIT_MS = 2000;
const KILL_AFTER_MS = 1000;
const MAX_LINE = 4096;

export interface BrowserSession {
  close: () => void;
  /** The program has found the browser window of this attempt and still watches it. */
  tracksWindow: () => boolean;
}

export type OpenBrowserSession = (
  address: string,
  attempt: { signal: AbortSignal; onClose: () => void },
) => Promise<BrowserSession>;

export interface BrowserSessionOptions {
  openExternal: (address: string) => Promise<void>;
  watchProgram: string;
  /** The browser waits no longer for the program to be ready. */
  startLimitMs?: number;
}

/**
 * Opens an address in the system's browser while a small program beside the application watches
 * that window. The browser opens without it just as well.
 */
export const createExternalBrowserSession =
  ({
    openExternal,
    watchProgram,
    startLimitMs = START_LIMIT_MS,
  }: BrowserSessionOptions): OpenBrowserSession =>
  async (address, { signal, onClose }) => {
    let open = true;
    let ready = false;
    let tracking = false;
    let unread = '';
    let watcher: ChildProcess | null = null;
    let settleStart = () => {};
    const started = new Promise<void>((resolve) => {
      settleStart = resolve;
    });

    const write = (line: string): void => {
      watcher?.stdin?.write(`${line}\n`);
    };

    // Runs once, whichever of its many callers comes first. It also settles the start, without
    // which the browser would never open after a failed watcher. The program gets a second to exit
    // before it is killed.
    const close = (): void => {
      if (!open) return;
      open = false;
      clearTimeout(startLimit);
      signal.removeEventListener('abort', close);
      settleStart();
      write('finish');
      watcher?.stdin?.end();
      const killTimer = setTimeout(() => watcher?.kill('SIGKILL'), KILL_AFTER_MS).unref();
      watcher?.once('exit', () => clearTimeout(killTimer));
    };

    const hear = (line: string): void => {
      if (!open) return;
      if (line === 'ready') {
        ready = true;
        clearTimeout(startLimit);
        settleStart();
      }
      if (line === 'tracking') tracking = true;
      if (line === 'unavailable') close();
      if (line === 'closed') {
        close();
        onClose();
      }
    };

    // Must stand before any call of close, which reads this constant and would throw before its
    // declaration.
    const startLimit = setTimeout(close, startLimitMs);
    signal.addEventListener('abort', close, { once: true });
    // A signal that is already aborted fires no further event.
    if (signal.aborted) close();
    else {
      watcher = spawn(watchProgram, [], { stdio: 'pipe' });
      watcher.on('error', close);
      watcher.on('exit', close);
      watcher.stdin?.on('error', close);
      watcher.stderr?.resume();
      watcher.stdout?.setEncoding('utf8').on('data', (text: string) => {
        // Output arrives in arbitrary pieces: "rea" and then "dy\ntrack" yields the line "ready"
        // and keeps "track" for later.
        const lines = (unread + text).split('\n');
        unread = lines.pop() ?? '';
        for (const line of lines) hear(line);
        if (unread.length > MAX_LINE) close();
      });
    }

    await started;
    if (signal.aborted) throw codedError('Sign-in cancelled.', 'AUTH_CANCELLED');
    try {
      await openExternal(address);
    } catch (error) {
      close();
      throw error;
    }
    if (ready && open) write('opened');
    return { close, tracksWindow: () => open && tracking };
  };
