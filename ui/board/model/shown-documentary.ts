import type { DocumentaryEdit } from '../../../common/films/documentary.ts';
import type { FlowState } from '../../../common/films/flow.ts';
import { documentaryEditFromDraft } from '../../documentary/model/edit.ts';

/** Its place among the sections of the board. */
export const DOCUMENTARY = '__documentary';

/** As it was changed on the board, else as the round has it whose edits are shown. */
export const shownDocumentary = (
  { documentaryEdit, activeRoundPath }: FlowState['boardEdits'],
  drafts: FlowState['drafts'],
): DocumentaryEdit | null => {
  const round = drafts.find(({ moviePath }) => moviePath === activeRoundPath) ?? drafts.at(-1);
  return documentaryEdit ?? documentaryEditFromDraft(round?.documentary);
};

const PREFIX = 'docu:';

/** By which the board knows one of its items among its shots. */
export const documentaryName = (id: string): string => PREFIX + id;

/** Null for what is no item of it. */
export const documentaryItemNamed = (name: string | null): string | null =>
  name?.startsWith(PREFIX) ? name.slice(PREFIX.length) : null;
