import './veloran-board.css';
import { Activity, useEffect } from 'react';
import { useStore } from 'zustand';
import { useFilm } from '../veloran/flow/context.ts';
import { isFirstRoundPending } from '../veloran/run/first-round.ts';
import { BoardTools } from './board-tools.tsx';
import { BuildErrorBox } from './build-error.tsx';
import { BoardCanvas } from './canvas/board-canvas.tsx';
import { ExportDock } from './export-dock.tsx';
import { useBoard } from './use-board.ts';

const NoticeLine = () => {
  const text = useStore(useBoard().notice.text);
  return (
    <p className="vel-boardnotice caps" role="status">
      {text}
    </p>
  );
};

/** The film that was generated, to look at and to change. */
export const VeloranBoard = ({ visible }: { visible: boolean }) => {
  const board = useBoard();
  const isConcealed = useFilm(isFirstRoundPending);

  useEffect(() => {
    if (visible && !isConcealed) return board.show();
  }, [visible, isConcealed, board]);

  if (isConcealed) return null;
  return (
    // Out of sight it follows nothing and draws nothing.
    <Activity mode={visible ? 'visible' : 'hidden'}>
      <section className="vel-boardroot">
        <BoardTools />
        <BoardCanvas />
        <NoticeLine />
        <BuildErrorBox />
        <ExportDock />
      </section>
    </Activity>
  );
};
