import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Run } from '../run.ts';

/** The program that makes highlights films and reels on this computer. */
export const MAIN_SCRIPT = 'lumbrae_highlight.py';

/** What ships beside an installed Tovix, else the small programs among the sources. */
export const pipelineFolder = ({ folders }: Pick<Run, 'folders'>): string => {
  const shipped = join(folders.resources, 'pipeline');
  return existsSync(shipped) ? shipped : join(folders.application, 'companions');
};

const SYSTEM_PYTHON = process.platform === 'win32' ? 'python' : 'python3';

export const pythonProgram = (folder: string): string => {
  const shipped = join(folder, 'python/bin/python3');
  return existsSync(shipped) ? shipped : SYSTEM_PYTHON;
};

/** What it writes into its output folder. */
export const FILM = 'lumbrae_highlights.mp4';
