/*
 * Turns an edit into the form it is stored in, and stored data back into an edit. A source length
 * that is not finite is written as null, since JSON has no infinity, and null is read as infinity
 * again. Whatever else the stored data lacks is filled in on reading.
 */
import type { SourceFile } from '../../common/media/source.ts';
import { isSoundEdit, type StoredEdit } from '../../common/projects/studio-edit.ts';
import { newIds, type StudioClip, type StudioEdit, sourcesOf } from './edit.ts';

/** With what is known of its files: a clip may be taken out of its project. */
export const serializeStudioEdit = (edit: StudioEdit, shots: SourceFile[] = []): StoredEdit => {
  const { clips, audio, volume } = edit;
  // Bytes win over duration: a file with both keeps only its bytes, and one with neither gets no
  // entry.
  const sources = sourcesOf(edit, shots).flatMap(({ path, bytes, duration }) =>
    bytes || duration ? [[path, bytes ? { bytes } : { duration }] as const] : [],
  );
  return {
    clips: clips.map((clip) => ({
      ...clip,
      srcDur: Number.isFinite(clip.srcDur) ? clip.srcDur : null,
    })),
    audio,
    volume,
    ...(sources.length > 0 && { sources: Object.fromEntries(sources) }),
    v: 1,
  };
};

/** Null for what is no edit. */
export const parseStudioEdit = (data: unknown): StudioEdit | null => {
  if (!isSoundEdit(data)) return null;
  const stored = data as unknown as Partial<StoredEdit> & Pick<StoredEdit, 'clips'>;
  const { clips, volume, sources } = stored;
  const audio = stored.audio ?? [];
  const newId = newIds({ clips: clips as StudioClip[], audio });
  // An empty id is replaced like a missing one, but a stored volume of 0 stays 0, as only null and
  // undefined become 1.
  return {
    clips: clips.map((clip) => ({
      ...clip,
      id: clip.id || newId(),
      srcDur: clip.srcDur ?? Number.POSITIVE_INFINITY,
    })),
    audio: audio.map((song) => ({ ...song, id: song.id || newId() })),
    volume: volume ?? 1,
    ...(sources && { sources }),
  };
};
