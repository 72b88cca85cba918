import './storage-panel.css';
import { ListRestart, Maximize2, Minimize2, MoveLeft, MoveRight } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { Button, IconButton } from '../../kit/controls.tsx';
import { FloatingWindow } from '../../kit/floating-window.tsx';
import { softenColor } from '../../kit/soften-color.ts';
import { sectionDisplayLabel } from '../../veloran/model/sections.ts';
import { shake } from '../canvas/animate-tiles.ts';
import type { Edge } from '../model/viewer-geometry.ts';
import { clickCards } from './card-presses.ts';
import { type PanelPlace, usePlaceInPage, usePlaceOfWindow } from './panel-place.ts';
import { StorageResults } from './results.tsx';
import type { StorageHost } from './storage-host.ts';
import { useShownStorage, useStorage } from './use-storage.ts';

const EDGES: Edge[] = ['n', 'e', 's', 'w', 'ne', 'se', 'sw', 'nw'];

const Sections = () => {
  const storage = useStorage();
  const { hasClips, hasBoth, sections, current } = useShownStorage();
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

const Foot = () => {
  const storage = useStorage();
  const { hasClips, selected } = useShownStorage();
  const { lasso, message, isExtracting } = useStore(storage.state);
  const foot = useRef<HTMLElement>(null);
  const { size } = lasso ?? selected;
  const replace = () => {
    if (storage.replace()) return;
    const panel = foot.current?.parentElement;
    for (const card of panel?.querySelectorAll<HTMLElement>('.vel-broll-source.is-selected') ?? [])
      shake(card);
  };
  return (
    <footer ref={foot} className="vel-storagefoot">
      <p role="status">
        <span>
          <b>{size}</b> {hasClips ? 'clips' : 'files'} selected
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

/** Takes the focus while it is open, and gives it back. */
const useFocus = () => {
  const panel = useRef<HTMLElement>(null);
  useEffect(() => {
    const before = document.activeElement;
    // The panel is laid out for it, which is not to be waited for where it is drawn.
    const request = requestAnimationFrame(() => panel.current?.focus({ preventScroll: true }));
    return () => {
      cancelAnimationFrame(request);
      if (before instanceof HTMLElement && before.isConnected)
        before.focus({ preventScroll: true });
    };
  }, []);
  return panel;
};

const Panel = ({ place }: { place: PanelPlace }) => {
  const storage = useStorage();
  const isExtracting = useStore(storage.state, (state) => state.isExtracting);
  const { rect, isEnlarged, toggle, grab, pull, pullByKey } = place;
  const press = (event: KeyboardEvent) => {
    const isAll = event.key === 'a' && (event.metaKey || event.ctrlKey) && !event.altKey;
    // A menu that is open is closed first.
    if ((event.target as Element).closest('[popover]')) return;
    if (event.defaultPrevented || (event.key !== 'Escape' && !isAll)) return;
    event.preventDefault();
    event.stopPropagation();
    if (!isAll) return storage.close();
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
      onGrab={(event) => {
        if (event.button === 0 && !(event.target as Element).closest('button')) grab(event);
      }}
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
        <Sections />
        <StorageResults />
      </div>
      <Foot />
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

const PanelInPage = () => <Panel place={usePlaceInPage()} />;

const PanelInWindow = ({ host }: { host: StorageHost }) => <Panel place={usePlaceOfWindow(host)} />;

/** Every moment that is not in the film, to pick from. */
export const StoragePanel = ({ host }: { host: StorageHost }) =>
  host.window ? <PanelInWindow host={host} /> : <PanelInPage />;
