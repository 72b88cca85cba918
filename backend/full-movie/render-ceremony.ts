/*
 * Renders a ceremony's cut into one film from the original files. Each segment is encoded as a
 * numbered piece of a whole number of frames, the sound layers are measured, and a last FFmpeg run
 * puts the mixed sound to the joined pictures without encoding these again. The frame counts set
 * the length of pictures and sound alike, so they are worked out before either. The working folder
 * can serve one render at a time, because it is emptied at the start and removed at the end, also
 * after an error.
 */
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { MulticamSegment } from '../../common/films/multicam-cut.ts';
import { shotStart } from '../../common/films/shot-start.ts';
import { withFewSounds } from '../renders/few-sounds.ts';
import { withJoinedFilms } from '../renders/joining.ts';
import { renderShot, X264 } from '../renders/render-shot.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { blackSource, shotFilters } from '../renders/shot-filters.ts';
import { readSource, whileUnchanged } from '../renders/sources.ts';
import { withinSource } from '../timelines/sources/within-source.ts';
import { enterShot } from '../tools/clip-entry.ts';
import { indexFirst } from '../tools/index-first.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import type { SoundPiece } from '../tools/sound-track.ts';
import { ceremonyLift } from './ceremony-levels.ts';
import { ceremonySound, soundLayers } from './ceremony-sound.ts';
import { findCutFiles } from './cut-files.ts';
import type { MulticamSources } from './multicam-sources.ts';
import type { MulticamCut } from './read-cut.ts';

const CANVAS = { width: 1920, height: 1080 };
const USUAL_FPS = 50;
const ENCODERS_AT_ONCE = 6;
const SOFTWARE = [...X264, '-preset', 'fast', '-crf', '16'];
const HARDWARE = ['-c:v', 'h264_videotoolbox', '-b:v', '18M'];

/** The graphics chip's encoder, where there is one that works. */
const chooseEncoder = async (folder: string, fps: number): Promise<string[]> => {
  if (process.platform !== 'darwin') return SOFTWARE;
  // Five black frames at the real size and rate show whether the encoder works here; whatever
  // makes them fail, the software encoder takes its place.
  const test = { input: { lavfi: blackSource(CANVAS, fps) }, filters: 'null', frames: 5, fps };
  const target = join(folder, 'probe.mp4');
  const works = renderShot({ ...test, encoder: HARDWARE, target });
  return works.then(
    () => HARDWARE,
    () => SOFTWARE,
  );
};

/** Where it begins and ends on the film's frames: rounded by itself, each would move all others. */
const framesOf = (segments: MulticamSegment[], fps: number): number[] => {
  // The running time is rounded at both ends and the count is the difference. At 50 frames a
  // second three segments of 0.508 s end at 25.4, 50.8 and 76.2, which gives 25, 26 and 25 frames;
  // rounded singly they would make 75 instead of 76.
  let seconds = 0;
  return segments.map(({ dur }) => {
    const from = Math.round(seconds * fps);
    seconds += dur;
    // A segment too short for a frame still gets one, as each needs a piece.
    return Math.max(1, Math.round(seconds * fps) - from);
  });
};

export interface CeremonyRender {
  cut: MulticamCut;
  sources: MulticamSources;
  /** For the work, and for nothing else: what a killed Tovix left there goes first. */
  folder: string;
  /** Of the levels that were measured. */
  records: string;
  /**
   * Must lie outside the folder, which is gone when the render ends.
   */
  target: string;
  signal: AbortSignal;
  /** Whole percents. */
  onProgress: (phase: 'video' | 'audio', pct: number) => void;
}

