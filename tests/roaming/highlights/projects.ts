import { strict as assert } from 'node:assert';
import { renameSync } from 'node:fs';
import { join } from 'node:path';
import { savedFilm } from '../../support/open-film.ts';
import type { Action } from '../engine.ts';
import {
  hasBoard,
  isOnBoard,
  type Known,
  look,
  newestRound,
  openFilm,
  projectIds,
  rowOf,
  showStep,
  touch,
  type World,
} from './film.ts';

/** What happens to whole films beside each other. */

const jobOf = async ({ desk }: World) => (await savedFilm(desk.page)).cloudJobId;

export const projectActions: Action<Known>[] = [
  {
    name: 'Open another film',
    often: 2,
    isPossible: hasBoard,
    act: async (world, { of }) => {
      world.open.shown = await look(world);
      const next = of(world.films.filter((film) => film !== world.open));
      await openFilm(world, next);
      world.open = next;
      if (next.shown) assert.deepEqual(await look(world), next.shown);
      return `Opened ${next.couple}`;
    },
  },
  {
    name: 'Tag clips and make the film anew',
    often: 0.5,
    isPossible: hasBoard,
    act: async (world, { below }) => {
      const { desk, open } = world;
      const { drafts = [] } = await savedFilm(desk.page);
      const earlier = { ...structuredClone(open), shown: await look(world) };
      const [ids, job] = [await projectIds(world), await jobOf(world)];
      touch(world, 'Tag');
      await showStep(world, 'Tag');
      const sections = desk.page.locator('.mp-section');
      const cards = desk.page.locator('.mp-card');
      await cards.first().waitFor();
      const [section, card] = [below(await sections.count()), below(await cards.count())];
      await sections.nth(section).locator('button').first().click();
      await cards.nth(card).click();
      const button = desk.page.locator('.mp-palette-generate');
      const name = await button.innerText();
      await button.click();
      if (name !== 'Generate') return `${open.couple}: clip ${card + 1} had its tag already`;
      const shortage = desk.page.locator('.mp-capacity');
      const answer = await desk.until(async () => {
        if (await shortage.isVisible()) return 'short';
        return (await isOnBoard(world)) && (await jobOf(world)) !== job ? 'made' : null;
      }, 'the film that is made anew');
      if (answer === 'short') return `${open.couple}: ${await shortage.innerText()}`;
      await newestRound(world);
      const added = (await projectIds(world)).filter((id) => !ids.includes(id));
      // A film that nobody has worked on gives its place to the new one.
      if (drafts.length > 1) assert.equal(added.length, 1, 'The film of before is not there');
      for (const id of added) world.films.push({ ...earlier, id });
      return `${open.couple}: clip ${card + 1} in section ${section + 1}, and made the film anew`;
    },
  },
  {
    name: 'Delete a film',
    often: 0.5,
    isPossible: ({ films }) => films.length > 2,
    act: async (world, { of }) => {
      const { desk, films, open } = world;
      const film = of(films.filter((one) => one !== open));
      const row = await rowOf(world, film);
      await row.hover();
      await row.getByRole('button', { name: 'Delete project' }).click();
      const question = desk.page.getByRole('dialog');
      const text = await question.locator('p').innerText();
      await question.getByRole('button', { name: 'Delete', exact: true }).click();
      await question.waitFor({ state: 'hidden' });
      films.splice(films.indexOf(film), 1);
      await desk.until(async () => !(await projectIds(world)).includes(film.id), 'it to go');
      await desk.page.keyboard.press('Escape');
      return `Deleted a film: ${text}`;
    },
  },
  {
    name: 'Rename the footage’s folder and find it again',
    often: 0.5,
    isPossible: hasBoard,
    act: async (world) => {
      const { desk, open } = world;
      const folder = `${open.couple} ${Date.now() % 10_000}`;
      renameSync(join(desk.drive, open.folder), join(desk.drive, folder));
      for (const film of world.films) if (film.couple === open.couple) film.folder = folder;
      await desk.page.reload();
      await openFilm(world, open);
      await showStep(world, 'Tag');
      desk.stage.choose(join(desk.drive, folder));
      await desk.page.locator('.mp-offline').getByRole('button').click();
      await desk.until(async () => {
        const { files = [] } = await savedFilm(desk.page);
        return files?.every(({ path }) => path.includes(folder));
      }, 'the clips');
      return `${open.couple}: renamed the folder of the footage and found it again`;
    },
  },
];
