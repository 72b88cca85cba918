import type { StoreApi } from 'zustand/vanilla';
import { errorMessage } from '../../../common/coded-error.ts';
import type {
  BrollPreparation,
  BrollSelection,
  DocumentaryEdit,
  DocumentaryPlan,
} from '../../../common/films/documentary.ts';
import type { FilmSpeech } from '../../../common/films/made-of.ts';
import type { BuildHooks } from '../../board/rounds/build.ts';
import { desktopBridge } from '../../bridge.ts';
import { documentaryBuildInput, speechFiles } from '../../documentary/model/build-input.ts';
import { documentaryPlanFromRounds } from '../../documentary/model/plan.ts';
import {
  documentaryReadyForInitialRound,
  documentarySoundGateMessage,
  PREPARING_SOUND,
  SOUND_UNAVAILABLE,
  SPEECH_UNCHOSEN,
} from '../../documentary/model/sound-gate.ts';
import { findRecordings, heardBy } from '../../documentary/recorders/recorded-clips.ts';
import { prepareDocumentaryGeneration } from '../../documentary/requests/prepare-generation.ts';
import { requestDocumentary } from '../../documentary/requests/request-documentary.ts';
import { uploadDocumentaryFilm } from '../../documentary/requests/upload-film.ts';
import { type ScriptStore, speechOf } from '../../documentary/stored-script.ts';
import { isFirstRoundPending } from '../../film/first-round.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { writtenPlan } from '../../film/model/round-speech.ts';
import type { FilmStore } from '../../film/saving.ts';
import { FilesOffline, missingFiles } from '../../media/missing-files.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import type { Preferences } from '../flow/preferences.ts';
import type { SoundScan } from '../scans/scans.ts';
import type { SpeechSound } from './speech-sound.ts';

/** Hears what is done for the film at the moment. */
type Say = (status: string) => void;

/** What a film's speech does for each film that is made: the whole one, and every round. */
export interface DocumentaryBuilds extends BuildHooks {
  /** The script that the next film opens with; fails while its sound cannot be had yet. */
  prepare(edit?: DocumentaryEdit | null, say?: Say): Promise<DocumentaryPlan | null>;
}

interface Parts {
  film: FilmStore;
  script: ScriptStore;
  sound: SpeechSound;
  error: StoreApi<string>;
  preferences: Preferences;
  hear: SoundScan['ensureSoundScan'];
}

const SAVING = 'Saving the film';
const LISTENING = 'Listening to the recorders…';
const ALMOST = 0.999;

const isSpoken = ({ items }: DocumentaryEdit): boolean =>
  items.some(({ kind }) => kind === 'speech');

/** A film that opens before its first round is made has its recorders placed once more. */
const recordersAreHeard = ({ state }: SpeechSound['recorders']): Promise<void> =>
  new Promise((resolve) => {
    const look = () => {
      if (state.getState().status === 'preparing') return;
      stop();
      resolve();
    };
    const stop = state.subscribe(look);
    look();
  });

