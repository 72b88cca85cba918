/*
 * Ties a montage chapter to the flow that makes its film and to the movie that holds both. A flow
 * still kept for this project and chapter is taken up again; otherwise one is created from what
 * the chapter saved. The links to the movie begin with open, which returns the function that ends
 * them. Editors and exports work on the round that is on the board at the time.
 */
import type { Section } from '../../../common/films/sections.ts';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import {
  exportRoundFilm,
  openRoundInFinalCut,
  openRoundInPremiere,
  openRoundInResolve,
} from '../../board/exports/round-exports.ts';
import { roundOnBoard } from '../../board/rounds/prepare-movie.ts';
import { CHAPTER_PARTS, type ChapterParts } from '../../film/model/chapter-parts.ts';
import { chapterPlace } from '../../film/place.ts';
import { createFlow, type Flow } from '../../veloran/flow/flow.ts';
import { createTagStep, type TagStep } from '../../veloran/tag/tag-step.ts';
import { keepEarlierFilms } from '../earlier-films.ts';
import { customChapterPreset } from '../model/chapter-preset.ts';
import { chapterKind } from '../model/chapters.ts';
import type { ChapterEditor } from '../model/hand-over.ts';
import type { Movie } from '../movie.ts';
import { createChapterFootage } from './chapter-footage.ts';
import { flowAway, openFlow } from './open-flows.ts';
import { followPreparations } from './preparations.ts';
import { tellMovie } from './telling.ts';

/** The film of a montage chapter: a highlights film that the full movie holds. */
export interface ChapterFilm {
  id: string;
  flow: Flow;
  step: TagStep;
  preset: ChapterParts;
  changeSections(sections: Section[]): void;
  openEditor(editor: ChapterEditor): void;
  exportFilm(): void;
  /**
   * Whoever opens the film must call the returned function later, or its subscriptions live on.
   */
  open(): () => void;
}

const OPENERS = {
  premiere: openRoundInPremiere,
  resolve: openRoundInResolve,
  fcp: openRoundInFinalCut,
};

/** A chapter that failed says so until its user goes on, also when its movie opens again. */
const keepRunError = ({ film, run }: Flow): void => {
  // The saved error is put back before the subscription starts, so that restoring it does not
  // write it again.
  const { runError: error = '' } = film.getState();
  run.state.setState({ error });
  // An emptied error is written as well: this is how a dismissal reaches the saved state.
  run.state.subscribe((now, before) => {
    if (now.error !== before.error) film.setState({ runError: now.error });
  });
};

/** A chapter may be renamed while its film is made. */
const nameNow = ({ record }: Movie, { id, name = '' }: FullMovieChapter): string =>
  record.getState().chapters.find((own) => own.id === id)?.name ?? name;

/** The chapter's flow, where it is kept for as long as the chapter lives. */
const createChapterFlow = (movie: Movie, chapter: FullMovieChapter, parts: Section[]): Flow => {
  const { id, flow: saved } = chapter;
  // Used only if no id was saved. A chapter without a kind gets "montage_" and a random UUID.
  const newId = () => `${chapterKind(chapter) ?? 'montage'}_${crypto.randomUUID()}`;
  // Saved sections win over the preset's parts, but an empty list counts as none.
  const flow = createFlow({
    ...movie.account,
    place: chapterPlace(movie.account, {
      storageId: saved?.chapterStorageId ?? newId(),
      saved: { ...saved, sections: saved?.sections?.length ? saved.sections : parts },
      isReopened: movie.isReopened,
      // A function, so that each call finds the name of that moment.
      chapter: () => ({
        ...{ id, name: nameNow(movie, chapter) },
        parentProjectId: movie.projectId,
      }),
    }),
    leave: () => {},
  });
  keepRunError(flow);
  return flow;
};

export const createChapterFilm = (movie: Movie, chapter: FullMovieChapter): ChapterFilm => {
  const kind = chapterKind(chapter);
  // A chapter of a known kind takes the parts of that kind; for any other the preset is made from
  // the chapter itself.
  const preset = kind ? CHAPTER_PARTS[kind] : customChapterPreset(chapter);
  // The kept flow goes first, because a new one would have stores of its own and know nothing of a
  // run under way.
  const flow =
    flowAway(movie.projectId, chapter.id) ?? createChapterFlow(movie, chapter, preset.parts);
  const step = createTagStep(flow);
  const footage = createChapterFootage(movie, flow);
  const { board } = flow;
  // The wedding's footage may be there before its chapter: nobody would begin the check of it.
  if (!chapter.flow?.chapterStorageId) flow.footage.state.setState({ confirmed: true });

  const film: ChapterFilm = {
    id: chapter.id,
    flow,
    step,
    preset,
    changeSections: footage.changeSections,
    // The round is looked up at the press, as it may have changed since the film was built.
    // Without one nothing happens.
    openEditor: (editor) => {
      const { round } = roundOnBoard(board);
      if (round) void OPENERS[editor](board, round);
    },
    exportFilm: () => {
      const { round } = roundOnBoard(board);
      if (round) void exportRoundFilm(board, round);
    },
    open: () => {
      // Opened before all the links and closed after them: close stands last in the list, and the
      // stops run in its order.
      const close = openFlow(movie.projectId, chapter.id, flow);
      const stops = [
        step.open(),
        footage.follow(),
        followPreparations(flow),
        keepEarlierFilms(
          { movieId: movie.projectId, name: () => nameNow(movie, chapter), film: flow.film },
          movie.account,
        ),
        tellMovie(film, movie.reportsOf(chapter.id)),
        movie.onLeave(() => {
          // The movie gets the latest state first; then the saving is flushed, and the run is told
          // to leave last.
          movie.reportsOf(chapter.id).onChange({ flow: flow.film.getState() });
          flow.saving.flush();
          flow.run.leave();
        }),
        // What is said of an export stands where the movie's own is told.
        board.notice.text.subscribe((line) =>
          movie.screen.setState({ notice: line && `${nameNow(movie, chapter)}: ${line}` }),
        ),
        close,
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
  return film;
};
