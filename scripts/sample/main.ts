import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { makeWedding } from './wedding.ts';

const folder = resolve(process.argv[2] ?? join(homedir(), 'Tovix sample wedding'));
console.log('Filming a small wedding…');
const { clips, songs } = await makeWedding(folder, (done, all) => {
  if (process.stdout.isTTY)
    process.stdout.write(`\r${done} of ${all} clips${done < all ? '' : '\n'}`);
});
console.log(`${clips.length} clips and ${songs.length} songs are in\n${folder}`);
