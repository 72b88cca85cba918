import type { ReelTemplate } from '../../../common/bridge/pipeline.ts';
import { createMemory } from '../../../common/memory.ts';
import { resolveMediaUrl } from '../../media/media-address.ts';

const addresses = createMemory<string | null>({ isKept: Boolean });

/** Where the page finds a picture of a template; null without one. */
export const pictureAddress = (path: string | undefined): Promise<string | null> =>
  path ? addresses(path, () => resolveMediaUrl(path)) : Promise.resolve(null);

/** A slot may begin so many seconds early: less than a frame. */
const NEAR = 0.01;

/** Shows the reference pictures in time with the template's music, until it is stopped. */
export const playTemplate = (
  { audio = '', slots = [] }: ReelTemplate,
  show: (picture: string) => void,
): (() => void) => {
  const music = new Audio();
  const startedAt = performance.now();
  let shown = 0;
  let isOver = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  /** Music takes a moment to begin, and its pictures wait for it. */
  const timeNow = (): number =>
    music.paused ? (performance.now() - startedAt) / 1000 : music.currentTime;

  const showSlot = async (slot: number): Promise<void> => {
    shown = slot;
    const picture = await pictureAddress(slots[slot]?.reference_frame);
    if (picture && !isOver && shown === slot) show(picture);
  };
  const goOn = (): void => {
    const next = slots[shown + 1];
    if (!next || isOver) return;
    const wait = next.start_seconds - timeNow();
    if (wait < NEAR) void showSlot(shown + 1);
    timer = setTimeout(goOn, Math.max(0, wait) * 1000);
  };
  const begin = async (): Promise<void> => {
    const address = audio && (await resolveMediaUrl(audio));
    if (address && !isOver) {
      music.src = address;
      await music.play().catch(() => {});
    }
    if (isOver) music.pause();
    else goOn();
  };

  if (slots.length > 0) void showSlot(0);
  for (const { reference_frame } of slots) void pictureAddress(reference_frame);
  void begin();
  return () => {
    isOver = true;
    clearTimeout(timer);
    music.pause();
  };
};
