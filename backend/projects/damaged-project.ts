import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { isRecord, type JsonRecord } from '../../common/record.ts';
import { fileStamp } from '../files/atomic-write.ts';
import { readIfThere, textOf } from '../files/read-json.ts';

/** What a list tells of files that cannot be read. */

interface Damage {
  stamp: string | null;
  /** Absent when the file does not tell it any more. */
  owner?: string;
  told: LegacyProject;
}

/** The list is asked for often, and a damaged file may be of any size. */
const known = new Map<string, Damage>();

const textIn = (text: string, pattern: RegExp): unknown => {
  try {
    return JSON.parse(pattern.exec(text)?.[1] ?? 'null');
  } catch {
    return null;
  }
};

/** Of a text that was cut off: a project's own name stands at the beginning of a line. */
const remainsOf = (text: string): JsonRecord => ({
  ownerId: textIn(text, /"ownerId": ?("[^"]*")/),
  type: textIn(text, /"type": ?("zaze"|"reel")/),
  name: textIn(text, /^ {2}"name": ("(?:[^"\\]|\\.)*")/m),
});

const membersOf = (text: string): JsonRecord => {
  try {
    const data: unknown = JSON.parse(text);
    return isRecord(data) ? data : {};
  } catch {
    return remainsOf(text);
  }
};

const lookAt = (file: string): Omit<Damage, 'stamp'> => {
  const members = membersOf(textOf(readIfThere(file) ?? Buffer.of()));
  const textOrNone = (name: string) => {
    const value = members[name];
    return typeof value === 'string' ? value : undefined;
  };
  const type = members.type === 'zaze' || members.type === 'reel' ? members.type : undefined;
  const told = { type, name: textOrNone('name')?.slice(0, 200), isDamaged: true };
  return { owner: textOrNone('ownerId')?.trim() || undefined, told: told as LegacyProject };
};

/** What was found out about a file that has not changed since. */
export const knownDamage = (file: string): Damage | null => {
  const damage = known.get(file);
  return damage && damage.stamp === fileStamp(file) ? damage : null;
};

export const noteDamage = (file: string): Damage => {
  const damage = { stamp: fileStamp(file), ...lookAt(file) };
  known.set(file, damage);
  return damage;
};
