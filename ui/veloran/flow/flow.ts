/*
 * Builds the objects that work on one film around a single store, which is read from the film's
 * place and written back under the key of that place. Several of them need each other, so some
 * callbacks name objects that are made further down and may run only once construction is over.
 * Opening the flow starts what follows the film and loads what was kept beside it; the function
 * that returns stops the followers first and saves after that.
 */
import { createStore } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import { type Board, createBoard } from '../../board/board.ts';
import { createProposalFeedback } from '../../board/feedback/proposal-feedback.ts';
import { createUsage } from '../../board/feedback/usage.ts';
import { keysOfBoard } from '../../board/kept-view.ts';
import { createFirstRound, type FirstRound } from '../../film/first-round.ts';
import { PROJECTS_KEY, wishesKey } from '../../film/keys.ts';
import { createMaking, type MakingStore } from '../../film/making.ts';
import { followFiles } from '../../film/model/moved-files.ts';
import { createMusicBed } from '../../film/music-bed.ts';
import type { Account, FilmPlace } from '../../film/place.ts';
import { queuesOf } from '../../film/queues/queues.ts';
import { resendPending } from '../../film/queues/resend.ts';
import { createSaving, type FilmStore, type Saving } from '../../film/saving.ts';
import { findReusableDupScan } from '../../projects/library/footage-library.ts';
import { findStoredFlows } from '../../projects/library/footage-tags.ts';
import { createKeeper } from '../../projects/storage/kept-value.ts';
import { createFilmDocumentary, type FilmDocumentary } from '../documentary/film-documentary.ts';
import { createFootage, type Footage } from '../footage/footage.ts';
import { createAnalysis } from '../music/analysis.ts';
import { createMusic, createMusicState, type Music } from '../music/music.ts';
import { createRun, type Run } from '../run/run.ts';
import { createFootageScan } from '../scans/footage-scan.ts';
import type { FootageScan, SoundScan } from '../scans/scans.ts';
import { createSoundScan } from '../scans/sound-scan.ts';
import { type CutMap, createCutMap } from '../sections/cut-map.ts';
import { createFrameRateGate, type FrameRateGate } from '../tag/frame-rates.ts';
import { createWayToFilm } from './continue-to-film.ts';
import { fitShownFilm } from './fit-shown-film.ts';
import { createOwnParts } from './own-parts.ts';
import { createPreferences, type Preferences } from './preferences.ts';
import { createSteps, type Steps } from './steps.ts';

/** A film under way: its record, and one object for each concern that changes it. */
export interface Flow {
  film: FilmStore;
  saving: Saving;
  preferences: Preferences;
  music: Music;
  cutMap: CutMap;
  footage: Footage;
  footageScan: FootageScan;
  soundScan: SoundScan;
  documentary: FilmDocumentary;
  frameRates: FrameRateGate;
  run: Run;
  /**
   * Fed by the film and by the states of the run, the first round and the board's build.
   */
  making: MakingStore;
  firstRound: FirstRound;
  board: Board;
  steps: Steps;
  /** From the tagged footage on. */
  continueToFilm(): Promise<void>;
  /** Begins all that goes on by itself; the returned function saves the film and ends it. */
  open(): () => void;
}

interface Parts extends Account {
  place: FilmPlace;
  /** Back on the first step. */
  leave: () => void;
}

