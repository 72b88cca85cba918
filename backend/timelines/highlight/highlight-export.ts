import { readFile } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { BuiltDocumentary, RecorderSync } from '../../../common/films/documentary.ts';
import type { SongEnding } from '../../../common/films/song-contract.ts';
import { prepareJoinSilenceClips } from '../sources/join-silence-export.ts';
import { preparePremiereTiming } from '../sources/premiere-timing.ts';
import {
  type HighlightFilm,
  type HighlightTimeline,
  highlightTimeline,
} from './highlight-timeline.ts';
import { mixEvidence } from './mix-evidence.ts';
import { recordedSound } from './speech-sound.ts';

type Pieces = Pick<HighlightTimeline, 'video' | 'audio'>;

/** The sync lies beside the sound that was made with it. */
const syncFile = (sound: string): string => {
  const { dir, name } = parse(sound);
  return join(dir, `${name}.json`);
};

const loadRecorders = async ({ plan }: BuiltDocumentary): Promise<Map<string, RecorderSync>> => {
  const recorders = new Map<string, RecorderSync>();
  for (const clip of plan?.clips ?? []) {
    const sound = recordedSound(clip);
    if (!sound || recorders.has(sound)) continue;
    const sync = clip.recorderSync ?? JSON.parse(await readFile(syncFile(sound), 'utf8'));
    recorders.set(sound, sync);
  }
  return recorders;
};

/** Gives each piece what an editor must know of its file; every file is read once. */
const withMedia = async (timeline: Pieces): Promise<Pieces> => {
  const files = new Set([...timeline.video, ...timeline.audio].map(({ file }) => file));
  const read = await preparePremiereTiming([...files].map((file) => ({ file })));
  const media = new Map(read.map(({ file, exportMedia }) => [file, exportMedia]));
  const know = <Piece extends { file: string }>(piece: Piece) => ({
    ...piece,
    exportMedia: media.get(piece.file),
  });
  return { video: timeline.video.map(know), audio: timeline.audio.map(know) };
};

/** A film's timeline with what an editor must know of each file; what is made for it is kept. */
export const prepareHighlightExport = async (
  film: HighlightFilm & { songEnding?: SongEnding | null },
  folder: string,
): Promise<HighlightTimeline> => {
  const { documentary, songEnding } = film;
  const measured = documentary?.plan?.clips.length
    ? { recorders: await loadRecorders(documentary), ...(await mixEvidence(documentary, folder)) }
    : {};
  const clips = await prepareJoinSilenceClips(film.clips, songEnding, join(folder, 'black'));
  const timeline = highlightTimeline({ ...film, clips }, measured);
  const { video, audio } = await withMedia(timeline);
  return { ...timeline, video, audio: audio.filter(({ exportMedia }) => exportMedia?.hasAudio) };
};
