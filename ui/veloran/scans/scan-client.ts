/*
 * Scans a film's footage for doubles and usable moments, in two halves that meet only through scan
 * ids. Starting turns files into stills, splits the planned units into batches, and for each batch
 * creates a scan, uploads its contact sheets and submits it. Polling takes the ids later, waits
 * until none is pending and merges the replies into one result. A run is registered before any
 * stills are made, and it is checked between steps so that it stops once it is superseded.
 */
import type { DupScanUnit } from '../../../common/bridge/scans.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { DupScanSession } from '../../../common/films/footage-scan.ts';
import type { Section } from '../../../common/films/sections.ts';
import { desktopBridge } from '../../bridge.ts';
import { mergeGroupPairs } from '../../film/model/duplicate-groups.ts';
import type { UnitQuality } from '../../film/model/quality-review.ts';
import {
  type ScanCandidate,
  scanCandidates,
  splitScanBatches,
} from '../../film/model/scan-plan.ts';
import { uploadFileToPresignedUrl } from '../../projects/uploads/presigned-upload.ts';
import { sharedAnalysisReuse } from '../../service/analysis-reuse.ts';
import type { ApiError } from '../../service/request.ts';
import { requestWhileHeard } from '../../service/request-while-heard.ts';
import { getUserId } from '../../service/session.ts';
import { renderContactSheets, sheetCount } from './contact-sheets.ts';
import { createSupersession, type ScanRun } from './supersession.ts';

/** Sends stills of the footage to the service and asks what it found in them. */

const LAYOUT = 'triplet_9_v1';
/**
 * Compared at two points: a new scan with another version ends before its first upload, while
 * results with another version lose only their quality and keep their groups.
 */
const QUALITY_VERSION = 1;

/**
 * One batch that the service declines makes the whole start `disabled`, even when other batches
 * received ids.
 */
export type ScanStarted =
  /** `unreadable`: paths of files that the scan does without. */
  | { scanIds: string[]; plan: DupScanUnit[]; unreadable: string[] }
  | { disabled: true }
  | { failed: true; error?: string };

export interface FinishedScan {
  status: 'done';
  groups: number[][];
  /** Null when the service did not review the footage. */
  quality: UnitQuality[] | null;
}

/**
 * `answered` counts scan ids, not files: three ids with one still pending give 2.
 */
export type ScanResult =
  { status: 'pending'; answered: number } | { status: 'failed' } | FinishedScan;

/**
 * The fields are optional because the reply is taken as it comes and checked piece by piece before
 * use.
 */
interface CreatedScan {
  disabled?: boolean;
  scanId?: string;
  uploads?: { url: string }[];
  layout?: string;
  qualityVersion?: number;
}

/**
 * The id is encoded so that it stays one path segment; `action` brings its own leading slash.
 */
const scanPath = (id: string, action = ''): string =>
  `/veloran/dup-scan/${encodeURIComponent(id)}${action}`;

/**
 * Cancels a scan at the service. Errors other than 404 are passed on, so the caller does not take
 * a scan for stopped that may still run.
 */
const supersession = createSupersession(async (id, projectId) => {
  try {
    await requestWhileHeard(scanPath(id, '/cancel'), {
      method: 'POST',
      body: { project_id: projectId },
    });
  } catch (error) {
    // What the service no longer knows does not run.
    if ((error as Partial<ApiError>).status !== 404) throw error;
  }
});

const WITHOUT_SECTIONS = ['preparation', 'outdoor', 'reception', 'ceremony', 'party', 'couple'];

/**
 * The fallback uses `||`, so an empty label gives way to the name, and an empty name to the id.
 */
const scanSectionList = (sections: Section[]): { id: string; label: string }[] =>
  sections.length > 0
    ? sections.map(({ id, label, name }) => ({ id, label: label || name || id }))
    : WITHOUT_SECTIONS.map((id) => ({ id, label: id }));

interface ToldCandidate extends ScanCandidate {
  /** Ranges of one file have the same number. */
  source: number;
  /** Seconds since the first of the footage: pauses tell the parts of the day apart. */
  filmed?: number;
}

/** When each unit was filmed; nothing of those whose files do not tell. */
const filmedTimes = async (plan: DupScanUnit[]): Promise<(number | undefined)[]> => {
  // A file with several ranges is in the plan several times but is asked about once.
  const paths = [...new Set(plan.map(({ path }) => path))];
  // A missing bridge or a failed call leaves every unit without a time and does not stop the scan.
  const times = await desktopBridge()
    ?.getCaptureTimes(paths)
    .catch(() => null);
  // Capture times are in milliseconds and range starts in seconds: 60000 with a start of 12.4
  // gives 72.
  const filmed = plan.map(({ path, start }) => {
    const begun = times?.[path];
    return begun ? Math.round(begun / 1000 + start) : undefined;
  });
  // When no time is known the minimum is Infinity, but then every entry is undefined and the next
  // step leaves it so. Otherwise 72 and 100 become 0 and 28.
  const first = Math.min(...filmed.filter((time) => time !== undefined));
  return filmed.map((time) => time && time - first);
};

