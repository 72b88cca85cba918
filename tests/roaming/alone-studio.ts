/*
 * Offers one action for the roaming player: with the main window closed, a folder that a Studio
 * film needs is renamed on disk and relinked from the Studio alone. The application is then
 * started anew, and the films of the wedding are opened in turn to see that they find their files.
 * The couples in the world get the new path, so that later actions look in the right place.
 */
import { strict as assert } from 'node:assert';
import { renameSync } from 'node:fs';
import { dirname } from 'node:path';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import type { Action } from './engine.ts';
import type { Couple, Known, World } from './media-pool.ts';
import {
  exportAndLook,
  filmOf,
  hasItsFootage,
  leaveStudio,
  opened,
  openStudio,
  type Ways as StudioWays,
  studioOf,
} from './studio.ts';

/** The Studio goes on when the main window, which knows the projects, is closed. */

interface Ways extends Pick<StudioWays, 'isResult' | 'songName'> {
  storedOf: (world: World, couple: Couple) => Promise<MediaPoolProject>;
  hasFootage: (world: World, couple: Couple) => Promise<boolean>;
  /** As its user finds it in the list, with its film as far as one was made. */
  openCouple: (world: World, couple: Couple) => Promise<void>;
  /**
   * The action writes the new folder into the couples returned here, so copies would leave the
   * world with the old path.
   */
  filmsOfWedding: (world: World, couple: Couple) => Couple[];
  noteShown: (world: World) => Promise<void>;
  /** Whatever goes up ends with the main window. */
  noteCutOff: (world: World) => void;
}

export const aloneStudioActions = (ways: Ways): Action<Known>[] => [
  {
    name: 'Find songs in the Studio after the main window was closed',
    isPossible: (world) => studioOf(world) !== null && hasItsFootage(world),
    act: async (world) => {
      const { desk } = world;
      const page = opened(world);
      const { couple, film } = filmOf(world, page);
      const { madeFilms = {} } = await ways.storedOf(world, couple);
      // A film that is not stored yet counts as one without songs, and the footage folder is
      // moved.
      const songs = madeFilms[film]?.songs ?? [];
      // Beside the footage, or apart from it.
      const place = songs.some(({ path }) => dirname(path) === couple.music) ? 'music' : 'folder';
      // An earlier number is cut off before the next is added: "Songs 3" becomes "Songs 4" when
      // renames was 3.
      const to = `${couple[place].replace(/ \d+$/, '')} ${++world.renames}`;
      await ways.noteShown(world);
      // With runBeforeUnload, close does not wait for the page to be gone, hence the wait below.
      await desk.page.close({ runBeforeUnload: true });
      await desk.until(() => desk.page.isClosed(), 'the end of the main window');
      ways.noteCutOff(world);
      // Renamed only once the main window is gone, so that the Studio has to cope by itself.
      renameSync(couple[place], to);
      const weddings = ways.filmsOfWedding(world, couple);
      for (const one of weddings) one[place] = to;

      desk.stage.choose(to);
      const asks = () => opened(world).getByText('Connect the drive with the original files.');
      await page.getByRole('button', { name: 'Relink…' }).click();
      // The button has another name while they are looked for.
      await asks().waitFor({ state: 'detached' });
      // After a new start, only what was stored of the relinking can help the films.
      await leaveStudio(world);
      await desk.quit();
      await desk.start();
      // The couple itself comes last, so that it is the one left open, as world.open then says.
      for (const one of [...weddings.filter((one) => one !== couple), couple]) {
        await ways.openCouple(world, one);
        await desk.until(() => ways.hasFootage(world, one), `${one.name} to find its files too`);
      }
      world.open = couple;
      const told = `Studio: found ${place} of ${couple.name} beside a closed main window`;
      if (!(await ways.isResult(world))) return told;
      await openStudio(world);
      assert.ok(!(await asks().isVisible()), 'What was found is asked for again');
      return `${told}; ${await exportAndLook(world, ways)}`;
    },
  },
];
