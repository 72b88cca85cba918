import { join } from 'node:path';
import type { EditorExportRequest, EditorOpenResult } from '../../../common/bridge/timelines.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { Application } from '../../application.ts';
import { availableDelivery } from '../../deliveries/free-names.ts';
import { createSlots } from '../../tools/slots.ts';
import { buildEditorTimeline, endingFor } from '../editor-timeline.ts';
import { findFinalCutApp, findPremiereApp, openOrReveal } from '../editors/editor-applications.ts';
import { runResolveImport } from '../editors/resolve-import.ts';
import { convertAudioForEditor } from '../sources/editor-audio.ts';
import { copySongsBeside, type SoundRange } from '../sources/songs-beside.ts';
import type { Editor } from '../sources/source-formats.ts';
import { deliverTimeline, nameInResolve, timelineTitle } from '../timeline-file.ts';
import { prepareHighlightExport } from './highlight-export.ts';

/** The film of a round, opened in an editor as a timeline of all that it was made of. */

export interface EditableFilmRequest extends EditorExportRequest {
  editor: Editor;
  /** Else the number in its name. */
  round?: number;
}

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
    const convert = (source: string, target: string, range: SoundRange) =>
      convertAudioForEditor(source, target, { ...range, strict: true });
    const text = await buildEditorTimeline(editor, {
      videoSlices: timeline.video.map((slice) => ({ ...slice, sourceAudioMuted: true })),
      audioLanes: await copySongsBeside(timeline.audio, soundFolder, { convert }),
      ...{ fps: FILM_FPS, name: title },
    });
    return deliverTimeline(exports, title, endingFor(editor), text);
  });

  if (editor === 'resolve')
    return runResolveImport(app, {
      xmlPath: file,
      projectName: request.name,
      timelineName: nameInResolve(file),
      flagged: timeline.video.flatMap(({ flagged }, index) => (flagged ? index : [])),
    });
  const find = editor === 'fcp' ? findFinalCutApp : findPremiereApp;
  return (await openOrReveal(app, file, find))
    ? { ok: true, opened: true, file }
    : { ok: true, manual: true, file };
};
