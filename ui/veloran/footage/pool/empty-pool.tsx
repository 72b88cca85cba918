/*
 * Shows what a pool without clips offers: a single button that opens the file choice on a click
 * and takes files dropped on it, or a plain line of text where adding is not allowed.
 * `DropFootage` knows no pool and only calls back; `EmptyPool` connects it to the pool's browse
 * and drop methods.
 */
import '../drop-zone.css';
import './empty-pool.css';
import { Plus } from 'lucide-react';
import { useFileDrop } from '../../../kit/use-file-drop.ts';
import { usePool } from './context.ts';
import type { FootagePoolProps } from './props.ts';

interface DropProps {
  compact?: boolean;
  onBrowse: () => void;
  onDrop: (drop: DataTransfer) => void;
}

/** Takes the first footage of a pool. */
export const DropFootage = ({ compact = false, onBrowse, onDrop }: DropProps) => {
  // `zone` is spread over the button itself, so the area that takes the drop is the one that can
  // be clicked.
  const { isOver, zone } = useFileDrop({ onDrop });
  return (
    <button
      type="button"
      className={`vel-dropzone mp-dropzone ${isOver ? 'is-over' : ''}`}
      onClick={onBrowse}
      {...zone}
    >
      {!compact && <Plus aria-hidden="true" />}
      <strong>Drop your footage</strong>
      <span>
        {compact ? 'or click to browse' : 'Drag files or folders here, or click to browse'}
      </span>
      {!compact && <small>MP4 · MOV · AVI · MKV</small>}
    </button>
  );
};

type Props = Required<Pick<FootagePoolProps, 'allowAdd' | 'compactDropCopy' | 'compactLayout'>>;

/** Stands where there are no clips yet, and takes them. */
export const EmptyPool = ({ allowAdd, compactDropCopy, compactLayout }: Props) => {
  const pool = usePool();
  if (!allowAdd)
    return (
      <p className="mp-empty" data-compact={compactLayout}>
        No footage, add files.
      </p>
    );
  return (
    <DropFootage
      compact={compactDropCopy}
      onBrowse={() => void pool.browseFootage()}
      onDrop={(drop) => void pool.dropFootage(drop)}
    />
  );
};
