import './pool-actions.css';
import { Plus } from 'lucide-react';
import { Button } from '../../../kit/controls.tsx';
import { Toggle } from '../../../kit/toggle.tsx';
import { useClips, usePalette, usePool, usePoolState } from './context.ts';
import type { FootagePoolProps } from './props.ts';
import { memberOf } from './sections.ts';

type Props = Required<Pick<FootagePoolProps, 'allowAdd' | 'showSelectionHint'>>;

/** What can be done with the clips, and how many there are. Tagged clips are called selected. */
export const PoolActions = ({ allowAdd, showSelectionHint }: Props) => {
  const pool = usePool();
  const clips = useClips();
  const hasSelection = usePoolState(({ selected }) => selected.size > 0);
  const taggedOnly = usePoolState((state) => state.taggedOnly);
  const tagged = clips.filter(memberOf(usePalette())).length;
  const all = `${clips.length} clips`;
  const counts = taggedOnly ? `${tagged} selected` : `${tagged} selected · ${all}`;
  return (
    <div className="mp-actions">
      <p>{showSelectionHint && 'Select your best shots for faster & better results'}</p>
      {allowAdd && (
        <Button kind="quiet" size="small" onClick={() => void pool.browseFootage()}>
          <Plus aria-hidden="true" />
          Add
        </Button>
      )}
      <Button
        kind="quiet"
        size="small"
        title="Remove selected clips from this chapter"
        disabled={!hasSelection}
        onClick={pool.removeSelected}
      >
        Remove
      </Button>
      {tagged > 0 && (
        <Button
          kind="quiet"
          size="small"
          title={
            hasSelection ? 'Remove tags from the selected clips' : 'Remove all tags from all clips'
          }
          onClick={pool.clearTags}
        >
          {hasSelection ? 'Clear selected' : 'Clear all'}
        </Button>
      )}
      <output>{tagged > 0 ? counts : all}</output>
      {tagged > 0 && (
        <Toggle
          label={taggedOnly ? 'Show all clips' : 'Show selected clips only'}
          on={taggedOnly}
          onChange={(on) => pool.state.setState({ taggedOnly: on })}
        />
      )}
    </div>
  );
};

export const OfflineBanner = () => {
  const pool = usePool();
  const count = usePoolState(({ offline }) => offline.size);
  return <OfflineNotice count={count} onRelink={() => void pool.relinkOfflineClips()} />;
};

interface OfflineProps {
  count: number;
  onRelink: () => void;
}

export const OfflineNotice = ({ count, onRelink }: OfflineProps) => {
  if (count === 0) return null;
  return (
    <p className="mp-offline" role="status">
      {count === 1 ? '1 clip is offline. ' : `${count} clips are offline. `}
      Connect the drive with the original files.
      <button type="button" onClick={onRelink}>
        Relink…
      </button>
    </p>
  );
};
