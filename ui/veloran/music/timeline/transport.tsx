/*
 * Draws the controls of the timeline: play button and clock, the volume of the selected song, the
 * zoom, and the button that leads on from the song step. The parts don't talk to each other; each
 * reads its values from the player, the view or the film and acts through the desk or the flow.
 * Volume changes are edits of the songs, while zooming only touches the view.
 */
import { ZoomIn, ZoomOut } from 'lucide-react';
import { Button } from '../../../kit/controls.tsx';
import { PlayButton } from '../../../kit/play-button.tsx';
import { Slider } from '../../../kit/slider.tsx';
import { musicLength } from '../../../media/playing/model/song-lengths.ts';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import { useFilm, useFlow } from '../../flow/context.ts';
import { useDesk, usePlayer, useShownSongs, useView } from '../song-desk.ts';
import { useSliderGesture } from './use-slider-gesture.ts';
import { MUSIC_MAX_ZOOM, zoomTo } from './view.ts';

const Clock = () => {
  const { player } = useDesk();
  const playing = usePlayer((state) => state.playing);
  const waiting = usePlayer((state) => state.waiting);
  // Rounded down to whole seconds, as the clock shows nothing finer.
  const time = usePlayer((state) => Math.floor(state.time));
  const songs = useShownSongs();
  return (
    <>
      <PlayButton
        playing={playing}
        waiting={waiting}
        disabled={songs.length === 0}
        onClick={player.toggle}
      />
      <div className="music-clock">
        {formatMinutesSeconds(time)}
        <small>/ {formatMinutesSeconds(Math.max(0.5, musicLength(songs)))}</small>
      </div>
    </>
  );
};

const Volume = () => {
  const { edits } = useDesk();
  const selected = useView((view) => view.selected);
  const song = useShownSongs()[selected];
  // The gesture is set by a pointer press, so a change made with the keyboard alone goes out with
  // null.
  const { gesture, handlers } = useSliderGesture();
  // A song without a volume of its own plays at 1, shown as 100%; the same stands beside the
  // disabled slider when no song is selected.
  const volume = song?.volume ?? 1;

  const change = (value: number) =>
    edits.change(
      (songs) =>
        songs.map((other, index) => (index === selected ? { ...other, volume: value } : other)),
      { gesture: gesture.current },
    );

  return (
    <div className="music-field">
      <span>Volume</span>
      <Slider label="Volume" value={volume} disabled={!song} onChange={change} {...handlers} />
      <output>{Math.round(volume * 100)}%</output>
    </div>
  );
};

const Zoom = () => {
  const { view, player } = useDesk();
  const zoom = useView((state) => state.zoom);
  // The slider works in powers of two, so equal distances multiply the zoom equally: the largest
  // zoom of 256 lies at 8, and the value 3 means a zoom of 8.
  return (
    <div className="music-field music-zoom">
      <ZoomOut aria-hidden="true" />
      <Slider
        label="Timeline zoom"
        title="Option or Command + scroll"
        max={Math.log2(MUSIC_MAX_ZOOM)}
        value={Math.log2(zoom)}
        onChange={(value) => zoomTo(view, 2 ** value, player.state.getState().time)}
      />
      <ZoomIn aria-hidden="true" />
    </div>
  );
};

const Continue = () => {
  const { steps } = useFlow();
  // The length is tested first because every is true for an empty list. A song whose duration is
  // missing or 0 holds the step back.
  const isReady = useFilm(({ songs }) => songs.length > 0 && songs.every((song) => song.duration));
  return (
    <Button kind="primary" size="large" disabled={!isReady} onClick={() => steps.next('song')}>
      Continue
    </Button>
  );
};

export const Transport = () => (
  <div className="music-transport">
    <Clock />
    <Volume />
    <Zoom />
    <Continue />
  </div>
);
