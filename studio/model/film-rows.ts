import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import { baseName } from '../../ui/shared/base-name.ts';
import { MIN_CLIP_SECONDS } from './clip-edits.ts';
import { newIds, type StudioClip, type StudioEdit } from './edit.ts';
import { inFrames } from './film-frames.ts';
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

/** For the film's render and for editors. */
export const exportRows = (edit: StudioEdit): SelectedClipRow[] =>
  inFrames(edit).clips.map(({ file, in: begin, dur: duration, speed, stabilize }) => ({
    ...{ file, start_in_file: begin, duration, duration_source: duration * speed, speed },
    needs_stabilization: stabilize,
  }));
