/*
 * Gathers what a highlight timeline needs from disk, lets highlightTimeline do the arithmetic, and
 * adds media facts to the result. For a documentary with clips, the recorder syncs, camera lengths
 * and loudness are read first. Blackouts are turned into clips before the timeline is laid out, so
 * they take part in it like other cuts.
 */
import { readFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { BuiltDocumentary, RecorderSync } from '../../../common/films/documentary.ts';
import type { SongEnding } from '../../../common/films/song-contract.ts';
import { prepareJoinSilenceClips } from '../sources/join-silence-export.ts';
import { withMedia } from '../sources/pieces-media.ts';
import { preparePremiereTiming } from '../sources/premiere-timing.ts';
import {
  type HighlightFilm,
  type HighlightTimeline,
  highlightTimeline,
} from './highlight-timeline.ts';
import { mixEvidence } from './mix-evidence.ts';
import { recordedSound } from './speech-sound.ts';

/** The sync lies beside the sound that was made with it. */
const syncFile = (sound: string): string => {
  const { dir, name } = parse(sound);
  return join(dir, `${name}.json`);
};

const loadRecorders = async ({ plan }: BuiltDocumentary): Promise<Map<string, RecorderSync>> => {
  const recorders = new Map<string, RecorderSync>();
  for (const clip of plan?.clips ?? []) {
    const sound = recordedSound(clip);
    // Several clips can share one prepared sound, so its sync is loaded once. A sync kept in the
    // plan wins over the JSON file; if neither can be had, the export rejects.
    if (!sound || recorders.has(sound)) continue;
    const sync = clip.recorderSync ?? JSON.parse(await readFile(syncFile(sound), 'utf8'));
    recorders.set(sound, sync);
  }
  return recorders;
};

const loadLengths = async ({ plan }: BuiltDocumentary): Promise<Map<string, number>> => {
  // A camera that speaks in several clips is measured once.
  const cameras = [...new Set(plan?.clips.map(({ path }) => path))];
  const read = await preparePremiereTiming(cameras.map((file) => ({ file })));
  return new Map(read.map(({ file, exportMedia }) => [file, exportMedia.duration]));
};

/** A film's timeline with what an editor must know of each file; what is made for it is kept. */
export const prepareHighlightExport = async (
  film: HighlightFilm & { songEnding?: SongEnding | null },
  folder: string,
): Promise<HighlightTimeline> => {
  const { documentary, songEnding } = film;
  const measured = documentary?.plan?.clips.length
    ? {
        recorders: await loadRecorders(documentary),
        lengths: await loadLengths(documentary),
        ...(await mixEvidence(documentary, folder)),
      }
    : {};
  const clips = await prepareJoinSilenceClips(film.clips, songEnding, join(folder, 'black'));
  const timeline = highlightTimeline({ ...film, clips }, measured);
  const { videoSlices: video, audioLanes } = await withMedia(
    timeline.video,
    timeline.audio,
    preparePremiereTiming,
  );
  // A camera lane is laid under a picture before anyone knows whether the file has sound. That is
  // known only now, and lanes without any are dropped.
  const audio = audioLanes.filter(({ exportMedia }) => exportMedia?.hasAudio);
  return { ...timeline, video, audio };
};
