/*
 * Draws the film on a canvas straight from its source clips, with the monitor's time as the clock.
 * Each pass turns the story's slots into cuts, finds the one for the present time, hands it to the
 * pictures and tells the story which shot is seen. While the monitor plays, each pass asks for the
 * next by animation frame; otherwise a change of playback or of the shown film, or an arrival
 * among the pictures, brings one.
 */
import { type Cut, type CutPlace, createPictures } from '../../media/playing/cuts/pictures.ts';
import { createScreen } from '../../media/playing/cuts/screen.ts';
import { createSources } from '../../media/playing/cuts/sources.ts';
import { memoLast } from '../../shared/memo-last.ts';
import type { Board } from '../board.ts';
import type { BoardSource } from '../model/board-source.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { sourceOfRow } from '../model/shot-picture.ts';
import type { StorySlot } from '../model/story-slots.ts';

interface ShotCut extends Cut {
  start: number;
  shot: FilmEntry;
}

/** A place that gets another shot is another cut. */
const cutsOf = (slots: StorySlot[], source: BoardSource): ShotCut[] =>
  slots.flatMap(({ key, shot, timing, start, end }) => {
    if (!shot) return [];
    const { path: file } = sourceOfRow(source, shot.rawRow);
    const { start: begin = 0, speed = 1 } = timing ?? {};
    const id = `${key} ${shot.name}`;
    // The length is that of the place in the film: a slot from 4 to 6 seconds whose shot begins at
    // 1.5 gives in 1.5 and dur 2.
    return { id, file, start, shot, in: Math.max(0, begin), dur: end - start, speed };
  });

/**
 * Plays the film from its sources, where no preview could be made of them, until the returned
 * function is called.
 */
export const playStoryShots = (
  { story, monitor, shown }: Pick<Board, 'story' | 'monitor' | 'shown'>,
  canvas: HTMLCanvasElement,
): (() => void) => {
  const readCuts = memoLast(cutsOf);
  let request = 0;
  let isStopped = false;

  const placeOf = (cuts: ShotCut[], at: number): CutPlace | null => {
    // The end is exclusive, so where two cuts meet the later one wins. At 5 seconds, a cut that
    // starts at 4 gives offset 1.
    const index = cuts.findIndex(({ start, dur }) => at >= start && at < start + dur);
    return index < 0 ? null : { index, offset: at - (cuts[index]?.start ?? 0) };
  };

  const show = (): void => {
    // A source may be found out about later.
    if (isStopped) return;
    // Subscriptions and arrivals call this too; without the cancel each would start a loop of its
    // own beside the running one.
    cancelAnimationFrame(request);
    const { playing } = monitor.playback.getState();
    if (playing) request = requestAnimationFrame(show);
    const { slots, song } = story.film();
    const cuts = readCuts(slots, shown.getState().source);
    // The monitor counts from the song file's beginning: at 12.5 with 10 trimmed off, the film
    // stands at 2.5.
    const place = placeOf(cuts, monitor.time() - (song?.trimStart ?? 0));
    if (pictures.show(cuts, place, playing) && place) story.see(cuts[place.index]?.shot);
  };

  const sources = createSources((file) => pictures.renew(file));
  const pictures = createPictures({ screen: createScreen(canvas), sources, onArrival: show });
  show();
  const stops = [monitor.playback.subscribe(show), shown.subscribe(show)];
  return () => {
    isStopped = true;
    for (const stop of stops) stop();
    cancelAnimationFrame(request);
    pictures.close();
    sources.close();
  };
};
