import type { BoardEdits } from './board-edits.ts';

/** The edits of one round, without those of the others. */
export const workspaceSnapshot = ({
  roundWorkspaces: _others,
  activeRoundPath: _active,
  beforeFitting: _before,
  ...workspace
}: BoardEdits): BoardEdits => workspace;
