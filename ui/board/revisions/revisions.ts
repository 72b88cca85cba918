import { createStore, type StoreApi } from 'zustand/vanilla';
import type { DraftRound } from '../../../common/films/rounds.ts';
import type { FilmStore } from '../../film/saving.ts';
import { isApplied, NO_NOTES, type RevisionNotes } from '../../kit/notes/model/notes.ts';
import type { Keeper } from '../../projects/storage/kept-value.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { keepClips } from '../edits/keep-clips.ts';
import { dedupeBrollClips } from '../edits/tidy-clips.ts';
import {
  applyRevisionChanges,
  arePending,
  revisedEdits,
  revisionBaseline,
  sentNotes,
} from '../model/revisions.ts';
import type { RoundPlan } from '../model/round-plan.ts';
import { shownDocumentary } from '../model/shown-documentary.ts';
import { createSurroundings, type ShownFilmStore } from '../shown-film.ts';
import { keepNotes } from './kept-notes.ts';
import { submitRoundRevision } from './submit-revision.ts';

/** Said where notes are written, and when a film is to be made of them. */
export const NO_REVISIONS = 'Revisions for films with dialogue are not available yet.';

interface RevisionsState {
  notes: RevisionNotes;
  /** Where notes are written is on screen. */
  isOpen: boolean;
  /** The service has the notes, and their round is not there yet. */
  isAccepted: boolean;
}

/** A film as the notes want it. */
export interface RevisedRound extends RoundPlan {
  corrections: NonNullable<DraftRound['corrections']>;
}

/** Changes of the film that are wished for in words and pictures. */
export interface Revisions {
  state: StoreApi<RevisionsState>;
  show(isOpen: boolean): void;
  write(notes: RevisionNotes): void;
  /** The next film is made of the notes. */
  arePending(): boolean;
  /** Asks the service to change the board's film; null when nothing of it can be done. */
  plan(film: RoundPlan, onAccepted: () => void): Promise<RevisedRound | null>;
  /** The round is there: what could not be done remains to be read. */
  settle(corrections: RevisedRound['corrections']): void;
  /** The film was not made, or it was: nothing is at the service any more. */
  end(): void;
  /** Shows the notes of the film on the board, until the returned function is called. */
  follow(): () => void;
}

interface Parts {
  film: FilmStore;
  shown: ShownFilmStore;
  keeper: Pick<Keeper, 'keep'>;
}

export const createRevisions = ({ film, shown, keeper }: Parts): Revisions => {
  const state = createStore<RevisionsState>(() => ({
    notes: NO_NOTES,
    isOpen: false,
    isAccepted: false,
  }));
  const surroundings = createSurroundings(shown);
  const loads = createRuns();
  /** As they went to the service: what is written meanwhile stays for the next film. */
  let sent = '';
  /** Aborted when the film is left: what is revised for it then is asked for again. */
  let following = new AbortController();

  const kept = () => keepNotes(keeper, film.getState().cloudJobId);

  const write = (notes: RevisionNotes): void => {
    loads.drop();
    state.setState({ notes });
    kept().set(notes);
  };

  const load = async (): Promise<void> => {
    const still = loads.begin();
    state.setState({ notes: NO_NOTES, isOpen: false });
    if (!film.getState().review) return;
    const notes = await kept().load();
    if (still()) state.setState({ notes });
  };

  return {
    state,
    write,
    // Notes that are still being read would be lost to the first letter that is typed.
    show: (isOpen) => state.setState(isOpen ? { isOpen, notes: kept().get() } : { isOpen }),
    arePending: () => arePending(kept().get()),

    plan: async (planned, onAccepted) => {
      const { cloudJobId, drafts, review } = film.getState();
      if (shownDocumentary(planned.edits, drafts))
        throw new Error(`${NO_REVISIONS} Your round is unchanged.`);
      const notes = kept().get();
      sent = sentNotes(notes);
      const files = [...shown.getState().source.files.values()];
      const revision = await submitRoundRevision(
        {
          jobId: cloudJobId ?? '',
          baseline: revisionBaseline(planned.picks, files),
          notes: notes.text,
          images: notes.images.map(({ data }) => data),
        },
        () => {
          state.setState({ isAccepted: true });
          onAccepted();
        },
        following.signal,
      );
      const { revisionId, results } = revision;
      const picks = applyRevisionChanges(planned.picks, revision, files);
      if (!results.some(isApplied)) {
        write({ ...kept().get(), results, applied: sent });
        state.setState({ isOpen: true });
        return null;
      }
      const board = surroundings();
      const revised = revisedEdits(planned.edits, picks, review);
      return {
        picks,
        edits: dedupeBrollClips(board)(keepClips(board, planned.edits, revised)),
        corrections: { revisionId, results, notes: notes.text },
      };
    },

    settle: ({ results }) => {
      const notes = kept().get();
      const { text, images } = sentNotes(notes) === sent ? NO_NOTES : notes;
      write({ text, images, results: results.filter((result) => !isApplied(result)) });
    },

    end: () => state.setState({ isAccepted: false }),

    follow: () => {
      following = new AbortController();
      void load();
      const stop = film.subscribe((now, before) => {
        if (now.cloudJobId !== before.cloudJobId || !now.review !== !before.review) void load();
      });
      return () => {
        stop();
        following.abort();
      };
    },
  };
};
