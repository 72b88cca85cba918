/*
 * Checks a parsed document in two passes and gathers what it finds as readable messages. The
 * structure pass goes down the tree from the root and holds elements against one table of rules.
 * The time pass looks up assets and formats by id, follows the spine of the project's sequence and
 * goes down into the clips attached to its items. Both only read the tree, and an empty list means
 * that neither objects.
 */
import { elementAt, parseXml, type XmlElement } from './xml.ts';

/**
 * What Final Cut Pro asks of an FCPXML document of version 1.9 before it reads it, as far as films
 * use it: which attributes an element may have, and which children, in which order. Beyond that,
 * that every time is a whole frame of its clock and every clip lies within its media.
 */

interface Rule {
  /**
   * An attribute in neither list is a fault. Without a list of children, an element must have
   * none.
   */
  required?: string[];
  optional?: string[];
  /** In this order; "name*" may come any number of times, "a|b*" in any mixture, others once. */
  children?: string[];
}

const PLACED = ['lane', 'offset', 'name', 'start', 'enabled'];
/**
 * The star at the end counts for the whole mixture, also where a rule puts another name in front,
 * as the spine does with transitions.
 */
const ITEMS = 'asset-clip|clip|title|video|audio|gap|ref-clip|sync-clip|mc-clip|audition|spine*';
const MARKS = 'marker|chapter-marker|rating|keyword|analysis-marker*';

const RULES: Record<string, Rule> = {
  fcpxml: {
    required: ['version'],
    children: ['import-options', 'resources', 'library|event|project*'],
  },
  resources: { children: ['asset|effect|format|media*'] },
  format: {
    required: ['id'],
    optional: [
      ...['name', 'frameDuration', 'fieldOrder', 'width', 'height', 'paspH', 'paspV'],
      ...['colorSpace', 'projection', 'stereoscopic'],
    ],
  },
  asset: {
    required: ['id'],
    optional: [
      ...['name', 'uid', 'start', 'duration', 'hasVideo', 'format', 'hasAudio', 'videoSources'],
      ...['audioSources', 'audioChannels', 'audioRate', 'customLUTOverride', 'colorSpaceOverride'],
      ...['projectionOverride', 'stereoscopicOverride'],
    ],
    children: ['media-rep*', 'metadata'],
  },
  'media-rep': {
    required: ['src'],
    optional: ['kind', 'sig', 'suggestedFilename'],
    children: ['bookmark'],
  },
  library: { optional: ['location', 'colorProcessing'], children: ['event|smart-collection*'] },
  event: { optional: ['name', 'uid'], children: ['project|clip|asset-clip*'] },
  project: { optional: ['name', 'uid', 'id', 'modDate'], children: ['sequence'] },
  sequence: {
    required: ['format'],
    optional: [
      ...['duration', 'tcStart', 'tcFormat', 'audioLayout', 'audioRate'],
      ...['renderFormat', 'keywords'],
    ],
    children: ['note', 'spine', 'metadata'],
  },
  spine: { optional: ['lane', 'offset', 'name', 'format'], children: [`transition|${ITEMS}`] },
  gap: {
    required: ['duration'],
    optional: ['name', 'offset', 'start', 'enabled'],
    children: ['note', ITEMS, MARKS, 'metadata'],
  },
  'asset-clip': {
    required: ['ref'],
    optional: [
      ...PLACED,
      ...['duration', 'srcEnable', 'audioStart', 'audioDuration', 'audioRole', 'videoRole'],
      ...['format', 'tcStart', 'tcFormat', 'modDate'],
    ],
    children: [
      ...['note', 'conform-rate', 'timeMap'],
      ...['adjust-crop', 'adjust-corners', 'adjust-conform', 'adjust-transform', 'adjust-blend'],
      ...['adjust-stabilization', 'adjust-rollingShutter', 'adjust-360-transform'],
      ...['adjust-reorient', 'adjust-orientation', 'adjust-loudness', 'adjust-noiseReduction'],
      ...['adjust-humReduction', 'adjust-EQ', 'adjust-matchEQ', 'adjust-volume', 'adjust-panner'],
      ...[ITEMS, MARKS, 'audio-channel-source*', 'filter-video*', 'filter-audio*', 'metadata'],
    ],
  },
  'conform-rate': { optional: ['scaleEnabled', 'srcFrameRate', 'frameSampling'] },
  timeMap: { optional: ['frameSampling', 'preservesPitch'], children: ['timept*'] },
  timept: { required: ['time', 'value'], optional: ['interp', 'inTime', 'outTime'] },
  'adjust-transform': { optional: ['enabled', 'position', 'scale', 'rotation', 'anchor'] },
  'adjust-volume': { optional: ['amount'], children: ['param*'] },
  param: {
    required: ['name'],
    optional: ['key', 'value', 'enabled'],
    children: ['fadeIn', 'fadeOut', 'keyframeAnimation', 'param*'],
  },
  keyframeAnimation: { children: ['keyframe*'] },
  keyframe: { required: ['time', 'value'], optional: ['interp', 'curve'] },
  marker: { required: ['start', 'value'], optional: ['duration', 'completed', 'note'] },
};

