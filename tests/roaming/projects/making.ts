/*
 * Makes further films and rounds from works that already have one, and plays endings such as a
 * failed job or a film left while it opens. The actions read the saved film or the service's job
 * list before a click and wait until it differs, since the screen alone could still show the
 * earlier result. Names of new films are added to `work.films`, the record of which rows should
 * exist, and `forget` takes out the failed one once it is deleted. Rounds and new highlights films
 * are also passed to `noteMade` while they are open.
 */
import { strict as assert } from 'node:assert';
import { basename, join } from 'node:path';
import type {} from '../../../ui/projects/storage/tovix-project-storage.ts';
import { savedFilm } from '../../support/open-film.ts';
import type { Desk } from '../desk.ts';
import type { Action } from '../engine.ts';
import {
  answer,
  expectDone,
  forget,
  isKind,
  type Known,
  noteMade,
  openMenu,
  openOne,
  pickRow,
  rows,
  SONGS,
  showRows,
  showView,
  type Work,
  type World,
} from './works.ts';

/** Films that are made anew, and those that fail. */

/** A new film comes of other tags than the last one had. */
const changeTags = async ({ page, button }: Desk): Promise<void> => {
  await page.locator('button', { hasText: /^4\s*Tag$/ }).click();
  const cards = page.locator('.mp-card');
  await cards.first().waitFor();
  // An earlier film has the tags of the one that was made after it.
  if (await button('Generate').isVisible()) return;
  // One file is changed either way: an untagged one is clicked, or, where none is found, the first
  // card is selected and its tag cleared. The next film therefore comes of other tags than the
  // last.
  const { files } = await savedFilm(page);
  const untagged = files?.find(({ tag }) => !tag)?.name;
  if (untagged) await cards.filter({ hasText: untagged }).click();
  else {
    await cards.first().click({ modifiers: ['Control'] });
    await button('Clear selected').click();
  }
};

/** The media-pool film that was made last has a row. */
const addPoolFilm = async (desk: Desk, work: Work): Promise<void> => {
  const [job]: { name: string }[] = await desk.control('jobs');
  // A film that is gone still has its name at the front, because its project kept a row. That name
  // goes before the new one is added: `['Am1']` becomes `[]` and then holds the new job's name.
  if (work.isFilmGone) work.films.shift();
  work.isFilmGone = false;
  work.films.push(job?.name ?? '');
};

/** On the board of the open film; answers which it is. */
const makeRound = async (world: World): Promise<number> => {
  const { desk } = world;
  const generate = desk.button('GENERATE');
  await desk.until(
    async () => (await generate.isVisible()) && (await generate.isEnabled()),
    'its board',
  );
  // Counted before the click, so that the new round can be told from the old ones: with 2 drafts
  // the wait is for 3, and 3 is the answer. A film without saved drafts counts as 0.
  const { drafts = [] } = await savedFilm(desk.page);
  await generate.click();
  await desk.until(
    async () => (await savedFilm(desk.page)).drafts?.length === drafts.length + 1,
    'the next round',
  );
  await noteMade(world);
  return drafts.length + 1;
};

