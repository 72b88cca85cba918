import { useEffect, useState } from 'react';

/** Which of them have begun: each gets a task of its own, so that all together hold nothing up. */
export const useOneByOne = (ids: string[]): ReadonlySet<string> => {
  const [begun, setBegun] = useState<ReadonlySet<string>>(new Set());
  const next = ids.find((id) => !begun.has(id));
  useEffect(() => {
    if (next === undefined) return;
    const handle = requestIdleCallback(() => setBegun((known) => new Set([...known, next])), {
      timeout: 200,
    });
    return () => cancelIdleCallback(handle);
  }, [next]);
  return begun;
};
