import { type DragEvent, useState } from 'react';

interface Options {
  /** Which files it takes; all if absent. */
  takes?: (dragged: DataTransfer) => boolean;
  onDrop: (dropped: DataTransfer) => void;
}

interface FileDrop {
  /** Files that it takes are above it, or above one of its parts. */
  isOver: boolean;
  /** Files are above it that it does not take. */
  isRefused: boolean;
  /** The element's handlers. */
  zone: Record<'onDragOver' | 'onDragLeave' | 'onDrop', (event: DragEvent) => void>;
}

/** Lets files be dropped onto an element. Of those that lie in each other the innermost takes them. */
export const useFileDrop = ({ takes = () => true, onDrop }: Options): FileDrop => {
  const [over, setOver] = useState<'taken' | 'refused' | null>(null);
  const claim = (event: DragEvent): boolean => {
    if (!event.dataTransfer.types.includes('Files')) return false;
    event.preventDefault();
    event.stopPropagation();
    return true;
  };
  return {
    isOver: over === 'taken',
    isRefused: over === 'refused',
    zone: {
      onDragOver: (event) => {
        if (!claim(event)) return;
        const isTaken = takes(event.dataTransfer);
        event.dataTransfer.dropEffect = isTaken ? 'copy' : 'none';
        setOver(isTaken ? 'taken' : 'refused');
      },
      onDragLeave: ({ currentTarget, relatedTarget }) => {
        if (!currentTarget.contains(relatedTarget as Node | null)) setOver(null);
      },
      onDrop: (event) => {
        if (!claim(event)) return;
        setOver(null);
        if (takes(event.dataTransfer)) onDrop(event.dataTransfer);
      },
    },
  };
};
