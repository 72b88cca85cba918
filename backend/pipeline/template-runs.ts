/*
 * Lists the template packs that the reels program accepts and runs it to make a reel from one of
 * them. Both paths start the same script, with "load" or "generate", and read JSON from the lines
 * it prints. A run first checks the template and footage by their real paths, then makes its
 * folder, passes output to the page as it comes and finally reads the files left behind. Refused
 * requests reject, while failures of the program itself come back as events in the result.
 */
import { existsSync } from 'node:fs';
import { readdir, readFile, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import type {
  ReelTemplate,
  ReelTemplateRequest,
  ReelTemplateResult,
} from '../../common/bridge/pipeline.ts';
import { isRecord, type JsonRecord } from '../../common/record.ts';
import { type Application, push } from '../application.ts';
import { approvedFootageFolders } from '../media/dialogs.ts';
import { runProgram } from '../tools/run-program.ts';
import { customerProgress } from './customer-progress.ts';
import { decodeChunks } from './output-relay.ts';
import { pipelineFolder, pythonProgram } from './pipeline-folder.ts';
import { approvedRoot, buildReelGenerateArgs, reelBoardPayload } from './reels-template-runner.ts';
import { shippedTools } from './run-environment.ts';
import { createRunFolder } from './run-folder.ts';

const placesOf = (app: Application) => {
  const folder = pipelineFolder(app);
  return {
    folder,
    python: pythonProgram(folder),
    script: join(folder, 'reels/run_pipeline.py'),
    packs: join(folder, 'reference_bank/reels_templates'),
  };
};

/**
 * Undefined marks a line that is no JSON; null would not do, since "null" is valid JSON.
 */
const parseLine = (line: string): unknown => {
  try {
    return JSON.parse(line);
  } catch {
    return undefined;
  }
};

/** One pack must not keep the others from being shown. */
const LOAD_MS = 120_000;

/**
 * Answers a list of one or none, so that the caller can spread it. A run that rejects is treated
 * like one that printed nothing: the pack is logged and left out.
 */
const loadTemplate = async (app: Application, root: string): Promise<ReelTemplate[]> => {
  const { folder, python, script } = placesOf(app);
  const args = [script, 'load', '--template', root];
  const run = runProgram(python, args, { cwd: folder, timeoutMs: LOAD_MS });
  const { output } = await run.catch(() => ({ output: '' }));
  // Just the last line is the answer; whatever the program prints before it is ignored.
  const told = parseLine(output.toString().trim().split('\n').at(-1) ?? '');
  // root comes last, so the folder that was really loaded wins over a root in the answer.
  if (isRecord(told) && told.ok === true) return [{ ...told, root }];
  const reason = isRecord(told) && told.message ? `: ${told.message}` : '';
  console.error(`[reels] The template in ${root} cannot be used${reason}`);
  return [];
};

/** The packs that the reels program can use; none where there is no such program. */
export const listTemplates = async (app: Application): Promise<ReelTemplate[]> => {
  const { script, packs } = placesOf(app);
  if (!existsSync(script) || !existsSync(packs)) return [];
  // readdir promises no order; sorting keeps the list the same from call to call.
  const names = (await readdir(packs)).sort();
  const templates: ReelTemplate[] = [];
  for (const name of names) {
    const root = join(packs, name);
    if (existsSync(join(root, 'template.json'))) templates.push(...(await loadTemplate(app, root)));
  }
  return templates;
};

/** Hands on whole lines; what follows the last break is none. */
const eachLine = (hear: (line: string) => void): ((text: string) => void) => {
  // Chunks may end in the middle of a line: "a\nb" and then "c\n" are heard as "a" and "bc".
  let unfinished = '';
  return (text) => {
    const lines = (unfinished + text).split('\n');
    unfinished = lines.pop() ?? '';
    for (const line of lines) if (line.trim()) hear(line.trim());
  };
};

const orNull = (path: string): string | null => (existsSync(path) ? path : null);

const isFailure = (event: unknown): event is JsonRecord => isRecord(event) && event.ok === false;

/** Makes a reel after a template and answers it with the shots to choose from. */
export const runTemplate = async (
  app: Application,
  { templateRoot, footageDir }: ReelTemplateRequest,
): Promise<ReelTemplateResult> => {
  const { folder, python, script, packs } = placesOf(app);
  if (!existsSync(script)) throw new Error('Reels pipeline script not found');
  if (!templateRoot || !footageDir)
    throw new Error('Reels template and footage folder are required');
  // From here on the resolved paths are used, not those of the request, so the program gets
  // exactly what was checked.
  const template = await approvedRoot(packs, templateRoot);
  const footage = await realpath(footageDir);
  if (!approvedFootageFolders.has(footage))
    throw new Error('Reels footage folder was not selected by the user');

  // Made only after the checks, so a refused request leaves no folder.
  const outputDir = await createRunFolder(join(app.folders.userData, 'projects/reels_templates'));
  const events: unknown[] = [];
  const tell = (type: 'stdout' | 'stderr', text: string) =>
    push(app.mainWindow()?.page, 'pipeline-output', { type, data: customerProgress(text) });
  // A line that is no JSON is still shown to the page but adds no event.
  const hearLine = (line: string) => {
    const event = parseLine(line);
    if (event !== undefined) events.push(event);
    tell('stdout', line);
  };
  const args = buildReelGenerateArgs({
    script,
    templateRoot: template,
    footageDir: footage,
    outputDir,
  });
  // Stays -1 if the program could not be run, which tells that case from an exit code of its own.
  let code: number | null = -1;
  try {
    ({ code } = await runProgram(python, args, {
      cwd: folder,
      env: { ...process.env, ...shippedTools(folder) },
      onOutput: decodeChunks(eachLine(hearLine)),
      onErrors: (text) => tell('stderr', text),
    }));
  } catch (error) {
    events.push({ ok: false, error: 'spawn_failed', message: String(error) });
  }

  // Looked for whatever the exit code was, so a run that failed late can still show its choices.
  const manifest = orNull(join(outputDir, 'choices_manifest.json'));
  const readBoard = async (path: string) =>
    reelBoardPayload({ manifest: JSON.parse(await readFile(path, 'utf8')), footageDir: footage });
  // An unreadable manifest or a clip outside the footage costs the board but not the result. This
  // must be settled before the return, because it may add the event that becomes the error; the
  // earliest failure is the one answered.
  const board = manifest
    ? await readBoard(manifest).catch((error: Error) => {
        events.push({ ok: false, error: 'reels_board_invalid', message: error.message });
        return null;
      })
    : null;
  return {
    code,
    outputDir,
    events,
    error: events.find(isFailure) ?? null,
    outputPath: orNull(join(outputDir, 'reel.mp4')),
    choicesManifestPath: manifest,
    board,
  };
};
