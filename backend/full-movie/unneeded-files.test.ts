/*
 * Runs clearAtStart on a temporary user folder and checks which rounds of a film it removes. A
 * round must stay while a record may still name it, even if that record cannot be read, is damaged
 * or writes the name in another way; it goes once its movie's record is gone.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { FLOW_KEY } from '../../common/projects/storage-keys.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { clearAtStart } from './unneeded-files.ts';

let userData = '';
beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'tovix-test-'));
});
afterEach(() => removeFolder(userData));

const write = (name: string, content: string): string => {
  const file = join(userData, name);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
  return file;
};

const round = () => write('veloran-drafts/initial_round.mp4', 'film');
const movie = (file: string) => ({ chapters: [{ flow: { drafts: [{ moviePath: file }] } }] });

test.each([
  ['of movies and reels', 'saved_projects'],
  ['of all accounts', 'project-store'],
  ['of one account', 'project-store/owner/projects'],
])('a round stays while the folder %s cannot be read', async (_whose, folder) => {
  const film = round();
  write(`${folder}/zaze_1.json`, JSON.stringify(movie(film)));
  // The record is moved away and a link takes the folder's name, so reading fails otherwise than
  // for a missing folder. Clearing has to reject then, before it removes the round.
  renameSync(join(userData, folder), join(userData, 'away'));
  // Whatever is asked of a link to itself fails.
  symlinkSync(join(userData, folder), join(userData, folder));
  await expect(clearAtStart(userData)).rejects.toThrow();
  expect(existsSync(film)).toBe(true);
});

test('a chapter keeps the round that it was left with, however its movie is written', async () => {
  const film = round();
  const entry = {
    key: `${FLOW_KEY}.chapter.opening_1.usr_a`,
    value: JSON.stringify({ drafts: [{ moviePath: film }] }),
  };
  // The movie names no file, only the chapterStorageId opening_1; this entry, whose key holds that
  // id, is what leads to the film.
  write('project-store/owner/state/chapter.json', JSON.stringify(entry));
  const chapter = { flow: { chapterStorageId: 'opening_1' } };
  // Indented, so that spaces and line breaks in a record must not matter.
  const record = write(
    'saved_projects/zaze_1.json',
    JSON.stringify({ chapters: [chapter] }, null, 2),
  );
  await clearAtStart(userData);
  expect(existsSync(film)).toBe(true);
  // Outside saved_projects the record no longer counts, and the chapter's entry alone does not
  // hold the film.
  renameSync(record, join(userData, 'removed.json'));
  await clearAtStart(userData);
  expect(existsSync(film)).toBe(false);
});

// Both records give another folder than the film's real one, so the file name alone has to match.
test.each([
  [
    'letters that are written as numbers',
    JSON.stringify(movie('/fête d’été.mp4')).replaceAll('ê', '\\u00ea'),
  ],
  [
    'a damaged project that was set aside',
    '{"chapters":[{"flow":{"drafts":[{"moviePath":"/fête d’été.mp4',
  ],
])('a round stays that is named by %s', async (what, text) => {
  const film = write('veloran-drafts/fête d’été.mp4', 'film');
  write(`saved_projects/zaze_1.json${what.startsWith('a damaged') ? '.damaged' : ''}`, text);
  await clearAtStart(userData);
  expect(existsSync(film)).toBe(true);
});