export const making: Action<Known>[] = [
  {
    name: 'Make a film anew',
    often: 0.75,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'highlights', chance);
      await desk.until(() => desk.button('GENERATE').isEnabled(), 'its board');
      // Read before anything is changed. A different id later proves that the board belongs to the
      // new film, as the old board has the same `GENERATE` button.
      const { cloudJobId } = await savedFilm(desk.page);
      await changeTags(desk);
      await desk.button('Generate').click();
      const isMade = async () =>
        (await savedFilm(desk.page)).cloudJobId !== cloudJobId &&
        (await desk.button('GENERATE').isVisible()) &&
        (await desk.button('GENERATE').isEnabled());
      const shortage = desk.page.locator('.mp-capacity');
      await desk.until(async () => (await shortage.isVisible()) || isMade(), 'the new film');
      // The longer song needs all of its clips.
      if (await shortage.isVisible()) {
        // Undoing takes the change of tags back, and the notice leaves with it. No film was made,
        // so `work.films` stays as it is.
        await desk.page.keyboard.press('Control+z');
        await shortage.waitFor({ state: 'detached' });
        return `${work.tag} has too few clips for a film without one of them`;
      }
      const jobs: { name: string }[] = await desk.control('jobs');
      work.films.push(jobs[0]?.name ?? '');
      await noteMade(world);
      return `Made a film anew of ${work.tag}`;
    },
  },
  {
    name: 'Make another round',
    often: 0.5,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const work = await openOne(world, 'highlights', chance);
      return `Made round ${await makeRound(world)} of ${work.tag}`;
    },
  },
  {
    name: 'Make another round with another song',
    often: 0.5,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'highlights', chance);
      await desk.until(() => desk.button('GENERATE').isEnabled(), 'its board');
      const title = desk.page.locator('.music-head h2').first();
      // The next song is asked for by a function because the present one is known only once the
      // song page is open. The answer is the song that was replaced, so that a caller can put it
      // back.
      const replace = async (next: (before: string) => string): Promise<string> => {
        await desk.page.locator('button', { hasText: /^1\s*Song$/ }).click();
        const before = basename((await title.getAttribute('title')) ?? '');
        const song = next(before);
        desk.stage.choose(join(desk.drive, work.id, song));
        await desk.button('Replace').first().click();
        await desk.until(async () => (await title.getAttribute('title'))?.endsWith(song), song);
        await desk.page.locator('button', { hasText: /^5\s*Export$/ }).click();
        return before;
      };
      let song = '';
      const before = await replace((own) => {
        song = chance.of(Object.keys(SONGS).filter((name) => name !== own));
        return song;
      });
      const isShort = () => desk.page.getByText('ADJUST SHOTS', { exact: true }).isVisible();
      // The shortage is looked for once, without waiting, so the saved board must have the new
      // song first.
      await desk.until(async () => {
        const { boardEdits } = await savedFilm(desk.page);
        return boardEdits?.roundSongs?.[0]?.path.endsWith(song);
      }, 'the board of that song');
      if (await isShort()) {
        // The earlier song is put back, or later rounds of this work would meet the same shortage.
        await replace(() => before);
        return `${work.tag} has too few clips for ${song}`;
      }
      return `Made round ${await makeRound(world)} of ${work.tag} with ${song}`;
    },
  },
  {
    name: 'Make a media-pool film again',
    often: 0.25,
    isPossible: isKind('media-pool'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'media-pool', chance);
      await desk.button('Generate Highlight').click();
      const isMade = () => desk.page.getByText('Export complete').isVisible();
      await expectDone(desk, isMade, 'the other film');
      await addPoolFilm(desk, work);
      return `Made another film of ${work.tag}`;
    },
  },
];

/** What ends otherwise than it was meant to. */
export const failing: Action<Known>[] = [
  {
    name: 'A media-pool film fails',
    often: 0.75,
    isPossible: isKind('media-pool'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'media-pool', chance);
      const jobs = (): Promise<{ id: string; name: string; status: string }[]> =>
        desk.control('jobs');
      const [last] = await jobs();
      await desk.control('fail', { work: 'jobs' });
      await desk.button('Generate Highlight').click();
      // A job counts when it is newer than the last one and has failed; until then null keeps the
      // wait going. With no earlier job `last` is undefined, and the first id differs from that as
      // well.
      const failed = await desk.until(async () => {
        const [job] = await jobs();
        return job?.id !== last?.id && job?.status === 'error' ? job : null;
      }, 'the film to fail');
      // The failed film has a row too, so it is recorded until it is deleted below. It goes to the
      // end, where `addPoolFilm` does not take it for the film that is gone.
      work.films.push(failed.name);
      // To what it was to be made of.
      await desk.button('Try again').click();
      await showRows(desk, 'highlights');
      // A locator is looked up anew at each use. After a successful second try it therefore still
      // finds the failed row, as the new film has no `Try again`.
      const row = rows(desk).filter({ hasText: work.tag }).filter({ hasText: 'Try again' });
      if (chance.below(2) === 0) {
        await row.getByRole('button', { name: 'Try again', exact: true }).click();
        await desk.page.getByText('Export complete').waitFor();
        assert.notEqual((await jobs())[0]?.id, failed.id, 'Nothing was tried again');
        await addPoolFilm(desk, work);
        await showRows(desk, 'highlights');
      }
      await openMenu(desk, row, 'Delete permanently');
      assert.equal(await answer(desk, true), 1, 'Only what failed goes');
      forget(world, failed.name, 1);
      return `A film of ${work.tag} failed, and went`;
    },
  },
  {
    name: 'A look at the full movie',
    often: 0.5,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk } = world;
      const work = await openOne(world, 'highlights', chance);
      await desk.button('Full movie').click();
      await desk.page.locator('.hm-pill').first().waitFor();
      return `Looked at the full movie of ${work.tag}`;
    },
  },
  {
    name: 'Leave a film while it opens',
    isPossible: ({ works }) => works.length > 0,
    act: async (world, chance) => {
      const { row, name } = await pickRow(world, chance);
      await openMenu(world.desk, row, 'Edit project');
      const view = chance.of(['Projects', 'CRM']);
      const rail = world.desk.page.getByRole('navigation', { name: 'Views' });
      // The click gets half a second, to leave while the film is still opening. If the button
      // cannot be clicked by then, the click throws and `showView` goes there instead.
      const isHere = () => rail.getByRole('button', { name: view }).click({ timeout: 500 });
      await isHere().catch(() => showView(world.desk, view as 'CRM'));
      return `Left ${name} for ${view} while it opened`;
    },
  },
];
