import { type Stats, stat } from 'node:fs';
import { promisify } from 'node:util';
import { driveName } from '../../common/media/drive-name.ts';
import { createSlots } from './slots.ts';

/**
 * Files are looked at in lines for each drive: one that sleeps, or lies across a network, holds up no other,
 * and few of the threads that read files.
 */
export const createDriveLines = (count: number) => {
  const lines = new Map<string, ReturnType<typeof createSlots>>();
  return <T>(path: string, look: () => Promise<T>): Promise<T> => {
    const drive = driveName(path) ?? '';
    const inLine = lines.get(drive) ?? createSlots(count);
    lines.set(drive, inLine);
    return inLine(look);
  };
};

export const inDriveLine = createDriveLines(2);

export const statFile: (path: string) => Promise<Stats> = promisify(stat);

/** Rejects where there is no such file. */
export const lookAtFile = (path: string): Promise<Stats> => inDriveLine(path, () => statFile(path));
