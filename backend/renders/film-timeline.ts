import { writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { HdRenderRequest } from '../../common/bridge/renders.ts';
import type { EditorClip, EditorSongLane } from '../../common/films/editor-clips.ts';
import { publishFile } from '../files/publish.ts';
import { buildPremiereXmeml } from '../timelines/xmeml/clips.ts';

/** Of a song that plays to its end, where the film's length is not known. */
const USUAL_SECONDS = 180;

/** The cuts whose clips are on this computer; the service may have changed the case of a name. */
const localCuts = ({ xml, clipMap }: HdRenderRequest): EditorClip[] => {
  const clips = new Map(Object.entries(clipMap));
  return (xml?.selectedClips ?? []).flatMap((cut) => {
    const name = basename(cut.file.replaceAll('\\', '/'));
    const file = clips.get(name) ?? clips.get(name.toUpperCase()) ?? clips.get(name.toLowerCase());
    return file ? [{ ...cut, file }] : [];
  });
};

const songLanes = (
  { xml, song1Path, song2Path }: HdRenderRequest,
  filmSeconds = USUAL_SECONDS,
): EditorSongLane[] => {
  const { song1TrimStart = 0, song1TrimEnd = 0, song2TrimStart = 0, song2TrimEnd = 0 } = xml ?? {};
  const first = { inSec: song1TrimStart, outSec: song1TrimEnd || song1TrimStart + filmSeconds };
  const second = {
    inSec: song2TrimStart,
    outSec: song2TrimEnd,
    tlStartSec: Math.max(0, song1TrimEnd - song1TrimStart),
  };
  return [
    ...(song1Path ? [{ ...first, path: song1Path, name: basename(song1Path) }] : []),
    ...(song2Path ? [{ ...second, path: song2Path, name: basename(song2Path) }] : []),
  ];
};

/**
 * Writes the film's cuts beside it, for Premiere Pro. Answers null where there are none or they
 * cannot be written: the film is finished either way.
 */
export const writeFilmTimeline = async (
  film: string,
  request: HdRenderRequest,
  filmSeconds?: number,
): Promise<string | null> => {
  try {
    const cuts = localCuts(request);
    if (cuts.length === 0) return null;
    const timeline = await buildPremiereXmeml(cuts, 25, songLanes(request, filmSeconds));
    const path = `${film.replace(/\.mp4$/i, '')}.xml`;
    await publishFile(path, (work) => writeFile(work, timeline));
    return path;
  } catch (error) {
    console.error('[renders] the timeline beside a film failed:', (error as Error).message);
    return null;
  }
};
