import { getFFmpegPaths } from './ffmpeg.ts';
import { type ProgramOptions, type ProgramResult, runProgram } from './run-program.ts';

/** Formats that only name other files, which FFmpeg opens, or waits for as for a broadcast. */
const PLAYLISTS = new Set(['dash', 'hls', 'imf']);

const FORMAT_LINE = /^ D[E d]* +(\S+)/gm;

let otherFormats: Promise<string[]> | undefined;

const refusePlaylists = (): Promise<string[]> => {
  otherFormats ??= runProgram(getFFmpegPaths().ffprobe, ['-v', 'error', '-demuxers']).then(
    ({ output }) => {
      const names = [...output.toString().matchAll(FORMAT_LINE)].map(([, name]) => name as string);
      const others = names.filter((name) => !PLAYLISTS.has(name));
      return others.length > 0 ? ['-format_whitelist', others.join()] : [];
    },
  );
  otherFormats.catch(() => {
    otherFormats = undefined;
  });
  return otherFormats;
};

/**
 * Runs FFmpeg or FFprobe on a file that came from outside. A card may be a stranger's: a playlist
 * under the name of a clip would bring other films of this computer into the project.
 */
export const runOnMedia = async (
  program: string,
  args: string[],
  options?: ProgramOptions,
): Promise<ProgramResult> => runProgram(program, [...(await refusePlaylists()), ...args], options);
