import type { ReactNode } from 'react';

/** The heading of the pages that show how a run is getting on. */
export const RunTitle = ({ title, sub }: { title: ReactNode; sub: ReactNode }) => (
  <>
    <h1 className="vel-title">{title}</h1>
    <p className="vel-sub">{sub}</p>
  </>
);
