import { basename } from 'node:path';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import { element, fileUrl } from '../timeline-text.ts';
import { fcpRational, framesOf, frameTime, type Rational, wholeFrames } from './times.ts';

/** The media that an FCPXML document names, each with the clock on which its times count. */

/** Beyond the last second in use, for a file whose length is not known: none is cut short then. */
const SPARE_SECONDS = 60;

export interface Source {
  file: string;
  id: string;
  formatId: string;
  rate: Rational;
  /** Null of a file that could not be read. */
  media: ExportMedia | null;
  /** By its own timecode, in frames of `rate`; 0 without one. */
  firstFrame: number;
  /** In frames; infinite where it is not known. */
  length: number;
  isSoundOnly: boolean;
}

export const sourceOf = (
  identity: Pick<Source, 'file' | 'id' | 'formatId' | 'rate' | 'isSoundOnly'>,
  media: ExportMedia | null,
): Source => {
  const { sample, frame = 0 } = media?.startTimecode ?? {};
  // A recorder's clock seldom stands on a frame: its file counts in samples.
  const rate =
    media && sample ? { ...identity.rate, num: 1, den: media.sampleRate } : identity.rate;
  return {
    ...identity,
    ...{ rate, media, firstFrame: sample ?? frame },
    // Lengths are told to a millionth of a second, which may be less than their last frame.
    length: media ? wholeFrames(media.duration + 1e-5, rate) : Number.POSITIVE_INFINITY,
  };
};

const COLORS = '1-1-1 (Rec. 709)';

/** The formats of a document: its sequence's, and one for each rate and size of its sources. */
export const createFormats = (sequence: Rational) => {
  const formatXml = (id: string, name: string, rate: Rational, width = 1920, height = 1080) =>
    element('format', {
      ...{ id, name, frameDuration: frameTime(1, rate), width, height },
      colorSpace: COLORS,
    });
  const written = [formatXml('r1', `FFVideoFormat1080p${sequence.fps}`, sequence)];
  const ids = new Map<string, string>();
  const formatOf = (media: ExportMedia | null): Pick<Source, 'formatId' | 'rate'> => {
    const rate = fcpRational(media?.fps ?? 25);
    const [width, height] = [media?.width || 1920, media?.height || 1080];
    const name = `FFVideoFormat_${width}x${height}_${String(rate.fps).replace('.', '_')}`;
    const known = ids.get(name);
    if (known) return { formatId: known, rate };
    const formatId = `r${written.length + 1}`;
    ids.set(name, formatId);
    written.push(formatXml(formatId, name, rate, width, height));
    return { formatId, rate };
  };
  return { written, formatOf };
};

const assetXml = (source: Source, usedSeconds: number): string => {
  const { file, id, formatId, rate, media, firstFrame, length, isSoundOnly } = source;
  const frames = Number.isFinite(length) ? length : framesOf(usedSeconds + SPARE_SECONDS, rate);
  const picture = { hasVideo: 1, format: formatId, videoSources: 1 };
  const sound = {
    hasAudio: 1,
    audioSources: 1,
    audioChannels: media?.channels || 2,
    audioRate: media?.sampleRate ?? 48_000,
  };
  return element(
    'asset',
    {
      id,
      name: basename(file),
      start: firstFrame ? frameTime(firstFrame, rate) : '0s',
      duration: frameTime(frames, rate),
      ...(!isSoundOnly && picture),
      ...(media?.hasAudio !== false && sound),
    },
    element('media-rep', { kind: 'original-media', src: fileUrl(file) }),
  );
};

/** `uses`: which seconds of their files the pieces reach. */
export const assetsXml = (
  sources: Iterable<Source>,
  uses: { file: string; end: number }[],
): string[] => {
  const used = new Map<string, number>();
  for (const { file, end } of uses) used.set(file, Math.max(end, used.get(file) ?? 0));
  return Array.from(sources, (source) => assetXml(source, used.get(source.file) ?? 0));
};
