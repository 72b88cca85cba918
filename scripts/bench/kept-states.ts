/*
 * Estimates how much disk space the history of a project takes over a working day. A film is first
 * brought to thirty rounds, then an hour of changes is saved through the project store, one state
 * after another. The sizes of the history files are read from the disk, and that hour is
 * multiplied by eight. Film states are never altered in place: each change or round returns a new
 * one built on the last.
 */
import { mkdtempSync, readdirSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createProjectDiskStore, ownerFolder } from '../../backend/projects/project-disk-store.ts';
import type { BoardEdits } from '../../common/films/board-edits.ts';
import type { FlowState } from '../../common/films/flow.ts';
import { workspaceSnapshot } from '../../common/films/workspace-snapshot.ts';
import { until } from '../../tests/app/harness.ts';
import { filmWithStorage } from '../../tests/support/storage-film.ts';
import { filesByCloudName } from '../../ui/board/model/board-source.ts';
import { storageSessionFromReview } from '../../ui/board/model/storage/fill.ts';
import { restoreFilm } from '../../ui/film/record.ts';
import { storedFilm } from '../../ui/film/saved-film.ts';
import type { Row } from './rows.ts';

const OWNER = 'usr_bench';
const CLIPS = 400;
const HOURS = 8;
/** One every ten seconds. */
const CHANGES_AN_HOUR = 360;
const ROUNDS = 30;

const newFilm = (): FlowState => {
  const clips = Array.from(
    { length: CLIPS },
    (_, index) => `/Volumes/Wedding/20.06.2026/Camera A/C${1000 + index}.MP4`,
  );
  const sections = ['preparation', 'outdoor', 'reception', 'ceremony', 'party'];
  const film = restoreFilm(
    filmWithStorage('bench', { clips, seconds: 20, sections, shots: 24, moments: 200 }),
  );
  const brollSession = storageSessionFromReview(
    undefined,
    film.review,
    filesByCloudName(film.files.map((file) => ({ ...file, cloudName: file.name }))),
  );
  return { ...film, boardEdits: { ...film.boardEdits, brollSession } };
};

/** Another clip of Storage is chosen, and another shot slowed down. */
const changed = (film: FlowState, change: number): FlowState => {
  const { brollSession: session, shotSpeeds, ...edits } = film.boardEdits;
  const batch = session?.batch ?? [];
  // Picks the clip that moves to the end of the batch. With ten clips, change 3 gives 111 % 10, so
  // the clip at place 1 moves. An empty batch gives NaN here, and the slices below stay empty.
  const place = (change * 37) % batch.length;
  const boardEdits: BoardEdits = {
    ...edits,
    shotSpeeds: { ...shotSpeeds, [`C${1000 + (change % CLIPS)}.MP4@${change % 7}`]: 0.5 },
    brollSession: session && {
      ...session,
      batch: [
        ...batch.slice(0, place),
        ...batch.slice(place + 1),
        ...batch.slice(place, place + 1),
      ],
    },
  };
  return { ...film, boardEdits };
};

const withRound = (film: FlowState): FlowState => {
  const { drafts, boardEdits } = film;
  // Rounds count from 1, and each takes its picks from the first draft. Without a first draft the
  // round would have no picks.
  const round = drafts.length + 1;
  const picks = (drafts[0]?.picks ?? []).map((pick, index) => ({
    ...{ ...pick, slotIndex: index, name: `C${1000 + index}.MP4`, selectionRank: index },
    ...{ slotStart: index, slotEnd: index + 1, start: (index * round) % 17 },
  }));
  const boardWorkspace = workspaceSnapshot(boardEdits);
  const moviePath = `/home/editor/.config/Tovix/veloran-drafts/draft_${round}.mp4`;
  const made = { ...{ round, picks, moviePath, boardWorkspace }, total: 120, createdAt: '' };
  return { ...film, drafts: [...drafts, made] };
};

const MB = 1e6;

/** An hour at the day's end: the more rounds a film has, the more room each of its states takes. */
const keptStates = async (folder: string): Promise<Row> => {
  let film = newFilm();
  // A change comes before each round, so that the board snapshots differ from one another.
  while (film.drafts.length < ROUNDS) film = withRound(changed(film, film.drafts.length));
  const store = createProjectDiskStore(folder, OWNER, join(folder, 'legacy'));
  const owned = ownerFolder(folder, OWNER);
  const history = join(owned, 'project-history', film.projectId);
  // Reads the folder anew at each call, since the store changes its files between the calls.
  const sizesOf = (ending: string) =>
    readdirSync(history)
      .filter((name) => name.endsWith(ending))
      .map((name) => statSync(join(history, name)).size);

  for (let change = 1; change <= CHANGES_AN_HOUR; change++) {
    film = changed(film, change);
    // The number of the change stands in for the time, so each save is later than the one before.
    const project = { id: film.projectId, savedAt: change, flow: storedFilm(film) };
    store.run({ op: 'save', project });
    // Every twentieth save waits until a single .json file is left. Since 360 is a multiple of 20,
    // the last save is waited for too, and the sizes below are not taken halfway through the
    // packing.
    if (change % 20 === 0) await until(() => sizesOf('.json').length === 1, 'packed states');
  }
  const [newest = 0] = sizesOf('.json');
  const hour = [...sizesOf('.br'), ...sizesOf('.bak')].reduce((sum, size) => sum + size, 0);
  return {
    name: `megabytes of kept states after ${HOURS} hours of changes to a film of ${CLIPS} clips`,
    // The newest state, and the one with the last round, have files of their own.
    ratio: (hour * HOURS + 2 * newest) / MB,
    goal: { atMost: 50 },
    detail: `${(hour / MB).toFixed(1)} MB an hour; the newest has ${(newest / MB).toFixed(1)} MB with its ${ROUNDS} rounds`,
  };
};

export async function* rows(): AsyncGenerator<Row> {
  const folder = mkdtempSync(join(tmpdir(), 'tovix-bench-'));
  try {
    yield await keptStates(folder);
  } finally {
    // Removal is tried again when the system reports a file as busy or a folder as not yet empty.
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}
