/*
 * Takes a film's footage through its scan: stills are sent to the service, its answers polled, and
 * the result kept as groups of doubles and a quality review. The session in the film's state is
 * the one record of where this stands; ensureDupScan claims it, run moves it from preparing to
 * waiting, and followSession starts polling or retry handling whenever it becomes another run.
 * Work that comes back from an await compares the session with the one it began with, so that an
 * overtaken scan changes nothing. Failures are kept in the session instead of thrown.
 */
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import type { Review } from '../../../common/films/review.ts';
import { withNotes } from '../../../common/media/source.ts';
import { groupsFromScanShots } from '../../film/model/duplicate-groups.ts';
import { buildQualityReview, upToFileEnds } from '../../film/model/quality-review.ts';
import { footageSignature, isDupScanComplete } from '../../film/model/scan-records.ts';
import {
  addScanId,
  claimDupScan,
  completeDupScan,
  dupScanRetryDelay,
  failScan,
  type ScanFailure,
  scanTimeLeft,
} from '../../film/model/scan-session.ts';
import type { FilmStore } from '../../film/saving.ts';
import { isMadeOfOthers } from '../../media/made-of-others.ts';
import { cloudFileName } from '../../projects/uploads/cloud-names.ts';
import { createOutageEnds } from '../../service/outage.ts';
import type { Footage } from '../footage/footage.ts';
import { followRetries } from './retries.ts';
import { type FinishedScan, pollFootageScan } from './scan-client.ts';
import type { FootageScan } from './scans.ts';
import { type SentScan, sendScan, sentScan } from './sent-scans.ts';

const POLL_EVERY_MS = 10_000;
/** Of a scan, the way to the service; the rest is the service's own work. */
const SENDING = 0.8;

/**
 * A size or time that is missing or 0 on either side proves no difference, so older records
 * without them still match.
 */
const isOther = (one: number | undefined, other: number | undefined): boolean =>
  !!one && !!other && one !== other;

/** The review was made of all the footage that is there now. */
export const initialScanMatchesFiles = (review: Review | null, files: FootageFile[]): boolean => {
  if (!review?.selections?.length || files.length === 0) return false;
  const sources = new Map(review.sources?.map((source) => [source.file, source]));
  return files.every((file) => {
    const source = sources.get(cloudFileName(file));
    return (
      source !== undefined &&
      !isOther(source.size, file.size) &&
      !isOther(source.lastModified, file.lastModified)
    );
  });
};

/** The same run of the same footage, whatever it has found meanwhile. */
const isSameRun = (one: DupScanSession, other: DupScanSession): boolean =>
  one.status === other.status &&
  one.signature === other.signature &&
  one.startedAt === other.startedAt;

interface Parts {
  film: FilmStore;
  footage: Footage;
  /** A finished scan of the same footage in another film. */
  findReusable: (files: FootageFile[]) => Promise<DupScanSession | null>;
}

