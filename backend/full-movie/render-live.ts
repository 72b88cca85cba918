/*
 * Turns a prepared chapter into one film, live.mp4 in its output folder, or hands back the source
 * file itself when there is just one. Mixed sounds that have gone are made again first, since the
 * check for needed files counts them too. The video slices are then cut into stretches, encoded
 * side by side, joined in their order and given the sound track. Progress is one fraction over all
 * of it: 0.9 for the pictures, 0.05 for withFewSounds, the rest for the last run.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { LiveChapterResult } from '../../common/films/live-chapter.ts';
import { liveSourceFiles } from '../../common/films/live-source-plan.ts';
import type { VideoSlice } from '../../common/films/timeline-slices.ts';
import { clearKilledWork, publishFile, withWorkFiles, workPath } from '../files/publish.ts';
import { renderStretch } from '../renders/cuts.ts';
import { withFewSounds } from '../renders/few-sounds.ts';
import { withJoinedFilms } from '../renders/joining.ts';
import { SHOTS_AT_ONCE } from '../renders/render-shot.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { readSource, whileUnchanged } from '../renders/sources.ts';
import { indexFirst } from '../tools/index-first.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { type SoundTrack, soundTrack } from '../tools/sound-track.ts';
import { type LiveWork, mixSound, pieceOf } from './prepare-live.ts';

const CANVAS = { width: 1920, height: 1080 };
/** Long recordings are encoded in stretches, side by side. */
const STRETCH_FRAMES = 60 * FILM_FPS;

interface Stretch {
  file: string;
  /** Seconds of the file. */
  start: number;
  frames: number;
}

/** Every recording begins on the film's frame nearest to its time, however long the film. */
const stretchesOf = ({ file, tlStart, tlEnd, srcIn }: VideoSlice): Stretch[] => {
  // Both ends are rounded on the film's own scale, so slices that meet at a time meet at a frame,
  // with no gap and no frame twice.
  const [first, last] = [tlStart, tlEnd].map((time) => Math.round(time * FILM_FPS)) as [
    number,
    number,
  ];
  // A slice of 150 seconds gives three stretches, of 60, 60 and 30 seconds; one that rounds to no
  // frames gives none.
  const count = Math.ceil((last - first) / STRETCH_FRAMES);
  return Array.from({ length: count }, (_, index) => {
    // With tlStart 10 and srcIn 4, the second stretch begins at 70 seconds of the film and so at 4
    // + 70 - 10 = 64 of the file. Rounding may put the first frame a little before tlStart, which
    // at srcIn 0 would ask for a time below zero.
    const from = first + index * STRETCH_FRAMES;
    return {
      file,
      start: Math.max(0, srcIn + from / FILM_FPS - tlStart),
      frames: Math.min(STRETCH_FRAMES, last - from),
    };
  });
};

/** Of the work; the rest makes the sound, and puts it to the pictures. */
const PICTURES = 0.9;
const SOUND = 0.05;

const renderPictures = async (
  stretches: Stretch[],
  pieces: string[],
  { signal, onProgress }: LiveWork,
): Promise<void> => {
  const total = stretches.reduce((sum, { frames }) => sum + frames, 0);
  // Frames done by each stretch. A report replaces its stretch's own entry, so jobs that run at
  // once can be summed without counting anything twice.
  const done = stretches.map(() => 0);
  const jobs = stretches.map(({ file, start, frames }, index) => async () => {
    const tell = (fraction: number) => {
      done[index] = fraction * frames;
      onProgress((PICTURES * done.reduce((sum, one) => sum + one, 0)) / total);
    };
    signal.throwIfAborted();
    const stretch = { start, frames, speed: 1, sourceSeconds: frames / FILM_FPS };
    await renderStretch(stretch, await readSource(file), {
      ...{ canvas: CANVAS, target: pieces[index] as string, signal, onProgress: tell },
    });
    // Counts the stretch as whole even if the last report fell short of 1.
    tell(1);
  });
  await runJobs(createSlots(SHOTS_AT_ONCE), jobs);
};

