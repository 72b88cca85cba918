import { basename, join } from 'node:path';
import type {
  LiveChapterResult,
  PreparedFile,
  ProbeRecord,
} from '../../common/films/live-chapter.ts';
import type { AudioLane } from '../../common/films/timeline-slices.ts';
import { createWorkProgress } from '../../common/progress/work-progress.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { publishFile } from '../files/publish.ts';
import { probe } from '../media/probe-recording.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { whileUnchanged } from '../renders/sources.ts';
import { runJobs } from '../tools/run-jobs.ts';
import { createSlots } from '../tools/slots.ts';
import { type SoundPiece, soundTrack, WHOLE_SOUND } from '../tools/sound-track.ts';
import { liveSlices } from './live-slices.ts';
import { type PlacedClips, placeClips, type RecorderError } from './place-clips.ts';
import { findTakes } from './takes.ts';

export interface LiveWork {
  signal: AbortSignal;
  /** Hears the rising part that is done. */
  onProgress: (fraction: number) => void;
}

export interface LivePreparation {
  files: string[];
  recorders: string[];
  /** Made when something is written. */
  outputDir: string;
}

export const pieceOf = ({ file, tlStart, tlEnd, srcIn, speed }: AudioLane): SoundPiece => ({
  ...{ file, start: tlStart, end: tlEnd, srcIn, speed },
});

/** Says which one stops the chapter: it may be one of a hundred. */
const readClip = async (file: string, signal: AbortSignal): Promise<ProbeRecord> => {
  const clip = await probe(file, signal).catch(() => null);
  signal.throwIfAborted();
  const name = basename(file);
  if (!clip || !(clip.duration > 0))
    throw new Error(`${name} could not be read. Check whether it still plays.`);
  if (!clip.hasVideo)
    throw new Error(`${name} has no picture. Choose video files for this chapter.`);
  return clip;
};

const readRecorder = async (
  file: string,
  signal: AbortSignal,
): Promise<ProbeRecord | RecorderError> => {
  try {
    const recorder = await probe(file, signal);
    return recorder.hasAudio ? recorder : { file, reason: 'This recorder file has no audio.' };
  } catch (error) {
    signal.throwIfAborted();
    return { file, reason: (error as Error).message };
  }
};

const readAll = <T>(files: string[], read: (file: string) => Promise<T>): Promise<T[]> =>
  runJobs(
    createSlots(4),
    files.map((file) => () => read(file)),
  );

/** The part of the work that finds out what the files are. */
const READING = 0.02;
/** Writing a second of sound takes so much longer than listening to one. */
const WRITING = 8;
/** To look at both ends of a clip takes as long as listening to so many seconds. */
const LOOKING = 30;
const PARTIAL =
  'Some audio could not be synced. All footage is included, using camera audio where available.';

/** A clip's sound as the film plays it, as long as the clip. */
export const mixSound = async (
  clip: PreparedFile,
  target: string,
  { signal, onProgress }: LiveWork,
): Promise<void> => {
  const { audio, duration } = liveSlices([clip]);
  const { inputs, graph } = soundTrack(audio.map(pieceOf), duration);
  await publishFile(target, (work) =>
    runOnOriginals({
      ...{ inputs, signal, onProgress, seconds: duration },
      output: ['-filter_complex', graph, '-map', '[a]', ...WHOLE_SOUND, work],
    }),
  );
};

const secondsOf = (files: (ProbeRecord | RecorderError)[]): number =>
  files.reduce((sum, file) => sum + ('duration' in file ? file.duration : 0), 0);

const prepare = async (
  { files, recorders: asked, outputDir }: LivePreparation,
  { signal, onProgress }: LiveWork,
): Promise<LiveChapterResult> => {
  let known = 0;
  const count = async <T>(reading: Promise<T>): Promise<T> => {
    const file = await reading;
    onProgress((READING * ++known) / (files.length + asked.length));
    return file;
  };
  // A recorder whose drive is away for a moment is no file without sound.
  const { read, found } = await whileUnchanged([...files, ...asked], async () => ({
    read: await readAll(files, (file) => count(readClip(file, signal))),
    found: await readAll(asked, (file) => count(readRecorder(file, signal))),
  }));
  // A clip without a length is refused before anything is written.
  const { duration } = liveSlices(read);
  const toHear = secondsOf([...found, ...read]);
  const update = createWorkProgress(
    {
      looking: LOOKING * files.length,
      ...(asked.length > 0 && { listening: toHear, writing: WRITING * duration }),
    },
    ({ fraction }) => onProgress(READING + (1 - READING) * fraction),
  );

  const heard = new Map<string, number>();
  const onHeard = (file: string, seconds: number) => {
    heard.set(file, seconds);
    update('listening', [...heard.values()].reduce((sum, one) => sum + one, 0) / toHear);
  };
  const heardFiles = [...read, ...found].flatMap((file) => ('path' in file ? file.path : []));
  const placed: PlacedClips =
    asked.length > 0
      ? await whileUnchanged(heardFiles, () => placeClips(read, found, { signal, onHeard }))
      : { clips: read, sync: [], recorders: [], errors: [] };
  const { clips, sync, recorders, errors } = placed;
  const syncWarning = sync.some(({ status }) => status !== 'synced') ? PARTIAL : null;
  if (asked.length > 0) {
    const report = { sync, syncWarning, recorderErrors: errors };
    atomicWrite(join(outputDir, 'sync-report.json'), JSON.stringify(report, null, 2));
  }

  const timeline = liveSlices(clips);
  const shared = await findTakes(clips, {
    signal,
    onProgress: (fraction) => update('looking', fraction),
  });
  timeline.video = timeline.video.map((slice, index) => ({ ...slice, shared: shared[index] }));
  if (recorders.length > 0) {
    const written: AudioLane[] = [];
    for (const [index, { tlStart, tlEnd }] of timeline.video.entries()) {
      const file = join(outputDir, `audio-${index}.wav`);
      const tell = (fraction: number) =>
        update('writing', (tlStart + fraction * (tlEnd - tlStart)) / duration);
      await mixSound(clips[index] as PreparedFile, file, { signal, onProgress: tell });
      written.push({ file, tlStart, tlEnd, srcIn: 0, gainDb: 0 });
    }
    timeline.audio = written;
  }
  onProgress(1);
  return {
    ...timeline,
    ...{ sync, syncWarning, preparedFiles: clips, recorders, outputDir },
    hasRecorder: recorders.length > 0,
    sourceLinked: asked.length === 0,
  };
};

/** Reads a chapter's recordings, finds their recorders and lays both under the pictures. */
export const prepareLive = (
  preparation: LivePreparation,
  work: LiveWork,
): Promise<LiveChapterResult> =>
  // Between two steps another card's files may come to their places: the chapter would have their sound.
  whileUnchanged([...preparation.files, ...preparation.recorders], () =>
    prepare(preparation, work),
  );
