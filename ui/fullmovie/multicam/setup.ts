/*
 * Gathers and checks what a cut is made of, and begins the cut. Cameras, recorders and sound
 * choices live in the cut's store and are altered through the host's change; the store created
 * here holds messages, running checks and file lengths. Added files are checked first and merged
 * afterwards into whatever the cut holds by then, because other edits can happen during the wait.
 * generate() hands prepareSound to the cut's run, and that step checks the files again before it
 * yields the sound track.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { CameraRole, MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import { desktopBridge } from '../../bridge.ts';
import {
  type DurationByPath,
  findSharedCameraFile,
  MAX_CAMERAS,
} from '../../projects/library/cameras.ts';
import {
  type FootageLibrary,
  filesInSections,
  pruneUntaggedFootage,
} from '../../projects/library/footage-library.ts';
import { noteMoved } from '../../projects/library/moved-footage.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import { MAX_RECORDER_FILES, nextCameraName } from '../model/cameras.ts';
import type { Ceremony } from '../model/movie-record.ts';
import { createRecordersAway, type RecordersAway } from '../recorders-away.ts';
import {
  checkRecorders,
  NOT_A_VIDEO,
  refuseCamera,
  SHARED_FILE,
  SHORT_SOUND,
  TOO_MANY_CAMERAS,
  UNREADABLE_SOUND,
} from './checks.ts';
import type { Cut } from './cut.ts';
import { withMovedFiles } from './cut-inputs.ts';
import type { CutHost } from './host.ts';

/**
 * What the setup shows about its checks; the chosen files themselves are in the cut's store.
 */
export interface SetupState {
  cameraMessage: string;
  /** The camera that the message is about; null: all of them. */
  refusedId: string | null;
  recorderMessage: string;
  /** Files are looked at: nothing starts meanwhile. */
  isChecking: boolean;
  /** The cameras that they are for; null: the recorder. */
  checkedIds: (string | null)[];
  /** What was offered to the cameras last. */
  importedPaths: string[];
  /** Of the files that were looked at. */
  lengths: DurationByPath;
}

/** What a cut is to be made of: its cameras, its sound and the tone of its room. */
export interface Setup {
  state: StoreApi<SetupState>;
  recordersAway: RecordersAway;
  isReady(): boolean;
  /** As its user is told; null: nothing is, or nothing is there yet. */
  missing(): string | null;
  /** Checks everything once more and begins the cut. */
  generate(): Promise<void>;

  addCamera(): void;
  /**
   * The first two places cannot be removed; a call for them does nothing.
   */
  removeCamera(index: number): void;
  renameCamera(index: number, name: string): void;
  setRole(index: number, role: CameraRole): void;
  /**
   * Resolves on a refusal too; the reason is then in cameraMessage.
   */
  addCameraFiles(index: number, paths: string[]): Promise<void>;
  chooseCameraFiles(index: number): Promise<void>;
  /** The camera's pool was edited; files that were found elsewhere come by their old paths. */
  setFootage(index: number, footage: FootageFile[], moved: Map<string, string>): void;
  /** A new section brings the library's files that have its tag. */
  setSections(
    index: number,
    sections: Section[],
    from: { library: FootageLibrary; known: Section[] },
  ): void;

  addRecorderFiles(paths: string[]): Promise<void>;
  chooseRecorderFiles(): Promise<void>;
  removeRecorder(path: string): void;
  /** The sound of a camera in place of a recorder; by default the first that has files. */
  chooseCameraAudio(cameraId?: string): void;
  setAmbience(cameraId: string | null): void;
}

/**
 * Keeps the first of equal paths and their order, and drops empty ones: a, b, a becomes a, b.
 */
const distinct = (paths: string[]): string[] => [...new Set(paths)].filter(Boolean);

/** The camera whose own sound is the cut's. */
export const soundCamera = ({
  cameras,
  cameraAudioCamId,
}: Pick<Ceremony, 'cameras' | 'cameraAudioCamId'>): MulticamCamera | undefined =>
  cameras.find(({ id, files }) => id === cameraAudioCamId && files.length > 0);

/** What keeps the cameras from being cut, where anything was put into them; null: nothing. */
const missingIn = (cut: Ceremony, isCeremony: boolean): string | null => {
  // The first camera is the main one, and its files are asked for before a second camera's, and
  // those before the sound. With nothing put in at all the answer is null, which does not mean
  // that the cut is complete.
  const [main, ...others] = pruneUntaggedFootage(cut.cameras);
  const isSecondThere = others.some(({ files }) => files.length > 0);
  const isSoundThere = Boolean(cut.audioFile || soundCamera(cut));
  if (!main?.files.length) return isSecondThere || isSoundThere ? `files of ${main?.name}` : null;
  if (!isSecondThere) return 'files of another camera';
  if (isSoundThere) return null;
  return isCeremony ? 'a sound recorder or camera audio' : 'a sound recorder';
};

