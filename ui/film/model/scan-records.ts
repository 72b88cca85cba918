import type { FootageFile } from '../../../common/films/footage.ts';
import type {
  DupScanSession,
  QualityReview,
  StoredDupScan,
} from '../../../common/films/footage-scan.ts';
import type { DuplicateGroups } from './duplicate-groups.ts';
import { isQualityReviewValid, remapDuplicateNameUnits } from './quality-review.ts';

/** The footage scan as a flow keeps it, and the map of duplicates that goes up with its film. */

export interface DuplicateMap extends DuplicateGroups {
  schema: 'tovix_duplicate_groups_v1';
  quality_review?: QualityReview;
}

/** Between the paths of a signature. */
export const SEPARATOR = '\u001f';

const signatureOf = (entries: (string | undefined)[]): string =>
  entries
    .map((entry) => String(entry ?? '').trim())
    .filter(Boolean)
    .sort()
    .join(SEPARATOR);

export const signatureEntries = (signature: string): string[] => signature.split(SEPARATOR);

/** Asked for many times at every change of a film; whoever changes the files makes a new list. */
const signatures = new WeakMap<FootageFile[], string>();

/** Identifies a set of files, whatever their order. */
export const footageSignature = (files: FootageFile[]): string => {
  const known = signatures.get(files);
  if (known !== undefined) return known;
  const signature = signatureOf(files.map(({ path, name }) => path || name));
  signatures.set(files, signature);
  return signature;
};

/** Whether a scan of one footage set has seen every file of another. */
export const signatureCovers = (
  session: Pick<StoredDupScan, 'signature'> | null | undefined,
  signature: unknown,
): boolean => {
  const scanned = session?.signature;
  if (typeof scanned !== 'string' || typeof signature !== 'string') return false;
  if (scanned === signature) return true;
  if (!scanned) return false;
  if (!signature) return true;
  const entries = new Set(signatureEntries(scanned));
  return signatureEntries(signature).every((entry) => entries.has(entry));
};

/** Reads a stored session, whichever version wrote it. */
export const normalizeDupScan = (
  session: StoredDupScan | null | undefined,
  files: FootageFile[] | null = null,
): DupScanSession => {
  if (!session || typeof session !== 'object') return { status: 'idle' };
  const { scanId, ...kept } = session;
  const scanIds = (Array.isArray(kept.scanIds) ? kept.scanIds : []).filter(Boolean);
  const normalized: DupScanSession = {
    ...kept,
    status: kept.status ?? 'idle',
    scanIds: scanIds.length > 0 ? scanIds : [scanId ?? []].flat().filter(Boolean),
  };
  // Sessions were once signed with the files' names.
  if (files && kept.signature === signatureOf(files.map(({ name }) => name)))
    normalized.signature = footageSignature(files);
  return normalized;
};

export const isDupScanComplete = (
  session: StoredDupScan | null | undefined,
  files: FootageFile[],
  requireQuality = false,
): boolean =>
  session?.status === 'done' &&
  Array.isArray(session.scanIds) &&
  session.scanIds.length > 0 &&
  Array.isArray(session.fileGroups) &&
  Array.isArray(session.momentGroups) &&
  signatureCovers(session, footageSignature(files)) &&
  (!requireQuality || isQualityReviewValid(session.qualityReview, files));

const withoutOthers = <Member>(groups: Member[][], known: (member: Member) => boolean) =>
  groups.map((group) => group.filter(known)).filter((group) => group.length > 1);

/** Null when the scan found nothing to tell, or has not seen all of the files. */
export const buildDuplicateMap = (
  session: DupScanSession | null | undefined,
  files: FootageFile[] | null = null,
): DuplicateMap | null => {
  if (session?.status !== 'done') return null;
  if (files && !signatureCovers(session, footageSignature(files))) return null;
  const names = files && new Set(files.map(({ name }) => name));
  const known = (name: string) => !names || names.has(name);
  const fileGroups = withoutOthers(session.fileGroups ?? [], known);
  const momentGroups = withoutOthers(session.momentGroups ?? [], ({ file }) => known(file));
  const review = remapDuplicateNameUnits(session.qualityReview, files);
  if (fileGroups.length + momentGroups.length === 0 && !review) return null;
  return {
    schema: 'tovix_duplicate_groups_v1',
    ...(review && { quality_review: review }),
    file_groups: fileGroups,
    moment_groups: momentGroups,
  };
};
