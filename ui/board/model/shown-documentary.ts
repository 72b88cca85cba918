import type { DocumentaryEdit } from '../../../common/films/documentary.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import { documentaryEditFromDraft } from '../../documentary/model/edit.ts';
import { mergeDocumentaryPlan } from '../../documentary/model/merge-plan.ts';
import { activeRound } from '../../film/model/active-round.ts';
import { writtenPlan } from '../../film/model/round-speech.ts';
import { memoLast } from '../../shared/memo-last.ts';

/** Its place among the sections of the board. */
export const DOCUMENTARY = '__documentary';

/** Each edit of the board asks for it: speech that stays the same is not drawn again. */
const withScript = memoLast(mergeDocumentaryPlan);
const planOf = memoLast(writtenPlan);

/**
 * As it was changed on the board, else as the round has it whose edits are shown; what was chosen in the
 * script since is what the next round opens with.
 */
export const shownDocumentary = (
  edits: FlowState['boardEdits'],
  drafts: FlowState['drafts'],
): DocumentaryEdit | null => {
  const { documentaryEdit, roundSpeech } = edits;
  const edit = documentaryEdit ?? documentaryEditFromDraft(activeRound(edits, drafts)?.documentary);
  if (!edit || !roundSpeech) return edit;
  return roundSpeech.types.length > 0 ? withScript(edit, planOf(roundSpeech)) : null;
};

const PREFIX = 'docu:';

/** By which the board knows one of its items among its shots. */
export const documentaryName = (id: string): string => PREFIX + id;

/** Null for what is no item of it. */
export const documentaryItemNamed = (name: string | null): string | null =>
  name?.startsWith(PREFIX) ? name.slice(PREFIX.length) : null;
