/*
 * Makes a highlights film by running a Python script with its settings in environment variables.
 * Songs are mixed and clips sorted into folders first, which yields the variables; these are noted
 * in the run's log and handed to the script. The script's output goes both to that log and,
 * filtered, to the page. Whether a film was made is judged by comparing the film file before and
 * after the run.
 */
import { existsSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { PipelineRunRequest, PipelineRunResult } from '../../common/bridge/pipeline.ts';
import type { Application } from '../application.ts';
import { fileStamp } from '../files/atomic-write.ts';
import { publishFile } from '../files/publish.ts';
import { takeSlot } from '../tools/children.ts';
import { runProgram } from '../tools/run-program.ts';
import { createOutputRelay, decodeChunks } from './output-relay.ts';
import { FILM, MAIN_SCRIPT, pipelineFolder, pythonProgram } from './pipeline-folder.ts';
import { footageVariables, shippedTools, songVariables } from './run-environment.ts';
import { openRunLog, type RunLog } from './run-log.ts';
import { fillFootageFolder, sectionsOf } from './section-footage.ts';
import { mergeSongs } from './song-merge.ts';

/** However much the pipeline prints, the page hears of it no more often. */
const OUTPUT_THROTTLE_MS = 150;

type Variables = Record<string, string>;

const prepare = async (
  film: PipelineRunRequest,
  output: string,
  { log, signal }: { log: RunLog; signal: AbortSignal },
): Promise<Variables> => {
  const mix = join(output, '_merged_song.mp3');
  const isMerged = await mergeSongs(film, mix, { log: log.line, signal });
  const sections = sectionsOf(film);
  const folder = join(output, '.raw_clips_temp');
  // Without sections nothing is sorted, and `footageVariables` gets null in place of a folder.
  const sorted =
    sections.length > 0 ? { folder, sections: await fillFootageFolder(folder, sections) } : null;
  return {
    OUTPUT_DIR: output,
    ...songVariables(film, isMerged ? mix : null),
    ...footageVariables(film, sorted),
  };
};

const tellOf = (variables: Variables): string[] => {
  // An empty value counts as missing: a start of 1 without an end reads `1 - full`.
  const trim = (song: string) =>
    `${variables[`${song}_TRIM_START`] || '0'} - ${variables[`${song}_TRIM_END`] || 'full'}`;
  return [
    `RAW_CLIPS_PATH: ${variables.RAW_CLIPS_PATH ?? ''}`,
    `SONG_PATH: ${variables.SONG_PATH ?? ''}`,
    `SONG_TRIM: ${trim('SONG')}`,
    `SONG2_PATH: ${variables.SONG2_PATH ?? 'none'}`,
    `SONG2_TRIM: ${trim('SONG2')}`,
    `SECTIONS_JSON: ${variables.SECTIONS_JSON ? 'set' : 'not set'}`,
    '',
  ];
};

const runScript = async (
  app: Application,
  variables: Variables,
  log: RunLog,
): Promise<number | null> => {
  const pipeline = pipelineFolder(app);
  const relay = createOutputRelay(app, OUTPUT_THROTTLE_MS);
  const script = join(pipeline, MAIN_SCRIPT);
  try {
    // Later spreads win: the run's variables replace those of the application's own environment,
    // and the shipped tools replace both.
    const { code } = await runProgram(pythonProgram(pipeline), [script], {
      cwd: join(app.folders.userData, 'projects'),
      env: { ...process.env, ...variables, ...shippedTools(pipeline) },
      // The abort signal is not passed on to the script; from its start the child is held in the
      // slot `pipelineProcess`.
      onStart: (child) => takeSlot('pipelineProcess', child),
      onOutput: decodeChunks((text) => {
        log.write(text);
        relay.hear('stdout', text);
      }),
      onErrors: (text) => {
        log.write(`[stderr] ${text}`);
        relay.hear('stderr', text);
      },
    });
    return code;
  } finally {
    // Also when the program fails to start: this clears the waiting timer and sends the last text,
    // even if its line never ended.
    relay.finish();
  }
};

/** Makes a highlights film on this computer; `signal` stops what comes before the pipeline itself. */
export const makeHighlights = async (
  app: Application,
  film: PipelineRunRequest,
  signal: AbortSignal,
): Promise<PipelineRunResult> => {
  if (!existsSync(join(pipelineFolder(app), MAIN_SCRIPT)))
    throw new Error('Pipeline not found. Reinstall the app.');
  // Letters, digits, `_` and `-` only, so an id cannot lead to another folder. `wedding_1` gets
  // its own; `../wedding`, `a b` or no id share the output folder itself.
  const isOwn = /^[\w-]+$/.test(film.projectId ?? '');
  const output = join(app.folders.userData, 'projects/output', isOwn ? `${film.projectId}` : '');
  await mkdir(output, { recursive: true });

  const log = openRunLog(output);
  const outputPath = join(output, FILM);
  // Must be taken before the script runs, as an earlier film may still lie at this path.
  const before = fileStamp(outputPath);
  try {
    const variables = await prepare(film, output, { log, signal });
    for (const line of tellOf(variables)) log.line(line);
    // An abort may come while `prepare` is ending without an error, so it is looked at once more
    // before the script starts.
    const code = signal.aborted ? null : await runScript(app, variables, log);
    log.line(`\n=== Exit code: ${code} ===`);
    const songPath = variables.SONG_PATH;
    // Written only after a success with a song. A failure to write it does not spoil the finished
    // film.
    if (code === 0 && songPath) {
      const project = JSON.stringify({ songPath, outputPath });
      await publishFile(join(output, 'project.json'), (work) => writeFile(work, project)).catch(
        () => {},
      );
    }
    // The film of an earlier run is not this one's.
    const isNew = fileStamp(outputPath) !== before;
    return { code, outputPath: isNew ? outputPath : null, logPath: log.path };
  } catch (error) {
    // An abort makes the preparation fail, but to the caller it is a result without a code. Other
    // errors are logged and thrown on.
    if (signal.aborted) return { code: null, outputPath: null, logPath: log.path };
    log.line(`\n=== Process error: ${(error as Error).message} ===`);
    throw error;
  } finally {
    // Runs after the returns and the throw above, so the log takes their last lines before it
    // closes.
    await log.close();
  }
};
