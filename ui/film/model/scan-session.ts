import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import { normalizeDupScan, signatureCovers } from './scan-records.ts';

/** How a footage scan goes from one state to the next; every function answers a new session. */

/** A scan that waits longer is given up. */
export const SCAN_DEADLINE_MS = 600_000;

export const scanTimeLeft = ({ startedAt = 0 }: DupScanSession, now: number): number =>
  startedAt > 0 ? Math.max(0, startedAt + SCAN_DEADLINE_MS - now) : 0;

const RETRIES_AFTER_MS = [3000, 10_000];

/** When the failed scan of this footage is tried again by itself; null when it is not. */
export const dupScanRetryDelay = (session: DupScanSession, signature: string): number | null => {
  const { status, reason, autoRetries = 0 } = session;
  if (status !== 'failed' || reason === 'disabled' || !signatureCovers(session, signature))
    return null;
  // Without a file that was removed it may succeed.
  return session.signature === signature ? (RETRIES_AFTER_MS[autoRetries] ?? null) : 0;
};

export const addScanId = (session: DupScanSession, id: string): DupScanSession => {
  const normalized = normalizeDupScan(session);
  const { scanIds = [] } = normalized;
  const added = id.trim();
  return !added || scanIds.includes(added)
    ? normalized
    : { ...normalized, scanIds: [...scanIds, added] };
};

export interface ScanFailure {
  reason: DupScanSession['reason'];
  detail?: string | null;
}

export const failScan = (
  session: DupScanSession,
  { reason, detail = null }: ScanFailure,
  now: number,
): DupScanSession => ({
  ...normalizeDupScan(session),
  status: 'failed',
  completedAt: now,
  reason,
  detail,
});

export const completeDupScan = (
  session: DupScanSession,
  found: Pick<DupScanSession, 'fileGroups' | 'momentGroups' | 'qualityReview'>,
  now: number,
): DupScanSession => ({
  ...normalizeDupScan(session),
  status: 'done',
  qualityReview: found.qualityReview ?? null,
  fileGroups: found.fileGroups ?? [],
  momentGroups: found.momentGroups ?? [],
  completedAt: now,
  reason: null,
});

export interface Claim {
  signature: string;
  now: number;
  retry?: boolean;
  automatic?: boolean;
}

/** Whoever claims the session runs the scan; everybody else takes the session as it is. */
export const claimDupScan = (
  session: DupScanSession,
  { signature, now, retry = false, automatic = false }: Claim,
): { claimed: boolean; session: DupScanSession } => {
  const covers = signatureCovers(session, signature);
  if (automatic && dupScanRetryDelay(session, signature) === null)
    return { claimed: false, session };
  const isSameFootage = session.signature === signature;
  const autoRetries = automatic && isSameFootage ? (session.autoRetries ?? 0) + 1 : 0;
  const isFailedHere = retry && session.status === 'failed' && covers;
  if (
    isFailedHere &&
    session.reason === 'timeout' &&
    session.scanIds?.length &&
    session.plan?.length
  ) {
    // The service may have answered meanwhile.
    const resumed = { ...session, signature, startedAt: now, autoRetries, reason: null };
    return { claimed: false, session: { ...resumed, status: 'waiting' } };
  }
  const isEmptyDone =
    session.status === 'done' &&
    !(session.scanIds?.length && session.fileGroups && session.momentGroups);
  const isIdle = session.status === 'idle' || isEmptyDone || isFailedHere;
  if (covers && !isIdle) return { claimed: false, session };
  return {
    claimed: true,
    session: {
      status: 'preparing',
      signature,
      startedAt: now,
      autoRetries,
      scanIds: [],
      plan: [],
      fileGroups: [],
      momentGroups: [],
      reason: null,
    },
  };
};
