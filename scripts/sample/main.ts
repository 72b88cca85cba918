import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { makeSpeeches } from './speeches.ts';
import { makeWedding } from './wedding.ts';

const folder = resolve(process.argv[2] ?? join(homedir(), 'Tovix sample wedding'));
console.log('Filming a small wedding…');
const [{ clips, songs }, hasSpeeches] = await Promise.all([
  makeWedding(folder, (done, all) => {
    if (process.stdout.isTTY)
      process.stdout.write(`\r${done} of ${all} clips${done < all ? '' : '\n'}`);
  }),
  makeSpeeches(folder),
]);
console.log(`${clips.length} clips and ${songs.length} songs are in\n${folder}`);
console.log(
  hasSpeeches
    ? 'Beside them are the vows, filmed by three cameras with a sound recorder, and a toast.'
    : 'Vows and a toast are missing: this FFmpeg has no voices (libflite).',
);
