import type { StudioPayload } from '../common/bridge/studio.ts';
import type { SelectedClipRow } from '../common/films/selected-clips.ts';
import { songNotes } from '../common/projects/media-pool-songs.ts';
import { desktopBridge } from '../ui/bridge.ts';
import type { StudioEdit } from './model/edit.ts';
import { editFromSelectedClips } from './model/film-rows.ts';
import { projectShots, relinkRows, type StudioShot } from './model/shots.ts';
import { type NewSong, projectSongs, songOfLane } from './model/songs.ts';
import { parseStudioEdit } from './model/stored-edit.ts';
import { editIdOf } from './payload.ts';

const probeDurations = async (paths: string[]): Promise<Record<string, number>> => {
  const probed = await desktopBridge()
    ?.probeDurations(paths)
    .catch(() => null);
  return probed?.durationsByPath ?? {};
};

const isList = (value: unknown): value is SelectedClipRow[] => Array.isArray(value);

/** The clip list with which the film was delivered; empty where none can be read. */
const readRows = async ({
  outputDir,
  selectedClipsUrl,
}: StudioPayload): Promise<SelectedClipRow[]> => {
  const bridge = desktopBridge();
  const local = outputDir
    ? await bridge?.readJsonFile(`${outputDir}/selected_clips.json`).catch(() => null)
    : null;
  if (isList(local)) return local;
  const fetched = selectedClipsUrl
    ? await bridge?.fetchJson(selectedClipsUrl).catch(() => null)
    : null;
  return fetched?.ok && isList(fetched.data) ? fetched.data : [];
};

/** Songs whose project does not tell how long they are play to the end of their file. */
const withLengths = async (songs: NewSong[]): Promise<NewSong[]> => {
  const unknown = songs.filter(({ durSec }) => durSec === undefined).map(({ file }) => file);
  const probed = unknown.length > 0 ? await probeDurations(unknown) : {};
  return songs.map((song) => {
    const heard = (probed[song.file] ?? 0) - (song.inSec ?? 0);
    return song.durSec === undefined && heard > 0 ? { ...song, durSec: heard } : song;
  });
};

/** How the film was left in the Studio, and whether another film of its project was. */
const readStored = async (payload: StudioPayload) => {
  const { projectId, madeAt = 0 } = payload;
  const bridge = desktopBridge();
  const kept = (projectId && (await bridge?.studioListEdits(projectId))) || [];
  const own =
    kept.find(({ id }) => id === editIdOf(payload)) ??
    // Older versions had one edit for all films: it is of the last one that was there before it.
    kept.find(({ id, savedAt }) => id === projectId && savedAt > madeAt);
  const edit = own ? parseStudioEdit(await bridge?.studioLoadEdit(own.id)) : null;
  return { edit, hasOther: kept.length > 0 };
};

interface OpenedFilm {
  edit: StudioEdit;
  shots: StudioShot[];
  /** The film is new, and an earlier one of its project was changed here. */
  hasEarlierEdit: boolean;
}

/** The film as it was left in the Studio, else as it was delivered. */
export const loadStudioModel = async (payload: StudioPayload): Promise<OpenedFilm> => {
  const { projectId, jobId, songs } = payload;
  const project = projectId ? await desktopBridge()?.loadProject(projectId) : null;
  const film = project && !project.type ? project : null;
  const shots = projectShots(film);
  const { edit, hasOther } = await readStored(payload);
  const made = jobId ? film?.madeFilms?.[jobId] : undefined;
  const sources = { ...(film && songNotes(film)), ...made?.sources, ...edit?.sources };
  if (edit) return { edit: { ...edit, sources }, shots, hasEarlierEdit: false };
  const rows = await readRows(payload);
  if (jobId && rows.length === 0)
    throw new Error('The film could not be loaded. Check your connection and open it again.');
  const linked = relinkRows(rows, film, made?.clips);
  // The window may be loaded anew after they were found elsewhere.
  const own = made?.songs.length ? made.songs : songs;
  const music = await withLengths(own ? own.map(songOfLane) : projectSongs(film));
  const delivered = { ...editFromSelectedClips(linked, music), sources };
  return { edit: delivered, shots, hasEarlierEdit: hasOther };
};

/** The lengths of shots whose project does not tell them, by the shots' ids. */
export const readDurations = async (shots: StudioShot[]): Promise<Map<string, number>> => {
  const unknown = shots.filter(({ duration }) => !duration);
  const probed = unknown.length > 0 ? await probeDurations(unknown.map(({ path }) => path)) : {};
  return new Map(unknown.map(({ id, path }) => [id, probed[path] ?? 0]));
};
