/*
 * Builds one board out of the film's store and the services it is handed, and returns a single
 * object through which the interface reads and changes the film. The pieces are made in order of
 * need: the changes and the shown film come first, and most later pieces take them as arguments,
 * so they share the same stores. Two lifetimes are kept apart. follow() starts the work that does
 * not depend on the screen, show() what is needed only while the board is seen, and each returns a
 * function that stops what it started.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SpokenMap } from '../../common/films/sound-map.ts';
import { documentaryItemFiles } from '../documentary/model/edit.ts';
import type { FirstRound } from '../film/first-round.ts';
import { filmSources } from '../film/model/film-sources.ts';
import type { KnownRates } from '../film/model/frame-rate-gate.ts';
import type { Bed } from '../film/music-bed.ts';
import type { ShotFeedbackQueue } from '../film/queues/shot-feedback-queue.ts';
import type { FilmStore } from '../film/saving.ts';
import { watchOfflineFiles } from '../media/offline-files.ts';
import { createFilmPlayer, type FilmPlayer } from '../media/playing/film-player.ts';
import type { Keeper } from '../projects/storage/kept-value.ts';
import { type BoardCamera, createCamera } from './canvas/camera.ts';
import type { CanvasRef } from './canvas/canvas-ref.ts';
import { type BoardChanges, createBoardChanges } from './changes.ts';
import { type Clips, createClips } from './clips.ts';
import { analyzeShots } from './color/analyze-shots.ts';
import { createShotColors, type ShotColors } from './color/shot-colors.ts';
import { type BoardDocumentary, createBoardDocumentary } from './documentary/documentary.ts';
import { selectedShots } from './drag/tile-selection.ts';
import { createShotMarks, type ShotMarks } from './feedback/shot-marks.ts';
import type { Usage } from './feedback/usage.ts';
import { type BoardDisk, followView } from './kept-view.ts';
import { createNotice, type Notice } from './notice.ts';
import { prefetchCutPosters } from './playback/cut-posters.ts';
import { createFilmPosition, type FilmPosition } from './playback/film-position.ts';
import { createShotPreview, type ShotPreview } from './playback/shot-preview.ts';
import { createStory, type Story } from './playback/story.ts';
import { signalRevisions } from './revisions/revision-activity.ts';
import { createRevisions, type Revisions } from './revisions/revisions.ts';
import { type Build, type BuildParts, createBuild } from './rounds/build.ts';
import { followFirstRound } from './rounds/build-first-round.ts';
import { followLostSources } from './rounds/follow-lost-sources.ts';
import { type KeptMonitorPlace, keepMonitorPlace } from './rounds/kept-monitor-place.ts';
import { createMoviePreparation, type MoviePreparation } from './rounds/prepare-movie.ts';
import { createRounds, type Rounds } from './rounds/rounds.ts';
import { followShortcuts } from './shortcuts.ts';
import { createShownFilm, createSurroundings, type ShownFilmStore } from './shown-film.ts';
import { type ClipStorage, createClipStorage } from './storage/storage.ts';
import { prefetchStoragePosters } from './storage/storage-posters.ts';

/** The film as one can see and touch it. */
export interface Board extends BoardChanges, MoviePreparation {
  /** What the film is called by those who get it. */
  title(): string;
  shown: ShownFilmStore;
  clips: Clips;
  documentary: BoardDocumentary;
  canvas: CanvasRef;
  camera: BoardCamera;
  notice: Notice;
  build: Build;
  monitor: FilmPlayer;
  monitorPlace: KeptMonitorPlace;
  preview: ShotPreview;
  story: Story;
  position: FilmPosition;
  colors: ShotColors;
  /** Paths of the footage that is away at the moment. */
  offline: StoreApi<ReadonlySet<string>>;
  rounds: Rounds;
  revisions: Revisions;
  marks: ShotMarks;
  /** Tells the service what is done on the board. */
  track: Usage['track'];
  storage: ClipStorage;
  /** Makes the first round by itself, and keeps the view, until the returned function is called. */
  follow(): () => void;
  /** What goes on only while it is on screen, until the returned function is called. */
  show(): () => void;
}

/**
 * What the board is given instead of making it itself. createBuild receives the whole object,
 * which is why the hooks and callbacks typed by BuildParts are not named again in createBoard.
 */
interface Parts {
  title: Board['title'];
  film: FilmStore;
  rates: StoreApi<KnownRates>;
  bed: Pick<Bed, 'build'>;
  firstRound: FirstRound;
  hooks: BuildParts['hooks'];
  disk: BoardDisk;
  keeper: Pick<Keeper, 'keep'>;
  shotQueue: ShotFeedbackQueue;
  takeRewrittenSongs: BuildParts['takeRewrittenSongs'];
  fitToMusic: BuildParts['fitToMusic'];
  onAccepted: BuildParts['onAccepted'];
  track: Usage['track'];
  documentarySourceMap?: () => SpokenMap | null;
}

