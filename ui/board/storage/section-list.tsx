/*
 * Lists the project's sections as buttons and, when both files and clips exist, a button that
 * switches between the two views. A click calls the storage, and the pressed look comes back
 * through `useShownStorage`. Each section button carries its id in a data attribute, which names
 * it as a target.
 */
import { MoveLeft, MoveRight } from 'lucide-react';
import { useStore } from 'zustand';
import { sectionDisplayLabel } from '../../film/model/sections.ts';
import { IconButton } from '../../kit/controls.tsx';
import { softenColor } from '../../kit/soften-color.ts';
import { useShownStorage, useStorage } from './use-storage.ts';

/** Chooses whose clips are shown; clips can be dropped on it. */
export const SectionList = () => {
  const storage = useStorage();
  // `current` has to be the same object as the one in `sections`: the pressed state compares by
  // identity, so an equal copy would leave every section unpressed.
  const { hasClips, hasBoth, sections, current } = useShownStorage();
  // Blocks only the switch of views; sections can still be chosen during an extraction.
  const isExtracting = useStore(storage.state, (state) => state.isExtracting);
  const Way = hasClips ? MoveLeft : MoveRight;
  return (
    <nav aria-label="Project sections">
      <div>
        <span>Sections</span>
        {hasBoth && (
          <IconButton
            label={hasClips ? 'Back to files' : 'Return to B-roll'}
            size="small"
            disabled={isExtracting}
            onClick={storage.switchView}
          >
            <Way aria-hidden="true" />
          </IconButton>
        )}
      </div>
      {sections.map(({ cluster, count }) => (
        <button
          key={cluster.id}
          type="button"
          className="vel-broll-section"
          data-storage-section-target={cluster.id}
          aria-pressed={cluster === current}
          style={{ '--section-color': softenColor(cluster.color) } as object}
          onClick={() => storage.showSection(cluster.id)}
        >
          <i />
          <span>{sectionDisplayLabel(cluster)}</span>
          <small>{count || ''}</small>
        </button>
      ))}
    </nav>
  );
};
