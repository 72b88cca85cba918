import type { Footage } from '../../footage/job-footage.ts';
import type { Job } from '../../jobs/job.ts';
import { finite, listOf, recordOf } from '../../requests/fields.ts';
import { refuse } from '../../requests/refusal.ts';
import type { Section } from '../../songs/cut-map.ts';
import type { Soundtrack } from './soundtrack.ts';

/** A part of the film with its clips, in their order; a clip may be in several. */
export type SectionClips = Section & { place: number; files: string[] };

/** The sections that have clips, each as long as its share of the music; the first one awaits it. */
export const readSections = (
  { settings, uploads }: Job,
  { songs, duration }: Pick<Soundtrack, 'songs' | 'duration'>,
): SectionClips[] => {
  const clips = recordOf(settings.sectionClips);
  const known = new Set(uploads.map(({ filename }) => filename));
  const filled = listOf(settings.sectionOrder).flatMap((id, place) => {
    const files = listOf(clips[String(id)])
      .map(String)
      .filter((file) => known.has(file));
    const { customName, pct } = recordOf(recordOf(settings.sectionMeta)[String(id)]);
    const label = typeof customName === 'string' && customName ? customName : String(id);
    return files.length > 0
      ? [{ id: String(id), label, place, files, share: finite(pct) ?? 0 }]
      : [];
  });
  if (filled.length === 0) refuse(422, 'No clips are in the sections of this film.');

  // A section without a share of its own gets a usual one.
  const usual = 100 / filled.length;
  const shareOf = ({ share }: { share: number }) => (share > 0 ? share : usual);
  const all = filled.reduce((sum, section) => sum + shareOf(section), 0);
  const begin = Math.min(...songs.map(({ at }) => at));
  let end = begin;
  return filled.map((section, index) => {
    const start = index > 0 ? end : 0;
    end += ((duration - begin) * shareOf(section)) / all;
    const { id, label, place, files } = section;
    return { id, label, place, files, start, end };
  });
};

/** Every clip once. */
export const footageOf = ({ uploads }: Job, sections: SectionClips[]): Footage[] =>
  uploads.flatMap(({ filename, size }, place) => {
    const section = sections.find(({ files }) => files.includes(filename));
    return section ? [{ file: filename, size, place, section: section.id }] : [];
  });
