/*
 * Combines the state of the footage scan, the recorders, the service's availability and the script
 * into one outlook on the film's speech. Changes in the underlying stores lead to a new outlook,
 * and following it passes the current files and chosen recorders on to the recorders. The script
 * editor reports back what it found, and that report feeds the next outlook. Reports and scans
 * carry a footage signature, so results for other files are not taken for current ones.
 */
import { createStore } from 'zustand/vanilla';
import type { SpokenMap } from '../../../common/films/sound-map.ts';
import {
  NO_SPEECH_WANTED,
  type SoundOutlook,
  soundOutlook,
} from '../../documentary/model/film-sound.ts';
import type { SoundProgress } from '../../documentary/model/sound-gate.ts';
import {
  createDocumentaryRecorders,
  type DocumentaryRecorders,
  type RecorderInputs,
} from '../../documentary/recorders/recorders.ts';
import { mergeRecorderTranscripts } from '../../documentary/recorders/transcripts.ts';
import {
  createDocumentaryAvailability,
  type DocumentaryAvailability,
} from '../../documentary/requests/availability.ts';
import {
  hasSpeech,
  type ScriptStatus,
  type SoundStatus,
} from '../../documentary/script/model/status.ts';
import { ownPlan, type ScriptStore } from '../../documentary/stored-script.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { footageSignature } from '../../film/model/scan-records.ts';
import type { FilmStore } from '../../film/saving.ts';
import { type DerivedStore, deriveStore } from '../../shared/derive-store.ts';
import { withChanges } from '../../shared/keep-identity.ts';
import { memoLast } from '../../shared/memo-last.ts';
import type { Footage } from '../footage/footage.ts';
import { mayStartByItself } from '../scans/retries.ts';
import { soundScanRetryDelay } from '../scans/sound-scan.ts';

/** What the footage says, and how far it is with that. */
export interface SpeechSound {
  availability: DocumentaryAvailability;
  recorders: DocumentaryRecorders;
  outlook: DerivedStore<SoundOutlook>;
  progress(): SoundProgress;
  /** As the script editor is told. */
  status(): SoundStatus;
  /** Everything that is said, by the best recording of it; null while recorders are listened to. */
  sourceMap(): SpokenMap | null;
  /** The script editor tells what it found, and how it looks again. */
  noteScript(status: ScriptStatus, lookAgain: () => void): void;
  /** Has excerpts proposed again. */
  lookAgain(): void;
  follow(): () => void;
}

interface Parts {
  film: FilmStore;
  footage: Footage;
  script: ScriptStore;
  isOffered: boolean;
}

/** What the script editor found, and for what. */
interface ScriptNews {
  status: ScriptStatus;
  signature: string;
  type: string | undefined;
}

