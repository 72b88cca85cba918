import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import { followFilesBeside } from '../../film/files-beside.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { followFiles } from '../../film/model/moved-files.ts';
import type { FilmStore } from '../../film/saving.ts';
import { grantClaims } from '../../media/claims.ts';
import { findInFoundFolders, foundFolders } from '../../media/found-folders.ts';
import { missingFiles } from '../../media/missing-files.ts';
import { movedFor, type Relinked, relinked } from '../../media/relinked.ts';
import { preserveTagStamps } from '../../projects/library/footage-tags.ts';
import { earlierPlacesOf, movesOf, noteMoved } from '../../projects/library/moved-footage.ts';
import { mapSame } from '../../shared/keep-identity.ts';
import { memoLast } from '../../shared/memo-last.ts';
import { followCaptureDates } from './capture-dates.ts';
import { createReach } from './reach.ts';
import { type FindFilms, followRememberedTags } from './remembered-tags.ts';

export interface FootageState {
  /** Whether every file can be read at the moment. */
  reach: 'checking' | 'empty' | 'online' | 'offline';
  /** The user went on with files that were there: scans may start by themselves. */
  confirmed: boolean;
}

export interface Footage {
  state: StoreApi<FootageState>;
  /**
   * Every decision of the user on a tag gets its time. Where files lie elsewhere now, all that calls
   * them by their paths follows.
   */
  changeFiles(files: FootageFile[], moved?: Map<string, string>): void;
  /** The same for files that are no footage, such as recorders. */
  moveFiles(moved: ReadonlyMap<string, string>): void;
  /** The same for files that another film of the wedding has found. */
  followFiles(moved: ReadonlyMap<string, string>): void;
  /** Takes out files that nobody can read; the film names them. */
  leaveOut(paths: string[]): void;
  /** Whether the files are there now; asked before work on them begins. */
  confirm(options?: { automatic?: boolean }): Promise<boolean>;
  /** Follows the drives, the capture dates and the tags that other films remember. */
  follow(): () => void;
}

/** A section that the scan proposed: clips that come later may still get theirs. */
const isProposal = ({ qualityReviewKey, tagTouched }: FootageFile): boolean =>
  Boolean(qualityReviewKey) && !tagTouched;

const pathOf = ({ path }: { path: string }): string => path;

/** The same list where none of the files is in it. */
const withoutPaths = (files: FootageFile[], paths: string[]): FootageFile[] => {
  const taken = new Set(paths);
  return files.some(({ path }) => taken.has(path))
    ? files.filter(({ path }) => !taken.has(path))
    : files;
};

/** The wedding's other films hear where this one has found its files. */
const moveFilm = (film: FlowState, moved: ReadonlyMap<string, string>): FlowState => {
  const known = followFiles(moved)(film);
  const { files, made } = known;
  return {
    ...known,
    files: noteMoved(files, moved),
    made: made && { ...made, files: noteMoved(made.files, moved) },
  };
};

/** What was heard in the files is looked up anew: it is kept by where they lie. */
const withoutSound = (film: FlowState): FlowState => ({
  ...film,
  audioScan: { ...film.audioScan, map: null },
});

/** Films on whose footage the user has gone on in this page: that holds when they open again. */
const confirmedFilms = new Set<string>();

const createFootageState = (film: FilmStore): StoreApi<FootageState> => {
  const { files, projectId } = film.getState();
  const state = createStore<FootageState>(() => ({
    reach: 'checking',
    confirmed: files.length === 0 || confirmedFilms.has(projectId),
  }));
  const note = ({ confirmed }: FootageState): void => {
    if (confirmed) confirmedFilms.add(projectId);
  };
  note(state.getState());
  state.subscribe(note);
  return state;
};

/** `onMoved` is for what lies beside the film, and what it may still be taken back to. */
export const createFootage = (
  film: FilmStore,
  findFilms: FindFilms,
  onMoved: (moved: ReadonlyMap<string, string>) => void = () => {},
): Footage => {
  const state = createFootageState(film);
  const { confirm, follow } = createReach(film, state);
  const changeFiles: Footage['changeFiles'] = (files, moved) => {
    const known = moved?.size ? withoutSound(moveFilm(film.getState(), moved)) : film.getState();
    const now = moved?.size ? noteMoved(files, moved) : files;
    const stamped = preserveTagStamps(known.files, now);
    const gone = earlierPlacesOf(known.files, now);
    film.setState({
      ...known,
      ...(gone.length > 0 && {
        sharedOfferedPaths: [...new Set([...known.sharedOfferedPaths, ...gone])],
      }),
      files: now.map((file, index) => (isProposal(file) ? file : (stamped[index] as FootageFile))),
      // What was left out and is added again is looked at anew.
      fpsSkippedFiles: withoutPaths(known.fpsSkippedFiles, files.map(pathOf)),
    });
    if (moved?.size) onMoved(moved);
    state.setState({ confirmed: true });
  };
  const moveFiles: Footage['moveFiles'] = (moved) => {
    film.setState((state) => moveFilm(state, moved));
    onMoved(moved);
  };

  /** Wherever its user has looked for them. */
  const takeRelinked = (news: Relinked): void => {
    const { files } = film.getState();
    const moved = movedFor(filmSources(film.getState(), [...news.moved.keys()]), news);
    const now = mapSame(files, (file) => {
      const path = moved.get(file.path);
      return path ? { ...file, path } : file;
    });
    if (now === files) moveFiles(moved);
    else changeFiles(now, new Map(moved));
  };

  /** Where other films have found theirs, also while nobody looks at these. */
  const takeFound = async (): Promise<void> => {
    if (state.getState().reach !== 'offline') return;
    const clips = film
      .getState()
      .files.map(({ path, duration = 0, bytes }, id) => ({ id, path, duration, bytes }));
    const away = new Set(await missingFiles(clips));
    const claims = await findInFoundFolders(clips.filter(({ path }) => away.has(path)));
    const granted = grantClaims(claims, clips);
    const moved = new Map([...granted].map(([id, path]) => [clips[id]?.path ?? path, path]));
    if (moved.size > 0) takeRelinked({ moved, marks: new Map() });
  };

  const movesNow = memoLast(movesOf);
  const songsNow = () => {
    const { songs, files } = film.getState();
    return { paths: songs.map(pathOf), moved: movesNow(files) };
  };

  return {
    state,
    changeFiles,
    moveFiles,
    followFiles: (moved) => {
      film.setState((state) => withoutSound(followFiles(moved)(state)));
      onMoved(moved);
    },
    leaveOut: (paths) => {
      const { files, fpsSkippedFiles } = film.getState();
      const rest = withoutPaths(files, paths);
      if (rest === files) return;
      const skipped = files.filter((file) => !rest.includes(file));
      film.setState({ files: rest, fpsSkippedFiles: [...fpsSkippedFiles, ...skipped] });
    },
    confirm,
    follow: () => {
      const stops = [
        ...[follow(), followCaptureDates(film), followRememberedTags(film, findFilms)],
        relinked.subscribe(takeRelinked),
        followFilesBeside(songsNow, moveFiles),
        ...[foundFolders, state].map((news) => news.subscribe(() => void takeFound())),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
