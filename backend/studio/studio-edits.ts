import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Reply, Sent } from '../../common/bridge/table.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { readJson } from '../files/read-json.ts';

/** What the Studio keeps of each project: its film as it was left there. */

const studioEditPath = ({ folders }: Application, projectId: unknown): string => {
  if (typeof projectId !== 'string' || !/^[A-Za-z0-9_\-.]+$/.test(projectId))
    throw new Error('invalid projectId');
  const folder = join(folders.userData, 'saved_projects');
  mkdirSync(folder, { recursive: true });
  return join(folder, `${projectId}.studio.json`);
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
    'studio-load-edit': (_caller, { projectId }) => {
      try {
        return readJson(studioEditPath(app, projectId));
      } catch {
        return null;
      }
    },
  };
};
