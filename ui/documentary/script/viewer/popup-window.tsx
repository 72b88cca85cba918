/*
 * Shows part of the editor in a separate browser window, with a frame that can be dragged,
 * enlarged and restored. The panel finds its window through its own element, because the code runs
 * in the page that opened it and the global window is that page's. The close button and Escape
 * close that window, and the parent's onClose is handed on as the callback for a closed window. If
 * the window fails to open, a notice takes over and its button calls onClose directly.
 */
import './popup-window.css';
import { Maximize2, Minimize2 } from 'lucide-react';
import {
  type PointerEvent,
  type ReactNode,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import { ChildWindow } from '../../../kit/child-window/child-window.tsx';
import { IconButton } from '../../../kit/controls.tsx';
import { FloatingWindow } from '../../../kit/floating-window.tsx';
import { followPointer } from '../../../kit/follow-pointer.ts';
import { Notice } from '../../../kit/notice.tsx';

interface Props {
  open: boolean;
  kind: 'clips' | 'request';
  title: string;
  /** The user closed it. */
  onClose(): void;
  /** Keys that are pressed in the window, also after what had the focus is gone. */
  onKeyDown?(event: KeyboardEvent): void;
  children: ReactNode;
}

const SIZE = 360;
/**
 * Lower bound for the height of the enlarged window on a very low screen; its width never goes
 * below SIZE.
 */
const LEAST_HEIGHT = 260;
/** Of the screen, beside an enlarged window. */
const BESIDE = 80;
const LAUNCHERS = '[aria-label="Speech editing"]';

/** Just above the buttons that open it. */
const firstArea = () => {
  // The buttons are looked up in the opening page, and their place there is added to that page's
  // place on the screen. With the page at 0 and the bar at 800, the top is 800 - 360 - 8 = 432.
  // Without the bar, fixed offsets near the lower left corner stand in.
  const bar = document.querySelector(LAUNCHERS)?.getBoundingClientRect();
  return {
    left: Math.round(window.screenX + (bar?.left ?? 12)),
    top: Math.round(window.screenY + (bar?.top ?? innerHeight - 48) - SIZE - 8),
    width: SIZE,
    height: SIZE,
  };
};

const Panel = ({ title, onKeyDown, children }: Pick<Props, 'title' | 'onKeyDown' | 'children'>) => {
  const panel = useRef<HTMLElement>(null);
  /** Null while it has the size that its user gave it. */
  const [before, setBefore] = useState<DOMRect | null>(null);
  // Read at the time of use, since the ref is empty until the panel is mounted.
  const view = () => panel.current?.ownerDocument.defaultView as Window;
  // An effect event sees the latest onKeyDown, so the listener below can stay in place for as long
  // as the panel does. The caller's handler runs first: by preventing the default of Escape it
  // keeps the window open.
  const hear = useEffectEvent((event: KeyboardEvent) => {
    onKeyDown?.(event);
    if (event.key === 'Escape' && !event.defaultPrevented) view().close();
  });
  useEffect(() => {
    const listening = new AbortController();
    const { signal } = listening;
    const page = panel.current?.ownerDocument;
    page?.addEventListener('keydown', (event) => hear(event), { signal });
    return () => listening.abort();
  }, []);

  const toggle = () => {
    const { screenX, screenY, outerWidth, outerHeight, screen } = view();
    if (before) {
      view().resizeTo(before.width, before.height);
      view().moveTo(before.x, before.y);
      return setBefore(null);
    }
    // The outer size is kept, because resizeTo also takes outer measures. On a screen with 1920 by
    // 1040 available, the window becomes 1840 by 960, and restoring uses this rectangle for both
    // size and place.
    setBefore(new DOMRect(screenX, screenY, outerWidth, outerHeight));
    view().resizeTo(
      Math.max(SIZE, screen.availWidth - BESIDE),
      Math.max(LEAST_HEIGHT, screen.availHeight - BESIDE),
    );
  };
  const grab = (press: PointerEvent<HTMLElement>) => {
    const own = view();
    // The distance from the window's corner to the pointer stays fixed during the drag. Pressed at
    // 500 with the window at 420, it is 80, so a pointer at 600 puts the window at 520.
    const held = { x: press.screenX - own.screenX, y: press.screenY - own.screenY };
    const follow = ({ screenX, screenY }: globalThis.PointerEvent) =>
      own.moveTo(screenX - held.x, screenY - held.y);
    followPointer(press, { move: follow, drop: follow });
  };
  return (
    <FloatingWindow
      ref={panel}
      title={title}
      role="dialog"
      data-theme="light"
      className="doc-window"
      onClose={() => view().close()}
      onGrab={grab}
      actions={
        <IconButton label={before ? 'Restore size' : 'Enlarge'} size="small" onClick={toggle}>
          {before ? <Minimize2 aria-hidden="true" /> : <Maximize2 aria-hidden="true" />}
        </IconButton>
      }
    >
      <div className="doc-window-body">{children}</div>
    </FloatingWindow>
  );
};

const OpenWindow = ({ kind, title, onClose, ...panel }: Omit<Props, 'open'>) => {
  const [hasFailed, setFailed] = useState(false);
  return (
    <>
      {hasFailed && (
        <div className="doc-refused">
          <Notice>
            Reopen Tovix to use the editing window.{' '}
            <button type="button" onClick={onClose}>
              Close
            </button>
          </Notice>
        </div>
      )}
      <ChildWindow
        name={`tovix-${kind}`}
        title={title}
        area={firstArea}
        marks={{ documentaryWindow: kind }}
        onFailed={() => setFailed(true)}
        onClosed={onClose}
      >
        <Panel title={title} {...panel} />
      </ChildWindow>
    </>
  );
};

/** Part of the script editor in a window of its own; closing it loses nothing. */
export const DocumentaryPopupWindow = ({ open, ...content }: Props) =>
  open && <OpenWindow key={content.kind} {...content} />;