export const createDocumentaryBuilds = (parts: Parts): DocumentaryBuilds => {
  const { film, script, sound, error, preferences, hear } = parts;
  let asked: FilmSpeech | null = null;
  const known = (paths: string[]) => filmSources(film.getState(), paths);

  /** Since the script was last open, recorders may have been chosen or removed. */
  const followRecorders = async (say: Say): Promise<void> => {
    const { plan, recorders } = script.state.getState();
    if (!plan?.clips.length) return;
    const sounds = plan.clips.flatMap(({ audioPath }) => audioPath || []);
    // They are the application's own, and can be made again.
    const areLost = (await missingFiles(sounds)).length > 0;
    if (isSameList(recorders, plan.recorders) && !areLost) return;
    if (recorders.length > 0) say(LISTENING);
    const { status, result } = sound.recorders.state.getState();
    const recordings =
      status === 'done' && !areLost
        ? (result?._origins ?? [])
        : await findRecordings(plan.clips, recorders, known);
    script.change(({ plan }) => ({
      plan: plan && { ...plan, recorders, clips: heardBy(plan.clips, recordings) },
    }));
  };

  const choosePlan = async (
    edit: DocumentaryEdit | null | undefined,
    say: Say,
  ): Promise<DocumentaryPlan | null> => {
    const { types } = script.state.getState();
    const initialRound = isFirstRoundPending(film.getState());
    const offer = await sound.availability.know();
    // Speech that no board has yet: after a start it is heard, and its recorders placed, once more.
    const isNew = initialRound || !film.getState().review || !(edit && isSpoken(edit));
    if (isNew) await hear({ restoreOnly: true });
    if (isNew) await recordersAreHeard(sound.recorders);
    const { away } = sound.recorders.state.getState();
    if (away.length > 0) throw new FilesOffline(away);
    await followRecorders(say);
    const own = edit && isSpoken(edit) ? documentaryBuildInput(edit).plan : null;
    const written = writtenPlan(script.state.getState());
    const plan = written ?? own ?? documentaryPlanFromRounds(film.getState());
    if (!plan?.clips.length) return null;
    // What is on the board already needs neither the service nor a scan.
    if (own) return plan;
    // A film that opens again without a line: its pictures wait for the service, or tell that it is away.
    if (initialRound && !offer) return plan;
    const { waiting, unproposed, without } = sound.outlook.getState();
    const progress = sound.progress();
    const isReady = documentaryReadyForInitialRound({ ...progress, initialRound, plan, types });
    if (waiting && !isReady) throw new Error(unproposed ? SPEECH_UNCHOSEN : PREPARING_SOUND);
    const message = documentarySoundGateMessage({
      ...progress,
      ...{ requested: true, available: offer?.enabled === true, plan },
      fallback: without !== null,
    });
    if (message) throw new Error(message);
    if (isReady) script.change(() => ({ plan }));
    return without ? null : plan;
  };

  const prepare: DocumentaryBuilds['prepare'] = async (edit, say = () => {}) => {
    error.setState('');
    try {
      await script.load();
      const isWanted = script.state.getState().types.length > 0;
      const plan = isWanted ? await choosePlan(edit, say) : null;
      const speech = speechOf(script.state.getState());
      // The script's own plan is in the board's edits, too: with another one a round would keep both.
      asked = { ...speech, plan: speech.plan ?? plan };
      if (isWanted && !plan) asked.isLeftOut = true;
      return plan;
    } catch (failure) {
      error.setState(errorMessage(failure));
      throw failure;
    }
  };

  const selectBroll = async (preparation: BrollPreparation): Promise<BrollSelection> => {
    const wishes = preferences.read();
    const selection = await requestDocumentary('broll', { ...preparation, preferences: wishes });
    if (selection.preference_results) preferences.noteReports(selection.preference_results);
    return selection;
  };

  return {
    prepare,
    asked: () => asked ?? speechOf(script.state.getState()),

    onPrepareBuild: async (filmCuts, editedDocumentary, say) => {
      const snapshot = await prepare(editedDocumentary, say);
      const bridge = desktopBridge();
      if (!snapshot || !bridge) return null;
      const latestPlan = writtenPlan(script.state.getState());
      const heard = film.getState().audioScan.map?.files;
      const request = await prepareDocumentaryGeneration(
        { snapshot, latestPlan, editedDocumentary, filmCuts, heard },
        { prepareBroll: bridge.documentaryBrollPrepare, selectBroll },
      );
      // The film would be made without its speech, for want of a song that lies on another drive.
      const away = await missingFiles(known(speechFiles(request)));
      if (away.length > 0) throw new FilesOffline(away);
      return request;
    },

    onBuildCompleted: async ({ path, soundUnavailable }, onProgress) => {
      if (soundUnavailable) error.setState(SOUND_UNAVAILABLE);
      const { cloudJobId } = film.getState();
      try {
        if (cloudJobId)
          await uploadDocumentaryFilm(cloudJobId, path, (pct) =>
            onProgress(Math.min(ALMOST, pct / 100), SAVING),
          );
      } catch (failure) {
        // The film is on this computer; the next one goes up whole.
        console.warn('[documentary] a film did not reach the service', failure);
      }
      onProgress(1, SAVING);
    },
  };
};
