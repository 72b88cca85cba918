import type { DraftBuildResult } from '../../../common/bridge/renders.ts';
import type { DraftRound } from '../../../common/films/rounds.ts';
import { createFilmProgress } from '../../../common/progress/film-progress.ts';
import { desktopBridge } from '../../bridge.ts';
import { liveAudioOverlays } from '../model/live-sound.ts';

/** Has the back-end make a film file of a round's cuts. */

export interface RenderReport {
  phase: string;
  pct: number;
  stage: string;
}

export interface DraftFilm extends Pick<DraftRound, 'picks' | 'round' | 'songEnding'> {
  songPath: string;
  requestKey?: string | null;
}

export const renderDraft = async (
  { picks, round, songPath, songEnding, requestKey = null }: DraftFilm,
  report?: (report: RenderReport) => void,
): Promise<DraftBuildResult> => {
  const bridge = desktopBridge();
  if (!bridge) throw new Error('The film renderer is unavailable');
  const progressId = crypto.randomUUID();
  const progress = createFilmProgress({ progressId, report });
  const stop = bridge.onVeloranDraftProgress((event) => {
    // Of the whole render: its last encode alone would stand still while the shots are made.
    if (event.scope === 'highlights') progress.accept({ ...event, scope: 'film' });
  });
  try {
    const built = await bridge.veloranBuildDraft({
      cuts: picks.map(({ file, start, dur, speed, sourceDur, rotation, sectionId, color }) => ({
        file,
        start,
        dur,
        speed,
        sourceDur,
        rotation,
        sectionId,
        color,
      })),
      liveAudio: liveAudioOverlays(picks),
      songPath,
      songEnding,
      round,
      requestKey,
      progressId,
    });
    if (!built?.ok || !built.path) throw new Error('Film build failed');
    progress.finish();
    return built;
  } finally {
    progress.close();
    stop();
  }
};
