import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { useMovie, useRecord } from '../context.ts';
import { isMaking, NOT_READY } from '../generate.ts';

/** What is done with all chapters together. */
export const FilmBar = () => {
  const movie = useMovie();
  const { message, isStarting } = useStore(movie.screen);
  const reports = useStore(movie.reports);
  const isBusy = useRecord((record) => isMaking(record, reports));
  return (
    <section className="hm-film" aria-label="Full movie">
      <p role="status">{message === NOT_READY ? '' : message}</p>
      <Button
        kind="primary"
        size="large"
        disabled={isStarting || isBusy}
        onClick={() => void movie.generate()}
      >
        Generate full movie
      </Button>
    </section>
  );
};
