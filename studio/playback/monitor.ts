/*
 * Joins the film's player, the preview of single shots and the music around one canvas. Player and
 * preview share the screen and the sources, and the store's `previewed` decides which of them may
 * draw. Changes of the store are passed on as new edits for the player and as a level for the
 * music.
 */
import { createScreen } from '../../ui/media/playing/cuts/screen.ts';
import { createSources, NO_SOURCES } from '../../ui/media/playing/cuts/sources.ts';
import type { StudioShot } from '../model/shots.ts';
import type { StudioStore } from '../state.ts';
import { createMusic } from './music.ts';
import { createPlayer, type Player } from './player.ts';
import { createShotPreview } from './shot-preview.ts';

/** Shows the film, or a shot of the project in its place. */
export interface Monitor {
  canvas: HTMLCanvasElement;
  player: Player;
  preview(shot: StudioShot): void;
  closePreview(): void;
}

interface Options {
  /** For development: no footage is loaded. */
  noVideo?: boolean;
}

export const createMonitor = (state: StudioStore, { noVideo }: Options = {}): Monitor => {
  const canvas = document.createElement('canvas');
  const screen = createScreen(canvas);
  // Names the player and the preview before they exist, so it must not be called until both are
  // made.
  const renew = (file: string) => {
    player.renew(file);
    preview.renew(file);
  };
  const sources = noVideo ? NO_SOURCES : createSources(renew);
  const music = createMusic();
  const isPreviewing = () => state.getState().previewed !== null;
  const player = createPlayer({
    sources,
    music,
    screen: {
      // During a preview the player's drawing is swallowed and answered with true.
      draw: (video, turned) => isPreviewing() || screen.draw(video, turned),
      clear: () => isPreviewing() || screen.clear(),
    },
  });
  const preview = createShotPreview({ state, screen, sources });

  state.subscribe(({ edit, volume, isMuted }, before) => {
    // Volume changes come through here too; only a new edit object reaches the player.
    if (edit && edit !== before.edit) player.edited(edit);
    music.setLevel(isMuted ? 0 : volume);
  });

  return {
    canvas,
    player,
    preview: (shot) => {
      player.pause();
      preview.open(shot);
    },
    closePreview: () => {
      if (!isPreviewing()) return;
      // The preview has to end first, since the film cannot draw while a shot is previewed.
      preview.close();
      player.show();
    },
  };
};
