/*
 * Turns the sound of several recorders into one WAV on a shared clock, with the cameras' files as
 * further sources. Each file is probed and reduced to an envelope, the envelopes yield the clocks,
 * and the clocked sources become a plan of slices that one filter graph renders. The order of the
 * sources carries meaning all the way: recorders come first, so an index below their count marks a
 * recorder. An alignment record is written beside the track once that is published.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProbeRecord } from '../../common/films/live-chapter.ts';
import { silencesIn } from '../../common/sound/silences.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { publishFile } from '../files/publish.ts';
import { probe } from '../media/probe-recording.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { whileUnchanged } from '../renders/sources.ts';
import { findCommonClock } from '../tools/common-clock.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { soundTrack, WHOLE_SOUND } from '../tools/sound-track.ts';
import { audioPlan, type ClockedSource } from './audio-plan.ts';

export interface RecorderJoin {
  /** The cameras' files. */
  files: string[];
  recorders: string[];
  /** Made when it is needed. */
  outputDir: string;
}

interface Listened {
  source: ProbeRecord;
  envelope: Float64Array;
}

const listen = async (file: string, signal?: AbortSignal): Promise<Listened | null> => {
  const source = await probe(file, signal);
  if (!source.hasAudio) return null;
  return { source, envelope: await whileUnchanged([file], () => soundEnvelope(file, { signal })) };
};

const listenToAll = async (
  { recorders, files }: Pick<RecorderJoin, 'recorders' | 'files'>,
  signal?: AbortSignal,
): Promise<Listened[]> => {
  const sources: Listened[] = [];
  for (const file of recorders) {
    const heard = await listen(file, signal);
    if (!heard) throw new Error('A recorder has no sound');
    sources.push(heard);
  }
  // A camera without sound is skipped, whereas a recorder without sound stops the join. Skipping
  // is harmless to the indices because the cameras come last.
  for (const file of new Set(files)) {
    const heard = await listen(file, signal);
    if (heard) sources.push(heard);
  }
  return sources;
};

const joinTracks = async (
  { recorders, files, outputDir }: RecorderJoin,
  signal?: AbortSignal,
): Promise<string> => {
  const sources = await listenToAll({ recorders, files }, signal);
  const recordings = sources.map(({ source: { duration }, envelope }, index) => ({
    ...{ duration, envelope, isRecorder: index < recorders.length },
  }));
  const { clocks, edges } = await findCommonClock(recordings, signal);
  // A source without a clock stays as null here, so that the slices by the number of recorders
  // below still cut at the right place.
  const clocked = sources.map(({ source, envelope }, index): ClockedSource | null => {
    const clock = clocks[index];
    const { path: file, duration } = source;
    return clock ? { ...clock, file, duration, silences: silencesIn(envelope, duration) } : null;
  });
  const placed = (some: (ClockedSource | null)[]) => some.filter((source) => source !== null);
  const placedRecorders = placed(clocked.slice(0, recorders.length));
  // A camera that found no place is merely dropped, but losing a recorder would leave a hole in
  // the track, so the join fails.
  if (placedRecorders.length < recorders.length) throw new Error('A recorder has no place');
  const { slices, duration } = audioPlan(placedRecorders, placed(clocked.slice(recorders.length)));

  await mkdir(outputDir, { recursive: true });
  const audioFile = join(outputDir, 'ceremony-recorder.wav');
  // The plan gives start and length, the sound track wants start and end: start 10 with duration 5
  // ends at 15, and the rate goes along as the speed.
  const pieces = slices.map(({ rate, ...slice }) => ({
    ...slice,
    end: slice.start + slice.duration,
    speed: rate,
  }));
  const { inputs, graph } = soundTrack(pieces, duration);
  await publishFile(audioFile, (work) =>
    runOnOriginals({
      inputs,
      output: ['-filter_complex', graph, '-map', '[a]', ...WHOLE_SOUND, work],
      signal,
    }),
  );
  const alignment = { recorders, edges, slices, duration };
  atomicWrite(join(outputDir, 'alignment.json'), JSON.stringify(alignment, null, 2));
  return audioFile;
};

/**
 * Joins the files of a ceremony's recorders into one track on one clock; answers its file, or the only
 * recorder itself.
 */
export const prepareRecorders = async (
  given: RecorderJoin,
  signal?: AbortSignal,
): Promise<string> => {
  // The same file given twice counts as one recorder and is then answered as it is, without any
  // join.
  const recorders = [...new Set(given.recorders)];
  const [only] = recorders;
  if (recorders.length === 1 && only) return only;
  // The next wedding's may come to their places once these were listened to.
  return whileUnchanged([...recorders, ...given.files], () =>
    joinTracks({ ...given, recorders }, signal),
  );
};
