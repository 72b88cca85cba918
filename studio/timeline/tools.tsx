/*
 * Offers the timeline's actions as a row of controls that keeps no state of its own. Edits go to
 * the studio, and zooming goes through the sight instead of straight to the state: the sight first
 * notes which time is to stay in its place, and Tracks settles the scroll once the new zoom is
 * laid out.
 */
import { Magnet, MoveHorizontal, Scissors, Trash2, ZoomIn, ZoomOut } from 'lucide-react';
import { IconButton } from '../../ui/kit/controls.tsx';
import { Slider } from '../../ui/kit/slider.tsx';
import { useStudio, useStudioState } from '../context.ts';
import type { StudioEdit } from '../model/edit.ts';
import { LEAST_ZOOM, MOST_ZOOM } from '../model/timeline.ts';
import { FilmTime } from '../panels/film-time.tsx';
import { laidLength, type Sight } from './sight.ts';

interface Props {
  /**
   * Zooming and fitting do nothing until Tracks has attached its scroller to it.
   */
  sight: Sight;
  edit: StudioEdit;
}

/**
 * A factor and not a sum, so one step out undoes one step in: 100, 135, 100.
 */
const ZOOM_STEP = 1.35;

export const Tools = ({ sight, edit }: Props) => {
  const studio = useStudio();
  const zoom = useStudioState((state) => state.zoom);
  const isSnapping = useStudioState((state) => state.isSnapping);
  // The answer stays true when the selection goes from one clip to another.
  const isSelected = useStudioState(({ selectedId }) => selectedId !== null);
  return (
    <div className="studio-tools">
      <IconButton label="Split at playhead (S)" size="small" onClick={studio.split}>
        <Scissors aria-hidden="true" />
      </IconButton>
      <IconButton
        label="Delete clip (⌫)"
        size="small"
        disabled={!isSelected}
        onClick={studio.removeSelected}
      >
        <Trash2 aria-hidden="true" />
      </IconButton>
      <IconButton
        label={isSnapping ? 'Snapping on' : 'Snapping off'}
        size="small"
        aria-pressed={isSnapping}
        onClick={() => studio.state.setState({ isSnapping: !isSnapping })}
      >
        <Magnet aria-hidden="true" />
      </IconButton>
      <FilmTime length={laidLength(edit)} />
      <IconButton label="Zoom out" size="small" onClick={() => sight.zoomTo(zoom / ZOOM_STEP)}>
        <ZoomOut aria-hidden="true" />
      </IconButton>
      <Slider
        label="Zoom"
        min={LEAST_ZOOM}
        max={MOST_ZOOM}
        step={1}
        value={zoom}
        onChange={sight.zoomTo}
      />
      <IconButton label="Zoom in" size="small" onClick={() => sight.zoomTo(zoom * ZOOM_STEP)}>
        <ZoomIn aria-hidden="true" />
      </IconButton>
      <hr />
      <IconButton label="Fit timeline" size="small" onClick={sight.fit}>
        <MoveHorizontal aria-hidden="true" />
      </IconButton>
    </div>
  );
};
