/*
 * Turns a cloud job back into a local project: its files are downloaded one after another into the
 * job's cache folder, then the settings are translated from the job's file names to local paths,
 * and the result is saved. A failed download ends the restore, while a failed save only leaves the
 * project without an id. Restoring again reuses files already present and spares earlier restores
 * that the user has edited.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type {
  CloudFile,
  CloudRestore,
  RestoredProject,
  RestoreProgressEvent,
} from '../../common/bridge/downloads.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';
import { sizeOf } from '../files/size-of.ts';
import { localProjectPath } from '../projects/project-owner-policy.ts';
import type { Run } from '../run.ts';
import { ensureCloudCacheDir } from './cloud-cache.ts';
import { streamDownload } from './remote-files.ts';

/** A name of its own for every file: two may differ only in characters that are replaced. */
const localNames = (files: CloudFile[]): string[] => {
  // Holds lower-case names, because some file systems treat A.mp4 and a.mp4 as one file.
  const used = new Set<string>();
  return files.map(({ filename }, index) => {
    const unnamed = `file_${index}`;
    // Separators are replaced too, so a name cannot lead out of the folder. For example, a?.mp4
    // and a*.mp4 both become a_.mp4, and the second, at index 1, is then stored as 1_a_.mp4.
    let name = (filename || unnamed).replace(/[^\u0590-\u05ff\w.\- ]/g, '_');
    // These two would point to the folder itself or its parent.
    if (name === '.' || name === '..') name = unnamed;
    while (used.has(name.toLowerCase())) name = `${index}_${name}`;
    used.add(name.toLowerCase());
    return name;
  });
};

/** The job's original files on this machine, by their names in the job. */
const downloadFiles = async (
  folder: string,
  { jobId, downloadUrls }: CloudRestore,
  onProgress: (progress: RestoreProgressEvent) => void,
): Promise<Map<string, string>> => {
  // Keyed by the job's own names, since the settings refer to files by those.
  const paths = new Map<string, string>();
  const names = localNames(downloadUrls);
  for (const [fileIndex, { filename, url, size: expected }] of downloadUrls.entries()) {
    const path = join(folder, names[fileIndex] as string);
    const report = (pct: number) =>
      onProgress({ jobId, fileIndex, filesTotal: downloadUrls.length, pct, name: filename });
    report(0);
    const cached = await sizeOf(path);
    // Without an expected size, any file that is not empty counts as complete. With one, a file of
    // 900 bytes where 1000 are expected is fetched again.
    if (cached === 0 || (expected && cached !== expected)) {
      const download = await streamDownload(url, path, report);
      if (!download.ok) throw new Error(`${filename}: ${download.error}`);
    }
    paths.set(filename, path);
  }
  return paths;
};

/** What opening and saving a project changes in it by themselves. */
const NOT_EDITED = new Set(['id', 'createdAt', 'savedAt', 'song1Duration', 'song2Duration']);

/**
 * The saving time differs at every restore, so comparing it would make each earlier one look
 * edited.
 */
const editedPart = (project: object): object =>
  Object.fromEntries(Object.entries(project).filter(([member]) => !NOT_EDITED.has(member)));

const isUntouched = (file: string, project: RestoredProject): boolean => {
  try {
    const stored = readJson<RestoredProject>(file);
    return stored !== null && isDeepStrictEqual(editedPart(stored), editedPart(project));
  } catch {
    // A file that cannot be read counts as edited, so it is kept and the next number is tried.
    return false;
  }
};

/** Null when it cannot be saved. What the user made of an earlier restore stays beside the new one. */
const saveRestored = (folder: string, project: RestoredProject): string | null => {
  // For job 7 the ids tried are cloud_7, cloud_7_2, cloud_7_3 and so on, until one is free or
  // holds an untouched restore, which is overwritten.
  for (let count = 1; ; count++) {
    const id = `cloud_${project.cloudJobId}${count > 1 ? `_${count}` : ''}`;
    const file = localProjectPath(folder, id);
    if (!file) return null;
    if (existsSync(file) && !isUntouched(file, project)) continue;
    atomicWrite(file, JSON.stringify(project, null, 2));
    return id;
  }
};

/** Rebuilds a media-pool project from the files and settings of its cloud job. */
export const restoreCloudProject = async (
  run: Run,
  ownerId: string,
  restore: CloudRestore,
  onProgress: (progress: RestoreProgressEvent) => void,
): Promise<RestoredProject> => {
  const { jobId, name, settings = {} } = restore;
  const folder = await ensureCloudCacheDir(run, jobId);
  const paths = await downloadFiles(folder, restore, onProgress);
  const songs = [settings.songFilename, settings.song2Filename];
  // A song that was not among the downloads becomes null, which also switches it off below
  // whatever the settings say.
  const [songPath, song2Path] = songs.map((song) => paths.get(song ?? '') ?? null) as [
    string | null,
    string | null,
  ];
  // Whatever is not named as a song counts as a clip, even if no section uses it.
  const clips = [...paths].filter(([file]) => !songs.includes(file));

  const project: RestoredProject = {
    ownerId,
    name: name || 'Untitled cloud project',
    savedAt: Date.now(),
    outputPath: null,
    cloudJobId: jobId,
    mpClips: await Promise.all(
      clips.map(async ([file, path]) => ({ name: file, path, size: await sizeOf(path) })),
    ),
    mpSections: Object.fromEntries(
      Object.entries(settings.sectionClips ?? {}).map(([section, files]) => [
        section,
        files.flatMap((file) => paths.get(file) ?? []),
      ]),
    ),
    songPath,
    song1Enabled: songPath !== null && settings.song1Enabled !== false,
    songTrimStart: settings.songTrimStart ?? 0,
    songTrimEnd: settings.songTrimEnd ?? null,
    song1Duration: null,
    song2Path,
    song2Enabled: song2Path !== null && settings.song2Enabled !== false,
    song2TrimStart: settings.song2TrimStart ?? 0,
    song2TrimEnd: settings.song2TrimEnd ?? null,
    song2Duration: null,
    song1StartTime: settings.song1StartTime ?? 0,
    song2StartTime: settings.song2StartTime ?? 0,
    crossfadeDuration: settings.crossfadeDuration ?? 0,
    song1FadeIn: settings.song1FadeIn ?? 0,
    song1FadeOut: settings.song1FadeOut ?? 0,
    song2FadeIn: settings.song2FadeIn ?? 0,
    song2FadeOut: settings.song2FadeOut ?? 0,
    sectionOrder: settings.sectionOrder ?? [],
    sectionMeta: settings.sectionMeta ?? {},
    ...(settings.songsPlaced && { songsPlaced: true }),
  };
  try {
    const id = saveRestored(join(run.folders.userData, 'saved_projects'), project);
    return id ? { ...project, id } : project;
  } catch {
    // The files are already here, so the project is still handed over when it cannot be written.
    return project;
  }
};
