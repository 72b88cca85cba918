import './veloran-board.css';
import { Activity, type ReactNode, useEffect } from 'react';
import { useStore } from 'zustand';
import type { Board } from './board.ts';
import { BoardTools } from './board-tools.tsx';
import { BuildErrorBox } from './build-error.tsx';
import { BoardCanvas } from './canvas/board-canvas.tsx';
import { BoardContext, useBoard } from './context.ts';
import { ExportDock } from './export-dock.tsx';

const NoticeLine = () => {
  const text = useStore(useBoard().notice.text);
  return (
    <p className="vel-boardnotice caps" role="status">
      {text}
    </p>
  );
};

interface Props {
  board: Board;
  visible: boolean;
  /** The film's first round is still being made. */
  concealed: boolean;
  /** A film could not be built: its sections ask for more than there is. */
  onAdjustSections: () => void;
  /** Stands below the film's rounds. */
  roundsNote: ReactNode;
}

const BoardStage = ({ visible, concealed, onAdjustSections, roundsNote }: Omit<Props, 'board'>) => {
  const board = useBoard();

  useEffect(() => {
    if (visible && !concealed) return board.show();
  }, [visible, concealed, board]);

  if (concealed) return null;
  return (
    // Out of sight it follows nothing and draws nothing.
    <Activity mode={visible ? 'visible' : 'hidden'}>
      <section className="vel-boardroot">
        <BoardTools onAdjustSections={onAdjustSections} />
        <BoardCanvas />
        <NoticeLine />
        <BuildErrorBox onAdjustSections={onAdjustSections} />
        <ExportDock roundsNote={roundsNote} />
      </section>
    </Activity>
  );
};

/** The film that was generated, to look at and to change. */
export const VeloranBoard = ({ board, ...props }: Props) => (
  <BoardContext value={board}>
    <BoardStage {...props} />
  </BoardContext>
);
