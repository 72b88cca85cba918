/*
 * Lays the story's slots end to end as preview entries on a grid of whole frames, fills gaps with
 * entries that have no path, and finds the slot shown at a given second. previewEntries keeps two
 * running positions, the last whole frame and the exact time, and append moves both.
 */
import type { TimelinePreviewEntry } from '../../../common/bridge/renders.ts';
import type { StorySlot } from './story-slots.ts';

/** The story as the back-end makes a film of it to look at: every stretch ends on a whole frame. */

export const PREVIEW_FPS = 24;

const SAME_TIME = 0.001;

export const previewEntries = (
  slots: StorySlot[],
  length: number,
  pathOf: (slot: StorySlot) => string,
): TimelinePreviewEntry[] => {
  const entries: TimelinePreviewEntry[] = [];
  let frame = 0;
  let time = 0;
  const append = (entry: Omit<TimelinePreviewEntry, 'duration'>, end: number) => {
    // Rounding the running end keeps errors from adding up: ends at 0.51 and 1.02 give frames 12
    // and 24. Even an empty slot takes one frame.
    const last = Math.max(frame + 1, Math.round(end * PREVIEW_FPS));
    entries.push({ ...entry, duration: (last - frame) / PREVIEW_FPS });
    frame = last;
    time = end;
  };
  const fillTo = (start: number) => {
    if (start > time + SAME_TIME)
      append({ key: `gap:${time.toFixed(4)}:${start.toFixed(4)}` }, start);
  };

  for (const slot of slots.toSorted((a, b) => a.start - b.start)) {
    // A slot that overlaps the one before it starts where that one ended.
    const start = Math.max(time, slot.start);
    fillTo(start);
    const { start: sourceStart = 0, speed = 1, sourceDur } = slot.timing ?? {};
    append(
      {
        key: slot.key,
        path: pathOf(slot),
        sourceStart,
        speed,
        sourceDuration: sourceDur ?? slot.end - slot.start,
      },
      Math.max(start, slot.end),
    );
  }
  fillTo(length);
  return entries;
};

/** What the preview shows at one of its own seconds. */
export const previewedSlot = (slots: StorySlot[], time: number): StorySlot | undefined => {
  const frameOf = (seconds: number) => Math.round(seconds * PREVIEW_FPS);
  // The tolerance keeps a time just short of a frame, such as 6.9999 frames, from showing the
  // frame before.
  const frame = Math.floor(time * PREVIEW_FPS + SAME_TIME);
  return slots.findLast(({ start, end }) => frameOf(start) <= frame && frame < frameOf(end));
};