/** What failed, for want of a line or a drive, may be begun again as it is. */
const canBegin = ({ phase }: Ceremony): boolean => phase === 'setup' || phase === 'error';

/**
 * The main camera's files are tested separately because missingIn() also gives null for an
 * untouched setup. The false passed to it affects only the wording of a missing sound, not whether
 * something is missing.
 */
const hasAllInputs = (cut: Ceremony): boolean =>
  Boolean(pruneUntaggedFootage(cut.cameras)[0]?.files.length) &&
  missingIn(cut, false) === null &&
  !findSharedCameraFile(cut.cameras);

export const createSetup = (
  { cut, change, isCeremony, sources, noteAdded }: CutHost,
  { run }: Pick<Cut, 'run'>,
): Setup => {
  const state = createStore<SetupState>(() => ({
    cameraMessage: '',
    refusedId: null,
    recorderMessage: '',
    isChecking: false,
    checkedIds: [],
    importedPaths: [],
    lengths: {},
  }));
  const refuse = (cameraMessage: string, refusedId: string | null = null): void =>
    state.setState({ cameraMessage, refusedId });
  const refuseSound = (recorderMessage: string): void => state.setState({ recorderMessage });

  // Merges by path, so lengths learned for other files stay and a newer length replaces an older
  // one.
  const learn = (found: DurationByPath): void =>
    state.setState(({ lengths }) => ({ lengths: { ...lengths, ...found } }));

  const setChecked = (checkedIds: (string | null)[]): void =>
    state.setState({ isChecking: checkedIds.length > 0, checkedIds });
  const whileChecking = async <Result>(
    cameraId: string | null,
    check: () => Promise<Result>,
  ): Promise<Result> => {
    // A list rather than a flag, as several checks can overlap: isChecking stays true until the
    // last of them ends.
    setChecked([...state.getState().checkedIds, cameraId]);
    try {
      return await check();
    } finally {
      // Read afresh, since other checks may have begun or ended during the await. One entry goes
      // per finished check: if the same camera is being checked twice, its id stays in the list
      // once. The finally block also frees the setup when a check throws.
      const { checkedIds } = state.getState();
      setChecked(checkedIds.toSpliced(checkedIds.indexOf(cameraId), 1));
    }
  };

  /** A sound whose camera lost its files is no choice any more. */
  const setCameras = (cameras: MulticamCamera[]): void => {
    const { cameraAudioCamId } = cut.getState();
    const isKept = soundCamera({ cameras, cameraAudioCamId });
    // The lost sound choice is cleared in the same change as the cameras, so the cut does not pass
    // through a state where the chosen sound camera has no files.
    change({ cameras, ...(!isKept && cameraAudioCamId && { cameraAudioCamId: null }) });
  };
  const changeCamera = (index: number, alter: (camera: MulticamCamera) => MulticamCamera): void => {
    const { cameras } = cut.getState();
    // An index that matches no place, such as the -1 of a camera removed meanwhile, alters no
    // camera.
    setCameras(cameras.map((camera, place) => (place === index ? alter(camera) : camera)));
  };

  const addCameraFiles = async (index: number, offered: string[]): Promise<void> => {
    const paths = distinct(offered);
    if (paths.length === 0) return;
    state.setState({ importedPaths: paths, cameraMessage: '' });
    const camera = cut.getState().cameras[index];
    if (!camera) return;
    // Places shift when a camera is removed during a check, so the camera is found again by its
    // id.
    const find = () => cut.getState().cameras.findIndex(({ id }) => id === camera.id);
    // Asked twice, before the checks and again after them, because another camera may have
    // received one of these files during the wait.
    const isTaken = () =>
      cut
        .getState()
        .cameras.some(({ id, files }) => id !== camera.id && files.some((p) => paths.includes(p)));
    if (isTaken()) return refuse(SHARED_FILE, camera.id);

    await whileChecking(camera.id, async () => {
      // Without a bridge, or when the call fails, sorted is empty and all the paths count as
      // invalid, so nothing is added.
      const sorted = await desktopBridge()
        ?.validateVideoFiles(paths)
        .catch(() => null);
      const { validPaths = [], invalidPaths = paths } = sorted ?? {};
      if (validPaths.length > 0) {
        // A function, not a value: the second call, when the files are stored, includes those that
        // reached this camera during the checks.
        const merged = () =>
          distinct([...(cut.getState().cameras[find()]?.files ?? []), ...validPaths]);
        // A check that itself fails does not refuse the files here; passes() looks at them again
        // before the cut is made. Passing learn lets the check hand over the lengths it finds.
        const refusal = await refuseCamera(merged(), learn).catch(() => null);
        if (refusal) return refuse(refusal, camera.id);
        await noteAdded(validPaths);
        if (isTaken()) return refuse(SHARED_FILE, camera.id);
        changeCamera(find(), (latest) => ({ ...latest, files: merged() }));
      }
      // Runs after a partial success as well: of three files with one invalid, two are added and
      // the message still appears.
      if (invalidPaths.length > 0) refuse(NOT_A_VIDEO, camera.id);
    });
  };

  const addRecorderFiles = async (offered: string[]): Promise<void> => {
    if (offered.length === 0) return;
    // Duplicates are removed before counting, so offering a recorder file that is already there
    // does not use up the limit.
    const merged = () => distinct([...cut.getState().recorderFiles, ...offered]);
    const tooMany = `Choose up to ${MAX_RECORDER_FILES} recorder files.`;
    if (merged().length > MAX_RECORDER_FILES) return refuseSound(tooMany);
    refuseSound('');
    await whileChecking(null, async () => {
      // A check that throws counts as unreadable. A sound that is too short is let through at this
      // point and refused by passes() when the cut is begun.
      const fault = await checkRecorders(merged()).catch(() => 'unreadable');
      if (fault === 'unreadable') return refuseSound(UNREADABLE_SOUND);
      await noteAdded(offered);
      const recorderFiles = merged();
      // Counted again because a second import may have finished during the check, and together
      // they could exceed the limit.
      if (recorderFiles.length > MAX_RECORDER_FILES) return refuseSound(tooMany);
      // The first recorder stands as audioFile, and a camera's sound chosen earlier gives way to
      // the recorders.
      change({ recorderFiles, audioFile: recorderFiles[0], cameraAudioCamId: null });
    });
  };

  /** Whether the cut can be made of what is there; what stands in its way is told. */
  const passes = async (): Promise<boolean> => {
    const { cameras, recorderFiles, audioFile } = cut.getState();
    // Cameras without files are skipped, not refused.
    const filled = pruneUntaggedFootage(cameras).filter(({ files }) => files.length > 0);
    for (const { id, files } of filled) {
      const refusal = await refuseCamera(files);
      if (refusal) {
        refuse(refusal, id);
        return false;
      }
    }
    // A camera's sound takes precedence, so recorders that are still listed beside it are not
    // checked.
    if (!audioFile || soundCamera(cut.getState())) return true;
    const fault = await checkRecorders(recorderFiles);
    if (fault) refuseSound(fault === 'too short' ? SHORT_SOUND : UNREADABLE_SOUND);
    return fault === null;
  };

  /** Several recorders become one track; null: they could not, and the user reads why. */
  const joinRecorders = async (
    recorders: string[],
    signal: AbortSignal,
  ): Promise<string | null> => {
    // The files of all the cameras go along with the recorders.
    const files = cut.getState().cameras.flatMap((camera) => camera.files);
    // A fresh key for each call, so that an abort cancels this joining and no other.
    const key = crypto.randomUUID();
    const bridge = desktopBridge();
    // A listener added after an abort is not called; prepareSound() therefore looks at
    // signal.aborted directly before coming here.
    signal.addEventListener('abort', () => void bridge?.cancelCeremonyRecorders(key));
    try {
      const joined = await bridge?.prepareCeremonyRecorders({ key, recorders, files });
      if (joined?.ok) return joined.audioFile;
      // A joining that was cancelled ends without a message, while a missing bridge gets the
      // general one.
      if (!signal.aborted) refuseSound(joined?.error || 'The recorder files could not be synced.');
    } catch {
      refuseSound('The recorder files could not be prepared. Please try again.');
    }
    return null;
  };

  /** The track of a setup that passes. */
  const prepareSound = async (signal: AbortSignal): Promise<string | null> => {
    // What cannot be looked at is left to the service.
    if (!(await passes().catch(() => true)) || signal.aborted) return null;
    const { recorderFiles, audioFile } = cut.getState();
    // Joining is for two or more recorders, and only while no camera's sound is chosen.
    if (recorderFiles.length > 1 && !soundCamera(cut.getState()))
      return joinRecorders(recorderFiles, signal);
    return recorderFiles[0] ?? audioFile;
  };

  return {
    state,
    recordersAway: createRecordersAway(
      cut,
      ({ recorderFiles }) => recorderFiles,
      (moved) => change(withMovedFiles(cut.getState(), moved)),
      sources,
    ),
    // The error phase counts as ready too if the inputs are complete, which allows another try.
    isReady: () =>
      canBegin(cut.getState()) && !state.getState().isChecking && hasAllInputs(cut.getState()),

    // Outside the setup phase nothing is reported as missing, even where isReady() is false.
    missing: () =>
      cut.getState().phase === 'setup' ? missingIn(cut.getState(), isCeremony) : null,

    generate: async () => {
      const { cameras } = cut.getState();
      if (state.getState().isChecking || !canBegin(cut.getState())) return;
      // No camera id is passed, so the message applies to all the cameras.
      if (findSharedCameraFile(cameras)) return refuse(SHARED_FILE);
      const filled = pruneUntaggedFootage(cameras).filter(({ files }) => files.length > 0);
      // Counts the cameras that have files, so empty ones do not use up the limit.
      if (filled.length > MAX_CAMERAS) return refuse(TOO_MANY_CAMERAS);
      // Cleared before the run, so a message found after it comes from this attempt; the movie's
      // generate relies on that.
      state.setState({ cameraMessage: '', recorderMessage: '' });
      await run(prepareSound);
    },

    addCamera: () => {
      const { cameras } = cut.getState();
      // At the limit the call does nothing and leaves no message.
      if (cameras.length >= MAX_CAMERAS) return;
      const id = `cam_${Date.now().toString(36)}`;
      setCameras([...cameras, { id, name: nextCameraName(cameras), role: 'angle', files: [] }]);
    },
    removeCamera: (index) => {
      const { cameras, ambienceCam } = cut.getState();
      if (index < 2) return;
      setCameras(cameras.toSpliced(index, 1));
      // The list read at the top still holds the removed camera, since toSpliced() returns a copy.
      // setCameras() clears only a lost sound choice, so the ambience is cleared here.
      if (cameras[index]?.id === ambienceCam) change({ ambienceCam: null });
    },
    renameCamera: (index, name) => changeCamera(index, (camera) => ({ ...camera, name })),
    setRole: (index, role) => changeCamera(index, (camera) => ({ ...camera, role })),
    addCameraFiles,
    chooseCameraFiles: async (index) =>
      addCameraFiles(index, (await desktopBridge()?.selectVideoFiles()) ?? []),

    setFootage: (index, footage, moved) => {
      changeCamera(index, (camera) => {
        const files = footage.map(({ path }) => path);
        return {
          ...camera,
          footage: noteMoved(footage, moved),
          files: isSameList(files, camera.files) ? camera.files : files,
        };
      });
      // Comes after changeCamera() and reads the cut again, so that the moved paths are applied on
      // top of the footage just set.
      if (moved.size > 0) change(withMovedFiles(cut.getState(), moved));
    },
    setSections: (index, sections, { library, known }) => {
      changeCamera(index, (camera) => ({ ...camera, sections }));
      // Only sections with an id not known before bring files: with A known and A and B given,
      // just the files of B are offered. Renaming or removing a section offers none, and
      // addCameraFiles() then returns at once.
      const added = sections.filter(({ id }) => !known.some((section) => section.id === id));
      const files = added.length > 0 ? filesInSections(library, added) : [];
      // Not awaited: the sections are stored at once, and the files follow when they have passed
      // the same checks as any other import.
      void addCameraFiles(
        index,
        files.map(({ path }) => path),
      );
    },

    addRecorderFiles,
    chooseRecorderFiles: async () =>
      addRecorderFiles((await desktopBridge()?.selectAudioFiles()) ?? []),
    removeRecorder: (path) => {
      const recorderFiles = cut.getState().recorderFiles.filter((file) => file !== path);
      // The next recorder moves up: removing the first of two makes the second the audioFile.
      change({ recorderFiles, audioFile: recorderFiles[0] ?? '' });
      refuseSound('');
    },
    chooseCameraAudio: (cameraId) => {
      const { cameras, ambienceCam } = cut.getState();
      // The camera asked for comes first, then the present sound camera, then the first with
      // files; with none of these the choice is null.
      const chosen =
        cameraId ??
        soundCamera(cut.getState())?.id ??
        cameras.find(({ files }) => files.length > 0)?.id ??
        null;
      // One camera cannot give both the sound and the ambience, so an ambience from the chosen
      // camera is dropped. The recorder files stay in the cut.
      change({
        cameraAudioCamId: chosen,
        ambienceCam: ambienceCam === chosen ? null : ambienceCam,
      });
      refuseSound('');
    },
    setAmbience: (ambienceCam) => change({ ambienceCam }),
  };
};
