import '../drop-zone.css';
import './empty-pool.css';
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { usePool } from './context.ts';
import type { FootagePoolProps } from './props.ts';

type Props = Required<Pick<FootagePoolProps, 'allowAdd' | 'compactDropCopy' | 'compactLayout'>>;

/** Stands where there are no clips yet, and takes them. */
export const EmptyPool = ({ allowAdd, compactDropCopy, compactLayout }: Props) => {
  const pool = usePool();
  const [over, setOver] = useState(false);
  if (!allowAdd)
    return (
      <p className="mp-empty" data-compact={compactLayout}>
        No footage, add files.
      </p>
    );
  return (
    <button
      type="button"
      className={`vel-dropzone mp-dropzone ${over ? 'is-over' : ''}`}
      onClick={() => void pool.browseFootage()}
      onDragOver={(event) => {
        event.preventDefault();
        event.dataTransfer.dropEffect = 'copy';
        setOver(true);
      }}
      onDragLeave={(event) => {
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
      }}
      onDrop={(event) => {
        event.preventDefault();
        event.stopPropagation();
        setOver(false);
        void pool.dropFootage(event.dataTransfer);
      }}
    >
      {!compactDropCopy && <Plus aria-hidden="true" />}
      <strong>Drop your footage</strong>
      <span>
        {compactDropCopy ? 'or click to browse' : 'Drag files or folders here, or click to browse'}
      </span>
      {!compactDropCopy && <small>MP4 · MOV · AVI · MKV</small>}
    </button>
  );
};
