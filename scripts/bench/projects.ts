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
import { median, type Row, timed } from './rows.ts';

const OWNER = 'usr_bench';
const FLOW = `tovix.veloran.flow.v2.${OWNER}`;
const FIRST_SAVE = 1_700_000_000_000;

/** A flow as a wedding leaves it, grown through its footage to a size in bytes. */
const makeFlow = (size: number) => {
  const clip = (index: number) => ({
    path: `/Volumes/Wedding/12.08.2023/Camera A/C${index}.MP4`,
    name: `C${index}.MP4`,
    duration: 12.48,
    tag: 'party',
    taggedAt: FIRST_SAVE + index,
    tagTouched: true,
    moments: [5, 10],
  });
  const count = Math.ceil(size / JSON.stringify(clip(10_000)).length);
  return {
    projectId: 'proj_bench',
    cloudJobId: 'job_4f1c2a9be07d4c55',
    songs: [{ path: '/Music/song.mp3' }],
    files: Array.from({ length: count }, (_none, index) => clip(index)),
    review: { tovix_edit: {} },
    drafts: [{ round: 1 }],
  };
};

/** Both sides take turns, so that whatever else the machine does slows both. */
const compare = async (
  turns: number,
  own: (turn: number) => unknown,
  bare: (turn: number) => unknown,
): Promise<Pick<Row, 'ratio' | 'detail'>> => {
  const times: [own: number, bare: number][] = [];
  for (let turn = 0; turn < turns; turn++) {
    times.push([await timed(() => own(turn)), await timed(() => bare(turn))]);
  }
  const [ownTime, bareTime] = [median(times.map(([time]) => time)), median(times.map((t) => t[1]))];
  return {
    ratio: ownTime / bareTime,
    detail: `${ownTime.toFixed(1)} ms against ${bareTime.toFixed(1)} ms`,
  };
};

const writeAndFlush = (file: string, bytes: Buffer): void => {
  const handle = openSync(file, 'w', 0o600);
  writeFileSync(handle, bytes);
  fsyncSync(handle);
  closeSync(handle);
};

export const rows = async (): Promise<Row[]> => {
  const folder = mkdtempSync(join(tmpdir(), 'tovix-bench-'));
  const open = (name: string) =>
    createProjectDiskStore(join(folder, name), OWNER, join(folder, 'legacy'));
  const inside = (name: string, ...path: string[]) =>
    join(ownerFolder(join(folder, name), OWNER), ...path);
  mkdirSync(join(folder, 'bare'));
  try {
    const store = open('large');
    const flow = makeFlow(5_000_000);
    const project = (turn: number): ProjectRecord => ({
      id: 'proj_bench',
      name: '12.08.2023',
      savedAt: FIRST_SAVE + turn,
      createdAt: FIRST_SAVE,
      flow: { ...flow, stepIndex: turn },
    });
    const bytes = Buffer.from(JSON.stringify(project(0)));
    store.run({ op: 'save', project: project(-1) });
    const saving = await compare(
      15,
      (turn) => store.run({ op: 'save', project: project(turn) }),
      (turn) => writeAndFlush(join(folder, 'bare', `${turn}.json`), bytes),
    );

    const plain: number[] = [];
    for (let turn = 0; turn < 9; turn++) {
      const make = () => Buffer.from(JSON.stringify(project(turn)));
      plain.push(await timed(() => writeAndFlush(join(folder, 'bare', `plain-${turn}`), make())));
    }

    const list = Array.from({ length: 1000 }, (_none, index) => ({
      ...project(index),
      id: `proj_${(FIRST_SAVE + index).toString(36)}`,
      flow: { cloudJobId: flow.cloudJobId, files: [] },
    }));
    const entries: [string, string][] = [['tovix.veloran.projects.v1', JSON.stringify(list)]];
    open('many').run({ op: 'migrate', entries });
    const opening = await compare(
      41,
      () => open('many').run({ op: 'list' }),
      () => JSON.parse(readFileSync(inside('many', 'index.json'), 'utf8')),
    );

    store.run({ op: 'write', key: FLOW, value: JSON.stringify(makeFlow(1_000_000)) });
    const reading = await compare(
      41,
      () => store.run({ op: 'read', key: FLOW }),
      () => readFileSync(inside('large', 'state', `${hashOf(FLOW)}.json`), 'utf8'),
    );

    return [
      {
        name: 'saving a 5 MB project, backup and history included, against writing its bytes',
        goal: { atMost: 4 },
        ratio: saving.ratio,
        detail: `${saving.detail}; ${median(plain).toFixed(1)} ms with the making of the bytes`,
      },
      {
        name: 'opening a store of 1,000 projects against reading its index',
        goal: { atMost: 3 },
        ...opening,
      },
      {
        name: 'the blocking read of a 1 MB flow against reading its file',
        goal: { atMost: 1.5 },
        ...reading,
      },
    ];
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
};
