import { type ReactNode, useEffect, useEffectEvent, useState } from 'react';
import { createPortal } from 'react-dom';
import {
  type ChildWindowOptions,
  type ChildWindow as OpenWindow,
  openChildWindow,
} from './open-child-window.ts';

interface Props extends Omit<ChildWindowOptions, 'area'> {
  /** Asked when the window opens. */
  area(): ChildWindowOptions['area'];
  /** The application refused the window, or it could not be filled. */
  onFailed(): void;
  /** For styles that are this window's own, as `html[data-documentary-window="clips"]`. */
  marks?: Record<string, string>;
  children: ReactNode;
}

/** A window of that name that was just closed is still there for a moment, or for a busy second. */
const LOOK_MS = 50;
const MOST_LOOKS = 200;

/**
 * What is inside is shown in a window of its own for as long as this is drawn. Its keys, like all its
 * events, are heard by the elements around it on this page.
 */
export const ChildWindow = ({ name, title, marks, children, ...props }: Props) => {
  const [open, setOpen] = useState<OpenWindow | null>(null);
  const openNow = useEffectEvent(async (name: string) => {
    try {
      const { area, onClosed } = props;
      const options = { name, title, area: area(), onClosed: () => onClosed() };
      const child = await openChildWindow(options);
      Object.assign(child?.view.document.documentElement.dataset ?? {}, marks);
      return child;
    } catch {
      return null;
    }
  });
  const fail = useEffectEvent(props.onFailed);

  useEffect(() => {
    let child: OpenWindow | null = null;
    let isOver = false;
    let looks = 0;
    let timer: ReturnType<typeof setTimeout>;
    const look = async () => {
      child = await openNow(name);
      if (isOver) child?.close();
      else if (child) {
        setOpen(child);
        child.view.focus();
      } else if (++looks < MOST_LOOKS) timer = setTimeout(look, LOOK_MS);
      else fail();
    };
    timer = setTimeout(look);
    return () => {
      isOver = true;
      clearTimeout(timer);
      setOpen(null);
      child?.close();
    };
  }, [name]);

  useEffect(() => {
    if (open) open.view.document.title = title;
  }, [open, title]);
  return open && createPortal(children, open.container);
};
