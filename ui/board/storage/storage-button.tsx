/*
 * Draws the dock button that opens and closes Storage and takes files dropped on it. Opening
 * starts an effect that provides a host, and the panel is rendered through a portal into that
 * host's container once it exists. Closing runs the effect's cleanup.
 */
import { type DragEvent, useEffect, useRef, useState } from 'react';
import { createPortal } from 'react-dom';
import { useStore } from 'zustand';
import { DockButton } from '../../kit/dock.tsx';
import { droppedFilePath } from '../../media/dropped-files.ts';
import { useBoard } from '../context.ts';
import { openStorageHost } from './storage-host.ts';
import { StoragePanel } from './storage-panel.tsx';

/**
 * The types can be read during a drag, whereas the files themselves are only readable on the drop.
 */
const hasFiles = ({ dataTransfer }: DragEvent): boolean => dataTransfer.types.includes('Files');

/** Opens Storage; footage from the desktop that is dropped on it is shown there. */
export const StorageButton = () => {
  const { storage, canvas } = useBoard();
  const isOpen = useStore(storage.state, (state) => state.isOpen);
  const host = useStore(storage.host);
  const [isReceiving, setReceiving] = useState(false);
  /** The pointer enters and leaves its children too. */
  const entered = useRef(0);

  useEffect(() => {
    if (!isOpen) return;
    // `true` replaces the whole state; by default zustand would merge `next` into the earlier
    // host.
    const show = (next: typeof host) => storage.host.setState(next, true);
    return openStorageHost({ canvas, show, onClosed: storage.close });
  }, [isOpen, storage, canvas]);

  const take = (event: DragEvent, act: () => void) => {
    if (!hasFiles(event)) return;
    // Without this the browser would not accept the drop here. Drags without files have already
    // returned.
    event.preventDefault();
    event.stopPropagation();
    act();
  };
  // Entering the button and then its child counts 1, 2; the leave that follows gives 1, so the
  // receiving look does not flicker.
  const count = (change: number) => {
    entered.current = Math.max(0, entered.current + change);
    setReceiving(entered.current > 0);
  };
  return (
    <>
      <DockButton
        open={isOpen}
        className={`vel-broll-machine ${isReceiving ? 'is-receiving' : 'is-idle'}`}
        title="Click to toggle"
        onClick={() => (isOpen ? storage.close() : storage.open())}
        onDragEnter={(event) => take(event, () => count(1))}
        onDragOver={(event) =>
          take(event, () => {
            event.dataTransfer.dropEffect = 'copy';
          })
        }
        onDragLeave={(event) => take(event, () => count(-1))}
        onDrop={(event) =>
          take(event, () => {
            // A drop sends no leave event, so the count is taken back to 0 by hand.
            count(-entered.current);
            const paths = Array.from(event.dataTransfer.files, (file) => droppedFilePath(file));
            // Files without a path are left out, and if none remains Storage is not opened.
            const known = paths.filter(Boolean);
            if (known.length > 0) storage.open(known);
          })
        }
      >
        {isReceiving ? 'Drop footage' : 'Storage'}
      </DockButton>
      {isOpen && host && createPortal(<StoragePanel host={host} />, host.container)}
    </>
  );
};
