import { writeSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { createProjectDiskStore } from '../../backend/projects/project-disk-store.ts';

/** Saves projects and page entries without a pause until it is killed, and tells each that is done. */

const [folder = '', first = '0'] = process.argv.slice(2);
const store = createProjectDiskStore(join(folder, 'store'), 'usr_a', join(folder, 'legacy'));

for (let revision = Number(first); ; revision++) {
  const place = revision % 5;
  const text = `${revision} `.repeat(20_000);
  if (place === 0) {
    store.run({ op: 'write', key: 'tovix.veloran.flow.v2', value: text });
  } else {
    const flow = { weddingDate: text, review: {}, drafts: [{ round: revision }] };
    store.run({ op: 'save', project: { id: `proj_${place}`, savedAt: revision, flow } });
  }
  writeSync(1, `${revision}\n`);
  await nextTurn();
}
