import type { MediaPoolClip, PoolSection } from '../../../common/projects/media-pool-project.ts';
import { shownAmong } from '../../media/tiles/model/tile-layout.ts';
import { idsBetween } from '../../shared/items-between.ts';
import { mapSame } from '../../shared/keep-identity.ts';

/** What a press on a clip does: it gives clips their section, or takes it from them. */

export interface Tagging {
  /** The section that a press gives; null: a press takes up the last one again. */
  active: string | null;
  last: string | null;
  /** The clip that a range begins with. */
  anchor: number | null;
  selected: ReadonlySet<number>;
  /** The others are not seen, and in no range. */
  taggedOnly: boolean;
}

interface Pool {
  clips: MediaPoolClip[];
  sections: PoolSection[];
}

interface Pressed extends Tagging {
  clips: MediaPoolClip[];
}

const NONE: ReadonlySet<number> = new Set();

export const hasTag = ({ tag }: MediaPoolClip): boolean => Boolean(tag);

export const untagged = (clip: MediaPoolClip): MediaPoolClip =>
  clip.tag || clip.sourceTag ? { ...clip, tag: null, sourceTag: null } : clip;

const taggedAs = (clip: MediaPoolClip, section: string): MediaPoolClip => {
  if (clip.tag === section) return clip;
  return { ...clip, tag: section, ...(clip.tag && { sourceTag: clip.tag }) };
};

/** Tags the clips, or takes that tag from those that have it. */
const setTags = (
  clips: MediaPoolClip[],
  ids: ReadonlySet<number>,
  { section, on }: { section: string; on: boolean },
): MediaPoolClip[] =>
  mapSame(clips, (clip) => {
    if (!ids.has(clip.id)) return clip;
    if (on) return taggedAs(clip, section);
    return clip.tag === section ? untagged(clip) : clip;
  });

const tagSelected = (
  clips: MediaPoolClip[],
  selected: ReadonlySet<number>,
  section: string | null,
): MediaPoolClip[] => {
  if (!section) return mapSame(clips, (clip) => (selected.has(clip.id) ? untagged(clip) : clip));
  const areAll = clips.every(({ id, tag }) => !selected.has(id) || tag === section);
  return setTags(clips, selected, { section, on: !areAll });
};

const toggleTag = (
  { clips, sections }: Pool,
  tagging: Tagging,
  { clip, shift }: { clip: MediaPoolClip; shift: boolean },
): Pressed => {
  const { active, last, anchor, taggedOnly } = tagging;
  if (!active) {
    if (clip.tag)
      return { ...tagging, clips: mapSame(clips, (own) => (own === clip ? untagged(own) : own)) };
    const section = (sections.find(({ id }) => id === last) ?? sections[0])?.id;
    if (!section) return { ...tagging, clips };
    const tagged = setTags(clips, new Set([clip.id]), { section, on: true });
    return { ...tagging, clips: tagged, active: section, last: section };
  }
  const shown = clips.filter(shownAmong(clips, taggedOnly ? hasTag : null));
  const isRange = shift && anchor !== clip.id && shown.some(({ id }) => id === anchor);
  const range = isRange ? idsBetween(shown, anchor as number, clip.id) : new Set([clip.id]);
  const tagged = setTags(clips, range, { section: active, on: clip.tag !== active });
  return { ...tagging, clips: tagged, anchor: isRange ? anchor : clip.id };
};

/** A press on a selected clip is one on all of them; on another clip it gives up the selection. */
export const pressClip = (
  pool: Pool,
  tagging: Tagging,
  { id, shift }: { id: number; shift: boolean },
): Pressed => {
  const { clips, sections } = pool;
  const clip = clips.find((own) => own.id === id);
  if (!clip) return { ...tagging, clips };
  const active = sections.find((section) => section.id === tagging.active)?.id ?? null;
  const { selected } = tagging;
  if (selected.has(id)) return { ...tagging, clips: tagSelected(clips, selected, active) };
  return toggleTag(
    pool,
    { ...tagging, active, selected: selected.size > 0 ? NONE : selected },
    { clip, shift },
  );
};

/** For a section that is gone. */
export const withoutTag = (clips: MediaPoolClip[], section: string): MediaPoolClip[] =>
  mapSame(clips, (clip) => (clip.tag === section ? { ...clip, tag: null } : clip));

export const countTags = (clips: MediaPoolClip[]): Map<string, number> => {
  const counts = new Map<string, number>();
  for (const { tag } of clips) if (tag) counts.set(tag, (counts.get(tag) ?? 0) + 1);
  return counts;
};
