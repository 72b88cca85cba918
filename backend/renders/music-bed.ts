import { createHash } from 'node:crypto';
import { join } from 'node:path';
import type { MusicBedResult } from '../../common/bridge/renders.ts';
import type { Song } from '../../common/films/songs.ts';
import type { Feature } from '../channels.ts';
import { isServeSafePath } from '../media/serve-safe.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';
import { IN_STEREO, LIMITER } from '../tools/sound-filters.ts';
import { runOnOriginals } from './run-on-originals.ts';
import { readVersion, type SourceVersion } from './sources.ts';
import { makeOnce } from './timeline-cache.ts';

const MOST_SONGS = 2;
const SHORTEST_SONG = 0.5;
const LOUDEST = 1.5;
const KEPT_ERRORS = 3000;

/** A stretch of a song at its place in a film. */
type PlacedSong = Required<Omit<Song, 'path' | 'name' | 'duration' | 'selectionRevision' | 'file'>>;

/** A song with its limits settled, as the bed is kept under it; all times in seconds. */
interface BedSong extends SourceVersion, PlacedSong {
  duration: number;
}

const within = (value: unknown, most: number): number =>
  Math.min(most, Math.max(0, Number(value) || 0));

const settle = async (song: Song): Promise<BedSong> => {
  const version = isServeSafePath(song.path)
    ? await readVersion(song.path).catch(() => null)
    : null;
  if (!version) throw new Error('Music file is unavailable');
  const duration = within(song.duration, Number.POSITIVE_INFINITY);
  const trimStart = within(song.trimStart, duration);
  const trimEnd = song.trimEnd > trimStart ? Math.min(song.trimEnd, duration) : duration;
  const length = trimEnd - trimStart;
  if (length < SHORTEST_SONG) throw new Error('Music selection is too short');
  return {
    path: song.path,
    duration,
    trimStart,
    trimEnd,
    startTime: within(song.startTime, Number.POSITIVE_INFINITY),
    fadeIn: within(song.fadeIn, length / 2),
    fadeOut: within(song.fadeOut, length / 2),
    volume: within(song.volume ?? 1, LOUDEST),
    size: version.size,
    mtimeMs: version.mtimeMs,
  };
};

const filmEnd = ({ startTime, trimStart, trimEnd }: BedSong): number =>
  startTime + trimEnd - trimStart;

const placeSong = (song: PlacedSong, index: number): string => {
  const { trimStart, trimEnd, startTime, fadeIn, fadeOut, volume } = song;
  const fadeStart = trimEnd - trimStart - fadeOut;
  return [
    `[${index}:a:0]atrim=start=${trimStart.toFixed(6)}:end=${trimEnd.toFixed(6)}`,
    'asetpts=PTS-STARTPTS',
    'aresample=44100',
    IN_STEREO,
    `volume=${volume.toFixed(4)}`,
    ...(fadeIn > 0.005 ? [`afade=t=in:st=0:d=${fadeIn.toFixed(6)}`] : []),
    ...(fadeOut > 0.005 ? [`afade=t=out:st=${fadeStart.toFixed(6)}:d=${fadeOut.toFixed(6)}`] : []),
    `adelay=delays=${Math.round(startTime * 1000)}:all=1[song${index}]`,
  ].join();
};

/** Mixes the first inputs, one for each song, into `[bed]`. */
export const mixGraph = (songs: PlacedSong[], seconds: number): string => {
  const labels = songs.map((_, index) => `[song${index}]`).join('');
  // A mix that evened out its inputs would play a song softer while another has not begun.
  const mix = `amix=inputs=${songs.length}:duration=longest:normalize=0`;
  const canClip = songs.length > 1 || songs.some(({ volume }) => volume > 1);
  const sum = `${labels}${mix}${canClip ? `,${LIMITER}` : ''}`;
  // Files may hold less than they say; the film is planned by what the bed is said to last.
  return [...songs.map(placeSong), `${sum},apad,atrim=end=${seconds.toFixed(6)}[bed]`].join(';');
};

const renderBed = async (songs: BedSong[], seconds: number, target: string): Promise<void> => {
  const format = ['-ar', '44100', '-ac', '2', '-c:a', 'pcm_s16le'];
  try {
    await runOnOriginals({
      inputs: songs.map(({ path }) => ({ file: path })),
      output: ['-filter_complex', mixGraph(songs, seconds), '-map', '[bed]', ...format, target],
      keptErrors: KEPT_ERRORS,
    });
  } catch (error) {
    if (!(error instanceof MediaToolError)) throw error;
    throw new Error(error.errors || `Music render failed (${error.code})`);
  }
};

/** One file that sounds like the film's songs; all that plays or hears the film's music takes it. */
const buildMusicBed = async (folder: string, songs: Song[]): Promise<MusicBedResult> => {
  const settled = await Promise.all(songs.slice(0, MOST_SONGS).map(settle));
  if (settled.length === 0) throw new Error('Music is missing');
  const hash = createHash('sha1').update(JSON.stringify(settled)).digest('hex');
  const duration = Math.max(...settled.map(filmEnd));
  const path = join(folder, `tovix_music_${hash}.wav`);
  await makeOnce(path, (work) => renderBed(settled, duration, work));
  return { ok: true, path, duration, hash };
};

export const musicBedChannels: Feature = ({ folders }) => ({
  'build-veloran-music-bed': async (_caller, { songs }) =>
    buildMusicBed(join(folders.userData, 'veloran-music'), songs),
});
