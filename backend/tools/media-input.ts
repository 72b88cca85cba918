import { resolve } from 'node:path';
import { getFFmpegPaths } from './ffmpeg-paths.ts';
import { runProgram } from './run-program.ts';

/** What FFmpeg reads, with the options that belong in front of it. */
export type MediaInput = { options?: string[] } & (
  | { file: string }
  /** A picture or sound that FFmpeg makes itself. */
  | { lavfi: string }
  /** A list that this application wrote, of files to join. */
  | { concatList: string }
);

/** Formats that only name other files, which FFmpeg opens, or waits for as for a broadcast. */
const PLAYLISTS = ['avisynth', 'concat', 'dash', 'hls', 'imf', 'rtsp', 'sdp', 'vapoursynth'];

const FORMAT_LINE = /^ D[E d]* +(\S+)/gm;

let otherFormats: Promise<string> | undefined;

const formatsButPlaylists = (): Promise<string> => {
  otherFormats ??= runProgram(getFFmpegPaths().ffprobe, ['-v', 'error', '-demuxers']).then(
    ({ output }) => {
      const formats = [...output.toString().matchAll(FORMAT_LINE)].map(([, names = '']) => names);
      const others = formats.filter((names) =>
        names.split(',').every((name) => !PLAYLISTS.includes(name)),
      );
      if (others.length === 0) throw new Error('FFprobe does not tell which formats it reads');
      return others.join();
    },
  );
  otherFormats.catch(() => {
    otherFormats = undefined;
  });
  return otherFormats;
};

/**
 * The arguments for a file that came from outside. A card may be a stranger's: a playlist under the
 * name of a clip would bring other films of this computer into the project.
 */
export const fileArguments = async (file: string): Promise<string[]> => [
  ...['-format_whitelist', await formatsButPlaylists()],
  // Of a whole path FFmpeg never takes the beginning for a protocol.
  ...['-i', resolve(file)],
];

export const inputArguments = async (input: MediaInput): Promise<string[]> => {
  const { options = [] } = input;
  if ('lavfi' in input) return [...options, '-f', 'lavfi', '-i', input.lavfi];
  if ('file' in input) return [...options, ...(await fileArguments(input.file))];
  // The files that the list names are held to the same formats.
  const formats = `concat,${await formatsButPlaylists()}`;
  const list = ['-f', 'concat', '-safe', '0', '-format_whitelist', formats];
  return [...options, ...list, '-i', resolve(input.concatList)];
};
