import { codedError } from '../../../common/coded-error.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type {
  DupScanSession,
  FirstScanAudit,
  FootageCheckRecord,
  RoundEvidence,
} from '../../../common/films/footage-scan.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { SongContract } from '../../../common/films/song-contract.ts';
import { allowedCapacity, shortagesOf } from './capacity-allowance.ts';
import { footageCheckIncomplete, isQualityReviewValid } from './quality-review.ts';
import { buildDuplicateMap, type DuplicateMap, isDupScanComplete } from './scan-records.ts';

/** Whether a film can be ordered: its footage was looked at, and there is enough of it. */

/** The scan's map of duplicates; null when it found none and has no review. */
const requireFirstScan = (
  session: DupScanSession | null | undefined,
  files: FootageFile[],
  requireQuality: boolean,
): DuplicateMap | null => {
  if (!isDupScanComplete(session, files, requireQuality)) throw footageCheckIncomplete();
  return buildDuplicateMap(session, files);
};

/** The last look before a film is ordered: every section scanned, and enough in each. */
export const firstScanGate = (
  session: DupScanSession | null | undefined,
  files: FootageFile[],
  sections: Section[],
  contract: SongContract,
  requireQuality: boolean,
  evidence: RoundEvidence[] = [],
  allowance: FootageCheckRecord | null = null,
): { map: DuplicateMap | null; audit: FirstScanAudit } => {
  const map = requireFirstScan(session, files, requireQuality);
  const rows = allowedCapacity(contract, files, sections, { found: map, evidence, allowance });
  const shortages = shortagesOf(rows);
  if (shortages.length > 0)
    throw codedError(
      'Not enough footage. Add clips or shorten the sections.',
      'insufficient_footage',
      { shortages },
    );
  return {
    map,
    audit: {
      schema: 'tovix_first_scan_gate_v1',
      qualityVersion: isQualityReviewValid(map?.quality_review, files) ? 1 : 0,
      scanIds: session?.scanIds ?? [],
      completedAt: session?.completedAt ?? null,
      sourceCount: files.length,
      sections: rows.map(({ id, needed, ready, proven }) => ({
        id,
        required: needed,
        available: Math.max(ready, proven),
      })),
      duplicateFileGroups: map?.file_groups.length ?? 0,
      duplicateMomentGroups: map?.moment_groups.length ?? 0,
    },
  };
};
