import { useStore } from 'zustand';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { nearestFrame } from '../../common/films/shot-start.ts';
import { useStudio } from '../context.ts';
import { formatTimecode } from '../model/labels.ts';

/** Where the film is, and how long. */
export const FilmTime = ({ length }: { length: number }) => {
  const time = useStore(useStudio().player.state, (player) => formatTimecode(player.time));
  // It ends with a whole frame.
  const end = nearestFrame(length * FILM_FPS) / FILM_FPS;
  return (
    <output className="tabular">
      <b>{time}</b> / {formatTimecode(end)}
    </output>
  );
};