/** Finds doubles and usable moments in the footage, while the editor goes on working. */
export const createFootageScan = (parts: Parts): FootageScan => {
  const outageEnds = createOutageEnds();
  const { film, footage } = parts;
  const progress: FootageScan['progress'] = createStore(() => ({ share: 0 }));

  // The share never falls through here; run sets it back to 0 directly when another scan begins.
  const raiseProgress = (share: number): void =>
    progress.setState((shown) => ({ share: Math.max(shown.share, share) }));

  // Subscribers are told before this returns, so followSession has already reacted to the new
  // session when the caller goes on.
  const keep = (dupScan: DupScanSession): DupScanSession => {
    film.setState({ dupScan });
    return dupScan;
  };

  // It fails whatever session the film holds at this moment, so callers that have awaited
  // something must first make sure that it is still theirs.
  const fail = (failure: ScanFailure) =>
    keep(failScan(film.getState().dupScan, failure, Date.now()));

  const run = async (claimed: DupScanSession, scan: SentScan): Promise<void> => {
    // New scan ids do not make it another run, since status, signature and start stay the same. A
    // newer claim, or the step to waiting, does.
    const isCurrent = () => isSameRun(film.getState().dupScan, claimed);
    const tell = (): void => {
      if (!isCurrent()) return;
      const { share, scanIds } = scan.progress.getState();
      const { dupScan } = film.getState();
      const known = scanIds.reduce(addScanId, dupScan);
      // Written only when an id was added, so that the film's state does not change with each
      // small step of the upload.
      if (known.scanIds?.length !== dupScan.scanIds?.length) keep(known);
      raiseProgress(SENDING * share);
    };
    progress.setState({ share: 0 });
    // Called once before subscribing, because a scan that is taken up may already have ids and a
    // share to show.
    tell();
    const stop = scan.progress.subscribe(tell);
    const started = await scan.started;
    stop();
    // Has to come before leaveOut below, or an overtaken scan would remove clips from a film that
    // has moved on.
    if (!isCurrent()) return;
    if ('scanIds' in started && started.scanIds.length > 0) {
      const { made } = film.getState();
      // A film that is made of them is not to lose them.
      if (made?.files.some(({ path }) => started.unreadable.includes(path)))
        return void fail({ reason: 'start_failed', detail: 'Unable to read footage' });
      // Leaving files out comes first, and the session is read again after it, so that changes
      // made on the way are not overwritten. The new status makes followSession begin to poll, and
      // the new start gives the waiting its full time.
      footage.leaveOut(started.unreadable);
      keep({
        ...film.getState().dupScan,
        status: 'waiting',
        startedAt: Date.now(),
        scanIds: started.scanIds,
        plan: started.plan.map(({ id, name, path, bytes, ts, isLong, start, end }) => ({
          id,
          name,
          path,
          bytes,
          ts,
          isLong,
          start,
          end,
        })),
        reason: null,
      });
      return;
    }
    const detail = 'error' in started ? started.error : null;
    fail({ reason: 'disabled' in started ? 'disabled' : 'start_failed', detail });
  };

  /** Null when there is none, or none that fits the footage once it is found. */
  const findReusable = async (): Promise<DupScanSession | null> => {
    // A failed search counts as nothing found. The files are read again afterwards, as they may
    // have changed during it.
    const reusable = await parts.findReusable(film.getState().files).catch(() => null);
    return isDupScanComplete(reusable, film.getState().files) ? reusable : null;
  };

  const hasReview = ({ dupScan, files }: Pick<FlowState, 'dupScan' | 'files'>) =>
    isDupScanComplete(dupScan, files, true);

  /** The next wedding's clips may lie where those lay that were looked at, and be called alike. */
  const forgetOthers = async (): Promise<void> => {
    const { dupScan, files } = film.getState();
    const paths = new Set(files.map(({ path }) => path));
    // Keyed by path, so a clip with several units in the plan is asked about once; clips no longer
    // in the film are passed over.
    const seen = new Map(
      dupScan.plan?.flatMap(({ path = '', bytes }) =>
        paths.has(path) ? [[path, { path, bytes }]] : [],
      ),
    );
    const isOfOthers = await isMadeOfOthers([...seen.values()], (asked) => withNotes(asked, files));
    // Compared by identity: if anything was written to the session during the check, the verdict
    // was about an older one and is dropped.
    if (isOfOthers && film.getState().dupScan === dupScan) keep({ ...dupScan, status: 'idle' });
  };

  // Looks for a result that can serve before it claims the session and sends anything. A retry
  // skips that search. Returns the session as soon as the sending has begun, not when the scan is
  // done.
  const ensureDupScan: FootageScan['ensureDupScan'] = async (start = {}) => {
    const { retry = false, automatic = false, navigation = false } = start;
    // Must precede the checks below, which would take a finished scan of other clips at the same
    // paths for this film's own.
    await forgetOthers();
    const { review, files } = film.getState();
    if (!retry) {
      if (navigation && initialScanMatchesFiles(review, files)) return film.getState().dupScan;
      if (hasReview(film.getState())) return film.getState().dupScan;
      const reusable = await findReusable();
      // Clips may have been added while the search ran, so the scan found is checked against the
      // present files.
      const current = film.getState().files;
      if (reusable && hasReview({ dupScan: reusable, files: current })) return keep(reusable);
    }
    if (!(await footage.confirm({ automatic }))) return film.getState().dupScan;
    const state = film.getState();
    const before = state.dupScan;
    // A finished scan that lacks a review or does not fit the files is offered as idle, so that
    // its being done does not stand in the way of a new claim.
    const session: DupScanSession =
      before.status === 'done' && !hasReview(state) ? { ...before, status: 'idle' } : before;
    const claim = claimDupScan(session, {
      signature: footageSignature(state.files),
      now: Date.now(),
      retry,
      automatic,
    });
    // When the claim is refused and changes nothing, the original session is returned and the idle
    // copy above is never stored.
    if (!claim.claimed) return claim.session === session ? before : keep(claim.session);
    const { projectId, sections } = state;
    const claimed = keep({ ...claim.session, scanProjectId: projectId });
    const order = { files: state.files, projectId, sections, previousScan: before };
    // The claim is stored before this call because run compares the film's session with it. The
    // order carries the earlier session, whose scans are being replaced.
    void run(claimed, sendScan(order));
    return claimed;
  };

  /** A film that was left while its footage went up goes on with that. */
  const takeUp = (): void => {
    const { dupScan, projectId } = film.getState();
    const scan = sentScan(projectId, dupScan.signature);
    if (!scan || dupScan.reason !== 'interrupted') return;
    // A fresh start makes this a run of its own, which run can tell from the one before.
    const startedAt = Date.now();
    const own = { status: 'preparing', reason: null, autoRetries: 0, startedAt } as const;
    void run(keep({ ...dupScan, ...own }), scan);
  };

  /** An answer that does not fit what was asked is none. */
  const settle = (dupScan: DupScanSession, result: FinishedScan): void => {
    const { plan = [] } = dupScan;
    // Groups or ratings that do not fit the plan throw in here, and the session then fails like a
    // scan that failed at the service.
    try {
      const { file_groups, moment_groups } = groupsFromScanShots(result.groups, plan);
      const review = buildQualityReview(result.quality, plan, result.groups);
      const qualityReview = upToFileEnds(review, film.getState().files);
      const found = { fileGroups: file_groups, momentGroups: moment_groups, qualityReview };
      keep(completeDupScan(dupScan, found, Date.now()));
    } catch {
      fail({ reason: 'scan_failed' });
    }
  };

  /** Asks for the results of a waiting session until it is another one. */
  const followWaiting = (session: DupScanSession): (() => void) => {
    // Cleared when the session becomes another run or the film is closed; it covers the reply that
    // is under way and that no clearTimeout can stop.
    let isFollowed = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const left = () => scanTimeLeft(session, Date.now());
    // Set to what is left and not to the full time, so a reopened film waits no longer than it
    // would have without the break.
    const deadline = setTimeout(() => fail({ reason: 'timeout' }), left());
    const look = async (): Promise<void> => {
      const ids = session.scanIds ?? [];
      const result = await pollFootageScan(ids);
      // With no time left the reply is dropped, and the deadline timer settles the session.
      if (!isFollowed || left() === 0) return;
      if (result.status === 'pending') {
        // With two of five scans answered this gives 0.8 + 0.2 * 2 / 5 = 0.88.
        raiseProgress(SENDING + ((1 - SENDING) * result.answered) / ids.length);
        // Set after a reply has come, so a slow service never has two of these questions open at
        // once.
        timer = setTimeout(look, POLL_EVERY_MS);
      } else if (result.status === 'done') settle(film.getState().dupScan, result);
      else fail({ reason: 'scan_failed' });
    };
    if (session.scanIds?.length) void look();
    return () => {
      isFollowed = false;
      clearTimeout(timer);
      clearTimeout(deadline);
    };
  };

  /** A check that failed for want of the service has its retries again once that answers. */
  const followFailed = (failed: DupScanSession): (() => void) => {
    let isFollowed = true;
    const signature = footageSignature(film.getState().files);
    // Failures in reaching the service, as against a scan that it judged or refused.
    const isLost = failed.reason === 'start_failed' || failed.reason === 'timeout';
    const goOn = async (): Promise<void> => {
      if (!(await outageEnds(() => isFollowed, failed.startedAt ?? 0))) return;
      // Status, signature and start stay as they were, so followSession sees the same run and does
      // not begin to follow it anew; the retries become available again.
      keep({ ...film.getState().dupScan, autoRetries: 0 });
    };
    // While a retry is still due there is nothing to wait for; this begins once dupScanRetryDelay
    // gives none.
    if (isLost && dupScanRetryDelay(failed, signature) === null) void goOn();
    return () => {
      isFollowed = false;
    };
  };

  /** A film that was left while its footage was scanned may find the results in another one. */
  const reuse = async (): Promise<void> => {
    const { dupScan, files } = film.getState();
    if (files.length === 0 || isDupScanComplete(dupScan, files)) return;
    const reusable = await findReusable();
    // A scan that was begun or went on during the search is not replaced by the one found.
    if (reusable && isSameRun(film.getState().dupScan, dupScan)) keep(reusable);
  };

  // A point in time and not a delay: a failure at 10 000 with a delay of 3000 is due at 13 000,
  // and is overdue at once if the footage comes back later than that.
  const dueAt = (): number | null => {
    const { dupScan, files } = film.getState();
    const delay = dupScanRetryDelay(dupScan, footageSignature(files));
    if (delay === null || files.length === 0) return null;
    return (dupScan.completedAt ?? 0) + delay;
  };

  const followSession = (): (() => void) => {
    let followed: DupScanSession | null = null;
    let stop = () => {};
    const look = (): void => {
      const session = film.getState().dupScan;
      // Changes to other parts of the film, and new ids or retry counts in the same run, come
      // through here too and must not restart the polling or its deadline.
      if (followed && isSameRun(followed, session)) return;
      stop();
      followed = session;
      // Cleared so that the stop just called is not called again when the next session needs no
      // following, as with preparing or done.
      stop = () => {};
      if (session.status === 'waiting') stop = followWaiting(session);
      if (session.status === 'failed') stop = followFailed(session);
    };
    // The first look is for a session that was already waiting or failed when the film was opened,
    // which no change would announce.
    look();
    const unsubscribe = film.subscribe(look);
    return () => {
      unsubscribe();
      stop();
    };
  };

  return {
    progress,
    ensureDupScan,
    timeLeft: () => scanTimeLeft(film.getState().dupScan, Date.now()),
    timeOut: (session) => {
      // The caller may hold a session from before a pause; if the film has another run by now,
      // that one is left alone.
      if (isSameRun(film.getState().dupScan, session)) fail({ reason: 'timeout' });
    },

    follow: () => {
      // Done before the watchers below are set up, so that they find an interrupted session
      // already running again.
      takeUp();
      void reuse();
      const retry = () => void ensureDupScan({ retry: true, automatic: true });
      const stops = [
        followSession(),
        followRetries({ film, footage, dueAt, retry }),
        // Other clips have come, or their folder was found.
        footage.state.subscribe(({ reach }, before) => {
          if (reach === 'online' && before.reach !== 'online') void forgetOthers();
        }),
      ];
      return () => {
        // Ends the watching but not an upload under way, which takeUp can join when the film is
        // opened again.
        for (const stop of stops) stop();
      };
    },
  };
};