/** Cuts a ceremony as the service did, from the original files. */
export const renderCeremony = async (render: CeremonyRender): Promise<void> => {
  const { cut, sources, folder, records, target, signal, onProgress } = render;
  const { edl: segments, sync } = cut;
  const { fileOf, isHeard } = findCutFiles(cut, sources);
  // Thrown before the folder is touched or anything is encoded.
  if (!isHeard) throw new Error('The recorder audio file was not found on this computer');
  const files = segments.map(({ black, src }) => (black ? null : fileOf(src)));

  const { fps = USUAL_FPS } = sync;
  const frames = framesOf(segments, fps);
  // Taken from the frames and not from the durations, so that the sound ends with the pictures: 76
  // frames at 50 a second are 1.52 s, where the durations add up to 1.524.
  const total = frames.reduce((sum, count) => sum + count, 0) / fps;
  const heard = soundLayers({ segments, sync, fileOf }, total);
  const make = async (): Promise<void> => {
    // Chosen once, so that the pieces to be joined all come from the same encoder.
    const encoder = await chooseEncoder(folder, fps);
    const pieces = segments.map((_, index) =>
      join(folder, `${String(index).padStart(4, '0')}.mp4`),
    );
    let finished = 0;
    const jobs = segments.map(({ in: start, straighten = 0 }, index) => async () => {
      // Jobs that still wait for a slot when the render is cancelled stop here.
      signal.throwIfAborted();
      const file = files[index];
      const length = frames[index] as number;
      const run = { frames: length, fps, encoder, target: pieces[index] as string, signal };
      if (file) {
        const source = await readSource(file);
        const { colours, rate, turned } = source;
        // The piece is a film of its own, so its place starts at 0 and only its length counts.
        const place = { tlStart: 0, tlEnd: length / fps, srcIn: shotStart(start, 1, fps) };
        const { options, ...entry } = enterShot(file, withinSource(place, source, fps).srcIn);
        const shot = { canvas: CANVAS, fps, speed: 1, entry, sourceSeconds: length / fps, rate };
        // Told not to turn it, FFmpeg would leave the film itself marked as turned.
        const rotation = straighten ? straighten - turned : 0;
        const filters = shotFilters({ ...shot, rotation, colours });
        await renderShot({ input: { options, source }, filters, ...run });
      } else
        await renderShot({ input: { lavfi: blackSource(CANVAS, fps) }, filters: 'null', ...run });
      finished++;
      onProgress('video', Math.round((85 * finished) / segments.length));
    });
    await runJobs(createSlots(ENCODERS_AT_ONCE), jobs);

    // The pictures end at 85; measuring runs from 88 to 94, withFewSounds to 96 and the last run
    // to 99. No 100 is reported here.
    onProgress('audio', 88);
    const film = join(folder, 'film');
    const lift = await ceremonyLift(heard, total, {
      ...{ records, signal },
      onProgress: (fraction) => onProgress('audio', 88 + Math.floor(6 * fraction)),
    });
    // The joined pictures come last among the inputs, so their index is the number of sound
    // inputs: with three of these, 0 to 2, the pictures are 3:v.
    const finish = (joined: MediaInput, layers: SoundPiece[][]) => {
      const { inputs, graph } = ceremonySound(layers, total, lift);
      return runOnOriginals({
        inputs: [...inputs, joined],
        output: [
          ...['-filter_complex', graph, '-map', `${inputs.length}:v`, '-map', '[sound]'],
          ...['-c:v', 'copy', '-c:a', 'aac', '-b:a', '192k', '-ac', '2'],
          ...[...indexFirst(total, fps), target],
        ],
        ...{ signal, seconds: total },
        onProgress: (fraction) => onProgress('audio', 96 + Math.floor(3 * fraction)),
      });
    };
    const sounds = {
      ...{ target: film, signal },
      onProgress: (fraction: number) => onProgress('audio', 94 + Math.floor(2 * fraction)),
    };
    await withFewSounds(heard, sounds, (layers) =>
      withJoinedFilms(pieces, film, (joined) => finish(joined, layers)),
    );
  };

  await rm(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true });
  try {
    // The sound comes last: within hours the next wedding's recorder may lie in the place of this one's.
    const originals = [...files, ...heard.flat().map(({ file }) => file)];
    await whileUnchanged(
      originals.filter((file) => file !== null),
      make,
    );
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
};
