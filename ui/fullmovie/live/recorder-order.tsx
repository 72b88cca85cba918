/*
 * Draws a numbered list of sound files that can be dragged, moved by key, removed or previewed.
 * While a drag lasts, the list shows a draft order of its own and leaves the parent's `files`
 * alone; the parent hears of the new order when the drag ends. Moves by key and removals go to the
 * parent straight away. Double-click and key share one preview path, which a finished drag holds
 * back for a moment.
 */
import { type KeyboardEvent, type MouseEvent, useRef, useState } from 'react';
import { desktopBridge } from '../../bridge.ts';
import { keepFocus } from '../../kit/keep-focus.ts';
import { useReordering } from '../../kit/reordering.ts';
import { useToasts } from '../../kit/toasts.tsx';
import { SoundFile } from '../../media/playing/sound-file.tsx';
import { isReplaced } from '../../media/replaced-files.ts';
import { baseName } from '../../shared/base-name.ts';
import { movedTo } from '../../shared/moved-to.ts';

const GAP = 4;
/** The second press of a double-click may fall to a file that was just put there. */
const QUIET_MS = 400;
const UNREADABLE = "Couldn't open this file.";

interface Props {
  files: string[];
  onChange: (files: string[]) => void;
  label: string;
}

/** Sound files in an order that the user changes by hand or with keys. */
export const RecorderOrderList = ({ files, onChange, label }: Props) => {
  const { add } = useToasts();
  // Starts 400 ms before the page's clock does, so that a preview at time 0 already passes: 0 -
  // (-400) is not below 400.
  const droppedAt = useRef(-QUIET_MS);
  const [dragged, setDragged] = useState<string[] | null>(null);
  const latest = useRef(files);
  const shown = dragged ?? files;
  const reorder = useReordering({
    keys: shown,
    gap: GAP,
    onMove: (next) => {
      // Kept in a ref as well, so that `onEnd` reads the newest order even if no render came in
      // between.
      latest.current = next;
      setDragged(next);
    },
    onEnd: (isDropped) => {
      droppedAt.current = performance.now();
      setDragged(null);
      const hasMoved = latest.current.some((path, place) => path !== files[place]);
      if (isDropped && hasMoved) onChange(latest.current);
    },
  });

  const preview = async (path: string): Promise<void> => {
    if (performance.now() - droppedAt.current < QUIET_MS) return;
    const reply = isReplaced(path)
      ? null
      : await desktopBridge()
          ?.quickLook(path)
          .catch(() => null);
    // A replaced file, an absent bridge and a rejected call all come here without a reply and get
    // the general text.
    if (!reply?.ok) add({ type: 'error', message: reply?.error || UNREADABLE });
  };
  const press = (event: KeyboardEvent<HTMLElement>, place: number): void => {
    const { key, altKey, metaKey, ctrlKey, currentTarget, target } = event;
    // Keys pressed on a control inside the row bubble up to here and must keep their own meaning.
    if (target !== currentTarget) return;
    const step = { ArrowUp: -1, ArrowDown: 1 }[key];
    if (altKey && step) {
      event.preventDefault();
      const to = place + step;
      if (to < 0 || to >= files.length) return;
      onChange([...movedTo(files, place, to)]);
      keepFocus(currentTarget);
      return;
    }
    if ((key !== ' ' && key !== 'Enter') || altKey || metaKey || ctrlKey) return;
    event.preventDefault();
    event.stopPropagation();
    // A held key asks for one preview only, but its default stays prevented throughout.
    if (!event.repeat) void preview(files[place] as string);
  };
  return (
    <ol className="hm-recorders" aria-label={label}>
      {shown.map((path, index) => (
        <SoundFile
          key={path}
          path={path}
          place={index + 1}
          onRemove={() => onChange(files.filter((file) => file !== path))}
          tabIndex={0}
          title="Double-click or press Space to preview"
          aria-label={`${baseName(path)}, ${index + 1} of ${files.length}. Space to preview. Alt and arrow keys to reorder.`}
          onKeyDown={(event) => press(event, index)}
          onDoubleClick={({ target }: MouseEvent) => {
            if (!(target as Element).closest('button')) void preview(path);
          }}
          {...reorder(path)}
        />
      ))}
    </ol>
  );
};
