import { createStore, type StoreApi } from 'zustand/vanilla';
import type { FlowState } from '../../../common/films/flow.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Song } from '../../../common/films/songs.ts';
import type { FirstRound } from '../../film/first-round.ts';
import { NOTHING_SENT, type RunProgress } from '../../film/making.ts';
import { fileTagMap } from '../../film/model/file-tags.ts';
import { planInputSignature } from '../../film/model/plan-signature.ts';
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import type { FilmPlace } from '../../film/place.ts';
import type { FilmStore, Saving } from '../../film/saving.ts';
import { uploadClips } from '../../film/upload-clips.ts';
import { weddingDateText } from '../../projects/library/wedding-date.ts';
import { uploadAndQueueVeloran } from '../../projects/uploads/highlights-upload.ts';
import {
  describeUploadError,
  isAbort,
  throwIfAborted,
} from '../../projects/uploads/upload-errors.ts';
import type { UploadProgress } from '../../projects/uploads/upload-progress.ts';
import { cancelCloudJob } from '../../service/jobs.ts';
import type { AuditInfo } from '../../service/request.ts';
import { isAuthenticated } from '../../service/session.ts';
import type { Preferences } from '../flow/preferences.ts';
import type { FrameRateGate } from '../gates/frame-rates.ts';
import type { Music } from '../music/music.ts';
import type { FootageScan, SoundScan } from '../scans/scans.ts';
import { watchJob } from './job-watch.ts';
import { givenUp, waitForFootageScan, waitForSoundMap } from './waits.ts';

/** One Generate: from the footage's upload to the service's review. */
export interface Run {
  state: StoreApi<RunProgress>;
  /** Nothing happens while a run is under way, or a film is there already. */
  generate(): Promise<void>;
  cancel(click: { isTrusted: boolean }): Promise<void>;
  /** Gives up an upload that cannot go on: the page is left, or its owner signs out. */
  leave(audit?: AuditInfo): void;
  /** Watches the film's cloud job, and leaves with the page. */
  follow(): () => void;
}

/** A page that is still here after this was not left; a busy machine may be long about the next one. */
const STAYED_MS = 60_000;

const BY_CUSTOMER = {
  origin: 'veloran_cancel_button',
  reasonCode: 'customer_clicked_cancel',
};

/** What another computer, which has no song of the film, tells its editor to look for. */
const songsName = (songs: Song[]): string =>
  `${songs.map(({ name }) => name.replace(/\.wav$/, '')).join(' + ')}.wav`;

interface Parts {
  film: FilmStore;
  saving: Saving;
  chapter: FilmPlace['chapter'];
  preferences: Preferences;
  music: Music;
  footageScan: FootageScan;
  soundScan: SoundScan;
  frameRates: FrameRateGate;
  firstRound: FirstRound;
  /** Shows the film's own step. */
  showFilm: () => void;
}

