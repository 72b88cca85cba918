import type { DraftRound } from '../../../common/films/rounds.ts';
import type { Song } from '../../../common/films/songs.ts';
import type { AskedFile } from '../../../common/media/source.ts';
import { createSingleFlight } from '../../../common/single-flight.ts';
import { desktopBridge } from '../../bridge.ts';
import { rebuildRequest, speechFiles } from '../../documentary/model/build-input.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { songsOfRound } from '../../film/model/songs-of-round.ts';
import type { Bed } from '../../film/music-bed.ts';
import { allFilesOnline } from '../../media/files-online.ts';
import type { BoardChanges, BoardStep } from '../changes.ts';
import { buildGenerateClipList } from '../model/round-picks.ts';
import type { ShownFilm, ShownFilmStore } from '../shown-film.ts';
import type { BuildOutcome } from './build.ts';
import { refusalOf } from './build-error.ts';
import { picksOfFilm, type RenderReport, renderDraft } from './render-draft.ts';

/** Makes the film of a round again whose file is gone, as it was. */

/** All that a round's film is made of beside its music. */
export const filesOfRound = ({ picks, documentary }: DraftRound): string[] => [
  ...picks.map(({ file }) => file),
  ...speechFiles(rebuildRequest(documentary)),
];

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

type FoundFilm = Pick<DraftRound, 'moviePath' | 'movieAvailable' | 'songPath' | 'picks'>;

/** A film has another path now: all that calls it by its path follows. */
const replaceFilm =
  (old: string, film: FoundFilm) =>
  ({ boardEdits, drafts, view, ...step }: BoardStep): BoardStep => {
    const renamed = (path: string | null | undefined) =>
      path && path === old ? film.moviePath : path;
    const { activeRoundPath, roundWorkspaces } = boardEdits;
    return {
      ...step,
      drafts: drafts.map((round) => (round.moviePath === old ? { ...round, ...film } : round)),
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

/** A film that has a round by now keeps that one. */
const keepFirstRound =
  (round: DraftRound) =>
  (step: BoardStep): BoardStep =>
    step.drafts.length > 0 ? step : { ...step, drafts: [round] };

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

interface Held extends ReturnType<typeof roundOnBoard> {
  cloudJobId: string | null;
  /** Of a saved round: the project may play others by now. */
  songs: Song[] | null;
}

const SONG_UNKNOWN =
  'Nobody knows any more which song this film had. Choose it, and make the film anew.';

export interface MoviePreparation {
  /** The film of the round that is shown, made again when its file is gone; who asks meanwhile waits for it. */
  prepareMovie(onProgress?: (report: RenderReport) => void): Promise<BuildOutcome>;
  /** The same film, made later: what is changed on the board until then changes nothing of it. */
  holdMovie(): MoviePreparation['prepareMovie'];
}

interface Parts {
  changes: BoardChanges;
  shown: ShownFilmStore;
  bed: Pick<Bed, 'build'>;
}

export const createMoviePreparation = ({ changes, shown, bed }: Parts): MoviePreparation => {
  const { film, view } = changes;

  const isThere = (files: AskedFile[]): Promise<boolean> =>
    allFilesOnline(files, desktopBridge()?.checkFilesExist);

  const mix = async (songs: Song[] | null): Promise<string> => {
    const music = songs ? desktopBridge()?.buildVeloranMusicBed(songs) : bed.build();
    return (await music?.catch(() => null))?.path ?? '';
  };

  const prepare = async (
    { saved, round, dockRound, cloudJobId, songs }: Held,
    report: (report: RenderReport) => void,
  ): Promise<BuildOutcome> => {
    if (!round) return { ok: false, error: 'No saved edit is available.' };
    // The mix went with the project's next film, and earlier versions did not note it.
    const mixed = round.songPath && (await isThere([round.songPath])) ? round.songPath : null;
    if (!mixed && songs && !songs[0]?.path) return { ok: false, error: SONG_UNKNOWN };
    const songPath = mixed ?? (await mix(songs));
    try {
      const sources = filmSources(film.getState(), filesOfRound(round));
      if (!(await isThere([songPath, ...sources])))
        return { ok: false, error: 'Connect the source drive to play or export this film.' };
      const built = await renderDraft(
        {
          ...round,
          songPath,
          documentary: rebuildRequest(round.documentary),
          requestKey: `saved:${cloudJobId}:${round.round}`,
        },
        report,
      );
      const { path } = built;
      // Another film may be on the board by now.
      if (film.getState().cloudJobId !== cloudJobId) return { ok: true, path };
      const picks = picksOfFilm(round.picks, built);
      const found = { songPath, moviePath: path, movieAvailable: true, picks };
      changes.amend(
        saved ? replaceFilm(saved.moviePath, found) : keepFirstRound({ ...round, ...found }),
      );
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

  const films = createSingleFlight<BuildOutcome, [report: RenderReport]>();

  const holdMovie = (): MoviePreparation['prepareMovie'] => {
    const { cloudJobId } = film.getState();
    const onBoard = roundOnBoard({ film, view, shown });
    const songs = onBoard.saved ? songsOfRound(onBoard.saved, film.getState()) : null;
    const held = { ...onBoard, cloudJobId, songs };
    const name = held.saved?.moviePath || `unsaved ${cloudJobId}`;
    return (onProgress) => films.run(name, (report) => prepare(held, report), onProgress);
  };
  return { holdMovie, prepareMovie: (onProgress) => holdMovie()(onProgress) };
};
