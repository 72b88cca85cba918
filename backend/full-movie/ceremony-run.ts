/*
 * Runs the ceremony engine, one run at a time, and keeps a single state of it in this module. Each
 * change goes through publishZazeState, which merges it, pushes the whole state to the main window
 * and writes it into the saved project. The run and its cancel work together through that state:
 * the cancel marks it and kills the process, and the run, once the engine has ended, reads the
 * mark to choose its last state.
 */
import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import type {
  ZazeRunRequest,
  ZazeRunResult,
  ZazeRunState,
} from '../../common/bridge/full-movie.ts';
import { isRecord } from '../../common/record.ts';
import { type Application, push } from '../application.ts';
import type { Feature } from '../channels.ts';
import { atomicWrite } from '../files/atomic-write.ts';
import { createOutputRelay } from '../pipeline/output-relay.ts';
import { localProjectPath, readOwnedLocalProject } from '../projects/project-owner-policy.ts';
import { signalChild } from '../tools/children.ts';
import { engineVariables, findEngine, runEngine } from './ceremony-engine.ts';

/** The one run of the ceremony engine, as every screen sees it and its project keeps it. */

export const ceremonyEngine: { process: ChildProcess | null } = { process: null };
let isRunning = false;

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
  // A run without a project, or one whose project the present owner cannot read, is simply not
  // saved.
  const file = localProjectPath(join(app.folders.userData, 'saved_projects'), projectId);
  const project = file && owner ? readOwnedLocalProject(file, owner) : null;
  if (!file || !project) return;
  // Only a finished film touches the saved result and paths. Spreading null adds nothing, so a run
  // that fails or is cancelled leaves an earlier film in the project.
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

const STOPPED = 'The cut did not finish';

const runCeremony = async (app: Application, request: ZazeRunRequest): Promise<ZazeRunResult> => {
  // Nothing is awaited between this check and the setting of the flag, so two requests cannot both
  // pass. The engine is looked for in between: if that throws, the flag is still down and another
  // run may start.
  if (isRunning) throw new Error('A ceremony cut is already running');
  const engine = findEngine(app);
  isRunning = true;
  const startedAt = Date.now();
  const folder = join(app.folders.userData, 'projects/ceremony');
  const outputDir = join(folder, `ceremony_${startedAt.toString(36)}`);
  const relay = createOutputRelay(app);
  publishZazeState(app, {
    ...{ status: 'processing', projectId: request.projectId ?? null, pct: 0, stage: 'Starting…' },
    ...{ result: null, error: null, outputDir, startedAt, finishedAt: null },
  });
  // The patch comes after the two nulls, so a finished run can put its result in. The percentage
  // stays where it was unless the patch names one.
  const end = (patch: Partial<ZazeRunState>) =>
    publishZazeState(app, { result: null, error: null, ...patch, finishedAt: Date.now() });
  try {
    const ended = await runEngine(engine, {
      ...{ outputDir, variables: engineVariables(request, outputDir), onText: relay.hear },
      onStart: (child) => {
        ceremonyEngine.process = child;
      },
      onProgress: (pct) => {
        // A cancelled run may still have something to say.
        if (zazeRunState.status !== 'processing') return;
        const progress = { pct, stage: 'Processing…' };
        push(app.mainWindow()?.page, 'zaze-progress', progress);
        publishZazeState(app, progress);
      },
    }).catch(() => ({ code: null, result: null, hasFailed: false }));
    // An engine that could not be run arrives here with neither code nor result, and ends as
    // failed like one that left no film.
    const { code, result, hasFailed } = ended;
    const error = hasFailed ? `${STOPPED}. Please try again.` : null;
    // Asked first, because a killed engine has no exit code and would otherwise be shown as
    // failed.
    if (zazeRunState.status === 'cancelled') end({ pct: 0, stage: 'Cancelled' });
    else if (code === 0 && result?.video) end({ status: 'done', pct: 100, stage: 'Ready', result });
    else end({ status: 'error', stage: 'Failed', error: error ?? STOPPED });
    return { code, outputDir, result, error };
  } finally {
    // However the run ended, a later cancel must find no process and a new run must be let in.
    relay.finish();
    ceremonyEngine.process = null;
    isRunning = false;
  }
};

export const ceremonyRunChannels: Feature = (app) => ({
  'run-zaze': (_caller, request) => runCeremony(app, request ?? {}),
  'zaze-state': () => zazeRunState,
  'zaze-cancel': () => {
    // Null between runs, and also in a run until its engine has started.
    const engine = ceremonyEngine.process;
    if (!engine) return false;
    // Published before the kill: the end of the run looks for this status, and progress that still
    // comes in is dropped because of it.
    publishZazeState(app, { status: 'cancelled', stage: 'Cancelling…', error: null });
    signalChild(engine, 'SIGKILL');
    return true;
  },
});
