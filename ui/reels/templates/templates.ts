/*
 * Holds the state of the reel templates screen and carries one reel at a time from chosen footage
 * to a finished film. The usual order is show, select, chooseFootage, generate; generate uploads
 * the footage, then asks the service about the job every few seconds until it is done or has
 * failed. Results of slow work go through change, which drops them once the screen is left, while
 * hovering and selecting write to the store directly. Leaving ends the looking but not the upload,
 * and a failure after that is told in a toast.
 */
import { createStore } from 'zustand';
import type { MediaPick } from '../../../common/bridge/media.ts';
import type { ReelTemplate } from '../../../common/bridge/pipeline.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast } from '../../kit/toasts.tsx';
import { uploadAndQueueReel } from '../../projects/uploads/reel-upload.ts';
import { isAbort } from '../../projects/uploads/upload-errors.ts';
import { type CloudJob, getJob } from '../../service/jobs.ts';
import { noteUpload } from '../../service/uploads-under-way.ts';
import { pause } from '../../shared/pause.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import type { ReelManifest } from '../model/manifest.ts';

interface TemplatesState {
  /** Null until they are loaded. */
  templates: ReelTemplate[] | null;
  selectedId: string | null;
  hoveredId: string | null;
  footage: MediaPick | null;
  /**
   * Creating locks the selection and the footage and turns away a second generate; the other
   * states allow all three.
   */
  status: 'idle' | 'creating' | 'ready' | 'error';
  statusText: string;
  resultUrl: string | null;
  /** The choices behind the finished reel; the service tells none. */
  manifest: ReelManifest | null;
  error: string | null;
}

const CREATING = 'Creating reel…';
const FAILED = "We couldn't create this reel. Please try again.";
const LOOK_EVERY_MS = 4000;

const NO_RESULT = { resultUrl: null, manifest: null, error: null };

const today = (): string => {
  const now = new Date();
  // Months count from 0 in JavaScript, hence the 1; a 7 becomes 07.
  const [day, month] = [now.getDate(), now.getMonth() + 1].map((part) =>
    `${part}`.padStart(2, '0'),
  );
  return `${day}/${month}/${now.getFullYear()}`;
};

/**
 * A job can be done before its film has an address; until then it is followed further.
 */
const isOver = ({ status, resultUrl }: CloudJob): boolean => status === 'done' && !!resultUrl;
const hasFailed = ({ status }: CloudJob): boolean => status === 'error' || status === 'cancelled';

/**
 * Without progress, or at 0, the percentage is left out; 41.6 gives “Creating reel… 42%”.
 */
const describeJob = ({ progress = 0 }: CloudJob): string =>
  progress > 0 ? `${CREATING} ${Math.round(progress)}%` : CREATING;

/** What is being done for the reel; without a line to the service it waits. */
export const progressText = (
  { statusText }: Pick<TemplatesState, 'statusText'>,
  { isSilent }: { isSilent: boolean },
): string => (isSilent ? 'Waiting for a connection…' : statusText);

/** One showing of the reel templates: the one that is selected, and the reel made after it. */
export const createTemplates = () => {
  const state = createStore<TemplatesState>(() => ({
    templates: null,
    selectedId: null,
    hoveredId: null,
    footage: null,
    status: 'idle',
    statusText: CREATING,
    ...NO_RESULT,
  }));
  // Shared by all methods of this store: show sets it, its cleanup clears it, and change and
  // followJob go by it.
  let isShown = true;

  const change = (part: Partial<TemplatesState>): void => {
    if (isShown) state.setState(part);
  };

  /** Null when the screen was left before the job came to its end. */
  const followJob = async (jobId: string): Promise<string | null> => {
    while (isShown) {
      await pause(LOOK_EVERY_MS);
      // Asked again because the screen may have been left during the pause. A lookup that fails
      // counts as no news, so a broken connection delays the reel but does not end it.
      const job = isShown ? await getJob(jobId).catch(() => null) : null;
      if (!job) continue;
      if (isOver(job)) return job.resultUrl ?? null;
      // Ends up in the catch of generate, which puts the message on the card.
      if (hasFailed(job)) throw new Error(sanitizeErrorMessage(job.errorMessage || FAILED));
      change({ statusText: describeJob(job) });
    }
    return null;
  };

  return {
    state,

    /** For as long as the screen is shown; what was begun goes on in the service. */
    show: (): (() => void) => {
      // Set anew at each showing, since React may run an effect, its cleanup and the effect again
      // on the same store.
      isShown = true;
      const load = async () => (await desktopBridge()?.reelsListTemplates()) ?? [];
      void load()
        .catch(() => [])
        .then((templates) => change({ templates }));
      return () => {
        isShown = false;
      };
    },

    hover: (hoveredId: string): void => state.setState({ hoveredId }),
    leave: (id: string): void => {
      // The pointer may already have entered another card; only the card that is still noted as
      // hovered clears the note.
      if (state.getState().hoveredId === id) state.setState({ hoveredId: null });
    },

    /** While a reel is made its card stays selected. */
    select: (selectedId: string): void => {
      const before = state.getState();
      const isSelected = before.selectedId === selectedId;
      // A finished card keeps its film when clicked again. After an error the same card goes back
      // to idle with its footage, while another card starts without any.
      if (before.status === 'creating' || (isSelected && before.resultUrl)) return;
      const footage = isSelected ? before.footage : null;
      state.setState({ ...NO_RESULT, selectedId, footage, status: 'idle' });
    },

    chooseFootage: async (): Promise<void> => {
      // Noted before the dialog opens, so that footage picked for one card does not land on
      // another selected meanwhile.
      const { selectedId } = state.getState();
      const footage = await desktopBridge()?.selectMedia();
      const isChosen = footage && footage.files.length + footage.dirs.length > 0;
      const now = state.getState();
      // A reel may have been begun behind the dialog.
      if (!isChosen || now.selectedId !== selectedId || now.status === 'creating') return;
      change({ footage, status: 'idle', error: null });
    },

    generate: async (): Promise<void> => {
      const { selectedId: templateId, footage, status } = state.getState();
      if (!templateId || !footage || status === 'creating') return;
      // Set before the first await, so a second click finds creating and returns above.
      change({ ...NO_RESULT, status: 'creating', statusText: 'Preparing upload…' });
      const { length: files } = footage.files;
      console.log('[reels] cloud generate starting', templateId, files, footage.dirs.length);
      try {
        const going = uploadAndQueueReel({
          templateId,
          selection: footage,
          projectName: `Reel ${today()}`,
          onPhase: (phase, { done, total }) => {
            if (phase === 'uploading')
              change({ statusText: `Uploading footage ${done}/${total}…` });
            if (phase === 'submitting') change({ statusText: 'Starting cloud analysis…' });
          },
        });
        // noteUpload is given the promise of the upload and hands on its job id, with which the
        // following begins.
        const resultUrl = await followJob(await noteUpload(going));
        // Null means that the screen was left: the status is not touched, and the service goes on
        // with the job.
        if (resultUrl) change({ status: 'ready', resultUrl });
      } catch (error) {
        console.error('[reels] cloud generate failed:', error);
        const reason = errorMessage(error) || FAILED;
        change({ status: 'error', error: reason });
        // An open screen has the error on its card already, and an upload that was broken off on
        // purpose is no failure to tell.
        if (isShown || isAbort(error)) return;
        const message = `The reel was not made: ${reason}`;
        addToast({ message, type: 'error', durationMs: Infinity });
      }
    },
  };
};

export type Templates = ReturnType<typeof createTemplates>;
