/*
 * Draws the row of things to do with a pool's clips, their count, and a notice for clips that are
 * offline. Two ideas of selection meet here: the buttons follow the set of selected clips in the
 * state, while the count and its toggle follow tags, though their text says selected. The
 * components read the pool from context and hand its methods over as bare functions, so those must
 * work without this.
 */
import './pool-actions.css';
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../kit/controls.tsx';
import { Toggle } from '../../../kit/toggle.tsx';
import { counted } from '../../../shared/format.ts';
import { useClips, usePalette, usePool, usePoolState } from './context.ts';
import type { FootagePoolProps } from './props.ts';
import { memberOf } from './sections.ts';

interface CountProps {
  all: number;
  tagged: number;
  taggedOnly: boolean;
  onChange: (taggedOnly: boolean) => void;
}

/** How many clips there are, and whether only tagged ones are shown. These are called selected. */
export const ClipCount = ({ all, tagged, taggedOnly, onChange }: CountProps) => {
  const clips = counted(all, 'clip');
  // The toggle goes away with the last tagged clip, whatever taggedOnly says. With 3 tagged of 12
  // the text starts with "3 selected" and adds the total, unless only the tagged ones are shown.
  if (tagged === 0) return <output>{clips}</output>;
  return (
    <>
      <output>{taggedOnly ? `${tagged} selected` : `${tagged} selected · ${clips}`}</output>
      <Toggle
        label={taggedOnly ? 'Show all clips' : 'Show selected clips only'}
        on={taggedOnly}
        onChange={onChange}
      />
    </>
  );
};

/**
 * Required, so the caller has to settle the defaults of both.
 */
type Props = Required<Pick<FootagePoolProps, 'allowAdd' | 'showSelectionHint'>>;

/** What can be done with the clips, and how many there are. */
export const PoolActions = ({ allowAdd, showSelectionHint }: Props) => {
  const pool = usePool();
  const clips = useClips();
  const hasSelection = usePoolState(({ selected }) => selected.size > 0);
  const taggedOnly = usePoolState((state) => state.taggedOnly);
  // Counted against the current palette, so a change of sections can change the number too.
  const tagged = clips.filter(memberOf(usePalette())).length;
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
      <ClipCount
        all={clips.length}
        tagged={tagged}
        taggedOnly={taggedOnly}
        onChange={(on) => pool.state.setState({ taggedOnly: on })}
      />
    </div>
  );
};

export const OfflineBanner = () => {
  const pool = usePool();
  // Takes the size and not the set, as the notice needs no more than a number.
  const count = usePoolState(({ offline }) => offline.size);
  return <OfflineNotice count={count} onRelink={pool.relinkOfflineClips} />;
};

interface OfflineProps {
  count: number;
  what?: string;
  onRelink: () => Promise<void>;
}

/**
 * Gets all it needs as props, so it can also be used without a pool around it, with another noun
 * in what.
 */
export const OfflineNotice = ({ count, what = 'clip', onRelink }: OfflineProps) => {
  const [isLooking, setIsLooking] = useState(false);
  // Comes after useState because hooks must run on every draw, also when nothing is offline.
  if (count === 0) return null;
  const relink = () => {
    setIsLooking(true);
    // Runs on failure as well as on success, so the button does not stay disabled after a relink
    // that went wrong.
    void onRelink().finally(() => setIsLooking(false));
  };
  return (
    <p className="mp-offline" role="status">
      {counted(count, what)} {count === 1 ? 'is' : 'are'} offline. Connect the drive with the
      original files.
      <button type="button" disabled={isLooking} onClick={relink}>
        {isLooking ? 'Looking for them…' : 'Relink…'}
      </button>
    </p>
  );
};
