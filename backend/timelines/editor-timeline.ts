/*
 * Turns a film's pieces into the text of a timeline file. Final Cut's is built straight from the
 * film; the others first get media details read for their slices and lanes, and then share one XML
 * builder.
 */
import { buildFcpxmlPro, type FcpxmlTimeline } from './fcpxml/slices.ts';
import { type SourceRecord, withMedia } from './sources/pieces-media.ts';
import { preparePremiereTiming } from './sources/premiere-timing.ts';
import { requireOriginals } from './sources/require-originals.ts';
import { type Editor, withSourceFormats } from './sources/source-formats.ts';
import type { TimelineEnding } from './timeline-file.ts';
import { buildXmemlFromSlices, type SlicesTimeline } from './xmeml/slices.ts';

export const endingFor = (editor: Editor): TimelineEnding => (editor === 'fcp' ? 'fcpxml' : 'xml');

/** A film's pieces as the timeline that an editor reads. Files that nobody has read are read now. */
export const buildEditorTimeline = async (
  editor: Editor,
  film: SlicesTimeline & FcpxmlTimeline,
): Promise<string> => {
  const { videoSlices, audioLanes = [] } = film;
  // Comes before any building, and covers sound as well as pictures.
  await requireOriginals([...videoSlices, ...audioLanes].map(({ file }) => file));
  if (editor === 'fcp') return buildFcpxmlPro(film);
  const read = (records: SourceRecord[]) =>
    editor === 'premiere' ? preparePremiereTiming(records) : withSourceFormats(records, editor);
  // The order of the spreads matters: what withMedia returns replaces the film's own fields of the
  // same name.
  return buildXmemlFromSlices({ ...film, ...(await withMedia(videoSlices, audioLanes, read)) });
};
