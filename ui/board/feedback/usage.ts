/*
 * Keeps a usage tracker open while the film has a job and a proposal and somebody was signed in
 * when it began, and feeds it with what changes. Following subscribes to the film, its first round
 * and the window, and all of them report through the one current tracker. That tracker is replaced
 * when the job, the project or the presence of a proposal changes. Events that come while there is
 * none are dropped. Stopping takes the listeners off before it ends the session.
 */
import type { FlowState } from '../../../common/films/flow.ts';
import type { FirstRound } from '../../film/first-round.ts';
import { stepOf } from '../../film/model/steps.ts';
import type { UsageQueue } from '../../film/queues/usage-queue.ts';
import type { FilmStore } from '../../film/saving.ts';
import { isAuthenticated } from '../../service/session.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { createBoardUsageTracker, type UsageTracker } from './usage-tracker.ts';

/** Tells the service how a film that has a proposal is worked on. */
export interface Usage {
  /** Nothing happens while there is no proposal. */
  track: UsageTracker['track'];
  /** Watches the film and its page, until the returned function is called. */
  follow(): () => void;
}

interface Parts {
  film: FilmStore;
  firstRound: Pick<FirstRound, 'state'>;
  queue: UsageQueue;
  revision: () => number;
}

/** The same proposal, however its cut map is fitted to the music. */
const isSameWork = (now: FlowState, before: FlowState): boolean =>
  now.cloudJobId === before.cloudJobId &&
  now.projectId === before.projectId &&
  !now.review === !before.review;

/**
 * Only counts are told, not which shots. An edit that leaves them all alike may be a slider's,
 * which is what `tellChange` goes by.
 */
const changeOf = ({ boardEdits }: FlowState) => {
  const { added, removed, excluded, moved, order } = boardEdits;
  return {
    added: added?.length ?? 0,
    removed: removed?.length ?? 0,
    excluded: excluded?.length ?? 0,
    moved: Object.keys(moved ?? {}).length,
    ordered: order?.length ?? 0,
  };
};

/** Closer changes are moves of one slider, unless they are of shots. */
const ONE_CHANGE_MS = 300;

/**
 * An error event carries `error`, a rejected promise `reason`, which may be a plain value without
 * a message: a rejection with 'offline' is told as 'offline'.
 */
const faultOf = (event: Event): string => {
  const { error, reason, message } = event as Partial<ErrorEvent & PromiseRejectionEvent>;
  return String(error?.message || reason?.message || reason || message || 'unknown');
};

/** Faults of the page that one of its films has told; a full movie has several open. */
const toldFaults = new WeakSet<Event>();

export const createUsage = ({ film, firstRound, queue, revision }: Parts): Usage => {
  let tracker: UsageTracker | null = null;
  // Looks the tracker up at each call, so callers can keep this function while trackers come and
  // go.
  const track: Usage['track'] = (...event) => tracker?.track(...event);

  const viewStep = () => track('step_view', { stepIndex: film.getState().stepIndex });

  const begin = (): void => {
    // The old session ends before the checks, so it gets its last event even if no new one
    // follows.
    tracker?.dispose();
    tracker = null;
    const { cloudJobId: jobId, projectId, review, drafts } = film.getState();
    if (!jobId || !review || !isAuthenticated()) return;
    tracker = createBoardUsageTracker({
      jobId,
      projectId,
      // Asked anew for each event, as the step and the drafts change during a session.
      getStep: () => stepOf(film.getState()),
      getRoundCount: () => film.getState().drafts.length,
      queue,
    });
    track('board_session_start', { existingRounds: drafts.length, boardRevision: revision() });
    viewStep();
  };

  const followFilm = () => {
    let last = { at: 0, change: {} };
    const tellChange = (now: FlowState): void => {
      const next = { at: Date.now(), change: changeOf(now) };
      // Since `last` moves along with each change, a long drag stays one: edits at 0, 200 and 400
      // ms with equal counts give one event. A shot removed at 450 ms changes the counts and is
      // told at once.
      const isSlider = next.at - last.at < ONE_CHANGE_MS && deepEqual(next.change, last.change);
      last = next;
      if (!isSlider) track('board_change', next.change);
    };
    return film.subscribe((now, before) => {
      // A new session tells its own start and step, so the rest of this update is not told as
      // well.
      if (!isSameWork(now, before)) return begin();
      if (now.stepIndex !== before.stepIndex) viewStep();
      if (now.boardEdits !== before.boardEdits) tellChange(now);
    });
  };

  const followFirstRound = () =>
    firstRound.state.subscribe(({ status, attempt, error }, before) => {
      // Looked at before the status, which may change in the same update and would then be told in
      // place of the retry.
      if (attempt > before.attempt) track('round_render_retry', { initial: true }, 1);
      else if (status === before.status) return;
      else if (status === 'done') track('round_render_complete', { initial: true }, 1);
      else if (status === 'error')
        track('round_render_error', { initial: true, error: error || 'unknown' }, 1);
    });

  return {
    track,
    follow: () => {
      begin();
      const stops = [followFilm(), followFirstRound()];
      const listening = new AbortController();
      const { signal } = listening;
      const tellFault = (event: Event) => {
        // Without a tracker the fault is not marked, so another film that has one can still tell
        // it.
        if (!tracker || toldFaults.has(event)) return;
        toldFaults.add(event);
        track('client_error', { message: faultOf(event) });
      };
      window.addEventListener('error', tellFault, { signal });
      window.addEventListener('unhandledrejection', tellFault, { signal });
      // Sends what is pending without waiting for a new event to start the timer.
      window.addEventListener('online', () => void tracker?.flush(), { signal });
      window.addEventListener(
        'visibilitychange',
        () => {
          const { visibilityState: state } = document;
          // A hidden page may be closed without running again, so the pending events leave now.
          if (state === 'hidden') void tracker?.flush();
          else track('board_visibility', { state });
        },
        { signal },
      );
      return () => {
        listening.abort();
        for (const stop of stops) stop();
        tracker?.dispose();
        tracker = null;
      };
    },
  };
};