export const createRun = (parts: Parts): Run => {
  const { film, saving, preferences, music, footageScan, soundScan, frameRates } = parts;
  const state = createStore<RunProgress>(() => ({
    requested: false,
    phase: film.getState().cloudJobId ? 'analysis' : 'upload',
    stage: '',
    pct: 1,
    ...NOTHING_SENT,
    error: '',
  }));
  let running: AbortController | null = null;

  /** Written at once: whatever ends the page, the job is found again. */
  const setJob = (cloudJobId: string | null): void => {
    film.setState({ cloudJobId, generateState: cloudJobId ? 'running' : 'idle' });
    saving.begin();
  };

  const fail = (error: string): void => {
    setJob(null);
    film.setState({ generateState: 'error' });
    state.setState({ error });
  };

  const showUpload = ({ phase, pct, ...progress }: UploadProgress): void => {
    const { uploadedBytes = 0, totalBytes = 0, fileIndex = 0, filesTotal = 0 } = progress;
    const sent = { uploadedBytes, totalBytes, fileIndex, filesTotal };
    if (phase === 'uploaded')
      state.setState({ ...sent, phase: 'analysis', stage: 'Analyzing', pct: 100 });
    if (phase === 'upload')
      state.setState((shown) => ({
        ...sent,
        phase,
        stage: 'Uploading',
        pct: Math.max(shown.pct, Math.min(99, pct)),
      }));
  };

  const upload = async (signal: AbortSignal): Promise<void> => {
    const song = await music.buildBed();
    if (!song?.path) throw new Error('Music is still being prepared');
    state.setState({ stage: 'AI is analyzing your footage' });
    void soundScan.ensureSoundScan();
    await footageScan.ensureDupScan();
    await waitForFootageScan(film, footageScan, signal);
    const audioMap = await waitForSoundMap(film, soundScan, signal);
    state.setState({ stage: 'Uploading' });
    const current = film.getState();
    const submitted = current.files;
    const { fpsByPath, inCameraSlowByPath } = frameRates.state.getState();
    const clips = uploadClips(current);
    const jobId = await uploadAndQueueVeloran({
      preferences: preferences.read(),
      audioMap,
      documentary: false,
      initialScan: current.dupScan,
      completedEvidence: current.completedEvidence,
      capacityAllowance: current.capacityAllowance,
      sourceMediaByPath: Object.fromEntries(
        clips.map(({ path }) => [
          path,
          {
            source_fps: fpsByPath[path] ?? 0,
            in_camera_slow: inCameraSlowByPath[path] === true,
          },
        ]),
      ),
      name: weddingDateText(current.weddingDate),
      clips,
      song: { ...song, name: songsName(current.songs) },
      songAnalysis: current.songAnalysis,
      approvedSongContract: current.preflightContract,
      sections: current.sections.map((section) => ({
        ...section,
        id: normalizeSectionId(section.id),
        label: sectionDisplayLabel(section),
      })),
      clientProjectId: current.projectId,
      weddingDate: current.weddingDate,
      fullMovieChapter: parts.chapter(),
      signal,
      onSourcesResolved: (sources) => {
        const names = new Map(sources.map(({ path, cloudName }) => [path, cloudName]));
        film.setState(({ files }) => ({
          files: files.map((file) => {
            const cloudName = names.get(file.path);
            return cloudName && cloudName !== file.cloudName ? { ...file, cloudName } : file;
          }),
        }));
      },
      onJobCreated: (id) => {
        if (signal.aborted) void cancelCloudJob(id, BY_CUSTOMER);
        else setJob(id);
      },
      onProgress: (progress) => {
        if (!signal.aborted) showUpload(progress);
      },
    });
    throwIfAborted(signal);
    preferences.noteSubmitted(jobId);
    film.setState({
      submittedFiles: submitted.map((file) => ({ ...file, submittedAt: Date.now() })),
      contractSongPath: song.path,
    });
    state.setState({ phase: 'analysis', stage: 'Analyzing' });
    setJob(jobId);
  };

  const generate = async (): Promise<void> => {
    const { cloudJobId, review } = film.getState();
    if (running || cloudJobId || review) return;
    if (!isAuthenticated()) {
      state.setState({
        requested: false,
        error: 'Sign in first — then press Generate again.',
      });
      return;
    }
    const own = new AbortController();
    running = own;
    state.setState({
      requested: true,
      phase: 'upload',
      stage: 'Uploading',
      pct: 0,
      ...NOTHING_SENT,
      error: '',
    });
    film.setState({ generateState: 'running' });
    try {
      await Promise.race([upload(own.signal), givenUp(own.signal)]);
    } catch (error) {
      if (running === own)
        fail(isAbort(error) ? (own.signal.reason ?? '') : describeUploadError(error));
    } finally {
      if (running === own) {
        running = null;
        state.setState({ requested: false });
      }
    }
  };

  const followJob = (): (() => void) => {
    let stop = () => {};
    let watched: string | null = null;
    const look = ({ cloudJobId, review }: FlowState): void => {
      const wanted = review ? null : cloudJobId;
      if (wanted === watched) return;
      stop();
      watched = wanted;
      stop = wanted
        ? watchJob(wanted, {
            onProgress: (progress) => {
              // While the files go up from here, their own numbers say more.
              if (!running) state.setState(progress);
            },
            onReview: (review) => {
              const { files, songs, sections } = film.getState();
              parts.firstRound.begin();
              film.setState({
                review,
                boardAssignmentSnapshot: fileTagMap(files),
                preflightContract: review.song_contract ?? null,
                boardPlanInput: planInputSignature(songs, sections),
                generateState: 'running',
              });
              parts.showFilm();
            },
            isUploading: () => running !== null,
            onEnd: (error) => {
              // An upload that failed ends its job itself, and knows better why.
              if (running) running.abort(error);
              else fail(error);
            },
          })
        : () => {};
    };
    look(film.getState());
    const unsubscribe = film.subscribe(look);
    return () => {
      unsubscribe();
      stop();
    };
  };

  const leave: Run['leave'] = (audit = { origin: 'flow_closed', reasonCode: 'flow_closed' }) => {
    const { cloudJobId } = film.getState();
    if (!running) return;
    if (cloudJobId) void cancelCloudJob(cloudJobId, audit);
    running.abort();
    // The film keeps its job: whoever opens it again hears what became of it.
    running = null;
  };

  return {
    state,
    generate,

    cancel: async ({ isTrusted }) => {
      const { cloudJobId } = film.getState();
      running?.abort();
      running = null;
      setJob(null);
      state.setState({
        requested: false,
        phase: 'upload',
        stage: '',
        pct: 1,
        ...NOTHING_SENT,
        error: '',
      });
      if (cloudJobId) await cancelCloudJob(cloudJobId, { ...BY_CUSTOMER, eventTrusted: isTrusted });
    },

    leave,

    follow: () => {
      let stop = followJob();
      let returned: ReturnType<typeof setTimeout> | undefined;
      const unload = ({ isTrusted }: BeforeUnloadEvent) => {
        // The next page is to hear how the job ended: this one could only note it, and say nothing.
        stop();
        clearTimeout(returned);
        returned = setTimeout(() => {
          stop = followJob();
        }, STAYED_MS);
        leave({
          origin: 'window_unload',
          eventTrusted: isTrusted,
          reasonCode: 'renderer_beforeunload',
        });
      };
      window.addEventListener('beforeunload', unload);
      return () => {
        window.removeEventListener('beforeunload', unload);
        clearTimeout(returned);
        stop();
        leave();
      };
    },
  };
};
