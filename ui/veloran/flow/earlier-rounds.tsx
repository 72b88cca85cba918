import './earlier-rounds.css';
import { useEffect, useState } from 'react';
import { Button } from '../../kit/controls.tsx';
import { useFilm, useHighlights } from './context.ts';

/** A film that was made anew begins at round 1: its user looks for those of before. */
export const EarlierRounds = () => {
  const { projects } = useHighlights();
  const earlier = useFilm((film) => film.earlierFilm);
  const [isThere, setIsThere] = useState(false);
  useEffect(() => {
    const look = async () =>
      setIsThere((await projects.list()).some(({ id }) => id === earlier?.projectId));
    // The storage tells the user what fails.
    if (earlier) look().catch(() => {});
  }, [projects, earlier]);
  if (!earlier || !isThere) return null;
  const { projectId, rounds } = earlier;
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
