import type { BoardRow, StorageClip } from '../../../../common/films/review.ts';
import type { BoardFile } from '../board-source.ts';
import { shotSettingsKey } from '../shot-settings.ts';

type Spot = Pick<StorageClip, 'file' | 'start_in_file'>;

/** Every edit asks for those of all clips, of which there may be thousands. */
const ids = new WeakMap<Spot, string>();

/** A piece of footage is the same one in the film, beside it and in Storage. */
export const storageClipId = (clip: Spot): string => {
  const known = ids.get(clip);
  if (known !== undefined) return known;
  const id = `${clip.file}@${clip.start_in_file.toFixed(3)}`;
  ids.set(clip, id);
  return id;
};

/** The stretch of source that it stands for. */
export const storageClipRange = (
  clip: StorageClip,
): { file: string; start: number; end: number } => ({
  file: clip.file,
  start: clip.rangeStart ?? clip.start_in_file,
  end: clip.rangeEnd ?? clip.start_in_file + clip.duration,
});

/** Null for a shot whose source the project lacks, or that has no length. */
export const rowToStorageClip = (
  row: BoardRow,
  file: BoardFile | undefined,
  { sectionId, span }: { sectionId: string; span: number },
): StorageClip | null => {
  const { storageClip: own } = row;
  const start = Number(row.start ?? Number.NaN);
  const duration = Math.min(Number(row.end) - start, own?.duration ?? span);
  if (!file?.path || !Number.isFinite(start) || !(duration > 0)) return null;
  const { score, stability, broll, is_detail, live_audio, edit_window } = row;
  const { source_fps = own?.source_fps, in_camera_slow = own?.in_camera_slow } = row;
  return {
    ...own,
    ...{ score, stability, broll, is_detail, live_audio, edit_window, source_fps, in_camera_slow },
    rotationKey: shotSettingsKey(file, row) ?? undefined,
    file: file.path,
    name: file.name,
    start_in_file: start,
    duration,
    speed: 1,
    sourceDuration: file.duration || own?.sourceDuration || row.end,
    rangeStart: own?.rangeStart ?? start,
    rangeEnd: own?.rangeEnd ?? start + duration,
    sectionId,
  };
};

/** The shot that a clip is once it leaves Storage; its rank is one that no other shot has. */
export const storageClipToRow = (
  clip: StorageClip,
  { file, sectionId, rank }: { file: BoardFile; sectionId: string; rank: number },
): BoardRow => {
  const { start_in_file: start, duration, source_fps, in_camera_slow } = clip;
  const { score, stability, broll, is_detail, live_audio, edit_window } = clip;
  return {
    ...{ score, stability, broll, is_detail, live_audio, edit_window, source_fps, in_camera_slow },
    key: `broll:${file.cloudName}@${start.toFixed(3)}:${rank}`,
    file: file.cloudName,
    section_id: sectionId,
    section_rank: rank,
    start,
    end: start + duration,
    storageClip: { ...clip, sectionId },
  };
};