/**
 * `stills` holds those of the whole plan, looked up by unit id; `units` and `candidates` are the
 * batch's own.
 */
interface Batch {
  units: DupScanUnit[];
  stills: Record<number, string[]>;
  /** From 0. */
  index: number;
  candidates: ToldCandidate[];
  onSheetSent: () => void;
}

/** Null when the service does not scan. */
const submitScanBatch = async (
  { units, stills, index, candidates, onSheetSent }: Batch,
  run: ScanRun,
  projectId: string,
  sections: Section[],
): Promise<string | null> => {
  // Checked before the request, so that a run already superseded creates nothing at the service.
  run.check();
  const scan = await requestWhileHeard<CreatedScan | null>('/veloran/dup-scan', {
    method: 'POST',
    body: {
      sheet_count: sheetCount(units),
      project_id: projectId,
      layout: LAYOUT,
      quality_review: true,
      sections: scanSectionList(sections),
      candidates,
    },
  });
  if (scan?.disabled) return null;
  const { scanId, uploads } = scan ?? {};
  if (!scanId || !uploads || uploads.length < sheetCount(units))
    throw new Error('duplicate scan was not created');
  // The id is handed to the run before the format check can throw, so that a scan refused there is
  // known to it as well.
  await run.created(scanId);
  if (scan?.layout !== LAYOUT || scan.qualityVersion !== QUALITY_VERSION)
    throw new Error('Footage scan format is not available on the server yet');
  let sheet = 0;
  // Sheets of one batch are rendered, written and uploaded one after the other, while the batches
  // themselves run side by side.
  for await (const picture of renderContactSheets(units, stills)) {
    run.check();
    sheet += 1;
    // Batches write at the same time, so each has its own range of numbers: sheet 3 of batch 2 is
    // written as 20003. The ranges stay apart up to 10,000 sheets a batch.
    const place = index * 10_000 + sheet;
    const written = await desktopBridge()?.dupWriteSheet(picture, place);
    if (!written?.ok) throw new Error('duplicate sheet was not written');
    // `sheet` counts from 1 and the upload places from 0, so the order of rendering decides which
    // place a picture goes to.
    const url = uploads[sheet - 1]?.url ?? '';
    await uploadFileToPresignedUrl(url, written.path, 'image/jpeg');
    onSheetSent();
  }
  run.check();
  const submitted = await requestWhileHeard<{ ok?: boolean } | null>(scanPath(scanId, '/submit'), {
    method: 'POST',
  });
  if (!submitted?.ok) throw new Error('duplicate scan was not submitted');
  return scanId;
};

/**
 * Reading the footage fills the progress from 0 to 0.5, sending the sheets the rest. Known
 * problems come back as `failed`; what a batch throws is left to `startFootageScan`.
 */
const extractAndScanFootage = async (
  { files, projectId, sections, onProgress }: ScanOrder,
  run: ScanRun,
): Promise<ScanStarted> => {
  const frames = await desktopBridge()?.dupExtractFrames(
    files.map(({ name, path, duration }) => ({ name, path, duration })),
    (share) => onProgress(share / 2),
  );
  if (!frames?.ok) return { failed: true, error: frames?.error || 'Unable to read footage' };
  const { plan, thumbs, layout, unreadable } = frames;
  // The stills must be cut for the same layout that the service is told about.
  if (layout !== LAYOUT || plan.length === 0)
    return { failed: true, error: 'Unable to read footage' };
  // Cameras repeat their file names.
  const known = new Set([...unreadable, ...plan.map(({ path }) => path)]);
  // Empty entries do not count, so a unit with two stills and a gap is incomplete.
  const hasStills = ({ id }: DupScanUnit) => thumbs[id]?.filter(Boolean).length === 3;
  // Each file must be either planned or named as unreadable; otherwise it would drop out of the
  // scan without a word.
  if (!files.every(({ path }) => known.has(path)) || !plan.every(hasStills))
    return { failed: true, error: 'Incomplete footage previews' };

  const sources = [...known];
  const filmed = await filmedTimes(plan);
  const candidates = new Map(
    scanCandidates(plan).map((candidate, index) => {
      // The lookup by index needs the candidates in the order of the plan, one for each unit.
      // Unreadable files come first in `sources`, so numbers may start above 0; they only tell
      // files apart.
      const source = sources.indexOf(plan[index]?.path ?? '');
      return [candidate.id, { ...candidate, source, filmed: filmed[index] }];
    }),
  );
  const batches = splitScanBatches(plan);
  const sheets = batches.reduce((sum, units) => sum + sheetCount(units), 0);
  let sent = 0;
  // The count is shared by all batches: the first of four sheets gives (1 + 0.25) / 2 = 0.625,
  // whichever batch sent it.
  const onSheetSent = () => onProgress((1 + ++sent / sheets) / 2);
  const started = await Promise.all(
    batches.map((units, index) => {
      const own = units.flatMap(({ id }) => candidates.get(id) ?? []);
      const batch = { units, stills: thumbs, index, candidates: own, onSheetSent };
      return submitScanBatch(batch, run, projectId, sections);
    }),
  );
  const scanIds = started.filter((id) => id !== null);
  return scanIds.length < started.length ? { disabled: true } : { scanIds, plan, unreadable };
};

