/*
 * Listens to recorders and clips, asks a sync thread where the recorders lie under each clip, and
 * turns the answers into prepared clips and report rows. The recorders come first, since they must
 * be references before a clip is aligned. Each clip ends with either an alignment or a reason, so
 * one failing file does not stop the rest, while an abort rejects the whole.
 */
import type {
  HeardRecorder,
  LiveRecorder,
  LiveSyncRow,
  PreparedFile,
  ProbeRecord,
} from '../../common/films/live-chapter.ts';
import type { AlignedRecorders, RecorderMatch } from '../../common/sound/align-recorders.ts';
import { silencesIn } from '../../common/sound/silences.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { type SyncThread, withSyncThread } from '../tools/sync-thread.ts';

export interface RecorderError {
  file: string;
  reason: string;
}

export interface PlacedClips {
  clips: PreparedFile[];
  sync: LiveSyncRow[];
  /** Those whose sound could be heard. */
  recorders: HeardRecorder[];
  errors: RecorderError[];
}

interface Listening {
  signal: AbortSignal;
  /** Hears how many seconds of a file are done. */
  onHeard: (file: string, seconds: number) => void;
}

type Outcome = { found: AlignedRecorders } | { reason: string };

const UNHEARD = 'One or more recorder files could not be read.';

const describeClip = (
  clip: ProbeRecord,
  outcome: Outcome,
  recorders: HeardRecorder[],
): { clip: PreparedFile; rows: LiveSyncRow[] } => {
  // Whatever the cause, the clip stays in the result with a null alignment and a single row; its
  // own sound decides between 'camera-audio' and 'silent'.
  if ('reason' in outcome) {
    const status = clip.hasAudio ? 'camera-audio' : 'silent';
    const row = {
      file: clip.path,
      status,
      ...(outcome.reason && { reason: outcome.reason }),
    } as const;
    return { clip: { ...clip, alignment: null }, rows: [row] };
  }
  const { found } = outcome;
  // recorderIndex points into the recorders that were heard, not those asked for: if the first of
  // three fails, index 0 is the second.
  const underClip = ({ recorderIndex, offset, drift }: RecorderMatch): LiveRecorder => ({
    ...{ recorder: recorders[recorderIndex] as HeardRecorder, offset, drift },
  });
  const best = underClip(found);
  const { score, matches, offset, drift } = found;
  return {
    clip: {
      ...{ ...clip, alignment: { offset, drift }, recorder: best.recorder },
      recorderMatches: found.coverage.map(underClip),
      syncProfile: { score, matches, recorder: best.recorder.path },
    },
    rows: found.coverage.map((match) => {
      const { recorder, ...alignment } = underClip(match);
      return {
        ...{ file: clip.path, status: 'synced', ...alignment },
        ...{ score: match.score, matches: match.matches, recorder: recorder.path },
      };
    }),
  };
};

const reasonOf = (error: unknown): string => (error as Error).message;

/** Listens to the recorders; the ones that can be heard are references of the engine from then on. */
const hearRecorders = async (
  sync: SyncThread,
  asked: (ProbeRecord | RecorderError)[],
  { signal, onHeard }: Listening,
): Promise<Pick<PlacedClips, 'recorders' | 'errors'>> => {
  const heard: Pick<PlacedClips, 'recorders' | 'errors'> = { recorders: [], errors: [] };
  for (const recorder of asked) {
    if ('reason' in recorder) {
      heard.errors.push(recorder);
      continue;
    }
    const { path } = recorder;
    try {
      const onSeconds = (seconds: number) => onHeard(path, seconds);
      const envelope = await soundEnvelope(path, { signal, onSeconds });
      // Awaited in turn and before the push, so the list keeps the order of the references that
      // succeeded, which recorderIndex relies on.
      await sync('addReference', envelope);
      heard.recorders.push({ ...recorder, silences: silencesIn(envelope, recorder.duration) });
    } catch (error) {
      // An abort lands here too; thrown again, it ends the work instead of being listed as a
      // recorder's error.
      signal.throwIfAborted();
      heard.errors.push({ file: path, reason: reasonOf(error) });
    }
  }
  return heard;
};

/** Finds the recorders under each clip; a clip without one says why. */
export const placeClips = (
  clips: ProbeRecord[],
  asked: (ProbeRecord | RecorderError)[],
  listening: Listening,
): Promise<PlacedClips> =>
  withSyncThread(listening.signal, async (sync) => {
    const { signal, onHeard } = listening;
    const { recorders, errors } = await hearRecorders(sync, asked, listening);

    // Turns a rejection into a reason, so the promise can wait in outcomes while later clips are
    // listened to.
    const align = async (envelope: Float64Array): Promise<Outcome> => {
      try {
        return { found: await sync('align', envelope) };
      } catch (error) {
        return { reason: reasonOf(error) };
      }
    };
    const outcomes: (Outcome | Promise<Outcome>)[] = [];
    for (const { path, hasAudio } of clips) {
      // Tested before hasAudio: when every recorder failed, a clip without sound gets UNHEARD too.
      // One heard recorder is enough to go on.
      if (recorders.length === 0) outcomes.push({ reason: errors.length > 0 ? UNHEARD : '' });
      else if (!hasAudio) outcomes.push({ reason: 'Camera audio is needed to sync this clip.' });
      else
        try {
          const onSeconds = (seconds: number) => onHeard(path, seconds);
          // The engine places a clip while the next one is listened to.
          outcomes.push(align(await soundEnvelope(path, { signal, onSeconds })));
        } catch (error) {
          outcomes.push({ reason: reasonOf(error) });
        }
      // The catch above also takes an abort for a reason; this stops the loop before the next
      // clip.
      signal.throwIfAborted();
    }
    const settled = await Promise.all(outcomes);
    signal.throwIfAborted();
    // Each pass pushed exactly one outcome and Promise.all keeps their order, so index finds the
    // clip again.
    const described = settled.map((outcome, index) =>
      describeClip(clips[index] as ProbeRecord, outcome, recorders),
    );
    return {
      clips: described.map(({ clip }) => clip),
      sync: described.flatMap(({ rows }) => rows),
      ...{ recorders, errors },
    };
  });
