import { createStore, type StoreApi } from 'zustand/vanilla';
import type { BoardRow } from '../../../common/films/review.ts';
import { desktopBridge } from '../../bridge.ts';
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import type { ShotFeedbackJob, ShotFeedbackQueue } from '../../film/queues/shot-feedback-queue.ts';
import type { FilmStore } from '../../film/saving.ts';
import { isReplaced } from '../../media/replaced-files.ts';
import { weddingDateText } from '../../projects/library/wedding-date.ts';
import type { Keeper } from '../../projects/storage/kept-value.ts';
import { isMaintainer } from '../../service/maintainer.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { buildShotFeedbackPair, shotFeedbackKey } from '../model/shot-feedback-pair.ts';
import type { ShownFilmStore } from '../shown-film.ts';

/** A shot of the board with where it is seen. */
export interface MarkableShot {
  row: BoardRow;
  sectionId: string;
  /** The proposal's shot that it stands for, or could. */
  primaryRank: number;
}

/** Shots that the editor finds bad: the service learns from each, beside a good one. */
export interface ShotMarks {
  marked: StoreApi<ReadonlySet<string>>;
  /** What the service got of a shot is withdrawn with its mark. */
  toggle(shot: MarkableShot): void;
  /** Shows the marks of the film on the board, until the returned function is called. */
  follow(): () => void;
}

interface Parts {
  film: FilmStore;
  shown: ShownFilmStore;
  keeper: Pick<Keeper, 'keep'>;
  queue: ShotFeedbackQueue;
}

const NO_MARKS: ReadonlySet<string> = new Set();

const marksOf = (stored: string[] | null): ReadonlySet<string> =>
  Array.isArray(stored) ? new Set(stored) : NO_MARKS;

export const createShotMarks = ({ film, shown, keeper, queue }: Parts): ShotMarks => {
  const marked = createStore<ReadonlySet<string>>(() => NO_MARKS);
  /** How often each shot was marked or unmarked: only what was asked last counts. */
  const turns = new Map<string, number>();
  const loads = createRuns();

  const kept = (job: string | null) =>
    keeper.keep<string[]>(`tovix.veloran.shotFeedback.v1:${job ?? 'local'}`);

  const sync = (job: ShotFeedbackJob): void => {
    queue
      .syncShotFeedbackPair(job)
      .catch((error) => console.warn('[veloran] shot feedback sync deferred', error));
  };

  const teach = async (shot: MarkableShot, feedbackKey: string, turn: number): Promise<void> => {
    const { cloudJobId: jobId, weddingDate } = film.getState();
    const { entries, source, clusters } = shown.getState();
    const section = clusters.find(({ id }) => id === shot.sectionId);
    const enabled = marked.getState().has(feedbackKey);
    const pair = buildShotFeedbackPair({
      ...shot,
      targetPrimaryRank: shot.primaryRank,
      entries,
      files: source.files,
      marks: marked.getState(),
    });
    const shots = pair ? [pair.bad, pair.good] : [];
    // A mark is taken back whatever other shots there are by now, or another wedding's in their places.
    if (enabled && (!pair || shots.some(({ file }) => isReplaced(file)))) return;
    const metadata = {
      feedbackKey,
      projectName: (weddingDate && weddingDateText(weddingDate)) || jobId || 'Local project',
      sectionId: shot.sectionId || 'unsorted',
      sectionName: section ? sectionDisplayLabel(section) : shot.sectionId || 'Unsorted',
    };
    const reply = await desktopBridge()?.saveShotFeedbackPair({
      ...metadata,
      ...pair,
      boardIdentity: jobId ?? 'local',
      keepLocalCopy: isMaintainer(),
      enabled,
    });
    if (turns.get(`${jobId} ${feedbackKey}`) !== turn || !jobId || !reply?.pairId) return;
    const address = { jobId, pairId: reply.pairId };
    if (!enabled) return sync(queue.queueShotFeedbackRevoke(address));
    if (!reply.ok || reply.removed) return;
    const { bad: badPath, good: goodPath } = reply;
    sync(queue.queueShotFeedbackUpload({ ...address, badPath, goodPath, metadata }));
  };

  return {
    marked,

    toggle: (shot) => {
      const { cloudJobId: job } = film.getState();
      loads.drop();
      // Those of before may not be shown yet.
      const next = new Set(marksOf(kept(job).get()));
      const key = shotFeedbackKey(shot.row, next);
      if (!next.delete(key)) next.add(key);
      marked.setState(next, true);
      kept(job).set([...next]);
      const turn = (turns.get(`${job} ${key}`) ?? 0) + 1;
      turns.set(`${job} ${key}`, turn);
      teach(shot, key, turn).catch((error) =>
        console.warn('[veloran] shot feedback render failed', error),
      );
    },

    follow: () => {
      const load = async () => {
        const still = loads.begin();
        const { cloudJobId, review } = film.getState();
        marked.setState(NO_MARKS, true);
        const stored = review && (await kept(cloudJobId).load());
        if (still()) marked.setState(marksOf(stored), true);
      };
      void load();
      return film.subscribe((now, before) => {
        if (now.cloudJobId !== before.cloudJobId || now.review !== before.review) void load();
      });
    },
  };
};
