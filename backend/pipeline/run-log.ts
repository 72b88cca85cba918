import { createWriteStream } from 'node:fs';
import { join } from 'node:path';

export interface RunLog {
  path: string;
  write: (text: string) => void;
  line: (text: string) => void;
  close: () => Promise<void>;
}

/** The log of one run in its output folder. */
export const openRunLog = (folder: string): RunLog => {
  const time = new Date().toISOString();
  const name = time.replace(/[:.]/g, '-').slice(0, 19);
  const path = join(folder, `pipeline_log_${name}.txt`);
  const file = createWriteStream(path, { flags: 'a' });
  // A full disk ends the log, not the application.
  file.on('error', (error) => console.error('[pipeline] no more log:', error.message));
  const write = (text: string) => void file.write(text);
  const line = (text: string) => write(`${text}\n`);
  line(`=== Pipeline run ${time} ===`);
  return { path, write, line, close: () => new Promise((resolve) => file.end(() => resolve())) };
};
