import { isRecord } from '../record.ts';

/** Where records keep what their user brought. Films that were made of it lie under other names. */
const MEMBERS = new Set([
  ...['path', 'originalPath', 'file', 'files', 'mainFiles', 'backupFiles'],
  ...['songPath', 'song2Path', 'audioFile', 'recorder', 'recorders', 'recorderFiles'],
]);

/** All recordings and songs that a project is made of, wherever its record names them. */
export const sourceFilesOf = (record: unknown): string[] => {
  const found = new Set<string>();
  const look = (value: unknown, isSource: boolean): void => {
    if (typeof value === 'string' && value && isSource) found.add(value);
    if (Array.isArray(value)) for (const item of value) look(item, isSource);
    if (isRecord(value))
      for (const [name, member] of Object.entries(value)) look(member, MEMBERS.has(name));
  };
  look(record, false);
  return [...found];
};
