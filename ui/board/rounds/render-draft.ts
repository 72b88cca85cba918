import type { DraftBuildResult } from '../../../common/bridge/renders.ts';
import type { DocumentaryBuildRequest } from '../../../common/films/documentary.ts';
import type { DraftRound, RoundPick } from '../../../common/films/rounds.ts';
import { createFilmProgress } from '../../../common/progress/film-progress.ts';
import { desktopBridge } from '../../bridge.ts';
import { liveAudioOverlays } from '../model/live-sound.ts';

/** Has the back-end make a film file of a round's cuts. */

export interface RenderReport {
  phase: string;
  pct: number;
  stage: string;
}

export const reportText = ({ stage, pct }: RenderReport): string => `${stage}… ${Math.round(pct)}%`;

export interface DraftFilm extends Pick<DraftRound, 'picks' | 'round' | 'songEnding'> {
  songPath: string;
  requestKey?: string | null;
  /** What it opens with. */
  documentary?: DocumentaryBuildRequest | null;
  /** Goes on before the film is told to be ready. */
  onCompleted?: (
    film: DraftBuildResult,
    onProgress: (fraction: number, stage: string) => void,
  ) => Promise<void>;
}

/** What a film opens with is made first, and is so much of the whole render. */
const OPENING = 0.4;

/** A film's cuts with the sizes of the files that it was made of. */
export const picksOfFilm = (
  picks: RoundPick[],
  { sourceBytes = [] }: DraftBuildResult,
): RoundPick[] =>
  picks.map((pick, place) => {
    const bytes = sourceBytes[place];
    return bytes ? { ...pick, bytes } : pick;
  });

export const renderDraft = async (
  film: DraftFilm,
  report?: (report: RenderReport) => void,
): Promise<DraftBuildResult> => {
  const { picks, round, songPath, songEnding, requestKey = null, documentary = null } = film;
  const bridge = desktopBridge();
  if (!bridge) throw new Error('The film renderer is unavailable');
  const progressId = crypto.randomUUID();
  const progress = createFilmProgress({ documentary: documentary?.plan, progressId, report });
  const opening = documentary?.plan ? OPENING : 0;
  const stop = bridge.onVeloranDraftProgress((event) => {
    // Of the whole render: its last encode alone would stand still while the shots are made.
    const film = { ...event, scope: 'film' as const };
    const { scope, fraction } = event;
    if (scope === 'preparation') progress.accept({ ...film, fraction: opening * fraction });
    if (scope === 'highlights')
      progress.accept({ ...film, fraction: fraction && opening + (1 - opening) * fraction });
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
      documentary,
    });
    if (!built?.ok || !built.path) throw new Error('Film build failed');
    await film.onCompleted?.(built, (fraction, stage) =>
      progress.update('publish', fraction, stage),
    );
    progress.finish();
    return built;
  } finally {
    progress.close();
    stop();
  }
};
