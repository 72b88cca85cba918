import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { SoundMap, StoredSoundMap } from '../../../common/films/sound-map.ts';
import type { DuplicateMap } from '../../film/model/scan-records.ts';

/** The maps that go up beside the footage, in which every file has its name in the job. */

export type NamedSource = FootageFile & { cloudName: string };

/** A file of the job that is made here rather than chosen. */
export interface MapFile {
  id: 'dupmap' | 'audiomap';
  name: string;
  path: string;
  size: number;
}

/** Cloud names by path, and by those names that only one source has. */
const cloudNames = (sources: NamedSource[]): Map<string, string> => {
  const names = new Map<string, string>();
  const repeated = new Set<string>();
  for (const { name, cloudName } of sources) {
    if (names.has(name)) repeated.add(name);
    names.set(name, cloudName);
  }
  for (const name of repeated) names.delete(name);
  for (const { path, cloudName } of sources) names.set(path, cloudName);
  return names;
};

export const nameDuplicatesForCloud = (map: DuplicateMap, sources: NamedSource[]): DuplicateMap => {
  const names = cloudNames(sources);
  const nameOf = (file: string) => names.get(file) ?? file;
  const review = map.quality_review;
  const units = (review?.units ?? []).filter(({ file }) => names.has(file));
  const known = new Set(units.map(({ id }) => id));
  return {
    ...map,
    ...(review && {
      quality_review: {
        ...review,
        units: units.map((unit) => ({ ...unit, file: nameOf(unit.file) })),
        groups: review.groups
          .map((group) => group.filter((id) => known.has(id)))
          .filter((group) => group.length > 1),
      },
    }),
    file_groups: map.file_groups.map((group) => group.map(nameOf)),
    moment_groups: map.moment_groups.map((group) =>
      group.map((moment) => ({ ...moment, file: nameOf(moment.file) })),
    ),
  };
};

export const writeDuplicateMap = async (
  bridge: DesktopBridge,
  map: DuplicateMap | null,
  sources: NamedSource[],
): Promise<MapFile | null> => {
  if (!map) return null;
  const { quality_review, file_groups, moment_groups } = map;
  if (!quality_review && file_groups.length + moment_groups.length === 0) return null;
  const content = JSON.stringify(nameDuplicatesForCloud(map, sources));
  const written = await bridge.dupWriteMap(content).catch(() => null);
  if (written?.ok) {
    const { path, size } = written;
    return { id: 'dupmap', name: 'duplicate_groups.json', path, size: Math.max(1, size) };
  }
  if (quality_review) throw new Error('Footage check could not be prepared. Try again.');
  return null;
};

/** The films of a wedding share its map, but each has names of its own for the files. */
export const writeSoundMap = async (
  bridge: DesktopBridge,
  map: SoundMap | null | undefined,
  sources: NamedSource[],
  projectId = '',
): Promise<MapFile | null> => {
  if (map?.schema !== 'tovix_audio_map_v1' || !Array.isArray(map.files)) return null;
  const byPath = new Map(sources.map(({ path, cloudName }) => [path, cloudName]));
  // Where the files lie is nobody's business but this computer's.
  const { _mapPath, sourceFiles, ...heard }: SoundMap & Partial<StoredSoundMap> = map;
  const files = map.files.map(({ path, ...entry }) => ({
    ...entry,
    file: byPath.get(path) ?? entry.name,
  }));
  const written = await bridge.audioScanWriteMap(
    `${map.signature || 'wedding'}-upload${projectId && `-${projectId}`}`,
    JSON.stringify({ ...heard, files }),
  );
  if (!written?.ok) throw new Error('Wedding sound map could not be prepared');
  const { path, size } = written;
  return { id: 'audiomap', name: 'audio_map.json', path, size: Math.max(1, size) };
};
