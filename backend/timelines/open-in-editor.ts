/*
 * Writes a film's cuts as a timeline file in a temporary folder and hands it to Final Cut Pro,
 * Premiere Pro or DaVinci Resolve. The three channels meet in one wrapper, which sends a film from
 * the board to openEditableFilm and every other request to the function for its editor. Those
 * functions follow one order: originals checked, clips prepared, text built, file delivered,
 * application called. What fails on the way comes back as a result with ok false instead of a
 * rejected call.
 */
import { accessSync, constants, mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type {
  EditorExportRequest,
  EditorOpenResult,
  OpenInEditorRequest,
  OpenInResolveRequest,
} from '../../common/bridge/timelines.ts';
import type { EditorClip } from '../../common/films/editor-clips.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { failureText } from '../tools/failure-text.ts';
import {
  findPremiereApp,
  findResolveAppBundle,
  openInFinalCut,
  openOrReveal,
} from './editors/editor-applications.ts';
import { runResolveImport } from './editors/resolve-import.ts';
import { buildResolveFcpxml } from './fcpxml/clips.ts';
import { buildMontageFcpxml } from './fcpxml/montage.ts';
import { type EditableFilmRequest, openEditableFilm } from './highlight/editable-film.ts';
import { prepareJoinSilenceClips } from './sources/join-silence-export.ts';
import { originalsOf, requireOriginals } from './sources/require-originals.ts';
import { deliverTimeline, nameInResolve, timelineTitle } from './timeline-file.ts';
import { buildPremiereXmeml, buildResolveXmeml } from './xmeml/clips.ts';

/** A film's cuts, opened in an editor; where that is not installed, the timeline is shown instead. */

/** The users of a Linux computer share its temporary folder: who comes second writes beside the first. */
const timelinesOf = ({ folders }: Application): string => {
  const folder = join(folders.temp, 'Tovix Timelines');
  try {
    mkdirSync(folder, { recursive: true });
    // A folder that another user made passes mkdirSync without an error, because recursive accepts
    // what exists. Only this check finds out that it cannot be written to.
    accessSync(folder, constants.W_OK);
    return folder;
  } catch {
    // The user's id keeps the folders of several users apart. Where the platform has no getuid, as
    // on Windows, the suffix is 2.
    return `${folder} ${process.getuid?.() ?? 2}`;
  }
};

/**
 * Callers must go on with the clips returned here, not with those of the request: black pieces for
 * the song's pauses can change their number and places. The originals are checked first, so no
 * black is prepared for a film whose files are missing.
 */
const prepareClips = async (
  { folders }: Application,
  { clips, songs, songEnding }: EditorExportRequest,
): Promise<EditorClip[]> => {
  await requireOriginals(originalsOf(clips, songs));
  return prepareJoinSilenceClips(clips, songEnding, join(folders.userData, 'join-black'));
};

const openCutsInFinalCut = async (
  app: Application,
  request: OpenInEditorRequest,
): Promise<EditorOpenResult> => {
  const clips = await prepareClips(app, request);
  const text = await buildMontageFcpxml(clips, request.songs);
  const title = await timelineTitle(request, request.round);
  const file = await deliverTimeline(timelinesOf(app), title, 'fcpxml', text);
  return openInFinalCut(app, file);
};

const openCutsInEditor = async (
  app: Application,
  request: OpenInEditorRequest,
): Promise<EditorOpenResult> => {
  const { editor, format = 'fcpxml', songs } = request;
  const isResolve = editor === 'davinci';
  // Settles the file's ending and must agree with the choice in write below. Premiere Pro asked
  // for with 'fcpxml' still gives true and an xml file; for 'davinci' the format decides, in
  // capitals or not.
  const isXmeml = format.toLowerCase() === 'xmeml' || !isResolve;
  const clips = await prepareClips(app, request);
  const write = (): Promise<string> => {
    // Premiere Pro reads nothing else, whatever was asked for.
    if (!isResolve) return buildPremiereXmeml(clips, FILM_FPS, songs);
    if (isXmeml) return buildResolveXmeml(clips, FILM_FPS, songs);
    return buildResolveFcpxml(clips, FILM_FPS);
  };
  const text = await write();
  const title = await timelineTitle(request, request.round);
  const file = await deliverTimeline(timelinesOf(app), title, isXmeml ? 'xml' : 'fcpxml', text);
  const find = isResolve ? findResolveAppBundle : findPremiereApp;
  // Without an application the export still counts as done: ok stays true, opened is false and the
  // caller learns where the file lies.
  const application = await openOrReveal(app, file, find);
  return application
    ? { ok: true, opened: true, app: application, file }
    : { ok: true, opened: false, file };
};

const openCutsInResolve = async (
  app: Application,
  request: OpenInResolveRequest,
): Promise<EditorOpenResult> => {
  const { songEnding, songs, name, markers } = request;
  // Indexes in request.flagged count the clips as they were sent. With a black piece between clips
  // 0 and 1, a flag on clip 1 belongs to index 2, so the indexes are then gathered anew from the
  // prepared clips.
  const clips = await prepareClips(app, request);
  // Black pieces move the clips behind them.
  const flagged = songEnding?.join_blackouts?.length
    ? clips.flatMap((clip, index) => (clip.flagged === true ? index : []))
    : request.flagged;
  const title = await timelineTitle(request);
  const text = await buildResolveXmeml(clips, FILM_FPS, songs);
  const xmlPath = await deliverTimeline(timelinesOf(app), title, 'xml', text);
  // The timeline's name comes from the path that was delivered, not from the title, so it follows
  // the file that was really written.
  return runResolveImport(app, {
    ...{ xmlPath, projectName: name, timelineName: nameInResolve(xmlPath) },
    ...{ flagged, markers },
  });
};

const EDITABLE = { premiere: 'premiere', davinci: 'resolve', fcp: 'fcp' } as const;

export const openInEditorChannels: Feature = (app) => {
  /** A film from the board brings all that it was made of. */
  const open = async <Request extends EditorExportRequest>(
    request: Request,
    editor: EditableFilmRequest['editor'],
    openCuts: (app: Application, request: Request) => Promise<EditorOpenResult>,
  ): Promise<EditorOpenResult> => {
    try {
      // The editor is spread last and so replaces the request's own name for it, 'davinci' by
      // 'resolve' for example. Both returns need their await: without it a rejection would pass by
      // the catch below.
      if (request.editableFilm) return await openEditableFilm(app, { ...request, editor });
      return await openCuts(app, request);
    } catch (error) {
      return { ok: false, error: failureText(error, 'The timeline could not be written.') };
    }
  };
  return {
    'open-timeline-in-editor': (_caller, request) => {
      // Both a missing editor and a name that the table lacks end as 'premiere'.
      const editor = EDITABLE[request.editor ?? 'premiere'] ?? 'premiere';
      return open(request, editor, editor === 'fcp' ? openCutsInFinalCut : openCutsInEditor);
    },
    'open-timeline-in-resolve': (_caller, request) => open(request, 'resolve', openCutsInResolve),
    'open-timeline-in-fcp': (_caller, request) => open(request, 'fcp', openCutsInFinalCut),
  };
};
