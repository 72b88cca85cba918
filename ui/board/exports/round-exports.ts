import type { EditorOpenResult } from '../../../common/bridge/timelines.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import type { SourceFile } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { songsOfRound } from '../../film/model/songs-of-round.ts';
import { allFilesOnline, LONGEST_LOOK_MS } from '../../media/files-online.ts';
import { findReplaced } from '../../media/offline-files.ts';
import { weddingDateText } from '../../projects/library/wedding-date.ts';
import { takeBackFailure, tellFailure } from '../../projects/results/failed-exports.ts';
import { fileManager } from '../../shared/file-manager.ts';
import type { Board } from '../board.ts';
import {
  deliveryNameOf,
  filmCopyRequest,
  finalCutRequest,
  premiereRequest,
  type RoundProject,
  resolveRequest,
} from '../model/editor-requests.ts';
import { shotRotation } from '../model/rotation.ts';
import type { BuildOutcome } from '../rounds/build.ts';
import { isMadeOfOthers } from '../rounds/made-of-others.ts';

type ExportingBoard = Pick<Board, 'title' | 'film' | 'shown' | 'notice'>;

export const roundProject = ({
  title,
  film,
  shown,
}: Pick<Board, 'title' | 'film' | 'shown'>): RoundProject => {
  const { weddingDate, files, songs, made } = film.getState();
  const { source, rotations } = shown.getState();
  return {
    // Without a date a project is called by today's; the film's folders may know the right one.
    name: weddingDate ? weddingDateText(weddingDate) : '',
    title: title(),
    files,
    songs,
    made,
    rotationOf: ({ name, path }) =>
      shotRotation(source.edits, rotations, { name, path, cloudName: name }),
  };
};

/** What the board says of an export. */
interface Texts {
  opening: string;
  opened: string;
  /** The editor is not there: the timeline waits in the file manager. */
  waiting: string;
  failed: string;
}

const fileReady = (): string => `file ready in ${fileManager()}`;

/** The originals that a round's timeline names. */
const originalsOf = ({ film }: ExportingBoard, round: DraftRound): SourceFile[] => {
  const { picks, documentary } = round;
  const { clips = [], music } = documentary?.plan ?? {};
  const speech = clips.flatMap(({ path, recorderSync }) => [
    path,
    ...(recorderSync?.matches ?? []).map(({ recorder }) => recorder),
  ]);
  const songs = songsOfRound(round, film.getState()).map(({ path }) => path);
  const files = [...picks.map(({ file }) => file), ...speech, ...songs, music ?? ''];
  return filmSources(film.getState(), files.filter(Boolean));
};

const report = async (
  board: ExportingBoard,
  texts: Texts & { round: DraftRound },
  open: () => Promise<EditorOpenResult> | undefined,
): Promise<void> => {
  const { notice } = board;
  const { round, failed: failure } = texts;
  const told = { name: deliveryNameOf(round, roundProject(board)), failure };
  takeBackFailure(told);
  const end = notice.wait(texts.opening);
  const originals = originalsOf(board, round);
  // An editor would show the other wedding.
  const isTheirs = (await findReplaced(originals, LONGEST_LOOK_MS)).size === 0;
  const result = isTheirs ? await open()?.catch(() => null) : null;
  if (result?.ok) notice.say(result.opened ? texts.opened : texts.waiting);
  else await tellFailure({ ...told, reason: result?.error, files: originals });
  end();
};

export const openRoundInPremiere = (board: ExportingBoard, round: DraftRound): Promise<void> =>
  report(
    board,
    {
      round,
      opening: 'Opening in Premiere…',
      opened: 'Sent to Premiere',
      waiting: `File ready in ${fileManager()}`,
      failed: 'Premiere export failed',
    },
    () => desktopBridge()?.openTimelineInEditor(premiereRequest(round, roundProject(board))),
  );

export const openRoundInResolve = (board: ExportingBoard, round: DraftRound): Promise<void> =>
  report(
    board,
    {
      round,
      opening: 'Opening in DaVinci Resolve…',
      opened: 'Sent to Resolve · timeline ready',
      waiting: `Resolve: ${fileReady()} — File → Import Timeline · Studio? Enable external scripting (local) for one-click`,
      failed: 'Resolve open failed',
    },
    () => desktopBridge()?.openTimelineInResolve(resolveRequest(round, roundProject(board))),
  );

export const openRoundInFinalCut = (board: ExportingBoard, round: DraftRound): Promise<void> =>
  report(
    board,
    {
      round,
      opening: 'Opening in Final Cut…',
      opened: 'Sent to Final Cut',
      waiting: `Final Cut not found — ${fileReady()}`,
      failed: 'Final Cut open failed',
    },
    () => desktopBridge()?.openTimelineInFcp(finalCutRequest(round, roundProject(board))),
  );

/** The drive with the footage may be away: only a film that is gone is made again. */
const findFilm = async (
  { film, prepareMovie }: Pick<Board, 'film' | 'prepareMovie'>,
  round: DraftRound,
): Promise<BuildOutcome> => {
  const { moviePath } = round;
  const isHere =
    (await allFilesOnline([moviePath], desktopBridge()?.checkFilesExist)) &&
    !(await isMadeOfOthers(round, film.getState()));
  return isHere ? { ok: true, path: moviePath } : prepareMovie();
};

type FilmBoard = ExportingBoard & Pick<Board, 'prepareMovie'>;

/** Answers why there is no copy; null when there is one, or none is wanted any more. */
const copyFilm = async (
  board: FilmBoard,
  round: DraftRound,
): Promise<{ reason?: string; files: SourceFile[] } | null> => {
  const found = await findFilm(board, round);
  if (!found.ok) return { reason: found.error, files: originalsOf(board, round) };
  const request = filmCopyRequest({ ...round, moviePath: found.path }, roundProject(board));
  const copy = await desktopBridge()
    ?.exportDraftMovie(request)
    .catch(() => null);
  // Without its originals a film that is there is copied all the same.
  return copy?.ok ? null : { reason: copy?.error, files: [] };
};

/** Whose film is exported now: a second click opens no second dialog. */
const exporting = new WeakSet<Board['film']>();

/** Exports the round on the board: the back-end asks where to, and shows the copy in its folder. */
export const exportRoundFilm = async (board: FilmBoard, round: DraftRound): Promise<void> => {
  const { film, notice } = board;
  if (exporting.has(film)) return;
  exporting.add(film);
  const name = deliveryNameOf(round, roundProject(board));
  const told = { name, failure: 'Film export failed' };
  takeBackFailure(told);
  const end = notice.wait('Exporting the film…');
  const failed = await copyFilm(board, round);
  if (failed) await tellFailure({ ...told, ...failed });
  end();
  exporting.delete(film);
};
