/*
 * Decides which sound pieces an FCPXML timeline gets, on which track each lies, which role it
 * bears and how its volume is written. Lanes are timed in seconds; frames come in only with the
 * volume keyframes. A single `trackRole` anywhere changes the whole list: no camera sound is
 * added, and `editorialAudioTracks` lays out the tracks. Tracks are looked up by the lane object
 * itself, so a copy of a lane finds none.
 */
import type { ExportMedia } from '../../../common/films/export-media.ts';
import type { AudioLane, TrackRole, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { editorialAudioTracks } from '../slices/audio-tracks.ts';
import { keyframesOf } from '../slices/gain-envelope.ts';
import { element } from '../timeline-text.ts';
import { framesOf, frameTime, type Rational } from './times.ts';

/** The sound pieces of an FCPXML timeline: which there are, on which tracks, and how loud. */

/** With the cameras' own sound, switched off, where no lane has a role that says what it is. */
export const withCameraSound = (
  slices: VideoSlice[],
  lanes: AudioLane[],
  media: ReadonlyMap<string, ExportMedia | null>,
): AudioLane[] => {
  if (lanes.some(({ trackRole }) => trackRole)) return lanes;
  // Media that is unknown or null counts as having sound; only an explicit `hasAudio: false` drops
  // a slice.
  const cameras = slices
    .filter(({ file, sourceAudioMuted }) => sourceAudioMuted && media.get(file)?.hasAudio !== false)
    .map(
      ({ file, tlStart, tlEnd, srcIn, speed }): AudioLane => ({
        ...{ file, tlStart, tlEnd, srcIn, speed },
        sourceAudioMuted: true,
        muted: true,
        kind: 'source',
        audioRole: 'dialogue.original',
      }),
    );
  if (cameras.length === 0) return lanes;
  const isLive = ({ kind }: AudioLane) => kind === 'live';
  // Without layers, tracks open in the order of the lanes, so live sound comes above the cameras'
  // and all else below.
  return [...lanes.filter(isLive), ...cameras, ...lanes.filter((lane) => !isLive(lane))];
};

/** Each lane goes on the first track of its group that is free by then. */
const packInGroups = (
  lanes: AudioLane[],
  groupOf: (lane: AudioLane) => string | number,
): AudioLane[][] => {
  const tracks: AudioLane[][] = [];
  const isFree = (track: AudioLane[], lane: AudioLane): boolean => {
    // Only the last lane of a track is compared, so the lanes of a group must come by start time.
    // Of 0–4, 3–6 and 5–8 s in one group, the second opens a new track and the third returns to
    // the first.
    const last = track.at(-1);
    return (
      last !== undefined && groupOf(last) === groupOf(lane) && last.tlEnd <= lane.tlStart + 1e-7
    );
  };
  for (const lane of lanes) {
    const free = tracks.find((track) => isFree(track, lane));
    if (free) free.push(lane);
    else tracks.push([lane]);
  }
  return tracks;
};

/** The track of each lane, counted from 1 downwards below the picture. */
export const soundTracks = (
  lanes: AudioLane[],
  fps: number,
  isLayered: boolean,
): Map<AudioLane, number> => {
  const pack = (): AudioLane[][] => {
    if (lanes.some(({ trackRole }) => trackRole)) return editorialAudioTracks(lanes, fps);
    if (isLayered) {
      const ordered = lanes.toSorted((a, b) => a.tlStart - b.tlStart);
      return packInGroups(ordered, ({ audioGroup = 0 }) => audioGroup);
    }
    if (lanes.some(({ kind }) => kind === 'source'))
      return packInGroups(lanes, ({ kind = 'music' }) => kind);
    return [];
  };
  // Each lane starts with its own position as its track. Packed tracks come later in the Map and
  // replace it; where `pack` returns nothing, the positions stay.
  const places = lanes.map((lane, index): [AudioLane, number] => [lane, index + 1]);
  const packed = pack().flatMap((track, index) =>
    track.map((lane): [AudioLane, number] => [lane, index + 1]),
  );
  return new Map([...places, ...packed]);
};

const ROLE_NAMES: Record<TrackRole, string> = {
  music: 'music.tovix',
  dialogue: 'dialogue.camera',
  recorder: 'dialogue.recorder',
  live: 'dialogue.live',
  source: 'dialogue.original',
};

/**
 * A kind other than `live` falls back to music, so the camera lanes of `withCameraSound` need
 * their `audioRole`.
 */
export const roleOf = ({
  audioRole,
  trackRole,
  kind,
}: Pick<AudioLane, 'audioRole' | 'trackRole' | 'kind'>): string =>
  audioRole ?? ROLE_NAMES[trackRole ?? (kind === 'live' ? 'live' : 'music')];

const SILENCE_DB = -96;

/** `localStart`: the piece's own time at its beginning, in seconds. */
export const volumeXml = (
  { gainDb = 0, gainEnvelope = [] }: AudioLane,
  localStart: number,
  sequence: Rational,
): string => {
  const amount = `${gainDb}dB`;
  if (gainEnvelope.length === 0) return gainDb ? element('adjust-volume', { amount }) : '';
  const frameAt = (time: number): number => framesOf(localStart + time, sequence);
  // Each level already includes `gainDb`: -3 dB with a gain of 0.5 gives -9.0206dB. A gain of 0
  // has no finite logarithm, so it is raised to 1e-6, and the resulting -120 dB stops at the
  // floor.
  const keyframes = keyframesOf(gainEnvelope, frameAt).map(({ frame, gain }) => {
    const level = Math.max(SILENCE_DB, gainDb + 20 * Math.log10(Math.max(gain, 1e-6)));
    const value = `${level.toFixed(4)}dB`;
    return element('keyframe', { time: frameTime(frame, sequence), value, interp: 'linear' });
  });
  const animation = element('keyframeAnimation', {}, ...keyframes);
  return element('adjust-volume', { amount }, element('param', { name: 'amount' }, animation));
};
