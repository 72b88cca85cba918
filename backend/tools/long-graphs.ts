import { writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createMemory } from '../../common/memory.ts';
import { withWorkFile, workPath } from '../files/publish.ts';
import { getFFmpegPaths } from './ffmpeg-paths.ts';
import { runProgram } from './run-program.ts';

/** A command of Windows has 32,767 characters for all: a longer graph lies in a file. */
const LONGEST_GRAPH = 8000;
const GRAPH = '-filter_complex';

const names = createMemory<string>();

/** Newer versions of FFmpeg read any option from a file, and may not know the older name any more. */
const fromFile = (): Promise<string> => {
  const { ffmpeg } = getFFmpegPaths();
  return names(ffmpeg, async () => {
    const { output } = await runProgram(ffmpeg, ['-hide_banner', '-h', 'full']);
    return output.includes(`${GRAPH}_script`) ? `${GRAPH}_script` : `-/${GRAPH.slice(1)}`;
  });
};

/** Runs FFmpeg with these arguments, or with others that do the same and have room in a command. */
export const withShortGraph = async <T>(
  args: string[],
  run: (args: string[]) => Promise<T>,
): Promise<T> => {
  const at = args.indexOf(GRAPH);
  const graph = args[at + 1] ?? '';
  if (at < 0 || graph.length <= LONGEST_GRAPH) return run(args);
  const option = await fromFile();
  return withWorkFile(workPath(join(tmpdir(), 'graph.txt')), async (file) => {
    await writeFile(file, graph);
    return run(args.toSpliced(at, 2, option, file));
  });
};
