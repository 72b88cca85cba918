/*
 * Plays one shot in a loop on a single deck and draws it to the screen with each animation frame.
 * Opening names the shot in the store, empties the deck, cues the footage and starts the drawing.
 * Work that ends later asks the store which shot is previewed by then.
 */
import { createDeck, cueDeck, emptyDeck, hasPicture } from '../../ui/media/playing/cuts/deck.ts';
import type { Screen } from '../../ui/media/playing/cuts/screen.ts';
import type { Sources } from '../../ui/media/playing/cuts/sources.ts';
import type { StudioShot } from '../model/shots.ts';
import type { StudioStore } from '../state.ts';

/** Shows a shot on the monitor, over and over, in place of the film. */
export interface ShotPreview {
  open(shot: StudioShot): void;
  close(): void;
  /** The shot has another address. */
  renew(file: string): void;
}

interface Parts {
  state: StudioStore;
  screen: Screen;
  sources: Sources;
}

export const createShotPreview = ({ state, screen, sources }: Parts): ShotPreview => {
  let frame = 0;

  const shown = () => state.getState().previewed;

  const draw = () => {
    if (hasPicture(deck)) {
      screen.draw(deck.video, deck.footage?.turned ?? 0);
      if (state.getState().isPreviewPreparing) state.setState({ isPreviewPreparing: false });
    }
    frame = requestAnimationFrame(draw);
  };

  // An interrupted `play` rejects its promise, which would otherwise surface as an unhandled
  // rejection.
  const deck = createDeck(
    ({ video }) => void video.play().catch(() => {}),
    async () => {
      const shot = shown();
      if (!shot) return;
      state.setState({ isPreviewPreparing: true });
      await sources.ensure(shot.path);
      // Another shot may have been opened during the wait, and its flag must not be cleared from
      // here.
      if (shown() === shot) state.setState({ isPreviewPreparing: false });
    },
  );
  deck.video.loop = true;

  const load = ({ path: file }: StudioShot) => {
    // Footage that the deck already holds plays on undisturbed. Where there is none yet, nothing
    // is cued until `renew` tries again.
    const footage = sources.get(file);
    if (footage && footage !== deck.footage) cueDeck(deck, { clipId: file, footage, at: 0 });
  };

  return {
    open: (shot) => {
      state.setState({ previewed: shot, isPreviewPreparing: false });
      // Otherwise a second opening would leave two drawing loops, and only the newer could still
      // be cancelled.
      cancelAnimationFrame(frame);
      emptyDeck(deck);
      load(shot);
      draw();
    },
    close: () => {
      cancelAnimationFrame(frame);
      emptyDeck(deck);
      if (shown()) state.setState({ previewed: null, isPreviewPreparing: false });
    },
    renew: (file) => {
      const shot = shown();
      if (shot?.path === file) load(shot);
    },
  };
};
