import { NO_BOARD } from '../../../common/films/film-board.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FirstRound } from '../../film/first-round.ts';
import { lastFilmOf } from '../../film/last-film.ts';
import type { MakingStore } from '../../film/making.ts';
import { haveMarksChanged, haveTagsChanged } from '../../film/model/file-tags.ts';
import { wantsFitting } from '../../film/model/plan-signature.ts';
import type { FilmStore } from '../../film/saving.ts';
import type { FilmDocumentary } from '../documentary/film-documentary.ts';
import type { Music } from '../music/music.ts';
import type { Run } from '../run/run.ts';
import type { CutMap } from '../sections/cut-map.ts';
import type { Preferences } from './preferences.ts';
import type { Steps } from './steps.ts';

/** What a film is made of beside its clips. */
interface Wishes {
  preferences: Pick<Preferences, 'haveChanged'>;
  documentary: Pick<FilmDocumentary, 'hasChanged' | 'prepare'>;
}

/** A board follows its music with the next round; nobody makes one on that of a chapter. */
export const isLeftBehind = (film: FlowState): boolean =>
  film.chapterStorageId !== undefined && wantsFitting(film);

/** The film on the board was made of other footage or other wishes than there are now. */
export const requiresGenerate = (film: FlowState, wishes: Wishes): boolean =>
  film.review !== null &&
  (haveTagsChanged(film) ||
    haveMarksChanged(film) ||
    isLeftBehind(film) ||
    wishes.preferences.haveChanged() ||
    wishes.documentary.hasChanged());

interface Parts extends Wishes {
  film: FilmStore;
  music: Pick<Music, 'takeRewritten'>;
  cutMap: CutMap;
  run: Pick<Run, 'generate'>;
  making: MakingStore;
  firstRound: FirstRound;
  steps: Steps;
}

/** Why it is not, the Tag page says. */
const isSpeechReady = ({ documentary }: Parts): Promise<boolean> =>
  documentary.prepare().then(
    () => true,
    () => false,
  );

/** From the tagged footage to the film: back to the one on the board, or on to a new one. */
export const createWayToFilm = (parts: Parts) => async (): Promise<void> => {
  const { film, music, cutMap, run, making, firstRound, steps } = parts;
  const { stepIndex } = film.getState();
  const isMaking = () => making.getState().what !== null;
  /** The user went elsewhere meanwhile, or has pressed twice. */
  const isOver = () => film.getState().stepIndex !== stepIndex || isMaking();
  if (isMaking()) return steps.show('grid');
  await music.takeRewritten();
  if (isOver()) return;
  const state = film.getState();
  if (state.review) {
    if (!requiresGenerate(state, parts)) return steps.show('grid');
    // A chapter's film stays as it was made, until the new one is there.
    const isFitted =
      state.chapterStorageId !== undefined || (await cutMap.syncSectionsToContract());
    if (isFitted === false || isOver()) return;
  }
  // The board stays until there are cuts for the film that takes its place.
  const preflightContract = await cutMap.ensureContract();
  if (!preflightContract || isOver()) return;
  if (state.review && (!(await isSpeechReady(parts)) || isOver())) return;
  firstRound.reset();
  film.setState({
    ...NO_BOARD,
    lastFilm: lastFilmOf(film.getState()),
    preflightContract,
  });
  steps.show('grid');
  await run.generate();
};
