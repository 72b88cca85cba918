/*
 * Draws Storage as a floating dialog with its sections, cards and foot. StoragePanel looks at
 * whether the host has a window and picks a wrapper; each wrapper gets a place from its own hook
 * and gives it to the same Panel. Panel takes its size, dragging and resizing from that place, and
 * what it selects, says or closes from the board's storage. Key presses bubble up to one handler
 * on the dialog, and clicks on cards to one on the body.
 */
import './storage-panel.css';
import { ListRestart, Maximize2, Minimize2 } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { IconButton } from '../../kit/controls.tsx';
import { FloatingWindow } from '../../kit/floating-window.tsx';
import type { Edge } from '../../kit/monitor/model/viewer-geometry.ts';
import { clickCards } from './card-presses.ts';
import { StorageFoot } from './foot.tsx';
import { type PanelPlace, usePlaceInPage, usePlaceOfWindow } from './panel-place.ts';
import { StorageResults } from './results.tsx';
import { SectionList } from './section-list.tsx';
import type { StorageHost } from './storage-host.ts';
import { useStorage } from './use-storage.ts';

const EDGES: Edge[] = ['n', 'e', 's', 'w', 'ne', 'se', 'sw', 'nw'];

/** Takes the focus while it is open, and gives it back. */
const useFocus = () => {
  // Empty until the panel is mounted, which is why the focus is set from an effect and read
  // through the optional chain.
  const panel = useRef<HTMLElement>(null);
  useEffect(() => {
    // Read before the frame below moves the focus, or there would be nothing to give back.
    const before = document.activeElement;
    // The panel is laid out for it, which is not to be waited for where it is drawn.
    const request = requestAnimationFrame(() => panel.current?.focus({ preventScroll: true }));
    return () => {
      // A panel that is gone before its first frame must not take the focus any more.
      cancelAnimationFrame(request);
      // The element may have left the page in the meantime, and the focus would then go nowhere.
      if (before instanceof HTMLElement && before.isConnected)
        before.focus({ preventScroll: true });
    };
  }, []);
  return panel;
};

const Panel = ({ place }: { place: PanelPlace }) => {
  const storage = useStorage();
  const isExtracting = useStore(storage.state, (state) => state.isExtracting);
  // Without a rect the panel gets no inline style, only the class is-native-storage.
  const { rect, isEnlarged, toggle, grab, pull, pullByKey } = place;
  const press = (event: KeyboardEvent) => {
    const isAll = event.key === 'a' && (event.metaKey || event.ctrlKey) && !event.altKey;
    // A menu that is open is closed first.
    if ((event.target as Element).closest('[popover]')) return;
    // Other keys go on to whatever else listens, as does a key that something inside the panel has
    // already handled.
    if (event.defaultPrevented || (event.key !== 'Escape' && !isAll)) return;
    event.preventDefault();
    event.stopPropagation();
    if (!isAll) return storage.close();
    // Clips that are not free are left out: flatMap drops the empty array and keeps an id whole,
    // so items a, b, c with b taken give a and c.
    storage.select(storage.shown().items.flatMap(({ id, isFree }) => (isFree ? id : [])));
  };
  return (
    <FloatingWindow
      ref={useFocus()}
      title="Storage"
      role="dialog"
      aria-modal={false}
      tabIndex={-1}
      className={`vel-broll-simple ${isEnlarged ? 'is-expanded' : ''} ${rect ? '' : 'is-native-storage'}`}
      style={rect ?? undefined}
      onKeyDown={press}
      onPointerDownCapture={() => storage.say('')}
      onClose={storage.close}
      onGrab={grab}
      actions={
        <>
          <IconButton
            label="Restore original order"
            size="small"
            disabled={isExtracting}
            onClick={storage.restoreOrder}
          >
            <ListRestart aria-hidden="true" />
          </IconButton>
          <IconButton label={isEnlarged ? 'Restore size' : 'Enlarge'} size="small" onClick={toggle}>
            {isEnlarged ? <Minimize2 aria-hidden="true" /> : <Maximize2 aria-hidden="true" />}
          </IconButton>
        </>
      }
    >
      {/* biome-ignore lint/a11y: its cards are buttons */}
      <div className="vel-storagebody" onClick={(event) => clickCards(storage, event)}>
        <SectionList />
        <StorageResults />
      </div>
      <StorageFoot />
      {!isEnlarged &&
        EDGES.map((edge) => (
          <button
            key={edge}
            type="button"
            className={`vel-storage-resize edge-${edge}`}
            title="Drag to resize"
            aria-label={`Resize Storage ${edge}`}
            onPointerDown={(event) => event.button === 0 && pull(edge, event)}
            onKeyDown={(event) => pullByKey(edge, event)}
          />
        ))}
    </FloatingWindow>
  );
};

/**
 * The two wrappers exist because each place has its own hook, and hooks may not be called
 * conditionally inside one component.
 */
const PanelInPage = () => <Panel place={usePlaceInPage()} />;

const PanelInWindow = ({ host }: { host: StorageHost }) => <Panel place={usePlaceOfWindow(host)} />;

/** Every moment that is not in the film, to pick from. */
export const StoragePanel = ({ host }: { host: StorageHost }) =>
  host.window ? <PanelInWindow host={host} /> : <PanelInPage />;
