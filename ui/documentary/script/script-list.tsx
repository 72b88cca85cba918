/*
 * Draws the listed clips as cards, marking those whose id is in the script state's `selected` and
 * those with an entry in `edits`, and hands its list element to the drag through a shared ref.
 */
import { useStore } from 'zustand';
import { ClipCard } from './clip-card.tsx';
import type { Script } from './script.ts';

/** The clips in the film's order. */
export const ScriptList = ({ script }: { script: Script }) => {
  const { list } = useStore(script.lists);
  const selected = useStore(script.state, (state) => state.selected);
  // Only the presence of a key is tested below, so an entry with an empty value would still mark
  // its clip.
  const edits = useStore(script.state, (state) => state.edits);
  return (
    <>
      <p className="doc-listhead">
        <b>Script · {list.length}</b>
        {list.length > 0 && 'Select to include. Drag to reorder.'}
      </p>
      <div
        className="doc-list"
        ref={(element) => {
          script.drag.list.current = element;
        }}
      >
        {list.length === 0 && <p>Drag clips here</p>}
        {list.map((clip) => (
          <ClipCard
            key={clip.id}
            script={script}
            clip={clip}
            isSelected={selected.includes(clip.id)}
            isEdited={clip.id in edits}
          />
        ))}
      </div>
    </>
  );
};