export const createSpeechSound = ({ film, footage, script, isOffered }: Parts): SpeechSound => {
  const availability = createDocumentaryAvailability();
  const recorders = createDocumentaryRecorders((paths) => filmSources(film.getState(), paths));
  // The signature and type are kept beside the status because a finding holds only for the footage
  // and the first chosen type it was made with.
  const news = createStore<ScriptNews>(() => ({ status: 'idle', signature: '', type: undefined }));
  let lookAgain = () => {};
  const merge = memoLast(mergeRecorderTranscripts<SpokenMap | null>);
  const isSpoken = memoLast(hasSpeech);

  // Undefined when no type is chosen, which the outlook takes as no speech being wanted.
  const typeNow = () => script.state.getState().types[0];

  // The signature is worked out from the present files, while the scan carries the one it was made
  // for. Callers compare the two to notice a scan of other footage.
  const progress = (): SoundProgress => {
    const { audioScan: scan, files } = film.getState();
    const recorderStatus = recorders.state.getState().status;
    return { scan, signature: footageSignature(files), recorderStatus };
  };

  const sourceMap = (): SpokenMap | null => {
    const { result, status } = recorders.state.getState();
    // Merging now would give a map that lacks what the recorders may still add, so there is none
    // until they have settled.
    const isOpen = status === 'preparing' || status === 'away';
    return isOpen ? null : merge(film.getState().audioScan.map ?? null, result);
  };

  // With a failed report for the current footage and type, a plan of two clips gives "done", but
  // no plan gives "failed". After the files change, the same report no longer matches, and the
  // plan alone decides between "done" and "idle".
  const scriptStatus = (signature: string): ScriptStatus => {
    const { status, ...of } = news.getState();
    const isTold = status !== 'idle' && of.signature === signature && of.type === typeNow();
    const plan = ownPlan(script.state.getState());
    // A script that is written needs no proposals.
    if (isTold && !(status === 'failed' && plan?.clips.length)) return status;
    // Nobody has to open the editor for it, either.
    return plan ? 'done' : 'idle';
  };

  const read = (): SoundOutlook => {
    if (!typeNow()) return NO_SPEECH_WANTED;
    const { answer, enabled } = availability.state.getState();
    const now = progress();
    return soundOutlook({
      ...now,
      available: answer === 'asked' ? null : enabled,
      willRetry:
        mayStartByItself(footage) && soundScanRetryDelay(now.scan, now.signature, 0) !== null,
      hasSpeech: isSpoken(sourceMap()),
      script: scriptStatus(now.signature),
    });
  };
  let last = NO_SPEECH_WANTED;
  const outlook = deriveStore(
    [film, footage.state, script.state, availability.state, recorders.state, news],
    () => {
      last = withChanges(last, read());
      return last;
    },
  );

  // Runs once at once, since a subscription alone would miss the state that is already there, and
  // then at each change of the outlook.
  const followFootage = (): (() => void) => {
    let given: RecorderInputs | null = null;
    let isResumed = false;
    const give = () => {
      const { on: enabled } = outlook.getState();
      const { files } = film.getState();
      const { recorders: chosen } = script.state.getState();
      // Lists are compared by identity, so a changed list must be a new array. On the first run
      // nothing has been given yet, and the inputs go out even when disabled.
      if (given?.enabled !== enabled || given.files !== files || given.recorders !== chosen) {
        given = { enabled, files, recorders: chosen };
        recorders.give(given);
      }
      // The resume waits until speech is enabled and the footage is online, then is spent on the
      // first such moment, even if the scan turns out not to match.
      if (isResumed || !enabled || footage.state.getState().reach !== 'online') return;
      isResumed = true;
      const { scan, signature } = progress();
      // What they heard before the film was left is kept on this computer.
      if (scan.signature === signature && scan.status !== 'idle') recorders.start();
    };
    give();
    return outlook.subscribe(give);
  };

  return {
    availability,
    recorders,
    outlook,
    progress,
    sourceMap,

    status: () => {
      const { on, without } = outlook.getState();
      const { answer, enabled } = availability.state.getState();
      // Comes before the check for "idle", so a missing service is told even when the outlook is
      // off. A pending answer does not count as missing, and a map that is already there outweighs
      // it.
      if (answer !== 'asked' && !enabled && !sourceMap()) return 'unavailable';
      if (!on) return 'idle';
      if (without === 'sound' || without === 'recorders') return 'failed';
      const { scan, signature, recorderStatus } = progress();
      if (recorderStatus === 'preparing') return 'preparing';
      if (recorderStatus === 'away') return 'waiting';
      if (scan.signature !== signature) return 'idle';
      // Else it would have no speech: it is tried again by itself.
      return scan.status === 'failed' ? 'preparing' : scan.status;
    },

    lookAgain: () => lookAgain(),

    // The callback is replaced before any early return, so looking again reaches the editor that
    // reported last.
    noteScript: (status, again) => {
      lookAgain = again;
      // Without the service it finds nothing, and that says nothing.
      if (!outlook.getState().on) return;
      const { signature } = progress();
      const type = typeNow();
      const { status: known, ...of } = news.getState();
      const isSettled = known !== 'idle' && known !== 'preparing';
      // An editor that is closed says "idle" too: what it found still holds.
      if (status === 'idle' && isSettled && of.signature === signature && of.type === type) return;
      news.setState({ status, signature, type });
    },

    follow: () => {
      // Where speech is not offered nothing is followed, yet stopping still closes the recorders.
      const stops = isOffered ? [availability.follow(), followFootage()] : [];
      return () => {
        for (const stop of stops) stop();
        recorders.close();
      };
    },
  };
};
