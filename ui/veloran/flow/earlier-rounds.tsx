/*
 * Tells the user of a film made anew where its earlier rounds are, and opens that project on a
 * click. The film itself only notes which project or job they belong to, so the project list is
 * searched, and nothing is drawn until there is a match.
 */
import './earlier-rounds.css';
import { useEffect, useState } from 'react';
import type { EarlierFilm } from '../../../common/films/flow.ts';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { Button } from '../../kit/controls.tsx';
import { useFilm, useHighlights } from './context.ts';

/** A film that was made anew begins at round 1: its user looks for those of before. */
export const EarlierRounds = () => {
  const { projects } = useHighlights();
  const earlier = useFilm((film) => film.earlierFilm);
  const [projectId, setProjectId] = useState<string | null>(null);
  useEffect(() => {
    const look = async ({ projectId, jobId }: EarlierFilm) => {
      // A job id, where there is one, decides alone: a project with the right id but another job
      // is no match.
      const isEarlier = ({ id, cloudJobId }: ProjectIndexEntry) =>
        jobId ? cloudJobId === jobId : id === projectId;
      // Finding none sets null, which also takes away a note shown before.
      setProjectId((await projects.list()).find(isEarlier)?.id ?? null);
    };
    // The storage tells the user what fails.
    if (earlier) look(earlier).catch(() => {});
  }, [projects, earlier]);
  if (!earlier || !projectId) return null;
  const { rounds } = earlier;
  return (
    <div className="earlier-rounds">
      <p>
        {rounds === 1
          ? 'The round of your film before this one is in a project of its own.'
          : `The ${rounds} rounds of your film before this one are in a project of their own.`}
      </p>
      <Button size="small" onClick={() => void projects.open(projectId)}>
        Open project
      </Button>
    </div>
  );
};
