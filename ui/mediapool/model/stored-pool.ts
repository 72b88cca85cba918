import type {
  MediaPoolClip,
  MediaPoolFilm,
  MediaPoolProject,
  PoolSection,
} from '../../../common/projects/media-pool-project.ts';
import { pickerId } from '../../film/model/section-choice.ts';
import { SECTION_PRESETS, type SectionPresetId, sectionColor } from '../../film/model/sections.ts';
import { nextClipId } from './clips.ts';
import type { SectionMeta } from './generate-request.ts';
import { defaultSections, startSections } from './sections.ts';

/** Reads the clips and sections of a stored project, whichever version or cloud job it is from. */

/** The sections of a project that has no list of its own, from what its last film was made of. */
const sectionsFrom = (order: string[], metas: Record<string, unknown>): PoolSection[] =>
  order.map((id, place) => {
    const { customName, color, pct } = (metas[id] ?? {}) as Partial<SectionMeta>;
    const known = defaultSections().find((section) => pickerId(section.id) === pickerId(id));
    const preset = SECTION_PRESETS[pickerId(id) as SectionPresetId];
    return {
      id,
      name: customName || known?.name || preset?.title || id,
      color: color || known?.color || preset?.color || sectionColor(id, place),
      pct: pct || known?.pct || 15,
    };
  });

const tagsByPath = (sections: Record<string, string[]>): Map<string, string> =>
  new Map(
    Object.entries(sections)
      .flatMap(([id, paths]) => paths.map((path): [string, string] => [path, id]))
      // A clip in two sections stays in the first.
      .reverse(),
  );

export const readPool = (
  project: MediaPoolProject,
): Pick<MediaPoolFilm, 'mpClips' | 'mpSections'> => {
  const { mpSections } = project;
  const mpClips = project.mpClips ?? [];
  const sections = project.sections ?? {};
  const sectionMeta = project.sectionMeta ?? {};
  const list = Array.isArray(mpSections) ? mpSections : [];
  const map = Array.isArray(mpSections) ? {} : (mpSections ?? {});
  const byPath = Object.keys(map).length > 0 ? map : sections;
  const tags = tagsByPath(byPath);
  let next = nextClipId(mpClips);
  const clips = mpClips.map((clip): MediaPoolClip => {
    // A clip that tells a tag, be it none, knows better than what its last film was made of.
    const { id = next++, duration = 0, tag = tags.get(clip.path) ?? null } = clip;
    return { ...clip, id, duration, tag };
  });
  const order = [...new Set([...(project.sectionOrder ?? []), ...Object.keys(byPath)])];
  const used = order.filter((id) => id in sectionMeta || byPath[id]?.length);
  const known = list.length > 0 ? list : sectionsFrom(used, sectionMeta);
  const started = known.length > 0 ? known : defaultSections();
  return { mpClips: clips, mpSections: startSections(started, clips) };
};
