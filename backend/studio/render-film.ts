/*
 * Renders a film's clips as separate video pieces, several at once, then joins them and adds the
 * music. Cut lengths are planned in whole frames first, and their sum gives the film length that
 * the songs and the closing fade are fitted to. The pieces share one canvas, frame rate and
 * encoder, so the final run copies the picture and encodes only the sound.
 */
import { mkdir } from 'node:fs/promises';
import { availableParallelism } from 'node:os';
import { join } from 'node:path';
import type {
  FilmQuality,
  StudioExportRequest,
  StudioExportSong,
} from '../../common/bridge/studio.ts';
import { musicFadeOut } from '../../common/films/film-end.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import { shotStart } from '../../common/films/shot-start.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import { clearKilledWork, withWorkFiles, workPath } from '../files/publish.ts';
import { speedOf } from '../renders/cut-plan.ts';
import { withJoinedFilms } from '../renders/joining.ts';
import { mixGraph } from '../renders/music-bed.ts';
import { renderShot, X264 } from '../renders/render-shot.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { shotFilters } from '../renders/shot-filters.ts';
import { readSource, whileUnchanged } from '../renders/sources.ts';
import { enterShot } from '../tools/clip-entry.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';

interface Quality {
  canvas: Canvas;
  /** For encoders that are told how much to write, and not how well. */
  bitRate: string;
}

const QUALITIES: Record<FilmQuality, Quality> = {
  '4k': { canvas: { width: 3840, height: 2160 }, bitRate: '50M' },
  '1080p': { canvas: { width: 1920, height: 1080 }, bitRate: '16M' },
  '720p': { canvas: { width: 1280, height: 720 }, bitRate: '8M' },
};

/**
 * Both a missing and an unknown name give 1080p.
 */
export const qualityOf = (name: FilmQuality | undefined): Quality =>
  QUALITIES[name ?? '1080p'] ?? QUALITIES['1080p'];

/**
 * The bit rate counts only on macOS; elsewhere x264 works to a fixed quality and the rate is
 * unused.
 */
const encoderFor = ({ bitRate }: Quality): string[] =>
  process.platform === 'darwin'
    ? ['-c:v', 'h264_videotoolbox', '-b:v', bitRate, '-profile:v', 'high']
    : [...X264, '-preset', 'medium', '-crf', '18'];

const FULL_HD = 1920 * 1080;

/** An encoder for 4K takes more than a gigabyte. */
const cutsAtOnce = ({ width, height }: Canvas): number => {
  const processors = availableParallelism();
  // 4K has four times the pixels of Full HD, so its share is 0.25: 16 processors give 4 cuts at
  // once, and 4 give 1, raised to 2. Smaller canvases are capped at one cut for each processor.
  const share = Math.min(1, FULL_HD / (width * height));
  return Math.max(2, Math.round(processors * share));
};

interface Cut {
  row: SelectedClipRow;
  frames: number;
}

/**
 * Each cut begins on the film's frame nearest to its time: a cut rounded by itself would move all
 * that follow off their beat.
 */
const planCuts = (rows: SelectedClipRow[]): Cut[] => {
  let seconds = 0;
  return rows.map((row) => {
    // If FILM_FPS were 30, three cuts of 0.51 seconds would end at 15.3, 30.6 and 45.9 frames,
    // rounded to 15, 31 and 46. Their lengths are then 15, 16 and 15, where rounding each alone
    // would lose a frame.
    const from = Math.round(seconds * FILM_FPS);
    seconds += Math.max(0, Number(row.duration) || 0);
    // A row with no usable duration still gets one frame.
    return { row, frames: Math.max(1, Math.round(seconds * FILM_FPS) - from) };
  });
};

interface Render {
  quality: Quality;
  signal: AbortSignal;
  onProgress: (fraction: number) => void;
}

const renderCut = async (
  { row, frames }: Cut,
  target: string,
  { quality, signal, onProgress }: Render,
): Promise<void> => {
  const source = await readSource(row.file);
  const speed = speedOf(row.speed);
  const start = shotStart(Number(row.start_in_file) || 0, speed);
  const { options, ...entry } = enterShot(source.path, start);
  // The source time needed grows with the speed: two seconds of film at speed 2 take four seconds
  // of source.
  const filters = shotFilters({
    ...{ canvas: quality.canvas, fps: FILM_FPS, speed, entry, colours: source.colours },
    rate: source.rate,
    sourceSeconds: (frames / FILM_FPS) * speed,
  });
  await renderShot({
    input: { options, source },
    ...{ filters, frames, fps: FILM_FPS, encoder: encoderFor(quality), target, signal, onProgress },
  });
};

