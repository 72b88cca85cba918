import { join } from 'node:path';
import type { BuiltDocumentary, DocumentaryBuildRequest } from '../../common/films/documentary.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import type { Canvas } from '../../common/picture/render-canvas.ts';
import type { ReportWork } from '../../common/progress/work-progress.ts';
import { buildDocumentary, DOCUMENTARY_FOLDER } from '../documentary/documentary-build.ts';
import { MediaToolError } from '../tools/media-tool-error.ts';

/** What goes before the highlights. */
export interface Opening {
  documentary: BuiltDocumentary | null;
  /** There should be one, and there is none. */
  soundUnavailable: boolean;
}

const ATTEMPTS = 3;

/** Without its speeches a film is still a film: after three failures it is made without them. */
export const makeOpening = async (
  request: DocumentaryBuildRequest | null | undefined,
  { userData, canvas, report }: { userData: string; canvas: Canvas; report: ReportWork },
): Promise<Opening> => {
  const { plan, soundUnavailable = false } = request ?? {};
  if (soundUnavailable || !plan?.clips.length) return { documentary: null, soundUnavailable };
  const folder = join(userData, DOCUMENTARY_FOLDER);
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    try {
      const build = { folder, canvas, fps: FILM_FPS, report };
      const documentary = await buildDocumentary({ ...request, plan }, build);
      return { documentary, soundUnavailable: false };
    } catch (error) {
      console.error('[renders] a documentary failed:', (error as Error).message);
      // Its drive went away: to wait for it again would take minutes.
      if (error instanceof MediaToolError && error.isLate) break;
    }
  }
  return { documentary: null, soundUnavailable: true };
};
