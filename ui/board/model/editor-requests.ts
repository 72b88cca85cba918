/*
 * Translates a finished round into the requests that hand it over: timelines for Premiere, Resolve
 * and Final Cut, and a copy of the film. The three timelines share one body of clips, songs and
 * documentary and differ in naming and a few extra fields. The film copy carries no clips; it
 * takes the round's movie path and a list of the source files involved.
 */
import type { FilmCopyRequest } from '../../../common/bridge/deliveries.ts';
import type {
  EditorExportRequest,
  OpenInEditorRequest,
  OpenInResolveRequest,
} from '../../../common/bridge/timelines.ts';
import { deliveryName } from '../../../common/delivery-name.ts';
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { MadeOf } from '../../../common/films/made-of.ts';
import type { DraftRound, RoundPick } from '../../../common/films/rounds.ts';
import type { Song } from '../../../common/films/songs.ts';
import { sourceFilesOf } from '../../../common/projects/source-files.ts';
import { songsOfRound } from '../../film/model/songs-of-round.ts';
import { baseName } from '../../shared/base-name.ts';
import { liveAudioOverlays } from './live-sound.ts';
import { roundRotation } from './rotation.ts';

/** A round as it leaves Tovix: as a copy of its film, or as a timeline for an editor. */

/** What the board knows beside the round itself. */
export interface RoundProject {
  name: string;
  /** What the film is called: the highlights, or a chapter of a longer film. */
  title: string;
  files: Pick<FootageFile, 'path'>[];
  songs: Song[];
  made: MadeOf | null;
  /** The turn of a whole source: the user's, else the review's. */
  rotationOf: (source: { name: string; path: string }) => number | null;
}

/**
 * Clips keep the order of the picks, because the flags refer to picks by their index.
 */
export const roundEditorClips = (
  { picks, flags }: Pick<DraftRound, 'picks' | 'flags'>,
  rotationOf: RoundProject['rotationOf'],
): EditorClip[] =>
  picks.map((pick: RoundPick, index) => {
    const { file, name, start, dur, speed = 1, rotation } = pick;
    // An empty name also falls back to the file's base name.
    const source = { name: name || baseName(file), path: file };
    // The default speed covers only a missing value; the check below also turns zero or a negative
    // speed into 1. The pick's own rotation goes first, and the source's is asked for only when
    // that gives none.
    return {
      file,
      inSec: start,
      // A length of the film, whatever the speed.
      outSec: start + dur,
      duration: dur,
      includeSourceAudio: true,
      sourceAudioMuted: true,
      speed: speed > 0 ? speed : 1,
      rotation: roundRotation(rotation) ?? rotationOf(source),
      ...(flags?.includes(index) && { flagged: true }),
    };
  });

export const roundEditorSongs = (
  round: DraftRound,
  project: Pick<RoundProject, 'songs' | 'made'>,
): EditorSongLane[] => {
  const { picks, total, documentary, songPath, songEnding } = round;
  // The song does not count the documentary: a total of 95 seconds with a documentary of 20 leaves
  // 75.
  const length = total - (documentary?.duration ?? 0);
  // The round's own song path wins over the first song that is found for it.
  const path = songPath || songsOfRound(round, project)[0]?.path;
  // A chosen ending sets where the song stops, even if that differs from the length of the cuts.
  const outSec = songEnding?.audio_end ?? length;
  // Without a song the lanes hold only the live sound.
  return [
    ...(path ? [{ path, name: baseName(path), inSec: 0, outSec, tlStartSec: 0 }] : []),
    ...liveAudioOverlays(picks, length),
  ];
};

/** What the round is called wherever it goes. */
export const deliveryNameOf = (
  { round }: DraftRound,
  { name, title, files }: RoundProject,
): string =>
  deliveryName({
    projectName: name,
    paths: files.map(({ path }) => path),
    label: title,
    round,
  });

const editableFilm = (round: DraftRound, project: RoundProject) => ({
  clips: roundEditorClips(round, project.rotationOf),
  songs: roundEditorSongs(round, project),
  songEnding: round.songEnding,
  editableFilm: true,
  label: project.title,
  documentary: round.documentary ?? null,
});

/**
 * Premiere gets the bare project name with the round as a separate field, where the other two get
 * the delivery name, which has the round worked in.
 */
export const premiereRequest = (round: DraftRound, project: RoundProject): OpenInEditorRequest => ({
  ...editableFilm(round, project),
  name: project.name,
  round: round.round,
  format: 'xmeml',
  editor: 'premiere',
});

/**
 * Flags travel twice: on each flagged clip, and here as the list of indices.
 */
export const resolveRequest = (round: DraftRound, project: RoundProject): OpenInResolveRequest => ({
  ...editableFilm(round, project),
  name: deliveryNameOf(round, project),
  flagged: round.flags ?? [],
});

export const finalCutRequest = (round: DraftRound, project: RoundProject): EditorExportRequest => ({
  ...editableFilm(round, project),
  name: deliveryNameOf(round, project),
});

export const filmCopyRequest = (round: DraftRound, project: RoundProject): FilmCopyRequest => ({
  moviePath: round.moviePath,
  sources: sourceFilesOf([project.files, project.songs, project.made?.songs, round]),
  suggestedName: deliveryNameOf(round, project),
});
