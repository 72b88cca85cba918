import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import type { Review } from '../../../common/films/review.ts';
import { cloudFileName } from '../../projects/uploads/cloud-names.ts';
import type { FilmStore, Saving } from '../flow/saving.ts';
import type { Footage } from '../footage/footage.ts';
import { groupsFromScanShots } from '../model/duplicate-groups.ts';
import { buildQualityReview, isQualityReviewValid } from '../model/quality-review.ts';
import { footageSignature, isDupScanComplete, signatureCovers } from '../model/scan-records.ts';
import {
  addScanId,
  claimDupScan,
  completeDupScan,
  dupScanRetryDelay,
  failScan,
  type ScanFailure,
  scanTimeLeft,
} from '../model/scan-session.ts';
import { pollFootageScan, startFootageScan } from './scan-client.ts';
import type { FootageScan } from './scans.ts';

const POLL_EVERY_MS = 10_000;

/** The review was made of all the footage that is there now. */
export const initialScanMatchesFiles = (review: Review | null, files: FootageFile[]): boolean => {
  const sources = new Set(review?.sources?.map(({ file, path }) => file ?? path));
  return sources.size > 0 && files.every((file) => sources.has(cloudFileName(file)));
};

/** The same run of the same footage, whatever it has found meanwhile. */
const isSameRun = (one: DupScanSession, other: DupScanSession): boolean =>
  one.status === other.status &&
  one.signature === other.signature &&
  one.startedAt === other.startedAt;

interface Parts {
  film: FilmStore;
  saving: Saving;
  footage: Footage;
  /** A finished scan of the same footage in another film. */
  findReusable: (files: FootageFile[]) => Promise<DupScanSession | null>;
}

/** Finds doubles and usable moments in the footage, while the editor goes on working. */
export const createFootageScan = (parts: Parts): FootageScan => {
  const { film, saving, footage } = parts;

  const keep = (dupScan: DupScanSession): DupScanSession => {
    film.setState({ dupScan });
    saving.flush();
    return dupScan;
  };

  const fail = (failure: ScanFailure) =>
    keep(failScan(film.getState().dupScan, failure, Date.now()));

  const run = async (claimed: DupScanSession, previousScan: DupScanSession): Promise<void> => {
    const { files, projectId, sections } = film.getState();
    const isCurrent = () => isSameRun(film.getState().dupScan, claimed);
    const started = await startFootageScan({
      files,
      projectId,
      sections,
      previousScan,
      onScanCreated: (id) => {
        if (isCurrent()) keep(addScanId(film.getState().dupScan, id));
      },
    });
    if (!isCurrent()) return;
    if ('scanIds' in started && started.scanIds.length > 0) {
      keep({
        ...film.getState().dupScan,
        status: 'waiting',
        startedAt: Date.now(),
        scanIds: started.scanIds,
        plan: started.plan.map(({ id, name, path, ts, isLong, start, end }) => ({
          id,
          name,
          path,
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
    const reusable = await parts.findReusable(film.getState().files).catch(() => null);
    return isDupScanComplete(reusable, film.getState().files) ? reusable : null;
  };

  const hasReview = ({ dupScan, files }: FlowState) =>
    isDupScanComplete(dupScan, files, true) && isQualityReviewValid(dupScan.qualityReview, files);

  const ensureDupScan: FootageScan['ensureDupScan'] = async (start = {}) => {
    const { retry = false, automatic = false, navigation = false } = start;
    const { review, files } = film.getState();
    if (!retry) {
      if (navigation && initialScanMatchesFiles(review, files)) return film.getState().dupScan;
      if (hasReview(film.getState())) return film.getState().dupScan;
      const reusable = await findReusable();
      if (reusable && hasReview({ ...film.getState(), dupScan: reusable })) return keep(reusable);
    }
    if (!(await footage.confirm({ automatic }))) return film.getState().dupScan;
    const state = film.getState();
    const before = state.dupScan;
    const session: DupScanSession =
      before.status === 'done' && !hasReview(state) ? { ...before, status: 'idle' } : before;
    const claim = claimDupScan(session, {
      signature: footageSignature(state.files),
      now: Date.now(),
      retry,
      automatic,
    });
    if (!claim.claimed) return claim.session === session ? before : keep(claim.session);
    const claimed = keep({ ...claim.session, scanProjectId: state.projectId });
    void run(claimed, before);
    return claimed;
  };

  /** Asks for the results of a waiting session until it is another one. */
  const followWaiting = (session: DupScanSession): (() => void) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const deadline = setTimeout(
      () => fail({ reason: 'timeout' }),
      scanTimeLeft(session, Date.now()),
    );
    const look = async (): Promise<void> => {
      const result = await pollFootageScan(session.scanIds ?? []);
      const { dupScan } = film.getState();
      if (!isSameRun(dupScan, session) || scanTimeLeft(session, Date.now()) === 0) return;
      if (result.status === 'pending') {
        timer = setTimeout(look, POLL_EVERY_MS);
        return;
      }
      if (result.status === 'failed') return void fail({ reason: 'scan_failed' });
      try {
        const plan = dupScan.plan ?? [];
        const groups = groupsFromScanShots(result.groups, plan);
        keep(
          completeDupScan(
            dupScan,
            {
              fileGroups: groups.file_groups,
              momentGroups: groups.moment_groups,
              qualityReview: buildQualityReview(result.quality, plan, result.groups),
            },
            Date.now(),
          ),
        );
      } catch {
        fail({ reason: 'scan_failed' });
      }
    };
    if (session.scanIds?.length) void look();
    return () => {
      clearTimeout(timer);
      clearTimeout(deadline);
    };
  };

  const followFailed = (session: DupScanSession): (() => void) => {
    const delay = dupScanRetryDelay(session);
    const covers = signatureCovers(session, footageSignature(film.getState().files));
    if (delay === null || !covers) return () => {};
    const timer = setTimeout(() => void ensureDupScan({ retry: true, automatic: true }), delay);
    return () => clearTimeout(timer);
  };

  /** A film that was left while its footage was scanned may find the results in another one. */
  const reuse = async (): Promise<void> => {
    const { dupScan, files } = film.getState();
    if (files.length === 0 || isDupScanComplete(dupScan, files)) return;
    const reusable = await findReusable();
    if (reusable && isSameRun(film.getState().dupScan, dupScan)) keep(reusable);
  };

  return {
    ensureDupScan,
    timeLeft: () => scanTimeLeft(film.getState().dupScan, Date.now()),
    timeOut: (session) => {
      if (isSameRun(film.getState().dupScan, session)) fail({ reason: 'timeout' });
    },

    follow: () => {
      void reuse();
      let followed: DupScanSession | null = null;
      let stop = () => {};
      const look = (): void => {
        const session = film.getState().dupScan;
        if (followed && isSameRun(followed, session)) return;
        stop();
        followed = session;
        if (session.status === 'waiting') stop = followWaiting(session);
        else stop = session.status === 'failed' ? followFailed(session) : () => {};
      };
      look();
      const unsubscribe = film.subscribe(look);
      return () => {
        unsubscribe();
        stop();
      };
    },
  };
};
