/*
 * Sets three operations of the project store against the plain file work beneath them: reading a
 * flow, opening a store of a thousand projects, and saving a large project. Each has a subfolder
 * of its own, so no store sees another's files. What has to exist beforehand is written before the
 * timing starts, and the turns then go to the store and to the bare file access.
 */
import {
  closeSync,
  fsyncSync,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { hashOf } from '../../backend/files/hash-of.ts';
import { createProjectDiskStore, ownerFolder } from '../../backend/projects/project-disk-store.ts';
import type { ProjectRecord } from '../../common/projects/highlights-project.ts';
import { median, type Row, timed, timedInTurns } from './rows.ts';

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
  // One clip is about 169 characters of JSON, so 5 MB takes roughly 29,600 of them. The rest of
  // the flow is too small to matter.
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

/**
 * Leaves the name and the goal to the caller, which spreads the two fields into its row.
 */
const compare = async (
  turns: number,
  own: (turn: number) => unknown,
  bare: (turn: number) => unknown,
): Promise<Pick<Row, 'ratio' | 'detail'>> => {
  const times = await timedInTurns(turns, own, bare);
  const [ownTime, bareTime] = [median(times.own), median(times.bare)];
  return {
    ratio: ownTime / bareTime,
    detail: `${ownTime.toFixed(1)} ms against ${bareTime.toFixed(1)} ms`,
  };
};

const writeAndFlush = (file: string, bytes: Buffer): void => {
  const handle = openSync(file, 'w', 0o600);
  writeFileSync(handle, bytes);
  // Without the flush, the time would show a copy into the system's memory and not a write to the
  // disk.
  fsyncSync(handle);
  closeSync(handle);
};

const storeIn = (folder: string) => {
  // Every call makes a new store over the same folder, which lets the opening itself be timed.
  const open = () => createProjectDiskStore(folder, OWNER, join(folder, 'legacy'));
  return { open, inside: (...path: string[]) => join(ownerFolder(folder, OWNER), ...path) };
};

const makeProject = (flow: ProjectRecord['flow'], turn: number): ProjectRecord => ({
  id: `proj_${(FIRST_SAVE + turn).toString(36)}`,
  name: '12.08.2023',
  savedAt: FIRST_SAVE + turn,
  createdAt: FIRST_SAVE,
  flow,
});

const saving = async (folder: string): Promise<Row> => {
  const store = storeIn(folder).open();
  const flow = makeFlow(5_000_000);
  const project = (turn: number) => ({
    ...makeProject({ ...flow, stepIndex: turn }, turn),
    id: 'proj_large',
  });
  // Made once, outside the timing, so that the bare side is charged for writing alone.
  const bytes = Buffer.from(JSON.stringify(project(0)));
  const bare = (turn: number) => join(folder, `bare-${turn}`);
  // Gives the first timed save an earlier state to follow, as the later ones have. It also has to
  // precede the bare writes, which create files but not the folder they lie in.
  store.run({ op: 'save', project: project(-1) });
  const { ratio, detail } = await compare(
    15,
    (turn) => store.run({ op: 'save', project: project(turn) }),
    (turn) => writeAndFlush(bare(turn), bytes),
  );
  const plain: number[] = [];
  for (let turn = 0; turn < 9; turn++) {
    // Here the JSON is made within the timed part, which shows how much of a save goes into that
    // alone.
    const make = () => Buffer.from(JSON.stringify(project(turn)));
    plain.push(await timed(() => writeAndFlush(bare(turn), make())));
  }
  return {
    name: 'saving a 5 MB project, backup and history included, against writing its bytes',
    goal: { atMost: 4 },
    ratio,
    detail: `${detail}; ${median(plain).toFixed(1)} ms with the making of the bytes`,
  };
};

const opening = async (folder: string): Promise<Row> => {
  const { open, inside } = storeIn(folder);
  const flow = { cloudJobId: 'job_4f1c2a9be07d4c55', files: [] };
  const list = Array.from({ length: 1000 }, (_none, index) => makeProject(flow, index));
  // All the projects go in as one stored list and in one call, which is not timed.
  open().run({ op: 'migrate', entries: [['tovix.veloran.projects.v1', JSON.stringify(list)]] });
  return {
    name: 'opening a store of 1,000 projects against reading its index',
    goal: { atMost: 5 },
    ...(await compare(
      41,
      () => open().run({ op: 'list' }),
      () => JSON.parse(readFileSync(inside('index.json'), 'utf8')),
    )),
  };
};

const reading = async (folder: string): Promise<Row> => {
  const { open, inside } = storeIn(folder);
  const store = open();
  // Written first, so that both sides read the same flow: the store by its key, the bare side from
  // the file named after the key's hash.
  store.run({ op: 'write', key: FLOW, value: JSON.stringify(makeFlow(1_000_000)) });
  return {
    name: 'the blocking read of a 1 MB flow against reading its file',
    goal: { atMost: 1.5 },
    ...(await compare(
      41,
      () => store.run({ op: 'read', key: FLOW }),
      () => readFileSync(inside('state', `${hashOf(FLOW)}.json`), 'utf8'),
    )),
  };
};

export async function* rows(): AsyncGenerator<Row> {
  const folder = mkdtempSync(join(tmpdir(), 'tovix-bench-'));
  try {
    yield await reading(join(folder, 'reading'));
    yield await opening(join(folder, 'opening'));
    yield await saving(join(folder, 'saving'));
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
