import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import { baseName } from '../../ui/shared/base-name.ts';
import { MIN_CLIP_SECONDS } from './clip-edits.ts';
import { newIds, type StudioClip, type StudioEdit } from './edit.ts';
import type { NewSong } from './songs.ts';

/** Between the Studio's clips and the clip list that a film is delivered and exported with. */

const positive = (value: number | undefined, otherwise: number): number =>
  value && value > 0 ? value : otherwise;

const toClip = (row: SelectedClipRow, id: string): StudioClip => ({
  id,
  file: String(row.file ?? ''),
  name: baseName(String(row.file ?? '')) || 'clip',
  in: Number(row.start_in_file) || 0,
  dur: Math.max(MIN_CLIP_SECONDS, Number(row.duration) || 1),
  srcDur: positive(row.duration_source, Number.POSITIVE_INFINITY),
  speed: positive(row.speed, 1),
  section: row.section_idx ?? null,
  stabilize: Boolean(row.needs_stabilization),
});

/** A film as it was delivered, over the songs that its project plays. */
export const editFromSelectedClips = (rows: SelectedClipRow[], songs: NewSong[]): StudioEdit => {
  const newId = newIds({ clips: [], audio: [] });
  const inOrder = rows.toSorted(
    (one, other) => (one.start_in_video ?? 0) - (other.start_in_video ?? 0),
  );
  return {
    clips: inOrder.map((row) => toClip(row, newId())),
    audio: songs.map((song) => ({ ...song, id: newId() })),
    volume: 1,
  };
};

/**
 * From frame to frame, as the film shows them: an editor rounds each clip by itself, and a trimmed one
 * would move all that follow off their beat.
 */
export const exportRows = ({ clips }: StudioEdit): SelectedClipRow[] => {
  let seconds = 0;
  return clips.map(({ file, in: begin, dur, speed, stabilize }) => {
    const from = Math.round(seconds * FILM_FPS);
    seconds += dur;
    const duration = Math.max(1, Math.round(seconds * FILM_FPS) - from) / FILM_FPS;
    return {
      ...{ file, start_in_file: begin, duration, duration_source: duration * speed, speed },
      needs_stabilization: stabilize,
    };
  });
};
