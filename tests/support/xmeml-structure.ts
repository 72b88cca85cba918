/*
 * Checks an XMEML document and answers with sentences about what is wrong, an empty list meaning
 * nothing was found. The text is parsed first, which throws on malformed XML. One pass then
 * compares every element with the tables of permitted children and whole-number fields; another
 * follows the clips along their tracks and compares the links with where the clips were found.
 */
import { elementAt, elementsOf, parseXml, textAt, type XmlElement } from './xml.ts';

/** What the publisher of XMEML describes of its elements, as far as films use them. */

const RATE = ['timebase', 'ntsc'];
const PICTURE = ['rate', 'width', 'height', 'anamorphic', 'pixelaspectratio', 'fielddominance'];

/**
 * An element without an entry may hold no elements at all, so a new kind of parent needs a line
 * here as well as in its own parent's list.
 */
const CHILDREN: Record<string, string[]> = {
  xmeml: ['sequence'],
  sequence: ['name', 'duration', 'rate', 'marker', 'media', 'timecode'],
  rate: RATE,
  timecode: ['rate', 'string', 'frame', 'displayformat'],
  media: ['video', 'audio'],
  video: ['format', 'track', 'samplecharacteristics'],
  audio: ['numOutputChannels', 'format', 'track', 'samplecharacteristics', 'channelcount'],
  format: ['samplecharacteristics'],
  samplecharacteristics: [...PICTURE, 'colordepth', 'depth', 'samplerate'],
  track: ['clipitem', 'enabled', 'name', 'outputchannelindex'],
  clipitem: [
    ...['name', 'duration', 'rate', 'start', 'end', 'in', 'out', 'enabled', 'labels', 'file'],
    ...['sourcetrack', 'marker', 'filter', 'link'],
  ],
  marker: ['name', 'in', 'out', 'color'],
  color: ['alpha', 'red', 'green', 'blue'],
  labels: ['label2'],
  file: ['name', 'pathurl', 'rate', 'duration', 'timecode', 'media'],
  sourcetrack: ['mediatype', 'trackindex'],
  filter: ['effect'],
  effect: [
    ...['name', 'effectid', 'effectcategory', 'effecttype', 'mediatype', 'pproBypass'],
    'parameter',
  ],
  parameter: ['parameterid', 'name', 'valuemin', 'valuemax', 'value', 'keyframe'],
  keyframe: ['when', 'value', 'interp'],
  link: ['linkclipref', 'mediatype', 'trackindex', 'clipindex', 'groupindex'],
};

/**
 * These are checked by name wherever they stand. Only digits pass, so an empty text, -1 and 2.5
 * are all faults.
 */
const WHOLE = [
  'duration',
  'start',
  'end',
  'in',
  'out',
  'when',
  'frame',
  'timebase',
  'trackindex',
  'clipindex',
];

/**
 * It goes down into a child even if that child is not allowed, so one run tells of every fault
 * below it too.
 */
const structureFaults = (element: XmlElement): string[] =>
  element.children.flatMap((child) => [
    ...(CHILDREN[element.name]?.includes(child.name)
      ? []
      : [`<${element.name}> holds <${child.name}>`]),
    ...(WHOLE.includes(child.name) && !/^\d+$/.test(child.text.trim())
      ? [`<${child.name}> is no whole number: ${child.text}`]
      : []),
    ...structureFaults(child),
  ]);

const clipFaults = (document: XmlElement): string[] => {
  const faults: string[] = [];
  /** Files whose length is told. */
  const measured = elementsOf(document, 'file')
    .filter((file) => elementAt(file, 'duration'))
    .map(({ attributes }) => attributes.id);
  /** Where each clip really lies, as its links must tell it. */
  const places = new Map<string, string>();
  for (const kind of ['video', 'audio']) {
    // Other elements stand beside the tracks, such as format, and are filtered out before counting
    // so that they do not shift the track numbers.
    const tracks = elementAt(document, 'sequence', 'media', kind)?.children ?? [];
    const clipsOf = (track: XmlElement) => track.children.filter(({ name }) => name === 'clipitem');
    tracks
      .filter(({ name }) => name === 'track')
      .forEach((track, trackIndex) => {
        // Each track starts again from zero, as clips may overlap across tracks but not within
        // one.
        let end = 0;
        clipsOf(track).forEach((clip, clipIndex) => {
          const { id = '' } = clip.attributes;
          // A missing element becomes NaN. Without a start, end, in or out, the lengths below
          // cannot be equal and the clip is reported; without a duration, the check of the
          // source's end is passed over.
          const [start, stop, input, output, duration] = [
            'start',
            'end',
            'in',
            'out',
            'duration',
          ].map((name) => Number(textAt(clip, name))) as [number, number, number, number, number];
          if (places.has(id)) faults.push(`${id} is taken twice`);
          // Links count from one, so the second clip of the first video track is kept as
          // "video,1,2".
          places.set(id, [kind, trackIndex + 1, clipIndex + 1].join());
          if (start < end) faults.push(`${id} begins before the last clip has ended`);
          // A clip from 10 to 34 on the track must take 24 frames of its source, such as 0 to 24,
          // and an empty clip is refused.
          if (stop - start !== output - input || stop <= start)
            faults.push(`${id} has two lengths`);
          // A file can tell its length at one mention and be named by its id alone at others,
          // hence the comparison by id.
          if (output > duration && measured.includes(elementAt(clip, 'file')?.attributes.id))
            faults.push(`${id} passes its source's end`);
          end = stop;
        });
      });
  }
  // Links wait until all tracks are read, because a clip may be linked to one on a later track.
  for (const link of elementsOf(document, 'link')) {
    const told = ['mediatype', 'trackindex', 'clipindex'].map((name) => textAt(link, name)).join();
    const id = textAt(link, 'linkclipref') ?? '';
    if (places.get(id) !== told) faults.push(`A link looks for ${id} at ${told}`);
  }
  return faults;
};

/** What an editor would refuse or misread; empty for a sound document. */
export const xmemlFaults = (text: string): string[] => {
  const document = parseXml(text);
  return [...structureFaults(document), ...clipFaults(document)];
};
