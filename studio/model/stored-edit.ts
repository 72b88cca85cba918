import { flag, listOf, number, recordOf, text } from '../../common/shape.ts';
import { newIds, type StudioClip, type StudioEdit, type StudioSong } from './edit.ts';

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

const editShape = recordOf<StoredEdit>(
  {
    clips: listOf(
      recordOf<StudioClip>(
        {
          ...{ id: text, file: text, name: text, stabilize: flag },
          ...{ in: number, dur: number, srcDur: number, speed: number },
        },
        ['file', 'dur'],
      ),
    ),
    audio: listOf(
      recordOf<StudioSong>(
        {
          ...{ id: text, file: text, name: text, tlStartSec: number, inSec: number },
          ...{ durSec: number, fadeInSec: number, fadeOutSec: number },
        },
        ['file'],
      ),
    ),
    volume: number,
  },
  ['clips'],
);

/** Null for what is no edit. */
export const parseStudioEdit = (data: unknown): StudioEdit | null => {
  if (!editShape(data)) return null;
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
