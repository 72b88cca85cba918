/*
 * Runs the Python program once for one reel and answers with its exit code, the film's path and
 * the length of each cut. makeReel puts the request into environment variables, because the
 * script's path is the only argument, and then reads what the program left in a new run folder.
 * That folder outlives the call only if a film was found there and could be given its name.
 */
import { existsSync } from 'node:fs';
import { readFile, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { CutReel, ReelRunRequest } from '../../common/bridge/pipeline.ts';
import type { SelectedClipRow } from '../../common/films/selected-clips.ts';
import type { Application } from '../application.ts';
import { fileName } from '../deliveries/free-names.ts';
import { runProgram } from '../tools/run-program.ts';
import { createOutputRelay, decodeChunks } from './output-relay.ts';
import { FILM, MAIN_SCRIPT, pipelineFolder, pythonProgram } from './pipeline-folder.ts';
import { shippedTools } from './run-environment.ts';
import { createRunFolder } from './run-folder.ts';

const USUAL_SECONDS = 45;

/**
 * A length of 0 or none becomes 45 seconds. REEL_STARTS_JSON is left out altogether when there are
 * no starts.
 */
const variablesOf = (reel: ReelRunRequest, pipeline: string, output: string) => {
  const { clips, starts = {} } = reel;
  const names = clips.map(({ name }) => name);
  // Keyed by name, so of two clips with one name the later path wins here; the plan on the next
  // line keeps an entry for each clip.
  const paths = Object.fromEntries(clips.map(({ name, path }) => [name, path]));
  // JSON.stringify drops undefined fields, so null keeps the key in the entry; a start of 0 stays
  // 0.
  const shots = clips.map(({ name, path, start }) => ({ name, path, start: start ?? null }));
  return {
    REEL_MODE: '1',
    REEL_LENGTH: String(reel.length || USUAL_SECONDS),
    OUTPUT_DIR: output,
    SONG_PATH: reel.songPath ?? '',
    SONG_TRIM_START: String(reel.songStart ?? 0),
    RAW_CLIPS_PATH: clips[0] ? dirname(clips[0].path) : pipeline,
    REEL_FILES_JSON: JSON.stringify(paths),
    REEL_PLAN_JSON: JSON.stringify(shots),
    SECTIONS_JSON: JSON.stringify({ order: ['reel'], clips: { reel: names } }),
    ...(Object.keys(starts).length > 0 && { REEL_STARTS_JSON: JSON.stringify(starts) }),
    REEL_ALLOW_REUSE: reel.allowReuse ? '1' : '0',
  };
};

/** By the list that the program leaves beside its film. */
const readCuts = async (output: string): Promise<number[]> => {
  // A missing file or broken JSON gives an empty list instead of failing a finished reel. A row
  // without a duration counts as 0 and keeps its place: 2, none and 3 give [2, 0, 3].
  try {
    const rows = JSON.parse(await readFile(join(output, 'selected_clips.json'), 'utf8'));
    return (rows as SelectedClipRow[]).map(({ duration = 0 }) => duration);
  } catch {
    return [];
  }
};

/** Under the name that its user is told. */
const named = async (film: string, name: string | undefined): Promise<string> => {
  if (!name) return film;
  const path = join(dirname(film), `${fileName(name)}.mp4`);
  await rename(film, path);
  return path;
};

/** Cuts a reel of the clips that were picked, in their order. */
export const makeReel = async (
  app: Application,
  reel: ReelRunRequest,
  signal: AbortSignal,
): Promise<CutReel> => {
  const pipeline = pipelineFolder(app);
  const script = join(pipeline, MAIN_SCRIPT);
  if (!existsSync(script)) throw new Error('Pipeline script not found');
  const output = await createRunFolder(join(app.folders.userData, 'projects/reels'));
  const film = join(output, FILM);
  const relay = createOutputRelay(app);
  let outputPath: string | null = null;
  try {
    // In env the later spreads win, so the request and the shipped tools override variables that
    // the application inherited.
    const { code, errors } = await runProgram(pythonProgram(pipeline), [script], {
      cwd: pipeline,
      env: { ...process.env, ...variablesOf(reel, pipeline, output), ...shippedTools(pipeline) },
      onOutput: decodeChunks((text) => relay.hear('stdout', text)),
      onErrors: (text) => relay.hear('stderr', text),
      signal,
    });
    // Returning before outputPath is set makes the finally block remove the folder, even if a film
    // was already in it.
    if (signal.aborted) return { code: null, outputPath: null, cuts: [] };
    if (code !== 0) console.error('[reel]', errors.trim());
    // The film decides, not the exit code: one that exists is kept and answered along with a code
    // other than 0.
    if (existsSync(film)) outputPath = await named(film, reel.name);
    return { code, outputPath, cuts: await readCuts(output) };
  } finally {
    relay.finish();
    // A pipeline that was ended had no time to clear up.
    if (!outputPath) await rm(output, { recursive: true, force: true });
  }
};
