import { fileURLToPath } from 'node:url';
import { elementAt, elementsOf, parseXml, textAt, type XmlElement } from './xml.ts';

/**
 * Turns editor timelines back into what an editor would play, by the rules that the formats' publishers
 * tell; all times in seconds.
 */

/** What a picture fills that was given no size. */
type Unscaled = 'frame' | 'pixels';

export interface ReadCut {
  kind: 'video' | 'audio';
  file: string;
  /** From the file's first frame on, whatever its timecode. */
  sourceIn: number;
  sourceOut: number;
  start: number;
  end: number;
  speed: number;
  /** Degrees clockwise, besides those that the file itself asks for. */
  rotation: number;
  /** How large it is shown: beside a picture that fills the frame, or beside its own pixels. */
  size: { scale: number; of: Unscaled };
  /** Counted from 1, pictures and sounds by themselves. */
  track: number;
  isMuted: boolean;
  /** How loud it is at which time of the film: 1 leaves it as it is. */
  levels: [time: number, gain: number][];
}

export interface ReadTimeline {
  length: number;
  cuts: ReadCut[];
}

const childrenOf = (parent: XmlElement | undefined, name: string): XmlElement[] =>
  parent?.children.filter((child) => child.name === name) ?? [];

const numberAt = (parent: XmlElement, ...path: string[]): number => {
  const number = Number(textAt(parent, ...path) ?? Number.NaN);
  if (Number.isNaN(number)) throw new Error(`No number at ${path.join(' > ')}`);
  return number;
};

/** Frames a second. */
const rateAt = (parent: XmlElement): number => {
  const counted = numberAt(parent, 'rate', 'timebase');
  return textAt(parent, 'rate', 'ntsc') === 'TRUE' ? counted / 1.001 : counted;
};

/** The parameter of an effect; undefined where the clip has none. */
const effectParameter = (clip: XmlElement, effectId: string, id: string): XmlElement | undefined =>
  elementsOf(clip, 'effect')
    .filter((effect) => textAt(effect, 'effectid') === effectId)
    .flatMap((effect) => childrenOf(effect, 'parameter'))
    .find((parameter) => textAt(parameter, 'parameterid') === id);

const readXmemlTrack = (
  track: XmlElement,
  {
    kind,
    number,
    fps,
    unscaled,
  }: { kind: ReadCut['kind']; number: number; fps: number; unscaled: Unscaled },
  fileOf: (clip: XmlElement) => string,
): ReadCut[] =>
  childrenOf(track, 'clipitem').map((clip) => {
    const time = (name: string) => numberAt(clip, name) / fps;
    // A clip's points in its source count at the clip's own rate, as it plays at its speed.
    const sourceTime = (name: string) => numberAt(clip, name) / rateAt(clip);
    const remap = effectParameter(clip, 'timeremap', 'speed');
    const speed = remap ? numberAt(remap, 'value') / 100 : 1;
    const rotation = effectParameter(clip, 'basic', 'rotation');
    const scale = effectParameter(clip, 'basic', 'scale');
    const level = effectParameter(clip, 'audiolevels', 'level');
    const changes = childrenOf(level, 'keyframe');
    return {
      kind,
      file: fileOf(clip),
      sourceIn: sourceTime('in') * speed,
      sourceOut: sourceTime('out') * speed,
      start: time('start'),
      end: time('end'),
      speed,
      rotation: rotation ? (numberAt(rotation, 'value') + 360) % 360 : 0,
      size: { scale: scale ? numberAt(scale, 'value') / 100 : 1, of: unscaled },
      track: number,
      isMuted: [clip, track].some((element) => textAt(element, 'enabled') === 'FALSE'),
      levels:
        level && changes.length === 0
          ? [[time('start'), numberAt(level, 'value')]]
          : changes.map((keyframe) => [
              time('start') + numberAt(keyframe, 'when') / rateAt(clip) - sourceTime('in'),
              numberAt(keyframe, 'value'),
            ]),
    };
  });

/** As Premiere Pro reads it; DaVinci Resolve lets pictures fill the frame. */
export const readXmeml = (text: string, unscaled: Unscaled = 'pixels'): ReadTimeline => {
  const sequence = elementAt(parseXml(text), 'sequence');
  if (!sequence) throw new Error('No sequence');
  const fps = rateAt(sequence);
  const files = new Map<string | undefined, string>();
  for (const file of elementsOf(sequence, 'file')) {
    const url = textAt(file, 'pathurl');
    if (!url) continue;
    if (files.has(file.attributes.id)) throw new Error('A file is described twice');
    files.set(file.attributes.id, fileURLToPath(url));
  }
  const fileOf = (clip: XmlElement): string => {
    const path = files.get(elementAt(clip, 'file')?.attributes.id);
    if (!path) throw new Error(`A clip without its file: ${textAt(clip, 'name')}`);
    return path;
  };
  const cuts = (['video', 'audio'] as const).flatMap((kind) =>
    childrenOf(elementAt(sequence, 'media', kind), 'track').flatMap((track, index) =>
      readXmemlTrack(track, { kind, number: index + 1, fps, unscaled }, fileOf),
    ),
  );
  return { length: numberAt(sequence, 'duration') / fps, cuts };
};

