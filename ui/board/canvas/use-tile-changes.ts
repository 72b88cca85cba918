import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { DROP_MS } from '../clips.ts';
import { useBoard } from '../context.ts';
import { animateRoundTileChanges, animateTransfer, transferRects } from './animate-tiles.ts';
import { filmTileRects } from './film-tile-rects.ts';

/** Shows what changes when clips are moved, or another round comes onto the board. */
export const useTileChanges = (canvas: RefObject<HTMLElement | null>) => {
  const { film, clips } = useBoard();
  const animate = useRef<(() => void) | null>(null);
  useEffect(
    () =>
      film.subscribe(({ boardEdits: now }, { boardEdits: last }) => {
        const isSpoken = now.documentaryEdit !== last.documentaryEdit;
        const isMoved = now.order !== last.order || now.activeRoundPath !== last.activeRoundPath;
        const root = canvas.current;
        // The tiles still stand where they stood; what follows the first change belongs to it.
        if (!root || !(isMoved || isSpoken) || animate.current) return;
        const ms = isMoved ? clips.slideMs() : DROP_MS;
        if (ms === null) {
          const before = filmTileRects(root);
          animate.current = () => animateRoundTileChanges(root, before);
        } else {
          const before = transferRects(root);
          animate.current = () => animateTransfer(root, before, ms);
        }
      }),
    [film, clips, canvas],
  );
  useLayoutEffect(() => {
    animate.current?.();
    animate.current = null;
  });
};
