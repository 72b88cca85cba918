/*
 * Joins the tools, tracks and overview around one timeline object, through which they share the
 * view and the drag.
 */
import './timeline.css';
import { useState } from 'react';
import { useStudio } from '../context.ts';
import type { StudioEdit } from '../model/edit.ts';
import { Overview } from './overview.tsx';
import { createTimeline } from './timeline.ts';
import { Tools } from './tools.tsx';
import { Tracks } from './tracks.tsx';

export const StudioTimeline = ({ edit }: { edit: StudioEdit }) => {
  const studio = useStudio();
  // Made once and kept: another at the next render would have no scroller attached.
  const [timeline] = useState(() => createTimeline(studio));
  return (
    <section className="studio-timeline" aria-label="Timeline">
      <Tools sight={timeline.sight} edit={edit} />
      <Tracks timeline={timeline} edit={edit} />
      <Overview timeline={timeline} edit={edit} />
    </section>
  );
};
