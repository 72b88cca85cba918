/*
 * Writes clips as a timeline file and shows the result on the desktop. One channel takes the clips
 * of a finished film's folder and saves beside them without asking; the other gets its clips with
 * the request and lets the user choose the place. Both pick the ending from the format and build
 * the text from it, but the first rejects on failure while the second returns the error in its
 * result.
 */
import { basename, join } from 'node:path';
import type { ExportTimelineRequest } from '../../common/bridge/timelines.ts';
import type { EditorClip, EditorSongLane } from '../../common/films/editor-clips.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { Feature } from '../channels.ts';
import { assertNoSource } from '../deliveries/film-target.ts';
import { failureText } from '../tools/failure-text.ts';
import { buildMontageFcpxml } from './fcpxml/montage.ts';
import { readSelectedClips } from './selected-clips.ts';
import { originalsOf, requireOriginals } from './sources/require-originals.ts';
import { saveTimeline, type TimelineEnding, timelineTitle } from './timeline-file.ts';
import { buildPremiereXmeml } from './xmeml/clips.ts';

/** Saves a film's cuts as a timeline file, to be opened by hand. */

const endingOf = (format = 'fcpxml'): TimelineEnding =>
  ['xmeml', 'premiere'].includes(format.toLowerCase()) ? 'xml' : 'fcpxml';

const build = async (
  clips: EditorClip[],
  ending: TimelineEnding,
  songs?: EditorSongLane[],
): Promise<string> => {
  // Comes before any text is built, and both channels build before they save, so a missing
  // original leaves no file behind.
  await requireOriginals(originalsOf(clips, songs));
  return ending === 'xml'
    ? buildPremiereXmeml(clips, FILM_FPS, songs)
    : buildMontageFcpxml(clips, songs);
};

/**
 * The request's clips count only if the folder has no list; an empty list stays empty and ends in
 * the error below. A duration that is missing or 0 becomes 3 seconds.
 */
const clipsOf = async ({ outputDir, clips = [] }: ExportTimelineRequest): Promise<EditorClip[]> =>
  (await readSelectedClips(outputDir)) ??
  clips.map(({ path, duration }) => ({ file: path, duration: duration || 3 }));

export const saveTimelineChannels: Feature = (app) => ({
  'export-timeline-xml': async (_caller, request) => {
    const clips = await clipsOf(request);
    if (clips.length === 0) throw new Error('No clips found');
    const ending = endingOf(request.format);
    // Only the last part of the name is used, so '../other/cut.xml' is saved as 'cut.xml' in the
    // output folder.
    const path = join(request.outputDir, basename(request.outputName || `Highlights.${ending}`));
    await saveTimeline(path, await build(clips, ending));
    // Not awaited: the file is already written, and its path is returned whether or not an
    // application opens it.
    app.desktop.openPath(path).catch(() => {});
    return path;
  },
  'export-xml-from-clips': async (_caller, request) => {
    const { clips, songs = [], footage = [], format, suggestedName } = request;
    try {
      const ending = endingOf(format);
      const path = await app.dialogs.save({
        title: 'Save timeline XML',
        defaultPath: suggestedName || `${await timelineTitle({ clips })}.${ending}`,
        filters: [{ name: 'XML', extensions: [ending] }],
      });
      if (!path) return { ok: false, cancelled: true };
      // Has to run before the save, since the dialog can return the path of a source. The footage
      // adds files that the clips themselves may not use.
      await assertNoSource(path, [...originalsOf(clips, songs), ...footage]);
      await saveTimeline(path, await build(clips, ending, songs));
      // Caught here so that a folder that cannot be shown does not turn a finished save into an
      // error.
      await app.desktop.revealPath(path).catch(() => {});
      return { ok: true, path };
    } catch (error) {
      return { ok: false, error: failureText(error, 'The timeline could not be written.') };
    }
  },
});
