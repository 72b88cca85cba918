import { writeFile } from 'node:fs/promises';
import { basename } from 'node:path';
import type { HdRenderRequest } from '../../common/bridge/renders.ts';
import type { EditorClip } from '../../common/films/editor-clips.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { publishFile } from '../files/publish.ts';
import { buildPremiereXmeml } from '../timelines/xmeml/clips.ts';

/** The cuts whose clips are on this computer; the service may have changed the case of a name. */
const localCuts = ({ xml, clipMap }: HdRenderRequest): EditorClip[] => {
  const clips = new Map(Object.entries(clipMap));
  return (xml?.selectedClips ?? []).flatMap((cut) => {
    const name = basename(cut.file.replaceAll('\\', '/'));
    const file = clips.get(name) ?? clips.get(name.toUpperCase()) ?? clips.get(name.toLowerCase());
    return file ? [{ ...cut, file }] : [];
  });
};

/**
 * Writes the film's cuts beside it, for Premiere Pro. Answers null where there are none or they
 * cannot be written: the film is finished either way.
 */
export const writeFilmTimeline = async (
  film: string,
  request: HdRenderRequest,
): Promise<string | null> => {
  try {
    const cuts = localCuts(request);
    if (cuts.length === 0) return null;
    const timeline = await buildPremiereXmeml(cuts, FILM_FPS, request.xml?.songs);
    const path = `${film.replace(/\.mp4$/i, '')}.xml`;
    await publishFile(path, (work) => writeFile(work, timeline));
    return path;
  } catch (error) {
    console.error('[renders] the timeline beside a film failed:', (error as Error).message);
    return null;
  }
};
