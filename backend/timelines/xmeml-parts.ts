/*
 * Builds the pieces of XMEML that the writers of timelines share, as plain strings put into one
 * another. tag wraps its content as it stands and escapes nothing, so texts such as names and
 * paths must go through escXml before they reach it. Effects and parameters are built from tag,
 * and rotationFilter from these.
 */
import { basename } from 'node:path';
import type { ExportMedia } from '../../common/films/export-media.ts';
import { isAudioFile } from './audio-files.ts';
import { rateXml } from './premiere-timing.ts';
import { escXml, fileUrl } from './timeline-text.ts';

/** What all XMEML is made of. */

/** An element; its name may be followed by attributes. */
export const tag = (name: string, ...content: (string | number)[]): string =>
  `<${name}>${content.join('')}</${name.split(' ')[0]}>`;

export const effect = (name: string, id: string, type: string, ...content: string[]): string =>
  tag(
    'filter',
    tag(
      'effect',
      tag('name', name),
      tag('effectid', id),
      tag('effectcategory', type),
      tag('effecttype', type),
      ...content,
    ),
  );

export const parameter = (
  id: string,
  name: string,
  range: [number, number],
  ...content: string[]
): string =>
  tag(
    'parameter authoringApp="PremierePro"',
    tag('parameterid', id),
    tag('name', name),
    tag('valuemin', range[0]),
    tag('valuemax', range[1]),
    ...content,
  );

/**
 * Turns are brought into the range from 0 to 359 first, so -90 and 270 both become 270 and are
 * written as -90, while 450 becomes 90. Other angles, such as 0 or 45, get no filter.
 */
export const rotationFilter = (rotation: number | null | undefined): string => {
  const degrees = ((Math.round(rotation ?? 0) % 360) + 360) % 360;
  if (![90, 180, 270].includes(degrees)) return '';
  const value = tag('value', degrees === 270 ? -90 : degrees);
  return effect(
    ...(['Basic Motion', 'basic', 'motion'] as const),
    tag('mediatype', 'video'),
    tag('pproBypass', 'false'),
    parameter('rotation', 'Rotation', [-8640, 8640], value),
  );
};

export const fileDescription = (
  file: string,
  media: ExportMedia | undefined,
  sequenceRate: string,
): string => {
  // A file that nobody has read borrows the sequence's rate and has no duration. Width, height,
  // sample rate and channels also fall back to defaults when they are 0, because of the || below.
  const rate = media ? rateXml(media) : sequenceRate;
  const picture = tag(
    'video',
    tag(
      'samplecharacteristics',
      rate,
      tag('width', media?.width || 1920),
      tag('height', media?.height || 1080),
      tag('anamorphic', 'FALSE'),
      tag('pixelaspectratio', 'square'),
      tag('fielddominance', 'none'),
    ),
  );
  const sound = tag(
    'audio',
    tag('samplecharacteristics', tag('depth', 16), tag('samplerate', media?.sampleRate || 48_000)),
    tag('channelcount', media?.channels || 2),
  );
  return [
    tag('name', escXml(basename(file))),
    tag('pathurl', escXml(fileUrl(file))),
    rate,
    media ? tag('duration', Math.round(media.duration * media.fps)) : '',
    // With a picture described, Premiere Pro takes a sound file for one that is offline.
    tag('media', isAudioFile(file) ? '' : picture, media?.hasAudio === false ? '' : sound),
  ].join('');
};
