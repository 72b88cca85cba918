import { type ReactNode, useState } from 'react';

interface Props {
  visible: boolean;
  /** Work goes on inside, seen or not. */
  running: boolean;
  /** The children are laid out as if the panel were not there. */
  contents?: boolean;
  children: ReactNode;
}

/** Draws its children when they are first needed, and then keeps them with all their state. */
export const KeepAlivePanel = ({ visible, running, contents = false, children }: Props) => {
  const [mounted, setMounted] = useState(false);
  const needed = visible || running;
  if (needed && !mounted) setMounted(true);
  if (!needed && !mounted) return null;
  const shown = contents ? 'contents' : 'block';
  return (
    <div aria-hidden={!visible} style={{ display: visible ? shown : 'none', height: '100%' }}>
      {children}
    </div>
  );
};
