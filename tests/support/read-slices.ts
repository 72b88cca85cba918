/*
 * Parses a timeline's XML into picture and sound tracks and checks on the way that its parts
 * agree. The file descriptions are collected first, because clips find their file by its id. Then
 * the clips of each track are read with their speed, turn, gain and links. The links are checked
 * last, when both kinds of tracks are there, as a picture may point to a sound and a sound to a
 * picture. A clip without a file, one out of step or a link that misses its clip throws.
 */
import { fileURLToPath } from 'node:url';
import { elementAt, elementsOf, parseXml, textAt, type XmlElement } from './xml.ts';

/**
 * Where a linked clip stands: `track` counts among the tracks of its kind, `clip` among the clips
 * of that track.
 */
interface Link {
  id: string;
  kind: string;
  /** Both counted from 1. */
  track: number;
  clip: number;
}

/** A clip of a version 4 timeline, as an editor would play it; frames of the timeline. */
export interface ReadClip {
  id: string;
  file: string;
  start: number;
  end: number;
  /** Seconds of the source. */
  srcIn: number;
  speed: number;
  /** Degrees clockwise. */
  rotation: number;
  label?: string;
  /** Of the source, counted from 1. */
  channel: number;
  /** The clips that move with it, itself included. */
  linked: Link[];
  /** The gain so many seconds after its start. */
  gainAt: (seconds: number) => number;
}

export interface ReadTrack {
  name?: string;
  isEnabled: boolean;
  /** The loudspeaker, counted from 1. */
  output: number;
  /** Its half of a stereo pair, counted from 0. */
  half?: number;
  clips: ReadClip[];
}

export interface ReadSlices {
  name: string;
  duration: number;
  /** What each file's own description says, by its path. */
  files: Map<string, XmlElement>;
  pictureTracks: ReadTrack[];
  soundTracks: ReadTrack[];
}

const childrenOf = (parent: XmlElement | undefined, name: string): XmlElement[] =>
  parent?.children.filter((child) => child.name === name) ?? [];

/**
 * Empty text is refused by itself, since `Number` would make it 0.
 */
const numberAt = (parent: XmlElement, ...path: string[]): number => {
  const text = textAt(parent, ...path);
  const value = Number(text);
  if (!text || !Number.isFinite(value)) throw new Error(`No number at ${path.join('/')}: ${text}`);
  return value;
};

const effectOf = (clip: XmlElement, id: string): XmlElement | undefined =>
  elementsOf(clip, 'effect').find((effect) => textAt(effect, 'effectid') === id);

const parameterOf = (effect: XmlElement | undefined, id: string): XmlElement | undefined =>
  childrenOf(effect, 'parameter').find((parameter) => textAt(parameter, 'parameterid') === id);

/**
 * A clip without a level plays at gain 1, and a level without keyframes holds its one value.
 * Between keyframes the gain runs in a straight line: at 25 frames a second, with 0 at frame 0 and
 * 1 at frame 50, the gain after one second is 0.5.
 */
const levelOf = (clip: XmlElement, fps: number): ReadClip['gainAt'] => {
  const level = parameterOf(effectOf(clip, 'audiolevels'), 'level');
  if (!level) return () => 1;
  const keys = new Map<number, number>();
  // An editor keeps one keyframe of each frame.
  for (const key of childrenOf(level, 'keyframe')) {
    // Keyframes count on the same scale as `in`, so one at 125 in a clip with an `in` of 100 lies
    // 25 frames after the clip's start.
    const when = numberAt(key, 'when') - numberAt(clip, 'in');
    if (keys.has(when)) throw new Error(`Two keyframes at frame ${when}`);
    keys.set(when, numberAt(key, 'value'));
  }
  if (keys.size === 0) return () => numberAt(level, 'value');
  const points = [...keys].sort(([a], [b]) => a - b);
  return (seconds) => {
    const frame = seconds * fps;
    // Ahead of the first keyframe both neighbours are that first one, and past the last both are
    // the last. The share is then 0, which holds the outer value and avoids a division by zero.
    const before = points.findLast(([when]) => when <= frame) ?? points[0] ?? [0, 1];
    const after = points.find(([when]) => when > frame) ?? before;
    const share = after === before ? 0 : (frame - before[0]) / (after[0] - before[0]);
    return before[1] + (after[1] - before[1]) * share;
  };
};

