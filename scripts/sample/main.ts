/*
 * Films the sample wedding into a work folder beside the target, and moves the files over once
 * both makers are done. A maker that fails thus leaves the target as it was.
 */
import { rmSync } from 'node:fs';
import { mkdir, readdir, rename, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, relative, resolve } from 'node:path';
import { makeSpeeches } from './speeches.ts';
import { makeWedding } from './wedding.ts';

const folder = resolve(process.argv[2] ?? join(homedir(), 'Tovix sample wedding'));
/** Finished films may be made of an earlier sample's clips: these stay until the new ones are whole. */
const work = `${folder}.part`;
process.once('exit', () => rmSync(work, { recursive: true, force: true }));
// A signal by itself would end the process without the exit event that clears the work folder.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, () => process.exit(1));

/**
 * Files move one by one: those of the same name are replaced, and what else lies in the folder
 * stays.
 */
const moveInPlace = async (): Promise<void> => {
  for (const entry of await readdir(work, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const file = join(entry.parentPath, entry.name);
    const place = join(folder, relative(work, file));
    await mkdir(dirname(place), { recursive: true });
    await rename(file, place);
  }
};

console.log('Filming a small wedding…');
// A run that was killed outright may have left its work behind.
await rm(work, { recursive: true, force: true });
const [{ clips, songs }, hasSpeeches] = await Promise.all([
  makeWedding(work, (done, all) => {
    if (process.stdout.isTTY)
      process.stdout.write(`\r${done} of ${all} clips${done < all ? '' : '\n'}`);
  }),
  makeSpeeches(work),
]);
await moveInPlace();
console.log(`${clips.length} clips and ${songs.length} songs are in\n${folder}`);
console.log(
  hasSpeeches
    ? 'Beside them are the vows, filmed by three cameras with a sound recorder, and a toast.'
    : 'Vows and a toast are missing: this FFmpeg has no voices (libflite).',
);
