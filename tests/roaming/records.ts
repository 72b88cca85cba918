import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join, parse } from 'node:path';

export const filesIn = (folder: string): string[] =>
  existsSync(folder)
    ? readdirSync(folder, { recursive: true, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => join(entry.parentPath, entry.name))
    : [];

/** The film that is worked on, and a movie's copy of itself. */
const WORKED_ON = /^\{"key":"tovix\.veloran\.(?:flow\.v2\.usr_|fullMovie\.|projects\.)/;

const BACKUP = '.bak';

/**
 * A removed project leaves a backup that nothing is restored from. What a damaged one names is kept with it:
 * somebody may still mend it.
 */
const isRecord = (file: string): boolean =>
  file.endsWith('.json') ||
  file.endsWith('.json.damaged') ||
  (file.endsWith(`.json${BACKUP}`) && existsSync(file.slice(0, -BACKUP.length)));

const CHAPTER = /^\{"key":"tovix\.veloran\.flow\.v2\.chapter\.([\w-]+)/;

/** All that is written of the projects that there are, and what would be restored after a crash. */
export const writtenOfProjects = (userData: string): string => {
  const records = ['saved_projects', 'project-store']
    .flatMap((folder) => filesIn(join(userData, folder)))
    .filter((file) => isRecord(file) && !/[\\/](?:trash|\w+-history)[\\/]/.test(file))
    .map((file) => ({ file, text: readFileSync(file, 'utf8') }));
  const projects = records
    .filter(({ file, text }) => !parse(file).dir.endsWith('state') || WORKED_ON.test(text))
    .map(({ text }) => text)
    .join('\n');
  // A chapter's own record is as new as its movie's, and so is what it would be restored from.
  const backups = records.filter(({ file, text }) => {
    const [, chapter] = CHAPTER.exec(text) ?? [];
    return file.endsWith(BACKUP) && chapter && projects.includes(chapter);
  });
  return [projects, ...backups.map(({ text }) => text)].join('\n');
};
