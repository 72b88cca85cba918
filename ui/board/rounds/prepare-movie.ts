import type { DraftRound } from '../../../common/films/rounds.ts';
import { desktopBridge } from '../../bridge.ts';
import { rebuildRequest } from '../../documentary/model/build-input.ts';
import type { Bed } from '../../film/music-bed.ts';
import type { BoardChanges, BoardStep } from '../changes.ts';
import { buildGenerateClipList } from '../model/round-picks.ts';
import type { ShownFilm, ShownFilmStore } from '../shown-film.ts';
import type { BuildOutcome } from './build.ts';
import { refusalOf } from './build-error.ts';
import { renderDraft } from './render-draft.ts';

/** Makes the film of a round again whose file is gone, as it was. */

/** What the board would render, before anything was. */
const unsavedFirstRound = (film: ShownFilm): DraftRound | null => {
  const { entries, source } = film;
  const isWhole = entries.length > 0 && !entries.some(({ excluded }) => excluded);
  if (!isWhole || refusalOf(film)) return null;
  const picks = buildGenerateClipList(source, entries, { requirePaths: false });
  const songEnding = source.review?.song_contract?.song_ending ?? null;
  return {
    round: 1,
    createdAt: new Date().toISOString(),
    picks,
    total: songEnding?.output_end ?? picks.reduce((sum, { dur }) => sum + dur, 0),
    songEnding,
    moviePath: '',
    flags: [],
  };
};

/** A film has another path now: all that calls it by its path follows. */
const replaceRound =
  (old: DraftRound, round: DraftRound) =>
  ({ boardEdits, drafts, view }: BoardStep): BoardStep => {
    const renamed = (path: string | null | undefined) =>
      path && path === old.moviePath ? round.moviePath : path;
    const { activeRoundPath, roundWorkspaces } = boardEdits;
    return {
      drafts: drafts.map((draft) => (draft.moviePath === old.moviePath ? round : draft)),
      boardEdits: {
        ...boardEdits,
        ...(activeRoundPath && { activeRoundPath: renamed(activeRoundPath) ?? undefined }),
        ...(roundWorkspaces && {
          roundWorkspaces: Object.fromEntries(
            Object.entries(roundWorkspaces).map(([path, workspace]) => [
              renamed(path) ?? path,
              workspace,
            ]),
          ),
        }),
      },
      view: {
        ...view,
        dockRound: renamed(view.dockRound) ?? null,
        roundOrder: view.roundOrder.map((path) => renamed(path) ?? path),
      },
    };
  };

/** The round in the monitor, else the last; without any the one that the proposal would be. */
export const roundOnBoard = ({
  film,
  view,
  shown,
}: Pick<BoardChanges, 'film' | 'view'> & { shown: ShownFilmStore }) => {
  const { drafts } = film.getState();
  const { dockRound } = view.getState();
  const saved = drafts.find(({ moviePath }) => moviePath === dockRound) ?? drafts.at(-1);
  return { saved, round: saved ?? unsavedFirstRound(shown.getState()), dockRound };
};

interface Parts {
  changes: BoardChanges;
  shown: ShownFilmStore;
  bed: Pick<Bed, 'build'>;
}

export const createMoviePreparation = ({ changes, shown, bed }: Parts) => {
  const { film, view } = changes;

  const prepare = async ({
    saved,
    round,
    dockRound,
  }: ReturnType<typeof roundOnBoard>): Promise<BuildOutcome> => {
    if (!round) return { ok: false, error: 'No saved edit is available.' };
    const { cloudJobId } = film.getState();
    // The round's own song: the project may play another one by now.
    const songPath = round.songPath ?? (await bed.build().catch(() => null))?.path ?? '';
    const sources = [...new Set([songPath, ...round.picks.map(({ file }) => file)])];
    const exist = await desktopBridge()?.checkFilesExist(sources);
    if (!exist?.every(Boolean))
      return { ok: false, error: 'Connect the source drive to play or export this film.' };
    try {
      const { path } = await renderDraft({
        ...round,
        songPath,
        documentary: rebuildRequest(round.documentary),
        requestKey: `saved:${cloudJobId}:${round.round}`,
      });
      // Another film may be on the board by now.
      if (film.getState().cloudJobId !== cloudJobId) return { ok: true, path };
      const found = { ...round, songPath, moviePath: path, movieAvailable: true };
      if (saved) changes.amend(replaceRound(saved, found));
      else changes.changeRounds(() => [found], { undoable: false });
      // Whoever has chosen another round meanwhile goes on watching that one.
      changes.arrange(
        (arranged) =>
          arranged.dockRound === dockRound ? { ...arranged, dockRound: path } : arranged,
        { undoable: false },
      );
      return { ok: true, path };
    } catch (error) {
      console.error('[board] a round could not be made again', error);
      return { ok: false, error: 'The preview could not be created.' };
    }
  };

  /** By the paths that their films had. */
  const running = new Map<string | undefined, Promise<BuildOutcome>>();

  /** Who asks while it is made waits for the same film. */
  return (): Promise<BuildOutcome> => {
    const lost = roundOnBoard({ film, view, shown });
    const path = lost.saved?.moviePath;
    const making = running.get(path) ?? prepare(lost).finally(() => running.delete(path));
    running.set(path, making);
    return making;
  };
};