const placeSong = (song: StudioExportSong, filmLength: number) => {
  const { inSec = 0, tlStartSec = 0, durSec = 0, gain = 1, fadeInSec = 0, fadeOutSec = 0 } = song;
  // A song without a length of its own may play for as long as the whole film.
  const heard = durSec > 0 ? durSec : filmLength;
  return {
    ...{ trimStart: inSec, trimEnd: inSec + heard, startTime: Math.max(0, tlStartSec) },
    ...{ fadeIn: fadeInSec, fadeOut: fadeOutSec, volume: gain > 0 ? gain : 1 },
  };
};

/** The songs' mix, and how it is called; none for a film without music. */
const soundOf = (songs: StudioExportSong[], filmLength: number): string[] => {
  if (songs.length === 0) return [];
  const fade = musicFadeOut(filmLength);
  const mix = mixGraph(
    songs.map((song) => placeSong(song, filmLength)),
    filmLength,
  );
  // The fade starts its own length before the end, so it reaches silence with the last frame. It
  // reads the pad named bed, which the mix has to provide.
  const end = `[bed]afade=t=out:st=${(filmLength - fade).toFixed(3)}:d=${fade.toFixed(3)}[sound]`;
  return ['-filter_complex', `${mix};${end}`, '-map', '[sound]', '-c:a', 'aac', '-b:a', '192k'];
};

/** So much of the work is rendering the cuts; the rest joins them with their music. */
const CUTS_SHARE = 0.97;

/**
 * Renders the film cut by cut and joins them: one run for all would open every source at once, and
 * read each from its beginning.
 */
export const renderFilm = async (
  { clips, songs = [] }: Pick<StudioExportRequest, 'clips' | 'songs'>,
  target: string,
  { folder, onProgress, ...render }: Render & { folder: string },
): Promise<void> => {
  await mkdir(folder, { recursive: true });
  await clearKilledWork(folder);
  const cuts = planCuts(clips);
  const total = cuts.reduce((sum, { frames }) => sum + frames, 0);
  // Cuts run side by side, so each keeps its own count of finished frames. With cuts of 30 and 90
  // frames, the first done and the second half done, progress is 75 / 120 * 0.97, about 0.61.
  const done = cuts.map(() => 0);
  const tell = (cut: number, fraction: number) => {
    done[cut] = fraction * (cuts[cut]?.frames ?? 0);
    onProgress((done.reduce((sum, frames) => sum + frames, 0) / total) * CUTS_SHARE);
  };
  // Taken from the rounded frames and not from the clips' durations, so the sound is as long as
  // the picture.
  const filmLength = total / FILM_FPS;
  // Songs that would begin at or after the end are dropped. The inputs and the mix both use this
  // list, so their order agrees.
  const heard = songs.filter(({ path, tlStartSec = 0 }) => path && tlStartSec < filmLength);

  const renderCuts = (pieces: string[]) => {
    const jobs = cuts.map((cut, index) => async () => {
      const report = (fraction: number) => tell(index, fraction);
      await renderCut(cut, pieces[index] as string, { ...render, onProgress: report });
      // Fills the cut's share even if the last progress told was below 1.
      report(1);
    });
    return runJobs(createSlots(cutsAtOnce(render.quality.canvas)), jobs);
  };

  const work = cuts.map(() => workPath(join(folder, 'cut.mp4')));
  await withWorkFiles(work, async (pieces) => {
    // The next card may come to a clip's place before its turn.
    await whileUnchanged(
      clips.map(({ file }) => file),
      () => renderCuts(pieces),
    );
    // The songs come first among the inputs, so the joined film's number equals their count: with
    // two songs its picture is 2:v.
    await withJoinedFilms(pieces, join(folder, 'film'), (joined) =>
      runOnOriginals({
        inputs: [...heard.map(({ path }) => ({ file: path })), joined],
        output: [
          ...['-map', `${heard.length}:v`, '-c:v', 'copy', ...soundOf(heard, filmLength)],
          ...['-movflags', '+faststart', target],
        ],
        signal: render.signal,
      }),
    );
  });
};
