import { type ReactNode, useEffect, useState } from 'react';

const AT_ONCE = 48;

/** Hundreds of tiles would hold the page up: with each frame come a few more. */
export const Arriving = ({ children }: { children: ReactNode[] }) => {
  const [count, setCount] = useState(() => (children.length > AT_ONCE ? 0 : AT_ONCE));
  // Those that are added later come at once.
  const next = count < children.length ? count + AT_ONCE : Number.POSITIVE_INFINITY;
  useEffect(() => {
    const request = requestAnimationFrame(() => setCount(next));
    return () => cancelAnimationFrame(request);
  }, [next]);
  return children.slice(0, count);
};