export const createBoard = (parts: Parts): Board => {
  const { film, rates, bed, firstRound, disk, keeper, track } = parts;
  const changes = createBoardChanges(film);
  const shown = createShownFilm(film, rates);
  // Filled by React when the plane is drawn and null again once it is gone. Pieces that need the
  // element are handed this holder, since the element itself does not exist yet.
  const canvas: CanvasRef = { current: null };
  const camera = createCamera();
  const notice = createNotice();
  const monitor = createFilmPlayer();
  const monitorPlace = keepMonitorPlace(disk);
  const revisions = createRevisions({ film, shown, keeper });
  const build = createBuild({ ...parts, changes, shown, notice, revisions });
  const marks = createShotMarks({ film, shown, keeper, queue: parts.shotQueue });
  const surroundings = createSurroundings(shown);
  const rounds = createRounds({ changes, build, monitor, surroundings });
  const clips = createClips({ changes, surroundings, notice });
  const documentary = createBoardDocumentary({
    ...{ changes, shown, surroundings },
    sourceMap: parts.documentarySourceMap,
  });
  // Asked anew at each call, so the preview follows the dock without a subscription of its own.
  const hasRound = () => changes.view.getState().dockRound !== null;
  const preview = createShotPreview({
    hasRound,
    // The monitor's playing state counts only while a round is in the dock; without one this is
    // false, whatever the monitor does.
    isRoundPlaying: () => hasRound() && monitor.playback.getState().playing,
    // Reads colors, which is declared further down. That works because the body runs only when it
    // is called: a call before that line has run would throw. The answer is null for a shot
    // without a settings key and while colours are being compared, and undefined for a key that
    // has no settings.
    gradeOf: ({ settingsKey }) =>
      settingsKey && !colors.state.getState().isComparing
        ? film.getState().boardEdits.shotColors?.[settingsKey]
        : null,
  });
  const story = createStory({ film, shown });
  const position = createFilmPosition({ ...changes, shown, monitor, story });
  // The type is written out because the two pieces refer to each other: colors takes preview as an
  // argument, and gradeOf in preview reads colors.
  const colors: ShotColors = createShotColors({
    ...{ changes, shown, monitor, position, preview },
    // Asks the page at the time of the call, so it follows the selection and whichever element is
    // drawn just then.
    selected: () => selectedShots(canvas),
    analyze: analyzeShots,
  });
  // Empty at first, so a file counts as present until the watcher in show() reports otherwise. A
  // set has to be replaced whole, with true as the second argument of setState: merged like a
  // plain object it would lose its entries and its methods.
  const offline = createStore<ReadonlySet<string>>(() => new Set());
  const clipStorage = createClipStorage({
    ...{ changes, surroundings, clips, documentary, monitor, position },
  });
  return {
    ...changes,
    title: parts.title,
    shown,
    clips,
    documentary,
    canvas,
    camera,
    notice,
    build,
    monitor,
    monitorPlace,
    preview,
    story,
    position,
    colors,
    offline,
    rounds,
    revisions,
    marks,
    track,
    storage: clipStorage,
    ...createMoviePreparation({ changes, shown, bed }),
    // Starts everything anew at each call, so a second call before the first was stopped would
    // leave two sets of listeners running.
    follow: () => {
      const stops = [
        followView({ changes, camera, disk, shown }),
        rounds.follow(),
        clips.follow(),
        documentary.follow(),
        revisions.follow(),
        signalRevisions(revisions),
        marks.follow(),
        followFirstRound({ film, firstRound, shown, build }),
        followLostSources({ film, firstRound, build }),
        build.follow(),
        // Other shots are marked now: what was said of the last ones holds no more.
        film.subscribe(({ boardEdits }, before) => {
          // Compared by identity: an edit of anything else that keeps the same excluded value
          // leaves the error standing.
          if (boardEdits.excluded !== before.boardEdits.excluded) build.dismissError();
        }),
        film.subscribe(({ cloudJobId }, before) => {
          // Closes only when the job changes; other changes of the film leave the storage as it
          // is.
          if (cloudJobId !== before.cloudJobId) clipStorage.close();
        }),
        // Notes that could not be met are read at once: the dock has one panel open.
        revisions.state.subscribe(({ isOpen }, before) => {
          // Only the moment of opening counts. While isOpen stays true, further changes of the
          // revisions leave the colours alone.
          if (isOpen && !before.isOpen) colors.close();
        }),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
    show: () => {
      // A function and not a list, so that each call sees the film as it is by then, with footage
      // and speeches that were added after the board came on screen.
      const files = () => {
        const { source, documentary: speeches } = shown.getState();
        // One item can bring several files, hence the flat list. A film without a documentary adds
        // none.
        const heard = speeches?.items.flatMap(documentaryItemFiles) ?? [];
        const paths = [...source.files.values()].map(({ path }) => path);
        return filmSources(film.getState(), [...paths, ...heard]);
      };
      // The watcher also gets the set known so far, so a board that is shown again goes on from
      // there and not from an empty one.
      const stops = [
        followShortcuts({ ...changes, monitor, notice, canvas }),
        watchOfflineFiles(files, (away) => offline.setState(away, true), offline.getState()),
        prefetchCutPosters(shown),
        prefetchStoragePosters(film, shown),
        colors.follow(),
        monitor.playback.subscribe(({ playing }, before) => {
          // Reacts to the start of playback alone, not to each change while it plays.
          if (playing && !before.playing) preview.end();
        }),
        film.subscribe(({ boardEdits }, before) => {
          // The store already holds the new edits when its listeners are told, so gradeOf finds
          // the new settings from here on.
          if (boardEdits.shotColors !== before.boardEdits.shotColors) preview.grade();
        }),
      ];
      // The listeners go first, so none of them reacts to what is put away here. The monitor's
      // place is flushed last, after playback was paused.
      return () => {
        for (const stop of stops) stop();
        monitor.pause();
        colors.close();
        preview.end();
        monitorPlace.flush();
      };
    },
  };
};