const AWAY = 'Connect the drive with the original files.';

/**
 * A chapter that was prepared anew since, or removed, has no sounds any more: an export that began before
 * that gets them again.
 */
const restoreSounds = async (prepared: LiveChapterResult, signal: AbortSignal): Promise<void> => {
  const { preparedFiles, audio, hasRecorder, outputDir } = prepared;
  // Sounds and clips are paired by index, which unequal lengths rule out.
  if (!hasRecorder || audio.length !== preparedFiles.length) return;
  for (const [index, clip] of preparedFiles.entries()) {
    const { file = '' } = audio[index] ?? {};
    // Only a missing sound right inside the chapter's output folder is made again; one missing
    // elsewhere is left to the check in renderLive.
    if (dirname(file) !== outputDir || existsSync(file)) continue;
    const recorders = (clip.recorderMatches ?? []).map(({ recorder }) => recorder.path);
    // The mix needs the clip and every matched recorder, so one that is away ends the export
    // before this sound is mixed.
    if (![clip.path, ...recorders].every((path) => existsSync(path))) throw new Error(AWAY);
    await mixSound(clip, file, { signal, onProgress: () => {} });
  }
};

/** Makes one film of a prepared chapter; a chapter of one file that plays by itself is that file. */
export const renderLive = async (
  prepared: LiveChapterResult,
  { signal, onProgress }: LiveWork,
): Promise<LiveChapterResult> => {
  const { preparedFiles, video, audio, outputDir, duration } = prepared;
  if (!preparedFiles?.length) throw new Error('Add this chapter to the film first.');
  await restoreSounds(prepared, signal);
  const needed = [...preparedFiles.map(({ path }) => path), ...audio.map(({ file }) => file)];
  if (!needed.every((file) => existsSync(file))) throw new Error(AWAY);
  const [single, ...others] = liveSourceFiles(prepared);
  if (single && others.length === 0)
    return { ...prepared, moviePath: single.path, sourceLinked: true };

  await mkdir(outputDir, { recursive: true });
  await clearKilledWork(outputDir);
  const moviePath = join(outputDir, 'live.mp4');
  // The joined film follows this order, and each piece belongs to the stretch of the same index.
  const stretches = video.flatMap(stretchesOf);
  const work = stretches.map(() => workPath(join(outputDir, 'clip.mp4')));
  const make = async (pieces: string[]): Promise<void> => {
    await renderPictures(stretches, pieces, { signal, onProgress });
    // Inside make this name hides the path join, so paths are put together outside. The pictures
    // are the last input: after two sound inputs they are 2:v.
    const join = (joined: MediaInput, { inputs, graph }: SoundTrack) =>
      publishFile(moviePath, (target) =>
        runOnOriginals({
          inputs: [...inputs, joined],
          output: [
            ...['-filter_complex', graph, '-map', `${inputs.length}:v`, '-map', '[a]'],
            ...['-c:v', 'copy', '-c:a', 'aac', '-ar', '48000', '-ac', '2'],
            ...[...indexFirst(duration, FILM_FPS), target],
          ],
          ...{ signal, seconds: duration },
          onProgress: (fraction) =>
            onProgress(PICTURES + SOUND + (1 - PICTURES - SOUND) * fraction),
        }),
      );
    const sounds = {
      ...{ target: moviePath, signal },
      onProgress: (fraction: number) => onProgress(PICTURES + SOUND * fraction),
    };
    // One layer goes in, so one is taken out; a missing one becomes an empty track.
    await withFewSounds([audio.map(pieceOf)], sounds, ([track = []]) =>
      withJoinedFilms(pieces, moviePath, (joined) => join(joined, soundTrack(track, duration))),
    );
  };
  // Each stretch, and the sound after them, would take what lies there by then.
  await whileUnchanged(needed, () => withWorkFiles(work, make));
  onProgress(1);
  return { ...prepared, moviePath };
};
