/*
 * Drives the full-movie page through Playwright and keeps the world's record of it in step. Most
 * functions take the world, find elements through its desk, and go by the movie whose id stands in
 * world.open. Reading the page with look and storing the result with note is how a change becomes
 * the expected state, which showsMovie compares with the page when a movie is opened again.
 * Whoever changes chapters must therefore call note before the movie is left.
 */
import { strict as assert } from 'node:assert';
import { existsSync } from 'node:fs';
import type { Locator } from 'playwright-core';
import type { Chance } from '../engine.ts';
import type { Movie, World } from './movies.ts';

/** A full movie as its user sees it. */

export const openOf = ({ movies, open }: World): Movie => {
  // The movie itself is handed out, not a copy, so what callers write to it stays in world.movies.
  const movie = movies.find(({ id }) => id === open);
  if (!movie) throw new Error('No movie is open');
  return movie;
};

export const cards = ({ desk }: World) => desk.page.locator('.hm-card');

/**
 * The name must match as a whole, so "Speech" does not find "Speech 2". The locator searches anew
 * at each use and still fits after cards have moved.
 */
export const cardOf = (world: World, name: string): Locator =>
  cards(world).filter({
    has: world.desk.page.locator('.hm-name').getByText(name, { exact: true }),
  });

/** What is done with all chapters together. */
export const bar = ({ desk }: World) => desk.page.locator('.hm-film');

/**
 * All cards are read in one go and without waiting: with no cards yet the answer is an empty list.
 * Of the meta line only the part before the first dot counts, so "4 files · 0:12" gives "4 files".
 */
export const look = (world: World): Promise<Movie['chapters']> =>
  cards(world).evaluateAll((all) =>
    all.map((card) => ({
      name: card.querySelector('.hm-name')?.textContent ?? '',
      contents: card.querySelector('.hm-meta')?.textContent?.split(' · ')[0] ?? '',
    })),
  );

export const isOnScreen = (world: World) => cards(world).first().isVisible();

/** What a user has changed on the open movie's page. */
export const note = async (world: World): Promise<void> => {
  // The movie is looked up before the page is read, so the chapters go to the one that was open at
  // the call.
  openOf(world).chapters = await look(world);
};

export const showProjects = async ({ desk }: World): Promise<void> => {
  const list = desk.page.getByRole('tab', { name: /^Full movie/ });
  const ways = ['Show projects', 'All projects', 'Projects'].map((name) => desk.button(name));
  // Each pass clicks one way at most and then looks again, since a click may change which buttons
  // there are.
  await desk.until(async () => {
    if (await list.isVisible()) return true;
    for (const way of ways)
      if (await way.first().isVisible()) {
        await way.first().click();
        return false;
      }
  }, 'the list of full movies');
  await list.click();
};

/** Its chapters are there as they were left. */
export const showsMovie = async (
  world: World,
  movie: Pick<Movie, 'name' | 'chapters'>,
): Promise<void> => {
  const { desk } = world;
  await cards(world).first().waitFor();
  // Compared as text, so the order of the keys counts: name, then contents, as look builds them.
  const isShown = async () => JSON.stringify(await look(world)) === JSON.stringify(movie.chapters);
  for (let tries = 0; tries < 100 && !(await isShown()); tries++)
    await desk.page.waitForTimeout(100);
  // After about ten seconds of tries the page is read once more, so that a failure shows the
  // difference.
  assert.deepEqual(await look(world), movie.chapters, `${movie.name} as it was left`);
};

export const openMovie = async (world: World, movie: Movie): Promise<void> => {
  await showProjects(world);
  await world.desk.button(`Open project ${movie.name}`).click();
  // Set only after the click: if that fails, the world still names the movie before.
  world.open = movie.id;
  await showsMovie(world, movie);
};

export const openOther = async (world: World): Promise<Movie> => {
  // The cast holds only while there are at least two movies.
  const next = world.movies.find(({ id }) => id !== world.open) as Movie;
  await openMovie(world, next);
  return next;
};

/** The window has the focus again: what was delivered meanwhile is looked for. */
export const comeBack = ({ desk }: World) =>
  desk.page.evaluate(() => window.dispatchEvent(new Event('focus')));

/** A dialog offers only what lies there: whoever misses the drive waits for it. */
export const chooseFromDrive = async ({ desk }: World, ...files: string[]): Promise<void> => {
  await desk.until(() => files.every(existsSync), 'the drive with the files');
  // The answer is laid ready before the click that opens the dialog, so call this first.
  desk.stage.choose(...files);
};

export const pills = (world: World): Promise<string[]> =>
  cards(world).locator('.hm-pill').allInnerTexts();

export const canExport = ({ desk }: World) =>
  desk.page.getByText('Full movie is ready').isVisible();

export const generate = async (world: World, isAwaited = true): Promise<void> => {
  const { desk } = world;
  const button = desk.button('Generate full movie');
  await desk.until(async () => {
    // A movie that is ready already is not generated again.
    if (await canExport(world)) return true;
    const areReady = (await pills(world)).every((pill) => pill === 'Done' || pill === 'Ready');
    if (!areReady || !(await button.isVisible()) || !(await button.isEnabled())) return false;
    // For a moment chapters that open seem to have no films: then the button goes by itself.
    return button.click({ timeout: 2000 }).then(
      () => true,
      () => false,
    );
  }, 'Generate');
  // Without this wait the caller goes on as soon as the click has landed, while chapters are still
  // made.
  if (isAwaited) await desk.until(() => canExport(world), 'the finished movie');
};

export const typeName = async ({ desk }: World, name: string): Promise<void> => {
  const field = desk.page.locator('.hm-name-input');
  await field.waitFor();
  await desk.page.keyboard.press('Control+a');
  await desk.page.keyboard.type(name);
  await desk.page.keyboard.press('Enter');
  await field.waitFor({ state: 'detached' });
};

/** A card that was named is open already. */
export const setOpen = async (card: Locator, isOpen: boolean): Promise<void> => {
  // A card without the attribute counts as open. The caret toggles, so it is clicked only if the
  // state is the wrong one: closed and wanted open, or open and wanted closed.
  const isClosed = (await card.getAttribute('data-chapter-collapsed')) === 'true';
  if (isClosed === isOpen) await card.locator('.hm-caret').click();
};

export const anyCard = async (
  world: World,
  { of }: Chance,
): Promise<{ card: Locator; name: string }> => {
  const { name } = of(await look(world));
  return { card: cardOf(world, name), name };
};

export const removeCard = async (card: Locator): Promise<void> => {
  await card.locator('.hm-head').hover();
  await card.getByRole('button', { name: 'Delete chapter' }).click();
  await card.waitFor({ state: 'detached' });
};

export const moveChapter = async (world: World, chance: Chance): Promise<string> => {
  const { card, name } = await anyCard(world, chance);
  const key = chance.of(['ArrowUp', 'ArrowDown']);
  await card.locator('.hm-grip').focus();
  await world.desk.page.keyboard.press(`Alt+${key}`);
  // At either end of the list a move may change nothing. The order is read from the page, not
  // worked out here.
  await note(world);
  return `${openOf(world).name}: moved ${name}, ${key}`;
};
