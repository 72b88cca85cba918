import { useStore } from 'zustand';
import { useStudio } from '../context.ts';
import { formatTimecode } from '../model/labels.ts';

/** Where the film is, and how long. */
export const FilmTime = ({ length }: { length: number }) => {
  const time = useStore(useStudio().player.state, (player) => formatTimecode(player.time));
  return (
    <output className="tabular">
      <b>{time}</b> / {formatTimecode(length)}
    </output>
  );
};