export const createFlow = ({ place, storage, getUserId, leave }: Parts): Flow => {
  const key = place.keyOf(FLOW_KEY);
  // The account is asked for once, here: these writes stay tied to whoever opened the film, even
  // if another signs in before it is closed.
  const writes = storage.writesOf(getUserId());
  const film = createStore<FlowState>(place.read);
  const saving = createSaving(film, {
    // Without storage this resolves to false and nothing is sent.
    change: async (part) =>
      storage.available && writes.request({ op: 'change-film', key, ...part }),
    writeNow: (json) => writes.setItem(key, json),
  });
  // Read once: the key of the wishes and the lookup of the chosen name stay with this project for
  // as long as the flow lives.
  const { projectId } = film.getState();
  const keeper = createKeeper(storage, getUserId());
  const preferences = createPreferences({
    keep: keeper.keep,
    key: place.keyOf(wishesKey(projectId)),
  });

  // Made apart from the music, because the analysis and the bed need it before the music exists.
  const musicState = createMusicState();
  const analysis = createAnalysis(film, musicState);
  const bed = createMusicBed(film, musicState);
  const isChapter = place.chapter() !== null;
  const ownParts = createOwnParts();
  const cutMap = createCutMap({
    ...{ film, analysis, bed, isChapter },
    changes: {
      // The board is a const declared further down, so a call while the cut map is still being
      // made would throw.
      noteCuts: (withCuts) => board.noteCuts(withCuts),
      amend: (change) => board.amend(change),
    },
    // The songs that the round's own ones replaced are held by this callback until the user asks
    // for them back or the notice goes.
    onOwnSongs: (others) =>
      ownParts.add({ name: 'songs', keepOther: () => music.changeSongs(others) }),
  });
  const music = createMusic({ film, state: musicState, analysis, bed, cutMap });

  // Serves the footage and the duplicate scan alike. This film's own key is left out, so it is not
  // found as a source for itself.
  const otherFlows = (files: FootageFile[]) =>
    findStoredFlows(storage, files, {
      flowPrefix: FLOW_KEY,
      ownerSuffix: place.userScopedKey(''),
      projectsKey: place.userScopedKey(PROJECTS_KEY),
      exceptKey: key,
    });
  // The board, the frame rates and the documentary refer to files too, so each has to hear of a
  // move; the documentary's part is not waited for.
  const footage = createFootage(film, otherFlows, (moved) => {
    board.amend(followFiles(moved));
    frameRates.moveFiles(moved);
    void documentary.moveFiles(moved);
  });
  const footageScan = createFootageScan({
    film,
    footage,
    findReusable: async (files) => findReusableDupScan(await otherFlows(files), files),
  });
  const documentary = createFilmDocumentary({
    ...{ film, place, storage, keep: keeper.keep, footage, preferences },
    // What comes in brings its own keepOther, and isNone where the round was made without speech.
    onOwnSpeech: (own) => ownParts.add({ name: 'speech', ...own }),
    // The documentary and the sound scan need each other. This call is put off until it is used,
    // while the scan takes documentary.inUse at once, so the documentary has to be made first.
    hear: (start) => soundScan.ensureSoundScan(start),
  });
  const soundScan = createSoundScan({ film, footage, inUse: documentary.inUse });
  const frameRates = createFrameRateGate({ film, footage, music });

  const firstRound = createFirstRound(film);
  const run: Run = createRun({
    film,
    saving,
    chapter: place.chapter,
    // Only a name the user gave counts. A project that was not renamed is called after its wedding
    // date, and gives null here, as do an empty name, a missing entry and absent storage.
    chosenName: async () => {
      const entries = storage.available ? await storage.request({ op: 'list' }) : [];
      const own = entries.find(({ id }) => id === projectId);
      return (own?.renamed && own.name) || null;
    },
    preferences,
    music,
    footageScan,
    soundScan,
    frameRates,
    documentary,
    firstRound,
    // The board's disk gives its values without a promise, so they are fetched before it asks. The
    // names must be formed with place.nameOf here and there, or the board would look for others
    // than were read.
    readBoard: async (review) => {
      if (!isChapter) await storage.readAhead(keysOfBoard(review).map(place.nameOf));
    },
    showFilm: () => steps.show('grid'),
  });
  const queues = queuesOf(storage, getUserId());
  const feedback = createProposalFeedback(film, queues.feedback);
  const usage = createUsage({
    ...{ film, firstRound },
    queue: queues.usage,
    revision: feedback.revision,
  });
  const board: Board = createBoard({
    // An empty chapter name falls through to "Highlights" as well, since the choice is made with
    // || and not ??.
    title: () => (place.chapter() ?? film.getState().formerChapter)?.name || 'Highlights',
    film,
    rates: frameRates.state,
    bed,
    firstRound,
    hooks: documentary.hooks,
    documentarySourceMap: documentary.sound.sourceMap,
    // Nobody sees the board of a chapter.
    disk: isChapter
      ? { getItem: () => null, writeItem: async () => {} }
      : {
          getItem: (base) => storage.getItem(place.nameOf(base)),
          writeItem: (base, value) => writes.writeItem(place.nameOf(base), value),
        },
    keeper,
    shotQueue: queues.shots,
    takeRewrittenSongs: music.takeRewritten,
    // Rewritten songs are taken first, so that the sections are fitted to the songs as they are
    // now. Only a plain false counts as failure and hands on the cut map's error; any other result
    // gives null.
    fitToMusic: async () => {
      await music.takeRewritten();
      const isFitted = await cutMap.syncSectionsToContract();
      return isFitted === false ? cutMap.state.getState().error : null;
    },
    track: usage.track,
    // With 12 picks accepted while the film holds 2 drafts, usage gets { shots: 12 } and 2.
    onAccepted: (picks, edits) => {
      usage.track(
        'round_generate_complete',
        { shots: picks.length },
        film.getState().drafts.length,
      );
      feedback.accept(picks, edits);
    },
  });
  const making = createMaking({
    ...{ film, run: run.state },
    ...{ firstRound: firstRound.state, build: board.build.state },
  });
  const steps = createSteps({
    film,
    music,
    cutMap,
    making,
    // None of these is waited for, so the step can change while the scans go on.
    startScans: () => {
      void footageScan.ensureDupScan({ navigation: true });
      void soundScan.ensureSoundScan();
      documentary.sound.recorders.start();
    },
    leave,
  });

  return {
    film,
    saving,
    preferences,
    music,
    cutMap,
    footage,
    footageScan,
    soundScan,
    documentary,
    frameRates,
    run,
    making,
    firstRound,
    board,
    steps,
    continueToFilm: createWayToFilm({
      ...{ film, preferences, documentary, music, cutMap },
      ...{ run, making, firstRound, steps },
    }),
    open: () => {
      const scans = [footageScan, documentary, soundScan, frameRates];
      const concerns = [music, cutMap, footage, ...scans, run, board, feedback];
      // The concerns follow the film before fitShownFilm is made, which looks at once and may
      // already ask the board's build for work.
      const stops = [
        ...concerns.map((concern) => concern.follow()),
        // A chapter is made anew instead.
        ...(isChapter ? [] : [fitShownFilm(film, board.build)]),
      ];
      // The queues may finish loading after the film was closed. By then the stops have been run,
      // and a usage follower added late would never be stopped.
      let isOpen = true;
      // The first look at a step would wait for each value by itself.
      void keeper.load();
      void queues.load().then(() => {
        if (!isOpen) return;
        resendPending(queues);
        stops.push(usage.follow());
      });
      // A reload may follow the last change at once.
      const leavePage = () => {
        saving.flush();
        feedback.flush();
        keeper.flush();
        queues.flush();
      };
      window.addEventListener('beforeunload', leavePage);
      return () => {
        isOpen = false;
        window.removeEventListener('beforeunload', leavePage);
        // Before the save, so that whatever a concern still changes in the film as it ends is part
        // of what is saved.
        for (const stop of stops) stop();
        // The button of a notice left standing would change the songs or speech of a film that is
        // closed.
        ownParts.takeBack();
        saving.close();
        feedback.flush();
        keeper.begin();
        queues.begin();
      };
    },
  };
};
