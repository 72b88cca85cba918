/*
 * Lays clips end to end on one track and writes them as an FCPXML document. A first pass gives
 * each distinct file one source with its own clock; a second rounds cuts to sequence frames and
 * converts their source spans, and the results go to the spine and resources. The Resolve variant
 * first awaits the source formats, then takes the same path.
 */
import type { EditorClip } from '../../../common/films/editor-clips.ts';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import { cutLength, cutStart } from '../slices/editor-cuts.ts';
import { withSourceFormats } from '../sources/source-formats.ts';
import { element } from '../timeline-text.ts';
import type { PreparedClip } from '../xmeml/clips.ts';
import { assetsXml, createFormats, type Source, sourceOf } from './resources.ts';
import { spanIn } from './spans.ts';
import { fcpxmlDocument, spineXml } from './spine.ts';
import { conformXml, fcpRational, framesOf, frameTime } from './times.ts';

/** A film's cuts alone as FCPXML. */
export const buildFcpxml = (clips: PreparedClip[], fps: number): string => {
  const sequence = fcpRational(fps);
  const formats = createFormats(sequence);
  // A file used twice keeps the place of its first use but the media facts of its last, so ids
  // follow first appearance.
  const files = new Map(clips.map(({ file, exportMedia }) => [file, exportMedia ?? null]));
  const formatOf = (media: ExportMedia | null): Pick<Source, 'formatId' | 'rate'> =>
    media ? formats.formatOf(media) : { formatId: 'r1', rate: sequence };
  const sources = new Map(
    [...files].map(([file, media], index) => {
      const identity = { file, id: `a${index + 1}`, isSoundOnly: false, ...formatOf(media) };
      return [file, sourceOf(identity, media)];
    }),
  );

  // Rounding the running total, not each duration, keeps cuts touching without drift: 1.5, 1.5 and
  // 2 seconds at 25 frames end on frames 38, 75 and 125.
  let seconds = 0;
  const placed = clips.map((clip, index) => {
    const at = framesOf(seconds, sequence);
    seconds += cutLength(clip);
    const source = sources.get(clip.file) as Source;
    const length = framesOf(seconds, sequence) - at;
    const span = spanIn(source, sequence, {
      srcIn: cutStart(clip),
      length,
      speed: clip.speed || 1,
    });
    const xml = element(
      'asset-clip',
      {
        ref: source.id,
        offset: frameTime(at, sequence),
        name: `Clip ${index + 1}`,
        start: frameTime(span.start, source.rate),
        duration: frameTime(span.length, sequence),
        format: source.formatId,
        tcFormat: 'NDF',
        audioRole: 'dialogue',
      },
      conformXml(source.rate, sequence),
      span.timeMap,
    );
    return { at, length: span.length, xml };
  });
  const cuts = placed.filter(({ length }) => length > 0);

  // These ends matter for files of unknown length: 1.5 seconds from second 1 reach 2.5, so the
  // asset is declared 62.5 seconds long with the spare minute.
  const uses = clips.map((clip) => ({
    file: clip.file,
    end: cutStart(clip) + cutLength(clip) * (clip.speed || 1),
  }));
  return fcpxmlDocument({
    resources: [...formats.written, ...assetsXml(sources.values(), uses)],
    event: 'Tovix Export',
    project: 'Highlight',
    sequence,
    length: Math.max(0, ...cuts.map(({ at, length }) => at + length)),
    spine: spineXml(cuts, sequence),
  });
};

/** With the timecodes of its sources, without which DaVinci Resolve does not find them. */
export const buildResolveFcpxml = async (clips: EditorClip[], fps: number): Promise<string> =>
  buildFcpxml(await withSourceFormats(clips, 'resolve'), fps);
