import type { LegacyProject } from '../../common/projects/legacy-project.ts';
import { folderOf } from '../shared/base-name.ts';

/** The id and the name that a media-pool film gets from where its footage lies. */

interface Clip {
  path?: string;
}

/** A folder's films always get the same id. */
export const projectIdFromPath = (path: string): string => {
  let hash = 0;
  for (let index = 0; index < path.length; index++)
    hash = (Math.imul(hash, 31) + path.charCodeAt(index)) | 0;
  return `proj_${Math.abs(hash).toString(36)}`;
};

export const projectIdFromClips = ([first]: Clip[]): string =>
  projectIdFromPath(folderOf(first?.path ?? '') || 'project');

/** Folders of one part of the day: the couple's folder is the one above. */
export const standardSectionWords = new Set([
  'ראשית',
  'חוץ',
  'חוץ צילומים',
  'חופה',
  'קבלה',
  'ריקודים',
  'הכנות',
  'preparation',
  'prep',
  'outside_photoshoot',
  'outdoor',
  'outside',
  'reception',
  'ceremony',
  'zaze',
  'party',
  'dance',
]);

export const projectNameFromClips = ([first]: Clip[]): string => {
  const folders = (first?.path ?? '').split(/[/\\]/).filter(Boolean).slice(0, -1);
  const [folder, above] = folders.reverse();
  if (folder) return above && standardSectionWords.has(folder.toLowerCase()) ? above : folder;
  const today = new Date().toLocaleDateString('he-IL', { day: 'numeric', month: 'short' });
  return `Wedding · ${today}`;
};

/** The media-pool project whose footage lies in a folder. */
export const projectOfFolder = (projects: LegacyProject[], folder: string): string | undefined =>
  projects.find((project) => {
    const [first] = (project.type === undefined && project.mpClips) || [];
    return project.id === projectIdFromPath(folder) || (first && folderOf(first.path) === folder);
  })?.id;
