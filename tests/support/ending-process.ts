import { openProjectDisk } from '../../backend/projects/project-disk-thread.ts';

/** Asks a folder's store for something, and ends without waiting for the answer. */

const [folder = '', lastWritesMs, request = ''] = process.argv.slice(2);
const ask = openProjectDisk(folder, Number(lastWritesMs));
void ask({ ownerId: 'usr_a', request: JSON.parse(request), page: 1, isBlocking: false });
process.exit();
