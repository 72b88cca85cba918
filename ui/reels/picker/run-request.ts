import type { ReelRunRequest } from '../../../common/bridge/pipeline.ts';
import type { ReelProject, ReelSnapshot } from '../../../common/projects/reel-project.ts';
import { assignCloudNames } from '../../projects/uploads/cloud-names.ts';
import type { ReelPick } from '../model/picks.ts';

/** What the picker wants made. */
export interface ReelOrder {
  clips: ReelPick[];
  songPath: string;
  songStart: number;
  length: number;
  /** Whether clips may come again to fill the length. */
  allowReuse: boolean;
}

const ownName = (length: number, date: Date): string =>
  `Reel · ${date.toLocaleDateString('he-IL')} · ${length}s`;

/** Its user may have given it another one in the list of projects. */
export const reelName = (reel: ReelSnapshot, stored: Partial<ReelProject>): string => {
  const { name, savedAt = 0 } = stored;
  const isOwn = !name || name === ownName(stored.reel?.length ?? 0, new Date(savedAt));
  return isOwn ? ownName(reel.length, new Date()) : name;
};

/** The pipeline knows clips by their names, which the cards of two cameras share. */
export const runRequest = (order: ReelOrder): ReelRunRequest => {
  const files = new Map(order.clips.map(({ path, name }) => [path, { path, name }]));
  const names = new Map(
    assignCloudNames([...files.values()]).map(({ path, cloudName }) => [path, cloudName]),
  );
  const clips = order.clips.map((clip) => ({ ...clip, name: names.get(clip.path) ?? clip.name }));
  const later = clips.flatMap(({ name, start }) => (start ? [[name, start] as const] : []));
  return { ...order, clips, starts: Object.fromEntries(later) };
};
