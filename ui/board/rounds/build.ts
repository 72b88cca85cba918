import { createStore, type StoreApi } from 'zustand/vanilla';
import { type DraftBuildResult, SOURCES_AWAY } from '../../../common/bridge/renders.ts';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type {
  DocumentaryBuildRequest,
  DocumentaryEdit,
} from '../../../common/films/documentary.ts';
import type { FilmSpeech } from '../../../common/films/made-of.ts';
import type { DraftRound, RoundPick } from '../../../common/films/rounds.ts';
import type { SongEnding } from '../../../common/films/song-contract.ts';
import { workspaceSnapshot } from '../../../common/films/workspace-snapshot.ts';
import { speechFiles } from '../../documentary/model/build-input.ts';
import { documentaryEditFromDraft } from '../../documentary/model/edit.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { wantsFitting } from '../../film/model/plan-signature.ts';
import { speechOfBoard } from '../../film/model/round-speech.ts';
import type { Bed } from '../../film/music-bed.ts';
import { LONGEST_LOOK_MS } from '../../media/files-online.ts';
import { FilesOffline, missingFiles } from '../../media/missing-files.ts';
import { findReplaced } from '../../media/offline-files.ts';
import type { BoardChanges, BoardStep } from '../changes.ts';
import { buildGenerateClipList } from '../model/round-picks.ts';
import { planRound, type RoundPlan } from '../model/round-plan.ts';
import { activateRoundWorkspace, mergeRoundWorkspaces } from '../model/round-workspaces.ts';
import { shownDocumentary } from '../model/shown-documentary.ts';
import type { Notice } from '../notice.ts';
import type { Revisions } from '../revisions/revisions.ts';
import { createSurroundings, type ShownFilmStore } from '../shown-film.ts';
import {
  type BuildError,
  buildErrorOf,
  NO_MUSIC,
  refusalOf,
  withoutSpeech,
} from './build-error.ts';
import { keepMarkedShots } from './keep-marked-shots.ts';
import { picksOfFilm, type RenderReport, renderDraft, reportText } from './render-draft.ts';
import { withNewShots } from './with-new-shots.ts';

export interface BuildState {
  /** What is done for the new film at the moment; null while none is built. */
  status: string | null;
  /** The cuts follow songs or sections that changed, and no film is built before. */
  isFitting: boolean;
  error: BuildError | null;
}

export type BuildOutcome = { ok: true; path: string } | { ok: false; error: string };

interface BuildOptions {
  /** Of the automatic first round. */
  requestKey?: string;
  /** Of a round that was asked for before the page was left. */
  roundKey?: string;
  onProgress?: (report: RenderReport) => void;
}

/** From the board to its next round. */
export interface Build {
  state: StoreApi<BuildState>;
  /** The film gets the cuts of the songs and sections that it has by now. */
  followMusic(): Promise<void>;
  generate(options?: BuildOptions): Promise<BuildOutcome>;
  /** Goes on with the round that was rendered when the film was left; the answer leaves it again. */
  follow(): () => void;
  /** The marked shots that could not be replaced stay in the film. */
  keepCurrentEdit(): void;
  dismissError(): void;
}

const PREPARING = 'Preparing the film…';

/** A film to be rendered: the board's own, or as its revision wants it. */
interface FilmPlan extends RoundPlan {
  /** The edits that it was planned from. */
  started: BoardEdits;
  songPath: string;
  songEnding: SongEnding | null;
  corrections: DraftRound['corrections'];
}

const withEdits = (step: BoardStep, changes: Partial<BoardEdits>): BoardStep => ({
  ...step,
  boardEdits: { ...step.boardEdits, ...changes },
});

/** What goes on around a render, for the speech that a film may open with. */
export interface BuildHooks {
  /** What the film is to open with; fails while that cannot be had yet. */
  onPrepareBuild(
    picks: RoundPick[],
    edit: DocumentaryEdit | null,
    say?: (status: string) => void,
  ): Promise<DocumentaryBuildRequest | null>;
  /** The speech that the last film was prepared with. */
  asked(): FilmSpeech;
  /** Before a film that was prepared so is told to be ready. */
  onBuildCompleted(
    film: DraftBuildResult,
    onProgress: (fraction: number, stage: string) => void,
  ): Promise<void>;
}