/** Reads a timeline of version 4 without a thought of how it was written. */
export const readSlices = (xml: string): ReadSlices => {
  const sequence = elementAt(parseXml(xml), 'sequence');
  if (!sequence) throw new Error('No sequence');
  const fps = numberAt(sequence, 'rate', 'timebase');
  // A `file` without children only refers to a description elsewhere by its id.
  const described = elementsOf(sequence, 'file').filter(({ children }) => children.length > 0);
  const paths = new Map(
    described.map((file) => [file.attributes.id, fileURLToPath(textAt(file, 'pathurl') ?? '')]),
  );
  // The map keeps one path for each id, so fewer paths than descriptions mean that an id came
  // twice.
  if (paths.size !== described.length) throw new Error('A file is described twice');

  const readClip = (clip: XmlElement): ReadClip => {
    const file = paths.get(elementAt(clip, 'file')?.attributes.id);
    if (!file) throw new Error(`The clip ${clip.attributes.id} has no file`);
    const speedOf = parameterOf(effectOf(clip, 'timeremap'), 'speed');
    const speed = speedOf ? numberAt(speedOf, 'value') / 100 : 1;
    const turn = parameterOf(effectOf(clip, 'basic'), 'rotation');
    const [start, end] = [numberAt(clip, 'start'), numberAt(clip, 'end')];
    const [input, output] = [numberAt(clip, 'in'), numberAt(clip, 'out')];
    // `in` and `out` count frames as played, after the change of speed, so their distance must
    // equal the clip's length on the timeline at any speed.
    if (output - input !== end - start) throw new Error(`${clip.attributes.id} is out of step`);
    // The speed turns played time into source time: an `in` of 100 at 25 frames a second and
    // double speed lies 8 seconds into the source. A turn of -90 is told as 270.
    return {
      id: clip.attributes.id ?? '',
      file,
      start,
      end,
      srcIn: (input / fps) * speed,
      speed,
      rotation: turn ? (numberAt(turn, 'value') + 360) % 360 : 0,
      label: textAt(clip, 'labels', 'label2'),
      channel: numberAt(clip, 'sourcetrack', 'trackindex'),
      linked: childrenOf(clip, 'link').map((link) => ({
        id: textAt(link, 'linkclipref') ?? '',
        kind: textAt(link, 'mediatype') ?? '',
        track: numberAt(link, 'trackindex'),
        clip: numberAt(link, 'clipindex'),
      })),
      gainAt: levelOf(clip, fps),
    };
  };
  // A track is enabled unless it says `FALSE`. `half` is left out altogether where the track does
  // not name one.
  const readTrack = (track: XmlElement): ReadTrack => {
    const half = track.attributes.currentExplodedTrackIndex;
    return {
      name: textAt(track, 'name'),
      isEnabled: textAt(track, 'enabled') !== 'FALSE',
      output: Number(textAt(track, 'outputchannelindex')),
      ...(half !== undefined && { half: Number(half) }),
      clips: childrenOf(track, 'clipitem').map(readClip),
    };
  };
  const tracksOf = (kind: string) =>
    childrenOf(elementAt(sequence, 'media', kind), 'track').map(readTrack);
  const pictureTracks = tracksOf('video');
  const soundTracks = tracksOf('audio');
  for (const { clips } of [...pictureTracks, ...soundTracks])
    for (const { id, kind, track, clip } of clips.flatMap(({ linked }) => linked)) {
      // The position and the id must lead to the same clip: a sound link to track 2, clip 3 is
      // held against `soundTracks[1].clips[2]`. Any kind but `video` is looked up among the
      // sounds.
      const tracks = kind === 'video' ? pictureTracks : soundTracks;
      if (tracks[track - 1]?.clips[clip - 1]?.id !== id) throw new Error(`A link misses ${id}`);
    }
  return {
    name: textAt(sequence, 'name') ?? '',
    duration: numberAt(sequence, 'duration'),
    files: new Map(described.map((file) => [paths.get(file.attributes.id) ?? '', file])),
    pictureTracks,
    soundTracks,
  };
};
