/*
 * Runs the ceremony program as a process of its own. A request becomes environment variables,
 * which the program gets together with its folder. While it runs, its output is passed on and
 * searched line by line for progress and errors. Its result is read from the output folder after
 * it has ended.
 */
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { basename as baseOf } from 'node:path/posix';
import type { CeremonyCamera, ZazeRunRequest } from '../../common/bridge/full-movie.ts';
import { isRecord, type JsonRecord } from '../../common/record.ts';
import { readJson } from '../files/read-json.ts';
import { decodeChunks } from '../pipeline/output-relay.ts';
import { pipelineFolder, pythonProgram } from '../pipeline/pipeline-folder.ts';
import type { Run } from '../run.ts';
import { type ProgramOptions, runProgram } from '../tools/run-program.ts';

/** The program that cuts ceremonies on this computer. */

interface Engine {
  program: string;
  args: string[];
  folder: string;
}

/**
 * The compiled program wins wherever it exists. A packaged application stops there with an error;
 * otherwise the script is started through Python, with its path as the first argument.
 */
export const findEngine = (run: Run): Engine => {
  const folder = pipelineFolder(run);
  const compiled = join(folder, 'zaze_multicam');
  if (existsSync(compiled)) return { program: compiled, args: [], folder };
  if (run.isPackaged) throw new Error('Compiled ceremony runtime not found');
  const script = join(folder, 'zaze_multicam.py');
  if (!existsSync(script)) throw new Error('Ceremony runtime not found');
  return { program: pythonProgram(folder), args: [script], folder };
};

type EngineCamera = Required<CeremonyCamera>;

const pathsOf = (files: unknown): string[] =>
  (Array.isArray(files) ? files : []).filter((file) => typeof file === 'string' && file !== '');

/** Whoever comes first is the main camera, and none is when that has no files. */
const camerasOf = ({ cameras, mainFiles, backupFiles }: ZazeRunRequest): EngineCamera[] => {
  const given: CeremonyCamera[] = cameras?.length
    ? cameras
    : [
        { id: 'primary', name: 'Main', files: mainFiles },
        { id: 'wide', name: 'Wide safety', files: backupFiles },
      ];
  // Roles follow the place in the full list, before cameras without files drop out. If the first
  // has none, the second stays `wide` or `angle` and the list of main files is empty. A second
  // camera without id and name becomes `cam_1` and `Camera 2`.
  return given
    .map(({ id, name, role, files }, index) => ({
      id: String(id || `cam_${index}`),
      name: String(name || `Camera ${index + 1}`),
      role: index === 0 ? 'primary' : role === 'angle' ? 'angle' : 'wide',
      files: pathsOf(files),
    }))
    .filter((camera) => camera.files.length > 0);
};

export const engineVariables = (
  request: ZazeRunRequest,
  outputDir: string,
): Record<string, string> => {
  const cameras = camerasOf(request);
  const filesOf = (isMain: boolean) =>
    cameras.filter(({ role }) => (role === 'primary') === isMain).flatMap(({ files }) => files);
  // Ambience is passed by file name alone. Backslashes are turned first, because the POSIX
  // `basename` does not split at them.
  const ambience = pathsOf(request.ambienceFiles);
  return {
    ZAZE_CAMERAS_JSON: JSON.stringify(cameras),
    ZAZE_MAIN_JSON: JSON.stringify(filesOf(true)),
    ZAZE_BACKUP_JSON: JSON.stringify(filesOf(false)),
    ZAZE_AUDIO: request.audioFile || '',
    ZAZE_CAMERA_AUDIO_JSON: JSON.stringify(pathsOf(request.cameraAudioFiles)),
    ZAZE_AMBIENCE_JSON: JSON.stringify(ambience.map((file) => baseOf(file.replaceAll('\\', '/')))),
    OUTPUT_DIR: outputDir,
  };
};

/** What it left behind; older ones wrote it under another name. */
const readResult = (outputDir: string): JsonRecord | null => {
  // A damaged or non-object result under the first name does not end the search.
  for (const name of ['ceremony_result.json', 'zaze_result.json']) {
    try {
      const result = readJson(join(outputDir, name));
      if (isRecord(result)) return result;
    } catch {
      // Half a result is none.
    }
  }
  return null;
};

export interface EngineRun extends Pick<ProgramOptions, 'onStart'> {
  variables: Record<string, string>;
  outputDir: string;
  onText: (stream: 'stdout' | 'stderr', text: string) => void;
  onProgress: (pct: number) => void;
}

/**
 * Exit code, error mark and result are handed back side by side; weighing them is left to the
 * caller.
 */
export const runEngine = async (
  { program, args, folder }: Engine,
  { variables, outputDir, onStart, onText, onProgress }: EngineRun,
): Promise<{ code: number | null; result: JsonRecord | null; hasFailed: boolean }> => {
  await mkdir(outputDir, { recursive: true });
  let hasFailed = false;
  let unfinished = '';
  const hear = (text: string) => {
    onText('stdout', text);
    // A chunk may end within a line, so its rest waits for the next: `ZAZE_PRO` and then `GRESS 40
    // x` with a line break give one report of 40.
    const lines = (unfinished + text).split(/\r?\n/);
    unfinished = lines.pop() ?? '';
    for (const line of lines) {
      // The number must be followed by a space. It is still text here, so "0" is reported too, and
      // 120 becomes 100.
      const pct = /^ZAZE_PROGRESS (\d+) /.exec(line)?.[1];
      if (pct) onProgress(Math.min(100, Number(pct)));
      // Its own words are for its makers.
      if (line.startsWith('ZAZE_ERROR ')) hasFailed = true;
    }
  };
  const { code } = await runProgram(program, args, {
    ...{ cwd: folder, env: { ...process.env, ...variables }, onStart },
    onOutput: decodeChunks(hear),
    onErrors: (text) => onText('stderr', text),
  });
  return { code, hasFailed, result: readResult(outputDir) };
};
