import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import type { ZazeRunState } from '../../common/bridge/full-movie.ts';
import { isRecord } from '../../common/record.ts';
import { type Application, push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { localProjectPath, readOwnedLocalProject } from '../projects/project-owner-policy.ts';

/** The one run of the ceremony engine, as every screen sees it and its project keeps it. */

export const ceremonyEngine: { process: ChildProcess | null } = { process: null };

let zazeRunState: ZazeRunState = {
  status: 'idle',
  projectId: null,
  pct: 0,
  stage: '',
  result: null,
  error: null,
  outputDir: null,
  startedAt: null,
  finishedAt: null,
};

/** The run goes on whether or not its project can be written. */
const updateSavedZazeProject = (app: Application, state: ZazeRunState): void => {
  const { status, projectId, pct, stage, error, startedAt, finishedAt, result } = state;
  const owner = app.credentials.currentLocalProjectOwnerId();
  const file = localProjectPath(join(app.folders.userData, 'saved_projects'), projectId);
  const project = file && owner ? readOwnedLocalProject(file, owner) : null;
  if (!file || !project) return;
  const film = result?.video ? { outputPath: result.video, xmlPath: result.xml ?? null } : null;
  const zaze = {
    ...(isRecord(project.zaze) && project.zaze),
    runState: { status, pct, stage, error, startedAt, finishedAt },
    ...(film && { result }),
  };
  const updated = { ...project, status, savedAt: Date.now(), zaze, ...film };
  try {
    atomicWrite(file, JSON.stringify(updated, null, 2));
  } catch (cause) {
    console.error('[ceremony] the project could not be updated:', (cause as Error).message);
    return;
  }
  push(app.mainWindow()?.page, 'projects-changed');
};

export const publishZazeState = (app: Application, patch: Partial<ZazeRunState>): void => {
  zazeRunState = { ...zazeRunState, ...patch };
  push(app.mainWindow()?.page, 'zaze-state', zazeRunState);
  updateSavedZazeProject(app, zazeRunState);
};

export const ceremonyRunChannels: Feature = (app) => ({
  'zaze-state': () => zazeRunState,
  'zaze-cancel': () => {
    const engine = ceremonyEngine.process;
    if (!engine) return false;
    publishZazeState(app, { status: 'cancelled', stage: 'Cancelling…', error: null });
    engine.kill('SIGKILL');
    return true;
  },
});
