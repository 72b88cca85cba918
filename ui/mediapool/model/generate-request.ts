import type { MediaPoolFilm, PoolSection } from '../../../common/projects/media-pool-project.ts';

/** What the editor wants a film to be made of. Clips are named by their paths. */
export interface MediaPoolGenerateRequest {
  directSections: Record<string, string[]>;
  /** The sections that clips are tagged with, in the order of the film. */
  directOrder: string[];
  directMeta: Record<string, SectionMeta>;
  shotCounts: Record<string, number>;
  /** Seconds into long clips. */
  momentPicks: Record<string, number[]>;
}

export interface SectionMeta {
  type: string;
  customName: string;
  color: string;
  pct: number;
}

/** Marked moments are told by their middle. */
const HALF_A_MOMENT = 5;

export const sectionMeta = ({ id, name, color, pct }: PoolSection): SectionMeta => ({
  type: id.startsWith('custom_') ? 'custom' : id,
  customName: name,
  color,
  pct,
});

type Pool = Pick<MediaPoolFilm, 'mpClips' | 'mpSections'>;

const usedSections = ({ mpClips, mpSections }: Pool): PoolSection[] => {
  const used = new Set(mpClips.map(({ tag }) => tag));
  return mpSections.filter(({ id }) => used.has(id));
};

/** A tag alone is not enough: its section may be gone. */
export const hasTaggedClips = (pool: Pool): boolean => usedSections(pool).length > 0;

export const buildMediaPoolGenerateRequest = (pool: Pool): MediaPoolGenerateRequest => {
  const used = usedSections(pool);
  const clipsOf = ({ id }: PoolSection) => pool.mpClips.filter(({ tag }) => tag === id);
  const sent = used.flatMap(clipsOf);
  const isMarked = ({ moments = [] }: (typeof sent)[number]) => moments.length > 0;
  return {
    directSections: Object.fromEntries(
      used.map((section) => [section.id, clipsOf(section).map(({ path }) => path)]),
    ),
    directOrder: used.map(({ id }) => id),
    directMeta: Object.fromEntries(used.map((section) => [section.id, sectionMeta(section)])),
    shotCounts: Object.fromEntries(
      sent.flatMap((clip) => {
        const { path, shotCount = 1 } = clip;
        return shotCount > 1 && !isMarked(clip) ? [[path, shotCount]] : [];
      }),
    ),
    momentPicks: Object.fromEntries(
      sent
        .filter(isMarked)
        .map(({ path, moments = [] }) => [path, moments.map((start) => start + HALF_A_MOMENT)]),
    ),
  };
};
