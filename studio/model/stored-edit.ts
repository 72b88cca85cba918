import { isSoundEdit, type StoredEdit } from '../../common/projects/studio-edit.ts';
import { newIds, type StudioClip, type StudioEdit } from './edit.ts';

export const serializeStudioEdit = ({ clips, audio, volume }: StudioEdit): StoredEdit => ({
  clips: clips.map((clip) => ({
    ...clip,
    srcDur: Number.isFinite(clip.srcDur) ? clip.srcDur : null,
  })),
  audio,
  volume,
  v: 1,
});

/** Null for what is no edit. */
export const parseStudioEdit = (data: unknown): StudioEdit | null => {
  if (!isSoundEdit(data)) return null;
  const stored = data as unknown as Partial<StoredEdit> & Pick<StoredEdit, 'clips'>;
  const { clips, volume } = stored;
  const audio = stored.audio ?? [];
  const newId = newIds({ clips: clips as StudioClip[], audio });
  return {
    clips: clips.map((clip) => ({
      ...clip,
      id: clip.id || newId(),
      srcDur: clip.srcDur ?? Number.POSITIVE_INFINITY,
    })),
    audio: audio.map((song) => ({ ...song, id: song.id || newId() })),
    volume: volume ?? 1,
  };
};
