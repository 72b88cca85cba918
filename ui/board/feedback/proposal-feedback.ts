import type { BoardEdits } from '../../../common/films/board-edits.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import type { RoundPick } from '../../../common/films/rounds.ts';
import type { FeedbackQueue } from '../../film/queues/feedback-queue.ts';
import type { FilmStore } from '../../film/saving.ts';
import { buildBoardFeedback } from '../model/board-feedback.ts';

/** Tells the service what the editor made of its proposal. */
export interface ProposalFeedback {
  /** How often the edits have changed since the film was opened, or proposed. */
  revision(): number;
  /** A film was built of these cuts. */
  accept(picks: RoundPick[], boardEdits: BoardEdits): void;
  /** Keeps at once what the pause after the last edit holds back. */
  flush(): void;
  /** Sends drafts while the board is edited, until the returned function is called. */
  follow(): () => void;
}

/** After the last edit. */
const PAUSE_MS = 900;

const TOLD = ['boardEdits', 'cloudJobId', 'projectId', 'review', 'sections'] as const;

const isEdited = ({ boardEdits }: FlowState): boolean => {
  const { added, removed, excluded, order, moved } = boardEdits;
  return [added, removed, excluded, order, moved].some(
    (members) => Object.keys(members ?? {}).length > 0,
  );
};

export const createProposalFeedback = (film: FilmStore, queue: FeedbackQueue): ProposalFeedback => {
  let wasEdited = isEdited(film.getState());
  let revision = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const keep = (
    built: { picks: RoundPick[]; at: number } | null = null,
    edits = film.getState().boardEdits,
  ) => {
    const { review, cloudJobId, sections, projectId } = film.getState();
    if (!review || !cloudJobId) return null;
    const parts = { review, sections, projectId, revision, built };
    const payload = buildBoardFeedback({ ...parts, boardEdits: edits });
    const id = queue.queuePendingFeedback(cloudJobId, payload);
    return { id, jobId: cloudJobId, payload };
  };

  const send = (entry: ReturnType<typeof keep>, failure: string): void => {
    if (entry) queue.sendPendingFeedback(entry).catch((error) => console.warn(failure, error));
  };

  const sendDraft = (): void => {
    timer = undefined;
    send(keep(), '[veloran] board feedback save failed');
  };

  const sendSoon = (): void => {
    clearTimeout(timer);
    timer = wasEdited ? setTimeout(sendDraft, PAUSE_MS) : undefined;
  };

  const flush = (): void => {
    if (timer === undefined) return;
    clearTimeout(timer);
    timer = undefined;
    keep();
  };

  return {
    revision: () => revision,
    flush,
    accept: (picks, edits) => {
      wasEdited = true;
      send(keep({ picks, at: Date.now() }, edits), '[veloran] accepted board feedback save failed');
    },
    follow: () => {
      sendSoon();
      const stop = film.subscribe((now, before) => {
        if (TOLD.every((member) => now[member] === before[member])) return;
        if (!now.cloudJobId && before.cloudJobId) {
          // Another film is made: nothing of it is edited yet.
          wasEdited = false;
          revision = 0;
        } else if (now.boardEdits !== before.boardEdits) {
          wasEdited = true;
          revision += 1;
        }
        sendSoon();
      });
      return () => {
        stop();
        flush();
      };
    },
  };
};
