import { mkdirSync, readdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import type { KeptEdit } from '../../common/bridge/studio.ts';
import type { Reply, Sent } from '../../common/bridge/table.ts';
import { errorMessage } from '../../common/coded-error.ts';
import { mapTexts } from '../../common/map-texts.ts';
import { isSoundEdit } from '../../common/projects/studio-edit.ts';
import { type Application, push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';
import { relinkProjectMedia } from '../projects/project-media-relink.ts';
import { studioPage } from './studio-window.ts';

/** What the Studio keeps of each film: how it was left there. */

const ENDING = '.studio.json';

const folderOf = ({ folders }: Pick<Application, 'folders'>): string =>
  join(folders.userData, 'saved_projects');

const studioEditPath = (app: Application, projectId: unknown): string => {
  if (typeof projectId !== 'string' || !/^[A-Za-z0-9_\-.]+$/.test(projectId))
    throw new Error('invalid projectId');
  mkdirSync(folderOf(app), { recursive: true });
  return join(folderOf(app), projectId + ENDING);
};

/** What the Studio cannot open is as good as cut off: the copy before it may be whole. */
const parseEdit = (text: string): unknown => {
  const edit: unknown = JSON.parse(text);
  if (!isSoundEdit(edit)) throw new Error('Not an edit');
  return edit;
};

/** No project's id holds a dot: what follows one is the id of its film's job. */
const listEdits = (app: Pick<Application, 'folders'>, projectId: string): KeptEdit[] =>
  readdirSync(folderOf(app))
    .filter((name) => name.startsWith(`${projectId}.`) && name.endsWith(ENDING))
    .flatMap((name) => {
      const found = statSync(join(folderOf(app), name), { throwIfNoEntry: false });
      return found ? { id: name.slice(0, -ENDING.length), savedAt: found.mtimeMs } : [];
    });

/** For a project that is removed: the next one of its footage has the same id. */
export const removeStudioEdits = (app: Pick<Application, 'folders'>, projectId: string): void => {
  for (const { id } of listEdits(app, projectId)) rmSync(join(folderOf(app), id + ENDING));
};

/** Nobody has worked on it: it stays as old as it is, which tells what film it is of. */
const moveFiles = (file: string, moved: ReadonlyMap<string, string>): void => {
  const edit = readJson(file, parseEdit);
  const next = mapTexts(edit, (text) => moved.get(text) ?? text);
  if (next === edit) return;
  const { atime, mtime } = statSync(file);
  atomicWrite(file, JSON.stringify(next));
  utimesSync(file, atime, mtime);
};

export const studioEditChannels: Feature = (app) => {
  const save = (
    _caller: unknown,
    { projectId, data }: Sent<'studio-save-edit'>[0],
  ): Reply<'studio-save-edit'> => {
    try {
      atomicWrite(studioEditPath(app, projectId), JSON.stringify(data));
      return { ok: true };
    } catch (error) {
      return { ok: false, error: (error as Error).message };
    }
  };
  return {
    'studio-save-edit': save,
    'studio-save-edit-sync': save,
    'studio-move-files': (_caller, files) => {
      const moved = new Map(files.moved);
      for (const { id } of listEdits(app, files.projectId))
        try {
          moveFiles(studioEditPath(app, id), moved);
        } catch (error) {
          // The others follow all the same; this one does when its project is opened again.
          console.warn('[studio] footage of an edit not moved:', errorMessage(error));
        }
      push(studioPage(), 'studio-files-moved', files);
      return { ok: true };
    },
    'studio-load-edit': (_caller, { projectId }) => {
      try {
        return relinkProjectMedia(readJson(studioEditPath(app, projectId), parseEdit));
      } catch {
        return null;
      }
    },
    'studio-list-edits': (_caller, { projectId }) => {
      try {
        return listEdits(app, projectId);
      } catch {
        return [];
      }
    },
  };
};
