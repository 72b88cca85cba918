import { join } from 'node:path';
import type { DraftBuildRequest, SongEndFacts } from '../../common/bridge/renders.ts';
import { type Canvas, roundCanvas } from '../../common/picture/render-canvas.ts';
import { blackKey, cutKey, RENDERER_VERSION } from './cut-keys.ts';
import { FILM_FPS, type PlannedCut, planFilm } from './cut-plan.ts';
import { renderBlack, renderCut } from './cuts.ts';
import type { FilmPiece } from './film-pieces.ts';
import { planSound, renderSound, soundKey } from './film-sound.ts';
import { resolvePlannedEnding } from './song-end-policy.ts';
import { readSource, type Source } from './sources.ts';
import { veloranTimelineHash } from './timeline-cache.ts';

/** A film's picture and sound, each part under the name that it is kept by. */
export interface DraftPlan {
  film: string;
  seconds: number;
  songEndPlan: SongEndFacts | null;
  sound: FilmPiece;
  /** The cuts, neighbours of the same section together. */
  sections: FilmPiece[][];
  /** Black behind the cuts, where the song goes on. */
  end: FilmPiece[];
}

/** Of the work that a second of cuts is. */
const SOUND_WEIGHT = 0.1;

const cutPiece = (cut: PlannedCut, source: Source, canvas: Canvas, folder: string): FilmPiece => ({
  file: join(folder, `${cutKey(canvas, source, cut)}.mp4`),
  weight: cut.frames / FILM_FPS,
  render: (target, onProgress) => renderCut(cut, source, { canvas, target, onProgress }),
});

const blackPiece = (frames: number, canvas: Canvas, folder: string): FilmPiece => ({
  file: join(folder, `${blackKey(canvas, frames)}.mp4`),
  weight: frames / FILM_FPS,
  render: (target, onProgress) => renderBlack(frames, { canvas, target, onProgress }),
});

const groupSections = (cuts: PlannedCut[], pieces: FilmPiece[]): FilmPiece[][] => {
  const sections: FilmPiece[][] = [];
  for (const [index, piece] of pieces.entries()) {
    const isNew = index === 0 || cuts[index]?.sectionId !== cuts[index - 1]?.sectionId;
    if (isNew) sections.push([]);
    sections.at(-1)?.push(piece);
  }
  return sections;
};

/** Reads the sources, and raises when they or the song's ending cannot make this film. */
export const planDraft = async (
  userData: string,
  request: DraftBuildRequest,
): Promise<DraftPlan> => {
  const { songPath, songEnding, liveAudio, requestKey, round } = request;
  const songEndPlan = resolvePlannedEnding(songEnding, request.cuts);
  const sources = await Promise.all(request.cuts.map(({ file }) => readSource(file)));
  const canvas = roundCanvas(
    sources.map(({ stream }, index) => ({ stream, rotation: request.cuts[index]?.rotation })),
  );
  const { cuts, endFrames, seconds } = planFilm(request.cuts, songEnding);
  const filmSound = await planSound({
    songPath,
    songSeconds: songEndPlan?.audioEnd ?? seconds,
    seconds,
    hasEnding: songEndPlan !== null,
    liveAudio,
  });

  const cache = join(userData, 'veloran-draft-cache');
  const sound: FilmPiece = {
    file: join(cache, 'sounds', `${soundKey(filmSound)}.m4a`),
    weight: seconds * SOUND_WEIGHT,
    render: (target, onProgress) => renderSound(filmSound, target, onProgress),
  };
  const folder = join(cache, 'cuts');
  const pieces = cuts.map((cut, index) => cutPiece(cut, sources[index] as Source, canvas, folder));
  const end = endFrames > 0 ? [blackPiece(endFrames, canvas, folder)] : [];

  const files = [sound, ...pieces, ...end].map(({ file }) => file);
  const key = veloranTimelineHash({ rendererVersion: RENDERER_VERSION, requestKey, files });
  const name = requestKey ? `initial_${key.slice(0, 20)}` : `draft_${Number(round)}_${Date.now()}`;
  const film = join(userData, 'veloran-drafts', `${name}.mp4`);
  return { film, seconds, songEndPlan, sound, sections: groupSections(cuts, pieces), end };
};
