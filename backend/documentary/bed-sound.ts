import type { RecorderMatch } from '../../common/films/documentary.ts';
import { publishFile } from '../files/publish.ts';
import { probe } from '../media/probe-recording.ts';
import { runOnOriginals } from '../renders/run-on-originals.ts';
import { type SoundPiece, soundTrack } from '../tools/sound-track.ts';

/** The camera's own sound under a recorder: a trace of the room. */
const ROOM = 0.03;

export interface Bed {
  /** The camera's file. */
  camera: string;
  /** Seconds of it. */
  duration: number;
  /** In their order; none overlaps another. */
  matches: RecorderMatch[];
}

const recorderPiece = ({ recorder, start, end, offset, drift = 0 }: RecorderMatch): SoundPiece => {
  const speed = 1 + drift;
  return { file: recorder, start, end, srcIn: Math.max(0, offset + start * speed), speed };
};

/** The recorders where they ran, and the camera everywhere else. */
const voicesOf = ({ camera, duration, matches }: Bed): SoundPiece[] => {
  const pieces: SoundPiece[] = [];
  let covered = 0;
  const addCamera = (until: number) => {
    if (until > covered) pieces.push({ file: camera, start: covered, end: until, srcIn: covered });
  };
  for (const match of matches) {
    addCamera(match.start);
    pieces.push(recorderPiece(match));
    covered = match.end;
  }
  addCamera(duration);
  return pieces;
};

/** Writes sound that takes the place of a camera's: as long as its file, and on its clock. */
export const writeBed = async (bed: Bed, target: string): Promise<void> => {
  const { camera, duration, matches } = bed;
  const voices = soundTrack(voicesOf(bed), duration);
  const room = soundTrack(
    matches.map(({ start, end }) => ({ file: camera, start, end, srcIn: start, gain: ROOM })),
    duration,
    { label: 'room', firstInput: voices.inputs.length },
  );
  // Both sides are alike: FFmpeg makes one channel of them that is 3 dB louder than each.
  const mix = `[a][room]amix=inputs=2:normalize=0:duration=first,volume=${Math.SQRT1_2}[bed]`;
  await publishFile(target, async (work) => {
    await runOnOriginals({
      inputs: [...voices.inputs, ...room.inputs],
      output: [
        ...['-filter_complex', [voices.graph, room.graph, mix].join(';'), '-map', '[bed]'],
        ...['-c:a', 'aac', '-b:a', '160k', '-ar', '48000', '-ac', '1', work],
      ],
    });
    const written = await probe(work);
    if (!(Math.abs(written.duration - duration) <= 0.1))
      throw new Error('duration validation failed');
  });
};
