import type { Board } from '../board.ts';
import { cutForPick, entryAtTime, roundPlaybackEntries } from '../model/round-playback.ts';

/** Frames the shot that the monitor plays, until the returned function is called. */
export const followPlayhead = (
  { film, view, shown, monitor, story }: Board,
  canvas: HTMLElement,
): (() => void) => {
  let framed: HTMLElement | null = null;
  let request = 0;

  const storyShot = (time: number): string | undefined => {
    if (!monitor.playback.getState().playing) return undefined;
    const { slots, song } = story.film();
    const clock = time - (song?.trimStart ?? 0);
    return slots.find(({ start, end }) => clock >= start && clock < end)?.shot?.name;
  };

  const playingShot = (): string | undefined => {
    const { dockRound } = view.getState();
    const round = film.getState().drafts.find(({ moviePath }) => moviePath === dockRound);
    if (!round) return storyShot(monitor.time());
    const picks = roundPlaybackEntries(round);
    const pick = entryAtTime(picks, monitor.time());
    return pick ? cutForPick(picks, pick, shown.getState().entries)?.name : undefined;
  };

  const show = (): void => {
    const name = playingShot();
    const tile = name && canvas.querySelector(`[data-film-key=${CSS.escape(name)}]`);
    const frame = tile ? tile.querySelector<HTMLElement>('.vel-film-playhead') : null;
    if (framed && framed !== frame) framed.hidden = true;
    if (frame) frame.hidden = false;
    framed = frame;
    cancelAnimationFrame(request);
    if (monitor.playback.getState().playing) request = requestAnimationFrame(show);
  };

  const stops = [monitor.playback.subscribe(show), view.subscribe(show)];
  return () => {
    for (const stop of stops) stop();
    cancelAnimationFrame(request);
  };
};
