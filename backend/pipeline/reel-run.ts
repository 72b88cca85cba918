import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { ReelRunRequest, ReelRunResult } from '../../common/bridge/pipeline.ts';
import type { Application } from '../application.ts';
import { runProgram } from '../tools/run-program.ts';
import { createOutputRelay, decodeChunks } from './output-relay.ts';
import { FILM, MAIN_SCRIPT, pipelineFolder, pythonProgram } from './pipeline-folder.ts';
import { shippedTools } from './run-environment.ts';
import { createRunFolder } from './run-folder.ts';

const USUAL_SECONDS = 45;

const variablesOf = (reel: ReelRunRequest, pipeline: string, output: string) => {
  const { clips, starts = {} } = reel;
  const names = clips.map(({ name }) => name);
  const paths = Object.fromEntries(clips.map(({ name, path }) => [name, path]));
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

/** Cuts a reel of the clips that were picked, in their order. */
export const makeReel = async (app: Application, reel: ReelRunRequest): Promise<ReelRunResult> => {
  const pipeline = pipelineFolder(app);
  const script = join(pipeline, MAIN_SCRIPT);
  if (!existsSync(script)) throw new Error('Pipeline script not found');
  const output = await createRunFolder(join(app.folders.userData, 'projects/reels'));
  const relay = createOutputRelay(app);
  try {
    const { code } = await runProgram(pythonProgram(pipeline), [script], {
      cwd: pipeline,
      env: { ...process.env, ...variablesOf(reel, pipeline, output), ...shippedTools(pipeline) },
      onOutput: decodeChunks((text) => relay.hear('stdout', text)),
      onErrors: (text) => relay.hear('stderr', text),
    });
    const film = join(output, FILM);
    return { code, outputPath: existsSync(film) ? film : null };
  } finally {
    relay.finish();
  }
};