export interface ScanOrder {
  files: FootageFile[];
  projectId: string;
  sections: Section[];
  previousScan: DupScanSession;
  onScanCreated: (scanId: string) => void;
  /** Hears how much of the footage is at the service, from 0 to 1. */
  onProgress: (share: number) => void;
}

/** Never rejects; a newer scan of the same project ends this one. */
export const startFootageScan = async (order: ScanOrder): Promise<ScanStarted> => {
  const { projectId, previousScan, onScanCreated } = order;
  const files = order.files.filter(({ path }) => path);
  try {
    const owner = getUserId();
    if (!owner || !projectId) throw new Error('Missing scan project');
    // Only an unfinished session of this very project leaves scans behind; ids of another project
    // or of a finished scan are not passed on.
    const left =
      previousScan.scanProjectId === projectId && previousScan.status !== 'done'
        ? (previousScan.scanIds ?? [])
        : [];
    const run = supersession.register({ owner, projectId, left, onCreated: onScanCreated });
    // The wait comes before the costly reading of stills, and the check after it catches a run
    // that was superseded meanwhile.
    await run.ready;
    run.check();
    const started = await extractAndScanFootage({ ...order, files }, run);
    // A run that was superseded during its last requests must not report its ids as a success.
    run.check();
    return started;
  } catch (error) {
    return { failed: true, error: errorMessage(error) || 'Footage check failed' };
  }
};

interface ScanState {
  status?: string;
  groups?: number[][];
  quality?: UnitQuality[];
  qualityVersion?: number;
}

/** Null for an answer that is none. */
const groupsOf = (reply: ScanState | null): number[][] | null =>
  reply?.status === 'done' && Array.isArray(reply.groups) && reply.groups.every(Array.isArray)
    ? reply.groups
    : null;

const fetchScanResults = async (ids: string[]): Promise<ScanResult> => {
  // Without this an empty list would have nothing pending and nothing invalid, and would pass for
  // a finished scan.
  if (ids.length === 0) return { status: 'failed' };
  let replies: (ScanState | null)[];
  try {
    replies = await Promise.all(ids.map((id) => requestWhileHeard<ScanState | null>(scanPath(id))));
  } catch {
    // The deadline ends a scan that never answers.
    return { status: 'pending', answered: 0 };
  }
  // Pending goes before failed: while one scan is still running, a broken reply of another does
  // not end the poll.
  const pending = replies.filter((reply) => reply?.status === 'pending');
  if (pending.length > 0) return { status: 'pending', answered: ids.length - pending.length };
  const groups = replies.map(groupsOf);
  if (groups.includes(null)) return { status: 'failed' };
  // One batch without a review of this version leaves the quality of all of them out, since a
  // partial list would look complete.
  const isReviewed = replies.every(
    (reply) => reply?.qualityVersion === QUALITY_VERSION && Array.isArray(reply.quality),
  );
  return {
    status: 'done',
    groups: mergeGroupPairs(groups as number[][][]),
    quality: isReviewed ? replies.flatMap((reply) => reply?.quality ?? []) : null,
  };
};

/** Results are kept for a week, so that another film of the same footage has them at once. */
export const pollFootageScan = async (scanIds: string[]): Promise<ScanResult> => {
  const ids = scanIds.filter(Boolean);
  const owner = getUserId();
  const result = await sharedAnalysisReuse().run(
    {
      owner,
      kind: 'duplicate-results-quality-v1',
      sources: ids,
      // Pending and failed results are not accepted, so the next poll asks the service again.
      accept: ({ status }: ScanResult) => status === 'done',
    },
    () => fetchScanResults(ids),
  );
  // Kept records that name even one of the failed ids are dropped, since they would lead back to a
  // scan without a result.
  if (result.status === 'failed' && owner)
    await sharedAnalysisReuse().invalidate(owner, 'duplicates-v1', (value) =>
      ((value as { scanIds?: string[] } | null)?.scanIds ?? []).some((id) => ids.includes(id)),
    );
  return result;
};
