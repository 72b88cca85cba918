import type { StudioPayload } from '../common/bridge/studio.ts';
import type { SelectedClipRow } from '../common/films/selected-clips.ts';
import { desktopBridge } from '../ui/bridge.ts';
import type { StudioEdit } from './model/edit.ts';
import { editFromSelectedClips } from './model/film-rows.ts';
import { projectShots, relinkRows, type StudioShot } from './model/shots.ts';
import { type NewSong, projectSongs } from './model/songs.ts';
import { parseStudioEdit } from './model/stored-edit.ts';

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

interface OpenedFilm {
  edit: StudioEdit;
  shots: StudioShot[];
}

/** The film as it was left in the Studio, else as it was delivered. */
export const loadStudioModel = async (payload: StudioPayload): Promise<OpenedFilm> => {
  const bridge = desktopBridge();
  const { projectId } = payload;
  const project = projectId ? await bridge?.loadProject(projectId) : null;
  const film = project && !project.type ? project : null;
  const shots = projectShots(film);
  const stored = projectId ? parseStudioEdit(await bridge?.studioLoadEdit(projectId)) : null;
  if (stored) return { edit: stored, shots };
  const rows = relinkRows(await readRows(payload), film);
  return { edit: editFromSelectedClips(rows, await withLengths(projectSongs(film))), shots };
};

/** The lengths of shots whose project does not tell them. */
export const withDurations = async (shots: StudioShot[]): Promise<StudioShot[]> => {
  const unknown = shots.filter(({ duration }) => !duration).map(({ path }) => path);
  if (unknown.length === 0) return shots;
  const probed = await probeDurations(unknown);
  return shots.map((shot) => ({ ...shot, duration: shot.duration || probed[shot.path] || 0 }));
};
