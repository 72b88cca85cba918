/*
 * Draws the foot of Storage: how many clips or files are chosen, the last message, and one button,
 * Replace when clips are shown and Extract when files are. The shown selection and the store's
 * `lasso`, `message` and `isExtracting` drive it. Both buttons are disabled during an extraction
 * or without a selection.
 */
import { useRef } from 'react';
import { useStore } from 'zustand';
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import { Button } from '../../kit/controls.tsx';
import { shake } from '../canvas/animate-tiles.ts';
import { useShownStorage, useStorage } from './use-storage.ts';

/** What is chosen, what was said, and what can be done with it. */
export const StorageFoot = () => {
  const storage = useStorage();
  const { hasClips, selected, selectedIn } = useShownStorage();
  const { lasso, message, isExtracting } = useStore(storage.state);
  const foot = useRef<HTMLElement>(null);
  // While a lasso is drawn, its set is counted in place of the selection: 5 held over 2 selected
  // reads 5. The buttons still go by `selected`, which the lasso has not changed yet.
  const { size } = lasso ?? selected;
  const replace = () => {
    // A false result means nothing was replaced, so the selected cards beside this footer shake.
    if (storage.replace()) return;
    const panel = foot.current?.parentElement;
    for (const card of panel?.querySelectorAll<HTMLElement>('.vel-broll-source.is-selected') ?? [])
      shake(card);
  };
  return (
    <footer ref={foot} className="vel-storagefoot">
      <p role="status">
        <span>
          <b>{size}</b> {hasClips ? 'clip' : 'file'}
          {size !== 1 && 's'} selected
          {!lasso &&
            selectedIn.length > 0 &&
            ` in ${selectedIn.map(sectionDisplayLabel).join(', ')}`}
        </span>
        {(message || isExtracting) && <span>{message || 'Preparing…'}</span>}
      </p>
      {hasClips ? (
        <Button
          kind="primary"
          size="small"
          title="Put the selected clip in place of the marked shot"
          disabled={isExtracting || selected.size === 0}
          onClick={replace}
        >
          Replace
        </Button>
      ) : (
        <Button
          kind="primary"
          size="small"
          disabled={isExtracting || selected.size === 0}
          onClick={() => void storage.extract()}
        >
          Extract
        </Button>
      )}
    </footer>
  );
};