/**
 * Looked up by the attribute's name alone, whatever element bears it; an attribute without a
 * pattern here may have any value.
 */
const VALUES: Record<string, RegExp> = {
  id: /^[A-Za-z_][\w.-]*$/,
  tcFormat: /^(DF|NDF)$/,
  srcEnable: /^(all|audio|video)$/,
  audioLayout: /^(mono|stereo|surround)$/,
  scaleEnabled: /^[01]$/,
  srcFrameRate: /^(23\.98|24|25|29\.97|30|47\.95|48|50|59\.94|60)$/,
  interp: /^(linear|ease|easeIn|easeOut|smooth2|smooth)$/,
  completed: /^[01]$/,
  enabled: /^[01]$/,
  hasVideo: /^1$/,
  hasAudio: /^1$/,
  kind: /^(original-media|proxy-media)$/,
};

/**
 * Turns the rules into one pattern for the children's names, each followed by a space: "note" and
 * "a|b*" become ^(?:(?:note) )?(?:(?:a|b) )*$. The space keeps names whole, and the question mark
 * lets a child be absent. No rules give ^$, which only an element without children meets.
 */
const orderOf = (rules: string[]): RegExp =>
  new RegExp(
    `^${rules
      .map((rule) => `(?:(?:${rule.replace('*', '')}) )${rule.endsWith('*') ? '*' : '?'}`)
      .join('')}$`,
  );

/**
 * Calls itself for the children, so faults come parent first. An unknown element ends the descent
 * there, as no rule tells what it may hold.
 */
const structureFaults = ({ name, attributes, children }: XmlElement): string[] => {
  const rule = RULES[name];
  if (!rule) return [`<${name}> is not known`];
  const { required = [], optional = [] } = rule;
  const given = Object.entries(attributes);
  const order = children.map((child) => `${child.name} `).join('');
  return [
    ...required.filter((key) => !(key in attributes)).map((key) => `<${name}> lacks ${key}`),
    ...given
      .filter(([key]) => ![...required, ...optional].includes(key))
      .map(([key]) => `<${name}> has no attribute ${key}`),
    ...given
      .filter(([key, value]) => VALUES[key]?.test(value) === false)
      .map(([key, value]) => `<${name} ${key}="${value}">`),
    ...(orderOf(rule.children ?? []).test(order) ? [] : [`<${name}> holds ${order}`]),
    ...children.flatMap(structureFaults),
  ];
};

/** Exact: a double cannot tell whether a time of day is a whole frame. */
type Fraction = [count: bigint, parts: bigint];

/**
 * "1001/30000s" gives 1001 and 30000, "5s" gives 5 and 1; a missing time counts as zero.
 */
const fraction = (time = '0s'): Fraction => {
  const [, count = '0', parts = '1'] = /^(-?\d+)(?:\/(\d+))?s$/.exec(time) ?? [];
  return [BigInt(count), BigInt(parts)];
};
/**
 * Fractions are never reduced: 1/25 and 1/50 give 75/1250. Comparisons multiply crosswise, so this
 * changes no result, and bigints cannot overflow.
 */
const sum = ([a, b]: Fraction, [c, d]: Fraction): Fraction => [a * d + c * b, b * d];
const difference = (a: Fraction, [c, d]: Fraction): Fraction => sum(a, [-c, d]);
/**
 * Divides the first by the second and asks for no remainder: 2/25 by 1/25 leaves 50 % 25 = 0, but
 * 1/50 by 1/25 leaves 25 % 50 = 25.
 */
const isWhole = ([a, b]: Fraction, [c, d]: Fraction): boolean => (a * d) % (b * c) === 0n;
/**
 * Strictly greater, so that its negation lets times touch. The crosswise comparison needs
 * denominators above zero.
 */
const isBeyond = ([a, b]: Fraction, [c, d]: Fraction): boolean => a * d > c * b;

