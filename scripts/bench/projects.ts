import {
  closeSync,
  fsyncSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createProjectDiskStore, ownerFolder } from '../../backend/projects/project-disk-store.ts';
import { hashOf } from '../../backend/projects/stored-state.ts';
import type { ProjectRecord } from '../../common/projects/records.ts';

const OWNER = 'usr_bench';
const FLOW = `tovix.veloran.flow.v2.${OWNER}`;

/** A flow as a big wedding leaves it: footage, the review's shots and rendered rounds. */
const makeFlow = (bytes: number) => {
  const clip = (index: number) => ({
    path: `/Volumes/Wedding/12.08.2023/Camera A/C${index}.MP4`,
    name: `C${index}.MP4`,
    duration: 12.48,
    tag: 'party',
    taggedAt: 1_700_000_000_000 + index,
    tagTouched: true,
    moments: [5, 10],
  });
  const count = Math.ceil(bytes / JSON.stringify(clip(10_000)).length);
  return {
    projectId: 'proj_bench',
    cloudJobId: 'job_bench',
    songs: [{ path: '/Music/song.mp3' }],
    files: Array.from({ length: count }, (_none, index) => clip(index)),
    review: { tovix_edit: {} },
    drafts: [{ round: 1 }],
  };
};

/** Both sides take turns, so that whatever else the machine does slows both. */
const compare = (turns: number, ours: (turn: number) => void, bare: (turn: number) => void) => {
  const time = (run: (turn: number) => void, turn: number) => {
    const start = performance.now();
    run(turn);
    return performance.now() - start;
  };
  const times = Array.from({ length: turns }, (_none, turn) => [
    time(ours, turn),
    time(bare, turn),
  ]);
  const median = (side: 0 | 1) =>
    times.map((pair) => pair[side] ?? 0).sort((a, b) => a - b)[turns >> 1] ?? 0;
  const [our, base] = [median(0), median(1)];
  return { ratio: our / base, detail: `${our.toFixed(2)} ms against ${base.toFixed(2)} ms` };
};

const writeAndFlush = (file: string, text: string): void => {
  const handle = openSync(file, 'w', 0o600);
  writeFileSync(handle, text);
  fsyncSync(handle);
  closeSync(handle);
};

export const rows = async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tovix-bench-'));
  const open = (name: string) =>
    createProjectDiskStore(join(folder, name), OWNER, join(folder, 'legacy'));
  const bareFolder = join(folder, 'bare');
  mkdirSync(bareFolder);
  try {
    const flow = makeFlow(5_000_000);
    const project = (turn: number): ProjectRecord => ({
      id: 'proj_bench',
      savedAt: turn,
      flow: { ...flow, stepIndex: turn },
    });
    const store = open('saves');
    const texts = Array.from({ length: 15 }, (_none, turn) => JSON.stringify(project(turn)));
    store.run({ op: 'save', project: project(-1) });
    const saving = compare(
      15,
      (turn) => store.run({ op: 'save', project: project(turn) }),
      (turn) => writeAndFlush(join(bareFolder, `${turn}.json`), texts[turn] ?? ''),
    );

    const many = open('many');
    for (let index = 0; index < 1000; index++) {
      many.run({
        op: 'save',
        project: { ...project(index), id: `proj_${index}`, flow: { files: [] } },
      });
    }
    const index = join(ownerFolder(join(folder, 'many'), OWNER), 'index.json');
    const opening = compare(
      41,
      () => open('many').run({ op: 'list' }),
      () => JSON.parse(readFileSync(index, 'utf8')),
    );

    const value = JSON.stringify(makeFlow(2_000_000));
    store.run({ op: 'write', key: FLOW, value });
    const state = join(ownerFolder(join(folder, 'saves'), OWNER), 'state', `${hashOf(FLOW)}.json`);
    const reading = compare(
      41,
      () => store.run({ op: 'read', key: FLOW }),
      () => readFileSync(state, 'utf8'),
    );

    return [
      { name: 'Saving a 5 MB project / writing and flushing its bytes', goal: 4, ...saving },
      { name: 'Opening 1,000 projects / reading their index', goal: 3, ...opening },
      { name: 'Reading a 2 MB flow / reading its file', goal: 1.5, ...reading },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
};
