/*
 * Exports the film as a video, as a timeline opened in an editor, or as a timeline file. The edit
 * and the shots are read once at the start, so changes made meanwhile do not reach the export. The
 * sources are looked up first; then one of three inner functions calls the desktop bridge and
 * tells the user the outcome through `say`. `isExporting` spans all of this, `exported` only the
 * rendering of a video.
 */
import { SOURCES_AWAY } from '../common/bridge/renders.ts';
import type { FilmQuality } from '../common/bridge/studio.ts';
import { deliveryName } from '../common/delivery-name.ts';
import { desktopBridge } from '../ui/bridge.ts';
import { LONGEST_LOOK_MS } from '../ui/media/files-online.ts';
import { findReplaced } from '../ui/media/offline-files.ts';
import { fileManager } from '../ui/shared/file-manager.ts';
import { sourcesOf } from './model/edit.ts';
import { exportFailure } from './model/export-failure.ts';
import { exportRows } from './model/film-rows.ts';
import { exportSongs } from './model/songs.ts';
import type { Studio } from './studio.ts';

export type ExportKind = FilmQuality | 'premiere' | 'davinci' | 'xmeml' | 'fcpxml';

/** Hands the film over as it is now. */
export const exportStudioEdit = async (studio: Studio, kind: ExportKind): Promise<void> => {
  const { payload, state, player, say } = studio;
  const { edit, shots } = state.getState();
  const bridge = desktopBridge();
  // An empty film, or a page without the desktop bridge, ends here without a message and before
  // any state is set.
  if (!edit?.clips.length || !bridge) return;
  const clips = exportRows(edit);
  const songs = exportSongs(edit);
  // These are the paths of all shots of the project, also of those that the film does not use.
  const footage = shots.map(({ path }) => path);
  const { projectName } = payload;

  const render = async (quality: FilmQuality) => {
    player.pause();
    // `exported` goes from 0 through the reported progress and back to null, which means that
    // nothing is being rendered.
    state.setState({ exported: 0 });
    const suggestedName = projectName || 'tovix_film';
    // A rejected call is turned into the same shape as a refused one. So the progress is cleared
    // below in either case, and there is one way to report an error.
    const reply = await bridge
      .studioExportVideo({ clips, songs, footage, quality, suggestedName }, (exported) =>
        state.setState({ exported }),
      )
      .catch((error: Error) => ({ ok: false as const, error: error.message }));
    state.setState({ exported: null });
    // Cancelling is no error and gets no message. The field is looked for with `in` because the
    // reply made from a rejection does not have it.
    if (reply.ok) say('Film exported 🎬', 'success');
    else if (!('cancelled' in reply && reply.cancelled)) say(exportFailure(reply.error), 'error');
  };

  const openIn = async (editor: 'premiere' | 'davinci') => {
    const reply = await bridge
      .openTimelineInEditor({ clips, songs, format: 'xmeml', editor })
      .catch((error: Error) => ({ ok: false as const, error: error.message }));
    if (!reply.ok) return say(exportFailure(reply.error), 'error');
    // Success has two forms: the editor was opened, or the timeline was only saved and the user
    // has to import it.
    say(
      reply.opened ? 'Opening in the editor…' : `Timeline saved. Import it from ${fileManager()}.`,
    );
  };

  const saveTimeline = async (format: 'xmeml' | 'fcpxml') => {
    const paths = clips.map(({ file }) => file);
    const name = deliveryName({ projectName, paths, label: 'Highlights' });
    // 'xmeml' is the format's name but not its file ending: it gives '.xml', while 'fcpxml' gives
    // '.fcpxml'.
    const suggestedName = `${name}.${format === 'xmeml' ? 'xml' : 'fcpxml'}`;
    const reply = await bridge
      .exportXmlFromClips({ clips, songs, footage, format, suggestedName })
      .catch((error: Error) => ({ ok: false as const, error: error.message }));
    if (reply.ok) say('Timeline XML saved', 'success');
    else if (!('cancelled' in reply && reply.cancelled)) say(exportFailure(reply.error), 'error');
  };

  // Set before the first wait, so the state already shows an export while the sources are being
  // looked up.
  state.setState({ isExporting: true });
  const replaced = await findReplaced(sourcesOf(edit, shots), LONGEST_LOOK_MS);
  // One replaced source is enough to stop every kind of export.
  if (replaced.size > 0) say(exportFailure(SOURCES_AWAY), 'error');
  else if (kind === 'premiere' || kind === 'davinci') await openIn(kind);
  else if (kind === 'xmeml' || kind === 'fcpxml') await saveTimeline(kind);
  else await render(kind);
  // Refused and rejected bridge calls come by here too, as the functions above turn both into
  // messages.
  state.setState({ isExporting: false });
};
