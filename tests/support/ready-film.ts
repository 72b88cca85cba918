import { mkdirSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { StoredFlow } from '../../common/films/flow.ts';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { beatTimes, makeSong } from '../../scripts/sample/song.ts';
import { scanOf } from './film.ts';

const PLAN = { bpm: 120, seconds: 12 };
const CLIP_SECONDS = 5;

interface Footage {
  clips?: number;
  /** So many were made before for other films: names and colours go on from there. */
  after?: number;
}

/** A film that lacks nothing but its making, with its clips and a song in a folder of its own. */
export const makeReadyFilm = async (
  folder: string,
  projectId: string,
  { clips: count = 5, after = 0 }: Footage = {},
): Promise<StoredFlow> => {
  const own = join(folder, projectId);
  mkdirSync(own, { recursive: true });
  const [clips, song] = await Promise.all([
    makeColourClips(own, count, { seconds: CLIP_SECONDS, after }),
    makeSong(own, 'First dance.wav', PLAN),
  ]);
  const files = clips.map((path) => ({
    ...{ path, name: basename(path), duration: CLIP_SECONDS, tag: 'party', tagTouched: true },
  }));
  const beats = beatTimes(PLAN);
  const downbeats = beats.filter((_beat, index) => index % 4 === 0);
  return {
    ...{ projectId, stepIndex: 3, stepOrderVersion: 1, weddingDate: '2026-06-20' },
    songs: [{ path: song, name: 'First dance', duration: PLAN.seconds, trimEnd: PLAN.seconds }],
    songAnalyses: { [song]: { bpm: PLAN.bpm, beats, downbeats, segments: [] } },
    sections: [{ id: 'party', label: 'Party', start: 0, end: PLAN.seconds }],
    dupScan: scanOf(files),
    files,
  };
};
