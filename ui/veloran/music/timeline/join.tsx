/*
 * Shows how long the two songs overlap and lets a slider change it, in steps of a tenth of a
 * second up to the longest join they allow. Each change carries the object of the current press,
 * which ties the changes of one drag together.
 */
import { longestJoin, songsOverlap, withJoin } from '../../../film/model/song-list.ts';
import { Slider } from '../../../kit/slider.tsx';
import { useDesk, useShownSongs } from '../song-desk.ts';
import { useSliderGesture } from './use-slider-gesture.ts';

/** Less is heard as a cut. */
const CLEAN_CUT = 0.05;

/** How the first song gives way to the second. */
export const Join = () => {
  const { edits } = useDesk();
  const songs = useShownSongs();
  const { gesture, handlers } = useSliderGesture();
  // The hooks stand above this return because React needs them to run in the same order on each
  // render.
  if (songs.length < 2) return null;
  const overlap = songsOverlap(songs);
  return (
    <div className="music-join">
      <span className="caps">JOIN</span>
      <output>{overlap > CLEAN_CUT ? `${overlap.toFixed(1)}s crossfade` : 'Clean cut'}</output>
      <Slider
        label="Join"
        max={longestJoin(songs)}
        step={0.1}
        value={overlap}
        onChange={(seconds) =>
          edits.change((latest) => withJoin(latest, seconds), { gesture: gesture.current })
        }
        {...handlers}
      />
    </div>
  );
};
