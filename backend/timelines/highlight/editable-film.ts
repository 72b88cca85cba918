import { join } from 'node:path';
import type { EditorExportRequest, EditorOpenResult } from '../../../common/bridge/timelines.ts';
import type { AudioLane } from '../../../common/films/timeline-slices.ts';
import type { Application } from '../../application.ts';
import { availableDelivery } from '../../deliveries/free-names.ts';
import { createSlots } from '../../tools/slots.ts';
import { findFinalCutApp, findPremiereApp, openOrReveal } from '../editors/editor-applications.ts';
import { runResolveImport } from '../editors/resolve-import.ts';
import { buildFcpxmlPro } from '../fcpxml/slices.ts';
import { convertAudioForEditor } from '../sources/editor-audio.ts';
import { preparePremiereRotations } from '../sources/premiere-rotation.ts';
import { preparePremiereTiming } from '../sources/premiere-timing.ts';
import { copySongsBeside } from '../sources/songs-beside.ts';
import { deliverTimeline, timelineTitle } from '../timeline-file.ts';
import { buildXmemlFromSlices } from '../xmeml/slices.ts';
import { prepareHighlightExport } from './highlight-export.ts';
import type { HighlightTimeline } from './highlight-timeline.ts';

/** The film of a round, opened in an editor as a timeline of all that it was made of. */

const FPS = 25;

export interface EditableFilmRequest extends EditorExportRequest {
  editor: 'premiere' | 'resolve' | 'fcp';
  /** Else the number in its name. */
  round?: number;
}

/** The sound files in a folder of their own beside the timeline, and what an editor must know of them. */
const bringSound = async (lanes: AudioLane[], folder: string): Promise<AudioLane[]> => {
  const beside = await copySongsBeside(lanes, folder, { convert: convertAudioForEditor });
  const copies = beside.filter((lane, index) => lane.file !== lanes[index]?.file);
  const known = new Map(
    (await preparePremiereTiming(copies)).map(({ file, exportMedia }) => [file, exportMedia]),
  );
  return beside.map((lane) => ({
    ...lane,
    exportMedia: known.get(lane.file) ?? lane.exportMedia,
  }));
};

const writeTimeline = async (
  { video, audio }: HighlightTimeline,
  editor: EditableFilmRequest['editor'],
  name: string,
): Promise<string> => {
  if (editor === 'fcp') {
    const videoSlices = video.map((slice) => ({ ...slice, sourceAudioMuted: true }));
    return buildFcpxmlPro({ videoSlices, audioLanes: audio, fps: FPS });
  }
  const videoSlices = editor === 'premiere' ? await preparePremiereRotations(video) : video;
  return buildXmemlFromSlices({ videoSlices, audioLanes: audio, fps: FPS, name });
};

/** Two exports of one film would find the same names free. */
const oneByOne = createSlots(1);

/** Rejects when the timeline cannot be written; an editor that is not there is no failure. */
export const openEditableFilm = async (
  app: Pick<Application, 'desktop' | 'folders'>,
  request: EditableFilmRequest,
): Promise<EditorOpenResult> => {
  const { editor } = request;
  const { userData } = app.folders;
  const exports = join(userData, 'exports');
  const title = await timelineTitle(request, request.round);
  const timeline = await prepareHighlightExport(request, join(userData, 'export-audio'));
  const file = await oneByOne(async () => {
    const soundFolder = availableDelivery(exports, `${title} - Audio`, 'media');
    const audio = await bringSound(timeline.audio, soundFolder);
    const text = await writeTimeline({ ...timeline, audio }, editor, title);
    return deliverTimeline(exports, title, editor === 'fcp' ? 'fcpxml' : 'xml', text);
  });

  if (editor === 'resolve')
    return runResolveImport(app, {
      xmlPath: file,
      projectName: request.name,
      timelineName: title,
      flagged: timeline.video.flatMap(({ flagged }, index) => (flagged ? index : [])),
    });
  const find = editor === 'fcp' ? findFinalCutApp : findPremiereApp;
  return (await openOrReveal(app, file, find))
    ? { ok: true, opened: true, file }
    : { ok: true, manual: true, file };
};
