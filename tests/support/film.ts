/*
 * Builds sample data for a film whose parts fit together: a song contract, a finished scan and the
 * upload that holds both. The contract's two slots, 0 to 2 and 2 to 4 seconds, fill its one
 * section and the whole song. The upload's scan is made from the very clips it carries, so
 * signature and file names agree with them.
 */
import type { FootageFile } from '../../common/films/footage.ts';
import type { QualityReview } from '../../common/films/footage-scan.ts';
import type { SongContract } from '../../common/films/song-contract.ts';
import { footageSignature } from '../../ui/film/model/scan-records.ts';
import type { HighlightsUpload } from '../../ui/projects/uploads/highlights-upload.ts';

/** Two shots for one section. */
export const smallContract = (): SongContract => ({
  slots: [0, 2].map((start) => ({
    start,
    end: start + 2,
    kind: 'bar',
    section: 'party',
    beats: 4,
  })),
  content_sections: [{ id: 'party', slot_count: 2, start: 0, end: 4 }],
  song_duration: 4,
});

/**
 * Each file becomes one unit over its whole length, numbered from 1 in the order given; without a
 * duration, the unit ends at 0.
 */
const reviewOf = (files: FootageFile[], potential: number): QualityReview => ({
  version: 1,
  groups: [],
  units: files.map(({ name, duration = 0 }, index) => ({
    id: index + 1,
    file: name,
    start: 0,
    end: duration,
    whole_file: true,
    potential,
    section: 'party',
    recommend: true,
  })),
});

/** A finished footage scan in which every short clip holds so many good moments. */
export const scanOf = (files: FootageFile[], potential = 1) => ({
  status: 'done' as const,
  scanIds: ['scan_1'],
  signature: footageSignature(files),
  fileGroups: [],
  momentGroups: [],
  qualityReview: reviewOf(files, potential),
  completedAt: 1,
});

/** A film of short clips, ready to be generated. */
export const filmOf = (
  clips: FootageFile[],
  song: { path: string; duration: number },
): HighlightsUpload => ({
  name: 'Ada & Ben',
  clips,
  song,
  sections: [{ id: 'party', label: 'Party', start: 0, end: 4 }],
  approvedSongContract: smallContract(),
  initialScan: scanOf(clips),
  clientProjectId: 'proj_1',
});
