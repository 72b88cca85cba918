/*
 * Shows the picture, whether of the film or of a previewed shot, and below it the volume, the
 * transport and the time. The canvas and the player belong to the studio and are only placed and
 * steered here. What plays and what waits is read from the player's own store, the rest from the
 * studio's. While a shot is previewed, a bar offers to add it, to swap it in or to close it.
 */
import './monitor.css';
import { SkipBack, SkipForward, Volume2, VolumeX } from 'lucide-react';
import { useStore } from 'zustand';
import { Button, IconButton, Spinner } from '../../ui/kit/controls.tsx';
import { PlayButton } from '../../ui/kit/play-button.tsx';
import { Slider } from '../../ui/kit/slider.tsx';
import { useStudio, useStudioState } from '../context.ts';
import { editDuration, type StudioEdit } from '../model/edit.ts';
import type { StudioShot } from '../model/shots.ts';
import { FilmTime } from './film-time.tsx';

const SHORT_NAME = 14;

/**
 * A name of 14 characters stays whole; one of 20 is cut to its first 14 and an ellipsis.
 */
const shortened = (name: string): string =>
  name.length > SHORT_NAME ? `${name.slice(0, SHORT_NAME)}…` : name;

const Preparing = () => (
  <span className="studio-preparing" role="status">
    <Spinner label="Preparing preview" />
    Preparing preview…
  </span>
);

const PreviewBar = ({ shot, edit }: { shot: StudioShot; edit: StudioEdit }) => {
  const { addShot, swapIn, closePreview } = useStudio();
  const selectedId = useStudioState((state) => state.selectedId);
  const isPreparing = useStudioState((state) => state.isPreviewPreparing);
  // Undefined without a selection, or when its clip is gone from the edit; the swap is not offered
  // then.
  const selected = edit.clips.find(({ id }) => id === selectedId);
  return (
    <div className="studio-preview-bar">
      <b title={shot.name}>{shot.name}</b>
      {isPreparing && <Preparing />}
      <Button size="small" onClick={() => addShot(shot)}>
        Add to film
      </Button>
      {selected && (
        <Button size="small" onClick={() => swapIn(shot)}>
          Swap into “{shortened(selected.name)}”
        </Button>
      )}
      <Button kind="quiet" size="small" onClick={closePreview}>
        Close · Esc
      </Button>
    </div>
  );
};

const Stage = ({ edit }: { edit: StudioEdit }) => {
  // The canvas is not made by React, so a ref puts it into the page. The ref is a new function at
  // each render and runs again, but appending a canvas that is already there leaves it in place.
  // It is also called with null, hence the optional call.
  const { canvas, player } = useStudio();
  const previewed = useStudioState((state) => state.previewed);
  const hasShots = useStudioState(({ shots }) => shots.length > 0);
  // The film's waiting is not shown during a preview, whose bar has a flag of its own for that.
  const isWaiting = useStore(player.state, (state) => state.waiting);
  // A previewed shot needs the screen even when the timeline is empty. The screen is hidden rather
  // than taken out, so the canvas keeps its parent.
  const isEmpty = edit.clips.length === 0 && !previewed;
  return (
    <div className="studio-stage">
      <div ref={(screen) => screen?.append(canvas)} className="studio-screen" hidden={isEmpty} />
      {isEmpty && (
        <p>
          {hasShots
            ? 'The timeline is empty. Choose a shot from the media panel.'
            : 'Studio is ready. Open a project to start editing.'}
        </p>
      )}
      {isWaiting && !previewed && <Preparing />}
      {previewed && <PreviewBar shot={previewed} edit={edit} />}
    </div>
  );
};

/**
 * Muting draws the slider at 0 and leaves the stored volume as it is, so the slider stands there
 * again once isMuted is false.
 */
const Volume = () => {
  const { toggleMute, setVolume } = useStudio();
  const volume = useStudioState((state) => state.volume);
  const isMuted = useStudioState((state) => state.isMuted);
  const Icon = isMuted ? VolumeX : Volume2;
  return (
    <div>
      <IconButton
        label={isMuted ? 'Unmute (M)' : 'Mute (M)'}
        size="small"
        data-muted={isMuted}
        onClick={toggleMute}
      >
        <Icon aria-hidden="true" />
      </IconButton>
      <Slider
        label="Music volume"
        title="Music volume"
        step={0.02}
        value={isMuted ? 0 : volume}
        onChange={setVolume}
      />
    </div>
  );
};

const Transport = ({ edit }: { edit: StudioEdit }) => {
  const { player, seekCut, togglePlay } = useStudio();
  // Only this one value is selected, so the running time does not render the transport anew;
  // FilmTime reads the time by itself.
  const playing = useStore(player.state, (state) => state.playing);
  return (
    <div className="studio-transport">
      <Volume />
      <div>
        <IconButton label="Previous cut (↑)" size="small" onClick={() => seekCut(-1)}>
          <SkipBack aria-hidden="true" />
        </IconButton>
        <PlayButton playing={playing} title="Play / Pause (Space)" onClick={togglePlay} />
        <IconButton label="Next cut (↓)" size="small" onClick={() => seekCut(1)}>
          <SkipForward aria-hidden="true" />
        </IconButton>
      </div>
      <FilmTime length={editDuration(edit)} />
    </div>
  );
};

/** The film, or the shot that is looked at, with what plays it. */
export const Monitor = ({ edit }: { edit: StudioEdit }) => (
  <section className="studio-monitor" aria-label="Monitor">
    <Stage edit={edit} />
    <Transport edit={edit} />
  </section>
);
