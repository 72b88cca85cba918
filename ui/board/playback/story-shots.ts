import { ensureMediaProxy, resolveMediaUrl } from '../../media/media-address.ts';
import type { Board } from '../board.ts';
import { sourceOfRow } from '../model/shot-picture.ts';
import type { StorySlot } from '../model/story-slots.ts';
import { cueStoryVideo, syncStoryVideo } from './story-video.ts';

const SYNC_EVERY_MS = 400;

type Played = Pick<Board, 'story' | 'monitor' | 'shown'>;

/**
 * Plays the film from its sources, where no preview could be made of them: one video shows a shot
 * while the other gets the next one ready. Until the returned function is called.
 */
export const playStoryShots = (
  { story, monitor, shown }: Played,
  videos: [HTMLVideoElement, HTMLVideoElement],
): (() => void) => {
  let [active, standby] = videos;
  let isStopped = false;
  /** What is shown or on its way. */
  let current: string | undefined;
  let synced = 0;
  let request = 0;

  /** A place that gets another shot is shown anew. */
  const idOf = ({ key, shot }: StorySlot): string => `${key} ${shot?.name}`;

  const clock = (): number => monitor.time() - (story.film().song?.trimStart ?? 0);

  const sourceTime = ({ start, timing }: StorySlot, at: number): number =>
    (timing?.start ?? 0) + Math.max(0, at - start) * (timing?.speed ?? 1);

  const cue = async (
    video: HTMLVideoElement,
    slot: StorySlot,
    onFrame?: () => void,
  ): Promise<void> => {
    if (!slot.shot) return;
    const { path } = sourceOfRow(shown.getState().source, slot.shot.rawRow);
    const load = async (onError?: () => void) => {
      const url = await resolveMediaUrl(path);
      // Both may be wanted for something else by now.
      if (!url || isStopped || (onFrame && current !== idOf(slot))) return;
      const at = onFrame ? clock() : slot.start;
      cueStoryVideo(video, {
        ...{ entryKey: idOf(slot), url, speed: slot.timing?.speed, onFrame, onError },
        sourceTime: sourceTime(slot, at),
      });
    };
    await load(() => {
      void ensureMediaProxy(path).then(() => {
        if (video.dataset.entryKey === idOf(slot)) void load();
      });
    });
  };

  const sync = (slot: StorySlot): void => {
    synced = performance.now();
    syncStoryVideo(active, sourceTime(slot, clock()), monitor.playback.getState().playing);
  };

  const cut = (slot: StorySlot, next: StorySlot | undefined): void => {
    [active, standby] = [standby, active];
    story.see(slot.shot);
    active.hidden = false;
    standby.hidden = true;
    standby.pause();
    sync(slot);
    if (next) void cue(standby, next);
  };

  const show = (): void => {
    cancelAnimationFrame(request);
    const { playing } = monitor.playback.getState();
    if (playing) request = requestAnimationFrame(show);
    const { slots } = story.film();
    const at = clock();
    const index = slots.findIndex(({ start, end }) => at >= start && at < end);
    const slot = slots[index];
    if (!slot?.shot) {
      current = undefined;
      for (const video of videos) {
        video.pause();
        video.hidden = true;
      }
      return;
    }
    const id = idOf(slot);
    const isCued = () => standby.dataset.entryKey === id;
    if (id !== current) {
      current = id;
      const next = slots[index + 1];
      if (isCued() && standby.readyState >= 2) cut(slot, next);
      else void cue(standby, slot, () => current === id && isCued() && cut(slot, next));
      return;
    }
    const isShown = active.dataset.entryKey === id && !active.hidden;
    if (isShown && (!playing || performance.now() - synced > SYNC_EVERY_MS)) sync(slot);
  };

  show();
  const stops = [monitor.playback.subscribe(show), shown.subscribe(show)];
  return () => {
    isStopped = true;
    for (const stop of stops) stop();
    cancelAnimationFrame(request);
    for (const video of videos) video.pause();
  };
};
