import { readdirSync, statSync } from 'node:fs';
import { mapTexts } from '../../common/map-texts.ts';

export interface VolumeFiles {
  /** The names in a folder. */
  list: (folder: string) => string[];
  /** Whether a file or folder is there; throws when that cannot be told. */
  exists: (path: string) => boolean;
}

export interface RelinkOptions {
  platform?: NodeJS.Platform;
  volumes?: string;
  files?: VolumeFiles;
}

const diskFiles: VolumeFiles = {
  list: (folder) => readdirSync(folder),
  exists: (path) => {
    const found = statSync(path, { throwIfNoEntry: false });
    return found !== undefined && (found.isFile() || found.isDirectory());
  },
};

/** macOS mounts a disk whose name is still taken as "NAME 1", "NAME 2" and so on. */
const diskName = (volume: string): string => volume.replace(/ \d+$/, '');

/** What stays of a path when its disk is mounted under another name. */
export const withoutDisk = (path: string): string => path.replace(/^\/Volumes\/[^/]+/, '');

const pathResolver = (volumes: string, files: VolumeFiles): ((path: string) => string) => {
  const resolved = new Map<string, string>();
  let mounted: string[] | undefined;

  const find = (path: string): string => {
    const [disk = '', ...rest] = path.slice(volumes.length + 1).split('/');
    if (!disk || !rest.some(Boolean) || rest.includes('..') || path.includes('\0')) return path;
    try {
      mounted ??= files.list(volumes);
      const namesakes = mounted.filter(
        (volume) => volume !== disk && diskName(volume) === diskName(disk),
      );
      // A disk that sleeps would be waited for.
      if (namesakes.length === 0 || files.exists(path)) return path;
      const places = namesakes
        .map((volume) => [volumes, volume, ...rest].join('/'))
        .filter(files.exists);
      return places.length === 1 ? (places[0] as string) : path;
    } catch {
      return path;
    }
  };

  return (path) => {
    if (!path.startsWith(`${volumes}/`)) return path;
    const known = resolved.get(path);
    if (known !== undefined) return known;
    const found = find(path);
    resolved.set(path, found);
    return found;
  };
};

/** Finds media again whose disk macOS has mounted under a changed name. */
export const relinkProjectMedia = <T>(
  value: T,
  { platform = process.platform, volumes = '/Volumes', files = diskFiles }: RelinkOptions = {},
): T => {
  if (platform !== 'darwin') return value;
  const resolve = pathResolver(volumes, files);

  const walkText = (text: string): string => {
    // Spares a project on no such disk the parsing of megabytes at every read.
    if (!text.includes(`${volumes}/`)) return text;
    if (/^\s*[[{]/.test(text)) {
      try {
        const parsed: unknown = JSON.parse(text);
        const walked = mapTexts(parsed, walkText);
        return walked === parsed ? text : JSON.stringify(walked);
      } catch {
        return text;
      }
    }
    return text.includes('\x1f') ? text.split('\x1f').map(resolve).join('\x1f') : resolve(text);
  };

  return mapTexts(value, walkText);
};
