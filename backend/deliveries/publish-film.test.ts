/*
 * Publishes small text files as films into a temporary folder and breaks one step at a time: the
 * flush to the disk, the rename onto the target, and the drive itself. Each test reads the folder
 * afterwards, since what lies there matters as much as whether the call succeeded. The folder for
 * the application's notes is shared by all tests, while each case has a film folder of its own.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, renameSync } from 'node:fs';
import files, { open, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { codedError } from '../../common/coded-error.ts';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import { clearKilledFilms, publishFilm } from './publish-film.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-film-'));
afterAll(() => removeFolder(folder));
afterEach(() => {
  vi.restoreAllMocks();
  // Named imports of built-in modules see a restored function only after this call.
  syncBuiltinESMExports();
});

const folders = { userData: join(folder, 'data') };
const publish = (name: string, text: string) =>
  publishFilm(folders, join(folder, name, 'film.mp4'), (work) => writeFile(work, text));
const films = (name: string) =>
  Object.fromEntries(
    readdirSync(join(folder, name)).map((film) => [
      film,
      readFileSync(join(folder, name, film), 'utf8'),
    ]),
  );

test.each([
  ['for whose end the drive has no room after all is none, and the one before stays', 'ENOSPC'],
  ['is there on a drive that does not tell whether it has all of it', 'ENOTSUP'],
])('a film %s', async (_what, code) => {
  const { path } = await publish(code, 'before');
  const file = await open(path);
  // The spy sits on the prototype that file handles share, so it also reaches the handle that
  // publishing opens itself.
  const flush = vi.spyOn(Object.getPrototypeOf(file), 'sync');
  flush.mockRejectedValue(codedError('No answer', code));
  await file.close();
  const isMade = await publish(code, 'after').then(
    () => true,
    () => false,
  );
  expect(isMade).toBe(code !== 'ENOSPC');
  expect(films(code)).toEqual({ 'film.mp4': isMade ? 'after' : 'before' });
});

test('a film that a player still shows is not replaced: the new one lies beside it', async () => {
  const { path } = await publish('shown', 'before');
  const { rename } = files;
  vi.spyOn(files, 'rename').mockImplementation(async (from, to) => {
    // Only the rename onto the shown film fails; the second one, to the free name beside it, goes
    // through.
    if (to === path) throw codedError('Held', 'EPERM');
    return rename(from, to);
  });
  syncBuiltinESMExports();
  expect((await publish('shown', 'after')).path).toBe(join(folder, 'shown/film (2).mp4'));
  expect(films('shown')).toEqual({ 'film.mp4': 'before', 'film (2).mp4': 'after' });
});

test('half a film on a stick that was pulled out goes at a start that finds the stick', async () => {
  const [stick, away] = [join(folder, 'pulled'), join(folder, 'away')];
  const lost = publishFilm(folders, join(stick, 'film.mp4'), async (work) => {
    await writeFile(work, 'half');
    renameSync(stick, away);
  });
  await expect(lost).rejects.toThrow('ENOENT');
  const note = join(folders.userData, 'full-movie-export.txt');
  // Publishing rejects without waiting for its look at the drive, so the note appears a little
  // later.
  await expect.poll(() => existsSync(note)).toBe(true);
  renameSync(away, stick);
  await clearKilledFilms(folders);
  expect([readdirSync(stick), existsSync(note)]).toEqual([[], false]);
});