export interface BuildParts {
  changes: BoardChanges;
  shown: ShownFilmStore;
  bed: Pick<Bed, 'build'>;
  notice: Pick<Notice, 'say'>;
  revisions: Revisions;
  hooks: BuildHooks;
  /** Has taken in songs that were exported anew to their own files. */
  takeRewrittenSongs: () => Promise<void>;
  /** Brings the cuts in step with songs and sections that changed; answers why they cannot be. */
  fitToMusic: () => Promise<string | null>;
  /** A film was built of these cuts, and of these edits. */
  onAccepted: (picks: RoundPick[], edits: BoardEdits) => void;
}

export const createBuild = (parts: BuildParts): Build => {
  const { changes, shown, bed, notice, revisions, hooks, onAccepted } = parts;
  const { takeRewrittenSongs, fitToMusic } = parts;
  const { film } = changes;
  const state = createStore<BuildState>(() => ({
    status: null,
    isFitting: false,
    error: null,
  }));
  const surroundings = createSurroundings(shown);
  let isLeft = false;

  const keepRound = (
    round: DraftRound,
    {
      started,
      workspace,
      undoable,
    }: { started: BoardEdits; workspace: BoardEdits; undoable: boolean },
  ): void => {
    const { review, drafts: rounds } = film.getState();
    const path = round.moviePath;
    const activated = activateRoundWorkspace(started, { path, workspace, rounds, review });
    // Whoever takes the round back has the one before it, with its speech.
    const roundSpeech = speechOfBoard(film.getState());
    if (undoable) changes.note((step) => withEdits(step, { roundSpeech }));
    const noted = { undoable: false };
    changes.changeRounds((earlier) => [...earlier, round], noted);
    changes.edit((latest) => {
      const merged = mergeRoundWorkspaces(latest, started, activated);
      // Unless a step was taken back from one round to another.
      return merged.activeRoundPath === path
        ? withNewShots(surroundings(), merged, { started, workspace, picks: round.picks })
        : merged;
    }, noted);
    changes.arrange((view) => ({ ...view, dockRound: path }), noted);
  };

  const findMusic = async (): Promise<string> => {
    const mixed = await bed.build().catch(async (error) => {
      const away = await missingFiles(film.getState().songs.map(({ path }) => path));
      throw away.length > 0 ? new FilesOffline(away) : error;
    });
    if (!mixed) throw new Error(NO_MUSIC.message);
    return mixed.path;
  };

  const followMusic = async (): Promise<void> => {
    if (!wantsFitting(film.getState())) return;
    state.setState({ isFitting: true, error: null });
    const message = await fitToMusic();
    const error = message === null ? null : { message, sectionId: null, recoverable: false };
    state.setState({ isFitting: false, error });
  };

  /** The music with cuts that follow it: songs and sections may change while it is mixed. */
  const findFittedMusic = async (): Promise<string> => {
    await followMusic();
    const { error } = state.getState();
    if (error) throw new Error(error.message);
    const songPath = await findMusic();
    return wantsFitting(film.getState()) ? findFittedMusic() : songPath;
  };

  /** A render takes whatever lies at the clips' paths, another wedding's too. */
  const assertOwnClips = async (picks: RoundPick[]): Promise<void> => {
    const sources = filmSources(
      film.getState(),
      picks.map(({ file }) => file),
    );
    const replaced = await findReplaced(sources, LONGEST_LOOK_MS);
    if (replaced.size > 0) throw new Error(SOURCES_AWAY);
  };

  /** A text tells why no film can be made of the board as it is. */
  const planFilm = async (): Promise<FilmPlan | string> => {
    // Beside another wedding's clips may lie its song: that would be mixed for this film.
    const { source, entries } = shown.getState();
    await assertOwnClips(buildGenerateClipList(source, entries, { requirePaths: false }));
    await takeRewrittenSongs();
    const songPath = await findFittedMusic();
    const refusal = refusalOf(shown.getState());
    if (refusal) {
      notice.say(refusal);
      return refusal;
    }
    const { boardEdits: started, sections, songs, review } = film.getState();
    return {
      ...planRound({ ...shown.getState().source, edits: started }, sections, songs),
      started,
      songPath,
      songEnding: review?.song_contract?.song_ending ?? null,
      corrections: null,
    };
  };

  /** The board's film with the changes that are wished for in words laid over it. */
  const planRevision = async (): Promise<FilmPlan | string> => {
    const planned = await planFilm();
    if (typeof planned === 'string') return planned;
    state.setState({ status: 'Sending revisions…' });
    const revised = await revisions.plan(planned, () =>
      state.setState({ status: 'Applying revisions…' }),
    );
    return revised ? { ...planned, ...revised } : 'No changes could be applied.';
  };

  const render = async (
    plan: FilmPlan,
    { requestKey, roundKey, onProgress }: BuildOptions,
  ): Promise<string> => {
    const { picks, edits, started, songPath, songEnding, corrections } = plan;
    const round = 1 + Math.max(0, ...film.getState().drafts.map((draft) => draft.round));
    state.setState({ status: PREPARING });
    await assertOwnClips(picks);
    const spoken = shownDocumentary(started, film.getState().drafts);
    const say = (status: string) => state.setState({ status });
    const opening = corrections ? null : await hooks.onPrepareBuild(picks, spoken, say);
    // Only films without speech are changed in words.
    const roundSpeech = corrections ? speechOfBoard(film.getState()) : hooks.asked();
    const built = await renderDraft(
      {
        ...{ picks, round, songPath, songEnding, documentary: opening },
        requestKey: requestKey ?? roundKey,
        onCompleted: opening ? hooks.onBuildCompleted : undefined,
      },
      (report) => {
        state.setState({ status: reportText(report) });
        onProgress?.(report);
      },
    );
    // Whoever opens the film again has this round finished, and gets it then.
    if (isLeft) throw new Error('The film was closed.');
    const length = songEnding?.output_end ?? picks.reduce((sum, { dur }) => sum + dur, 0);
    const documentary = built.documentary ?? null;
    // The next round has the speech as it was changed, where this one could not.
    const documentaryEdit = built.soundUnavailable ? spoken : documentaryEditFromDraft(documentary);
    const workspace = { ...edits, documentaryEdit, roundSpeech };
    keepRound(
      {
        round,
        createdAt: new Date().toISOString(),
        picks: picksOfFilm(picks, built),
        boardWorkspace: workspaceSnapshot(workspace),
        total: length + (documentary?.duration ?? 0),
        documentary,
        songEnding,
        moviePath: built.path,
        corrections,
        songPath,
        raw: 'Board order with selected replacements',
        flags: [],
      },
      { started, workspace, undoable: !requestKey },
    );
    if (corrections) revisions.settle(corrections);
    onAccepted(picks, workspace);
    if (built.soundUnavailable) {
      const missing = await missingFiles(speechFiles(opening));
      state.setState({ error: withoutSpeech(missing) });
    }
    return built.path;
  };

  const generate: Build['generate'] = async (options = {}) => {
    if (state.getState().status !== null)
      return { ok: false, error: 'A film is already being built' };
    const { requestKey, roundKey = crypto.randomUUID() } = options;
    const isRevision = !requestKey && !options.roundKey && revisions.arePending();
    state.setState({ status: PREPARING, error: null });
    options.onProgress?.({ phase: 'processing', pct: 0, stage: 'Processing' });
    // The first round is asked for again by itself, and a revision by the notes that are kept.
    if (!requestKey && !isRevision) film.setState({ roundAsked: roundKey });
    try {
      if (!film.getState().songs[0]?.path) {
        state.setState({ error: NO_MUSIC });
        return { ok: false, error: 'Song unavailable' };
      }
      const plan = await (isRevision ? planRevision() : planFilm());
      if (typeof plan === 'string') return { ok: false, error: plan };
      return { ok: true, path: await render(plan, { ...options, roundKey }) };
    } catch (error) {
      const described = buildErrorOf(error);
      state.setState({ error: described });
      return { ok: false, error: described.message };
    } finally {
      revisions.end();
      if (film.getState().roundAsked) film.setState({ roundAsked: null });
      state.setState({ status: null });
    }
  };

  return {
    state,
    followMusic,
    generate,

    follow: () => {
      const { roundAsked: roundKey } = film.getState();
      if (roundKey) void generate({ roundKey });
      return () => {
        isLeft = true;
      };
    },

    keepCurrentEdit: () => {
      const sectionId = state.getState().error?.sectionId;
      const wanted = shown
        .getState()
        .entries.filter((shot) => shot.excluded && shot.sectionId === sectionId)
        .map(({ name }) => name);
      state.setState({ error: null });
      keepMarkedShots(changes, wanted);
    },

    dismissError: () => state.setState({ error: null }),
  };
};