/** Seconds of a time such as "1001/30000s". */
export const secondsOf = (time = '0s'): number => {
  const [, count, parts = 1] = /^(-?\d+)(?:\/(\d+))?s$/.exec(time) ?? [];
  if (count === undefined) throw new Error(`No time: ${time}`);
  return Number(count) / Number(parts);
};

const decibels = (text = '0dB'): number => {
  if (!/^-?[\d.]+dB$/.test(text)) throw new Error(`No level: ${text}`);
  return Number.parseFloat(text);
};

const gainOf = (level: string | undefined): number => 10 ** (decibels(level) / 20);

/** Which time of its medium a clip shows at a time of its own, and how fast it goes there. */
interface Shown {
  time: number;
  speed: number;
}

/** Between two points of a time map runs a straight line; none goes on beyond them. */
const mapped = (points: [time: number, value: number][], time: number): Shown => {
  const next = points.findIndex(([at]) => at > time + 1e-9);
  const [[fromTime, fromValue] = [], [toTime, toValue] = []] = points.slice(next - 1);
  if (fromTime === undefined || fromValue === undefined || !toTime || !toValue)
    throw new Error(`A clip plays at ${time}, where its time map tells nothing`);
  const speed = (toValue - fromValue) / (toTime - fromTime);
  return { time: fromValue + (time - fromTime) * speed, speed };
};

/** Clips whose rates differ by less are played frame for frame, unless they forbid it. */
const MOST_CONFORMED = 0.05;

/** How much faster Final Cut Pro plays a medium whose rate nearly fits its sequence. */
const conformedSpeed = (clip: XmlElement, frame: number, sequenceFrame: number): number => {
  if (elementAt(clip, 'conform-rate')?.attributes.scaleEnabled === '0') return 1;
  const faster = frame / (sequenceFrame / Math.max(1, Math.round(sequenceFrame / frame)));
  return Math.abs(faster - 1) < MOST_CONFORMED ? faster : 1;
};

export const readFcpxml = (text: string): ReadTimeline => {
  const document = parseXml(text);
  const frames = new Map(
    elementsOf(document, 'format').map(({ attributes }) => [
      attributes.id,
      secondsOf(attributes.frameDuration),
    ]),
  );
  const assets = new Map(
    elementsOf(document, 'asset').map((asset) => [asset.attributes.id, asset]),
  );
  const [sequence] = elementsOf(document, 'sequence');
  if (!sequence) throw new Error('No sequence');
  const sequenceFrame = frames.get(sequence.attributes.format) ?? Number.NaN;
  const cuts: ReadCut[] = [];

  const shownBy = (clip: XmlElement, asset: XmlElement): Shown => {
    const mediaStart = secondsOf(asset.attributes.start);
    const time = secondsOf(clip.attributes.start);
    // A sound counts on its own clock as well; without a format that is the sequence's.
    const frame = frames.get(clip.attributes.format) ?? sequenceFrame;
    const conformed = conformedSpeed(clip, frame, sequenceFrame);
    const points = childrenOf(elementAt(clip, 'timeMap'), 'timept').map(
      ({ attributes }): [number, number] => [
        secondsOf(attributes.time),
        secondsOf(attributes.value),
      ],
    );
    const shown = points.length > 0 ? mapped(points, time) : { time, speed: 1 };
    return { time: (shown.time - mediaStart) * conformed, speed: shown.speed * conformed };
  };

  /** `offsetAtZero`: where in the film the parent's own time 0 lies. */
  const read = (clip: XmlElement, offsetAtZero: number) => {
    const { attributes } = clip;
    const start = offsetAtZero + secondsOf(attributes.offset);
    const end = start + secondsOf(attributes.duration);
    const localStart = secondsOf(attributes.start);
    for (const child of clip.children)
      if (child.attributes.offset !== undefined) read(child, start - localStart);
    if (clip.name !== 'asset-clip') return;
    const asset = assets.get(attributes.ref);
    if (!asset) throw new Error(`A clip without its asset: ${attributes.name}`);
    const { time: sourceIn, speed } = shownBy(clip, asset);
    const lane = Number(attributes.lane ?? 0);
    const volume = elementAt(clip, 'adjust-volume');
    const transform = elementAt(clip, 'adjust-transform')?.attributes;
    cuts.push({
      kind: attributes.srcEnable === 'audio' ? 'audio' : 'video',
      file: fileURLToPath(elementAt(asset, 'media-rep')?.attributes.src ?? ''),
      sourceIn,
      sourceOut: sourceIn + (end - start) * speed,
      start,
      end,
      speed,
      rotation: (360 - Number(transform?.rotation ?? 0)) % 360,
      size: { scale: Number.parseFloat(transform?.scale ?? '1'), of: 'frame' },
      track: lane < 0 ? -lane : Math.max(1, lane),
      isMuted: attributes.enabled === '0',
      levels: volume
        ? elementsOf(volume, 'keyframe').map(({ attributes: { time, value } }) => [
            start + secondsOf(time) - localStart,
            gainOf(value),
          ])
        : [],
    });
  };
  for (const item of elementAt(sequence, 'spine')?.children ?? []) read(item, 0);
  return {
    length: secondsOf(sequence.attributes.duration),
    cuts: cuts.sort((a, b) => a.start - b.start),
  };
};
