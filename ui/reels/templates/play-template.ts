import type { ReelTemplate } from '../../../common/bridge/pipeline.ts';
import { createMemory } from '../../../common/memory.ts';
import { resolveMediaUrl } from '../../media/media-address.ts';

const addresses = createMemory<string | null>({ isKept: Boolean });

/** Where the page finds a picture of a template; null without one. */
export const pictureAddress = (path: string | undefined): Promise<string | null> =>
  path ? addresses(path, () => resolveMediaUrl(path)) : Promise.resolve(null);

/** Shows the reference pictures in time with the template's music, until it is stopped. */
export const playTemplate = (
  { audio = '', slots = [] }: ReelTemplate,
  show: (picture: string) => void,
): (() => void) => {
  const music = new Audio();
  let shown = 0;
  let isOver = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const showSlot = async (slot: number): Promise<void> => {
    shown = slot;
    const picture = await pictureAddress(slots[slot]?.reference_frame);
    if (picture && !isOver && shown === slot) show(picture);
  };
  /** The music may need a moment to begin: its own clock counts. */
  const showFrom = (slot: number, startedAt: number): void => {
    const next = slots[slot];
    if (!next) return;
    const wait = startedAt + next.start_seconds * 1000 - performance.now();
    timer = setTimeout(() => {
      void showSlot(slot);
      showFrom(slot + 1, startedAt);
    }, wait);
  };
  const begin = async (): Promise<void> => {
    const address = audio && (await resolveMediaUrl(audio));
    if (isOver) return;
    if (address) {
      music.src = address;
      await music.play().catch(() => {});
    }
    if (isOver) music.pause();
    else showFrom(1, performance.now() - music.currentTime * 1000);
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
