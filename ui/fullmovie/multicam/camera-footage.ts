/*
 * Merges what a camera's own entries, the shared library and the measured lengths tell of its
 * files into one sorted list. cameraSections settles which sections count for the camera,
 * cameraFootage keeps a library tag only if it belongs to one of them, and lengthOf adds up the
 * durations of such a list.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import type { DurationByPath } from '../../projects/library/cameras.ts';
import type { FootageLibrary } from '../../projects/library/footage-library.ts';
import { baseName } from '../../shared/base-name.ts';

/** A camera's files as its pool shows them. */

export type CutSection = 'ceremony' | 'party';

const OWN_SECTIONS: Record<CutSection, Section> = {
  ceremony: { id: 'ceremony', label: 'Ceremony', color: '#f87171' },
  party: { id: 'party', label: 'Party', color: '#c084fc' },
};

export const cameraSections = (
  { sections }: MulticamCamera,
  library: FootageLibrary,
  section: CutSection,
): Section[] => {
  // An empty list counts as none, so there is always at least one section to show.
  if (sections?.length) return sections;
  // A chapter without a section of its own stands in the library by its bare name.
  const shared = library.sections.find(({ id, color }) => id === section && color);
  return [shared ?? OWN_SECTIONS[section]];
};

/**
 * Numeric, so that C2.MP4 comes before C10.MP4.
 */
const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

export const cameraFootage = (
  camera: MulticamCamera,
  library: FootageLibrary,
  { section, lengths }: { section: CutSection; lengths: DurationByPath },
): FootageFile[] => {
  const { files, footage = [] } = camera;
  const sections = new Set(
    cameraSections(camera, library, section).map(({ id }) => normalizeSectionId(id)),
  );
  /** Under another chapter's section a file would look left out, and be in the cut. */
  const tagOf = ({ tag }: Pick<FootageFile, 'tag'>) =>
    tag && sections.has(normalizeSectionId(tag)) ? tag : section;
  const paths = new Set(files);
  const byPath = (list: FootageFile[]) =>
    new Map(list.filter(({ path }) => paths.has(path)).map((file) => [file.path, file]));
  const [sharedFiles, ownFiles] = [byPath(library.files), byPath(footage)];
  return files
    .map((path): FootageFile => {
      const shared = sharedFiles.get(path);
      const own = ownFiles.get(path);
      // An entry of the camera's own decides even without a tag: the file then stays untagged.
      // Only files lacking such an entry go through tagOf.
      const tag = own ? (own.tag ?? null) : tagOf(shared ?? {});
      // With || a duration of 0 counts as unknown and the next source is asked; ?? would stop at
      // the 0.
      const duration = own?.duration || shared?.duration || lengths[path]?.duration || 0;
      return { ...shared, ...own, path, name: own?.name ?? baseName(path), tag, duration };
    })
    .sort((one, other) => byName.compare(baseName(one.path), baseName(other.path)));
};

/** Seconds; null while some file's length is unknown. */
export const lengthOf = (footage: FootageFile[]): number | null => {
  // A missing duration becomes 0, and a single 0 makes the whole length null: 60 and 0 give null,
  // not 60.
  const lengths = footage.map(({ duration = 0 }) => duration);
  return lengths.length > 0 && lengths.every((length) => length > 0)
    ? lengths.reduce((total, length) => total + length, 0)
    : null;
};
