import { basename } from 'node:path';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import { isAudioFile } from '../sources/audio-files.ts';
import { timecodeText } from '../sources/start-timecode.ts';
import { escXml, fileUrl } from '../timeline-text.ts';
import { rateXml, soundFormatXml, tag } from './parts.ts';

/** Without it DaVinci Resolve does not find a file that was stamped by its camera. */
export const timecodeXml = (media: ExportMedia | undefined): string => {
  const { startTimecode } = media ?? {};
  if (!media || !startTimecode) return '';
  return tag(
    'timecode',
    rateXml(media),
    tag('string', timecodeText(startTimecode, media)),
    tag('frame', startTimecode.frame),
    tag('displayformat', startTimecode.isDropFrame ? 'DF' : 'NDF'),
  );
};

const descriptionOf = (
  file: string,
  media: ExportMedia | undefined,
  sequenceRate: string,
): string => {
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
    soundFormatXml(media?.sampleRate || undefined),
    tag('channelcount', media?.channels || 2),
  );
  return [
    tag('name', escXml(basename(file))),
    tag('pathurl', escXml(fileUrl(file))),
    rate,
    media ? tag('duration', Math.round(media.duration * media.fps)) : '',
    timecodeXml(media),
    // With a picture described, Premiere Pro takes a sound file for one that is offline.
    tag('media', isAudioFile(file) ? '' : picture, media?.hasAudio === false ? '' : sound),
  ].join('');
};

/** The files of a document: each is described in the first clip that names it. */
export const createFiles = (sequenceRate: string) => {
  const ids = new Map<string, string>();
  return (file: string, media: ExportMedia | undefined): string => {
    const known = ids.get(file);
    if (known) return `<file id="${known}"/>`;
    const id = `file-${ids.size + 1}`;
    ids.set(file, id);
    return tag(`file id="${id}"`, descriptionOf(file, media, sequenceRate));
  };
};
