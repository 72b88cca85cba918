/*
 * Imports a timeline into DaVinci Resolve by writing a Python script next to it and running that
 * against the application's scripting library. The steps go from finding the application and its
 * scripting files, through starting it, to running the script and reading one result word from its
 * output. Any result but OK leads to the file being shown for an import by hand, while an
 * unexpected error becomes a failed answer.
 */
import { existsSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { EditorOpenResult, ManualImportReason } from '../../../common/bridge/timelines.ts';
import { errorMessage } from '../../../common/coded-error.ts';
import type { Application } from '../../application.ts';
import { runProgram } from '../../tools/run-program.ts';
import { findResolveAppBundle, launchApplication } from './editor-applications.ts';
import { buildResolvePython, type ResolveTimeline } from './resolve-script.ts';

/**
 * Fixed places come first, because an application started from the macOS desktop often has a short
 * search path. If none exists, the bare name is left to that path.
 */
const PYTHONS = ['/usr/bin/python3', '/opt/homebrew/bin/python3', '/usr/local/bin/python3'];
const PATIENCE_MS = 120_000;

/**
 * Keeps only the reasons written wholly in capitals, which come from running the script; reasons
 * such as no-scripting are found before it runs.
 */
type Outcome = Extract<ManualImportReason, Uppercase<ManualImportReason>> | 'OK';

export const findPython3 = (): string => PYTHONS.find(existsSync) ?? 'python3';

/**
 * pgrep ends with an error code when nothing matches, so a rejection is an ordinary no here.
 */
export const isResolveRunning = (): Promise<boolean> =>
  runProgram('pgrep', ['-x', 'Resolve']).then(
    ({ output }) => output.toString().trim() !== '',
    () => false,
  );

const RATE = /<timebase>(\d+)<\/timebase>\s*<ntsc>(TRUE|FALSE)/i;

/** A timeline's own frames a second, in which its markers count; its rate is the first in the file. */
const timelineRate = async (file: string): Promise<number> => {
  // Without a match the rate is 25. A timebase of 30 with ntsc TRUE gives 30 / 1.001, about 29.97.
  const [, timebase = 25, ntsc] = RATE.exec(await readFile(file, 'utf8')) ?? [];
  return Number(timebase) / (ntsc?.toUpperCase() === 'TRUE' ? 1.001 : 1);
};

const runScript = async (script: string, env: NodeJS.ProcessEnv): Promise<Outcome> => {
  try {
    const { output, errors, timedOut } = await runProgram(findPython3(), [script], {
      env: { ...process.env, ...env },
      timeoutMs: PATIENCE_MS,
    });
    if (errors) console.error('[timelines] DaVinci Resolve’s import:', errors.trim());
    // Comes before the output is read: a script that was stopped has no result that counts.
    if (timedOut) return 'TIMEOUT';
    // The result is picked out by its mark, so other printed lines do no harm; output without the
    // mark gives UNKNOWN.
    const [, token] = /TOVIX_RESULT:(\w+)/.exec(output.toString()) ?? [];
    return (token as Outcome | undefined) ?? 'UNKNOWN';
  } catch {
    return 'SPAWNFAIL';
  }
};

/**
 * The caller must name only the file. The frame rate cannot be passed in, because it is read from
 * the timeline itself.
 */
export type ResolveImport = Pick<ResolveTimeline, 'xmlPath'> &
  Partial<Omit<ResolveTimeline, 'fps'>>;

/**
 * Brings a timeline into DaVinci Resolve, which is started if need be. Where that cannot be done,
 * the file is shown for an import by hand. Never rejects.
 */
export const runResolveImport = async (
  { desktop, folders }: Pick<Application, 'desktop' | 'folders'>,
  request: ResolveImport,
): Promise<EditorOpenResult> => {
  const { xmlPath: file } = request;
  const leaveToUser = async (reason: ManualImportReason): Promise<EditorOpenResult> => {
    // Failing to show the file does not change the answer, which still tells the user to import by
    // hand.
    await desktop.revealPath(file).catch(() => {});
    return { ok: true, opened: false, manual: true, file, reason };
  };
  try {
    // Checked first, as every later way out would show or import this file.
    if (!existsSync(file)) throw new Error(`${basename(file)} is not there any more.`);
    const bundle = await findResolveAppBundle(folders.applications);
    // Awaited inside the try, so that a rejection would still become an answer.
    if (!bundle) return await leaveToUser('resolve-not-found');
    const library = join(bundle, 'Contents/Libraries/Fusion/fusionscript.so');
    const modules = join(bundle, 'Contents/Resources/Developer/Scripting/Modules');
    if (!existsSync(library) || !existsSync(modules)) return await leaveToUser('no-scripting');
    if (!(await isResolveRunning())) launchApplication(bundle);

    const now = Date.now();
    // Lies in the timeline's folder, with the time in its name to keep it apart from earlier
    // scripts.
    const script = join(dirname(file), `tovix_resolve_${now}.py`);
    // An empty project or timeline name falls back as well as an absent one, while the lists give
    // way only when they are absent.
    const timeline: ResolveTimeline = {
      xmlPath: file,
      projectName: request.projectName || 'Tovix',
      timelineName: request.timelineName || `Tovix ${now}`,
      flagged: request.flagged ?? [],
      markers: request.markers ?? [],
      clipColors: request.clipColors ?? {},
      fps: await timelineRate(file),
    };
    await writeFile(script, buildResolvePython(timeline));
    const outcome = await runScript(script, {
      RESOLVE_SCRIPT_LIB: library,
      PYTHONPATH: modules,
    });
    if (outcome !== 'OK') return await leaveToUser(outcome);
    // The application is running by now, so this brings it to the front.
    launchApplication(bundle);
    return { ok: true, opened: true, file };
  } catch (error) {
    return { ok: false, error: errorMessage(error) };
  }
};
