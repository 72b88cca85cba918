/*
 * Joins clips by handing FFmpeg a list of their paths and copying the streams as they are, which
 * works only for clips encoded alike. The film and the list are both written as work files, the
 * list inside the film's step, so that it exists for as long as FFmpeg reads it.
 */
import type { ChildProcess } from 'node:child_process';
import { writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { TimelineVideoRequest } from '../../common/bridge/deliveries.ts';
import { publishFile, withWorkFile, workPath } from '../files/publish.ts';
import { takeSlot } from '../tools/children.ts';
import { concatEntry } from '../tools/concat-list.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';
import { runFFmpeg } from '../tools/run-ffmpeg.ts';
import { assertNoSource } from './film-target.ts';

/** Joins clips into one film without encoding them again; a join under way makes room for it. */
export const joinClips = async ({
  outputDir,
  clipPaths,
  outputName,
}: TimelineVideoRequest): Promise<string> => {
  const film = join(outputDir, outputName || 'Film.mp4');
  await assertNoSource(film, clipPaths);
  // FFmpeg reads relative paths from the list's own folder, so they are made absolute first.
  const list = clipPaths.map((path) => concatEntry(resolve(path))).join('\n');
  const onStart = (child: ChildProcess) => takeSlot('exportProc', child);
  try {
    await publishFile(film, (work) =>
      withWorkFile(workPath(join(outputDir, 'clips.txt')), async (concatList) => {
        await writeFile(concatList, list);
        await runFFmpeg({ inputs: [{ concatList }], output: ['-c', 'copy', work], onStart });
      }),
    );
    return film;
  } catch (error) {
    // Only a failure of the tool gets the short message; others, such as a full disk, pass
    // unchanged.
    if (!(error instanceof MediaToolError)) throw error;
    console.error('[deliveries] clips could not be joined:', error.message);
    throw new Error('ffmpeg failed');
  }
};