const timeFaults = (document: XmlElement): string[] => {
  const faults: string[] = [];
  const resources = elementAt(document, 'resources')?.children ?? [];
  const byId = new Map(resources.map((resource) => [resource.attributes.id, resource]));
  if (byId.size !== resources.length) faults.push('An id is taken twice');
  // A format that gives no frame duration counts as 25 frames per second.
  const frameOf = (format: string | undefined): Fraction =>
    fraction(byId.get(format)?.attributes.frameDuration ?? '1/25s');
  const sequence = elementAt(document, 'library', 'event', 'project', 'sequence');
  const sequenceFrame = frameOf(sequence?.attributes.format);
  const demand = (isMet: boolean, fault: string) => {
    if (!isMet) faults.push(fault);
  };

  const checkClip = (clip: XmlElement, parentStart: Fraction) => {
    const { name, attributes } = clip;
    const label = `${name} "${attributes.name}"`;
    const start = fraction(attributes.start);
    const duration = fraction(attributes.duration);
    // A child's offset counts on its parent's own clock, which begins at the parent's start:
    // offset 12s in a parent that starts at 10s lies 2s into it. Places and lengths must fit the
    // sequence's frames, while starts, map points and markers must fit those of the source.
    const place = difference(fraction(attributes.offset), parentStart);
    demand(isWhole(place, sequenceFrame), `${label} begins between frames`);
    demand(isWhole(duration, sequenceFrame), `${label} ends between frames`);
    demand(isBeyond(duration, [0n, 1n]), `${label} has no length`);
    if (name === 'asset-clip') {
      const asset = byId.get(attributes.ref);
      // Sound alone counts in samples.
      const frame = asset?.attributes.hasVideo
        ? frameOf(asset.attributes.format)
        : fraction(`1/${asset?.attributes.audioRate}s`);
      const mediaStart = fraction(asset?.attributes.start);
      const mediaEnd = sum(mediaStart, fraction(asset?.attributes.duration));
      demand(asset !== undefined, `${label} has no asset`);
      // An asset that names no format agrees with whatever the clip gives.
      const { format = attributes.format } = asset?.attributes ?? {};
      demand(format === attributes.format, `${label} has another format than its asset`);
      demand(isWhole(start, frame), `${label} starts between its source's frames`);
      const end = sum(start, duration);
      const points = elementAt(clip, 'timeMap')?.children.map(({ attributes }) => attributes) ?? [];
      const [first, last] = [points[0], points.at(-1)];
      for (const { time, value } of points)
        for (const place of [time, value])
          demand(isWhole(fraction(place), frame), `${label} is mapped between frames`);
      // With a time map, the clip's start and end are times on the map, and only the mapped values
      // are places in the media. A clip from 0s to 4s mapped from 10s to 12s plays at half speed
      // and needs media from 10s to 12s. Without points, start and end are themselves places in
      // the media. The first and last points stand for the map's bounds, so points must be in
      // order of time.
      if (first && last) {
        demand(!isBeyond(fraction(first.time), start), `${label} starts before its time map`);
        demand(!isBeyond(end, fraction(last.time)), `${label} plays on after its time map`);
        demand(!isBeyond(mediaStart, fraction(first.value)), `${label} is mapped before its media`);
        demand(!isBeyond(fraction(last.value), mediaEnd), `${label} is mapped beyond its media`);
      } else {
        demand(!isBeyond(mediaStart, start), `${label} starts before its media`);
        demand(!isBeyond(end, mediaEnd), `${label} plays on after its media`);
      }
      for (const marker of clip.children.filter((child) => child.name === 'marker')) {
        const place = fraction(marker.attributes.start);
        demand(isWhole(place, frame), `${label} is marked between frames`);
        // The start belongs to the clip and the end does not: from 10s to 12s, a marker at 10s
        // passes and one at 12s fails.
        demand(!isBeyond(start, place) && isBeyond(end, place), `${label} is marked elsewhere`);
      }
    }
    // Only children with an offset are placed in time; time maps and markers have none.
    for (const child of clip.children)
      if (child.attributes.offset !== undefined) checkClip(child, start);
  };

  // Each item must begin exactly where the last ended, the first at zero. The end is then taken
  // from the item's own offset, so one hole is told once: after 0s to 2s, an item from 3s to 4s is
  // a fault, but the next at 4s is not.
  let end: Fraction = [0n, 1n];
  for (const item of elementAt(sequence ?? document, 'spine')?.children ?? []) {
    const offset = fraction(item.attributes.offset);
    demand(!isBeyond(offset, end), `A hole before "${item.attributes.name}"`);
    demand(!isBeyond(end, offset), `"${item.attributes.name}" begins before the last has ended`);
    end = sum(offset, fraction(item.attributes.duration));
    checkClip(item, [0n, 1n]);
  }
  // A sequence without a duration counts as zero and passes, as does one shorter than its clips.
  demand(
    !isBeyond(fraction(sequence?.attributes.duration), end),
    'The film is longer than its clips',
  );
  return faults;
};

/** What an editor would refuse or misread; empty for a sound document. */
export const fcpxmlFaults = (text: string): string[] => {
  const document = parseXml(text);
  return [...structureFaults(document), ...timeFaults(document)];
};
