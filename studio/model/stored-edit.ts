import { isRecord } from '../../common/record.ts';
import { newIds, type StudioClip, type StudioEdit } from './edit.ts';

/** How the edit of a project is stored; JSON knows no infinity. */
export interface StoredEdit extends Omit<StudioEdit, 'clips'> {
  clips: (Omit<StudioClip, 'srcDur'> & { srcDur: number | null })[];
  v: 1;
}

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
  if (!isRecord(data) || !Array.isArray(data.clips)) return null;
  const stored = data as unknown as Partial<StoredEdit> & Pick<StoredEdit, 'clips'>;
  const { clips, audio = [], volume } = stored;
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
