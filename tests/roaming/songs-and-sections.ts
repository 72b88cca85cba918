/*
 * Plays a user at the songs and sections of a media pool, as a list of actions that tell whether
 * they are possible, act, and answer a sentence of what was done. How the pool is recognised,
 * where its cards are and how a section is chosen come from the caller, and no state is kept here.
 * An action reads the page, presses or drags, and waits until the page shows the change before it
 * answers. What it compares with must therefore be read before the press.
 */
import { strict as assert } from 'node:assert';
import type { Locator } from 'playwright-core';
import type { Desk } from './desk.ts';
import type { Action, Chance } from './engine.ts';
import type { Known, World } from './media-pool.ts';

/** What a media pool's songs and sections are made like, beside the clips. */

const SHORTEST_SONG = 7;

const songBlocks = ({ page }: Desk) => page.locator('.song-clip');
const shareBorders = ({ page }: Desk) => page.locator('.song-shares i');
const chips = ({ page }: Desk) => page.locator('.mp-section');

/**
 * A name is taken from the label of its remove button, since the chip's own text holds the count
 * of clips too: “Remove Garden 71” gives “Garden 71”.
 */
export const sectionNames = (desk: Desk): Promise<string[]> =>
  chips(desk)
    .getByRole('button', { name: /^Remove / })
    .evaluateAll((all) =>
      all.map((one) => one.getAttribute('aria-label')?.replace('Remove ', '') ?? ''),
    );

/**
 * The name must match as a whole, or “Garden 7” would find the chip of “Garden 71” as well.
 */
const chipOf = (desk: Desk, name: string) =>
  chips(desk).filter({
    has: desk.page.getByRole('button', { name: `Remove ${name}`, exact: true }),
  });

/** The sections with their clips and their share of the music, and how the songs fade. */
export const lookAtSections = async (desk: Desk): Promise<(string | null)[]> => {
  const sections = await chips(desk).allTextContents();
  const shares = await desk.page
    .locator('.song-shares span')
    .evaluateAll((all) =>
      all.map((one) => `${one.getAttribute('title')} ${(one as HTMLElement).style.cssText}`),
    );
  const fades = await desk.page
    .locator('.song-fade')
    .evaluateAll((all) => all.map((one) => (one as HTMLElement).style.width));
  return [...sections, ...shares, ...fades];
};

/**
 * Presses in the middle of the handle and moves sideways by so many pixels, to the left when
 * negative. The way is gone in five steps, for 40 pixels 8 at a time, so that the page sees a drag
 * and not one jump.
 */
const dragBy = async ({ page }: Desk, handle: Locator, by: number): Promise<void> => {
  const place = await handle.boundingBox();
  if (!place) throw new Error('Nothing to drag there');
  const [x, y] = [place.x + place.width / 2, place.y + place.height / 2];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + by, y, { steps: 5 });
  await page.mouse.up();
};

/**
 * Reads the seconds out of the title: “• 0:12.5” gives 12.5. A song of a minute or more does not
 * match and gives NaN, which is not greater than any number, so such a song is not trimmed.
 */
const lengthOf = async (song: Locator): Promise<number> =>
  Number((await song.getAttribute('title'))?.match(/• 0:([\d.]+)/)?.[1]);

/**
 * What the caller lends: these touch the pool's cards and the choice of a section, which the
 * actions below need but do not know.
 */
interface Ways {
  isAtPool: (world: World) => Promise<boolean>;
  cards: (world: World) => Locator;
  chooseSection: (world: World, name: string) => Promise<void>;
}

export const sectionAndSongActions = ({
  isAtPool,
  cards,
  chooseSection,
}: Ways): Action<Known>[] => {
  /** Drags something of the pool, and waits until it is seen. */
  const change = async (
    { desk }: World,
    [handle, by]: [Locator, number],
    what: string,
  ): Promise<void> => {
    // Both are read before the drag. They are compared as text, because two arrays with the same
    // content are still not equal to each other.
    const before = await lookAtSections(desk);
    const titles = await songBlocks(desk).allTextContents();
    await dragBy(desk, handle, by);
    await desk.until(
      async () =>
        `${await lookAtSections(desk)}` !== `${before}` ||
        `${await songBlocks(desk).allTextContents()}` !== `${titles}`,
      what,
    );
  };
  // There must be a song already: the callers look at the count in isPossible first.
  const aSong = async ({ desk }: World, { below }: Chance): Promise<Locator> =>
    songBlocks(desk).nth(below(await songBlocks(desk).count()));

  return [
    {
      name: 'Trim a song',
      // The order matters: the title is read after a song was counted, since reading it of a song
      // that is not there would wait for one.
      isPossible: async (world) =>
        (await isAtPool(world)) &&
        (await songBlocks(world.desk).count()) > 0 &&
        (await lengthOf(songBlocks(world.desk).last())) > SHORTEST_SONG,
      act: async (world, { of }) => {
        const { desk, open } = world;
        const song = songBlocks(desk).last();
        // Both ways lead inwards, the start to the right and the end to the left, so the song gets
        // shorter whichever is drawn.
        const [part, by] = of<[string, number]>([
          ['start', 40],
          ['end', -40],
        ]);
        const before = await song.getAttribute('title');
        await dragBy(desk, song.locator(`[data-part=trim-${part}]`), by);
        await desk.until(
          async () => (await song.getAttribute('title')) !== before,
          'the trimmed song',
        );
        return `${open.name}: trimmed the last song’s ${part}: ${await song.getAttribute('title')}`;
      },
    },
    {
      name: 'Fade a song',
      isPossible: async (world) =>
        (await isAtPool(world)) && (await songBlocks(world.desk).count()) > 0,
      act: async (world, chance) => {
        const [part, by] = chance.of<[string, number]>([
          ['in', 20],
          ['out', -20],
        ]);
        const song = await aSong(world, chance);
        // A song has two shades in page order, the fade in first and the fade out second.
        const shade = song.locator('.song-fade').nth(part === 'in' ? 0 : 1);
        // The width without its unit decides the way. At 30 a fade in is dragged by -20 instead of
        // 20 and gets shorter; at its longest it could not grow, and the wait for a change would
        // be in vain.
        const share = await shade.evaluate((one) =>
          Number.parseFloat((one as HTMLElement).style.width),
        );
        // It becomes no longer than half of the song.
        const drag = share > 25 ? -by : by;
        await change(world, [song.locator(`[data-part=fade-${part}]`), drag], 'the fade');
        return `${world.open.name}: a song fades ${part}`;
      },
    },
    {
      name: 'Divide the music',
      isPossible: async (world) =>
        (await isAtPool(world)) && (await shareBorders(world.desk).count()) > 0,
      act: async (world, { below }) => {
        const { desk, open } = world;
        const border = shareBorders(desk).nth(below(await shareBorders(desk).count()));
        // The shares on both sides of the border. A side without a neighbour counts as 0 wide.
        const [left = 0, right = 0] = await border.evaluate((one) =>
          [one.previousElementSibling, one.nextElementSibling].map((part) => part?.clientWidth),
        );
        // Half of the wider neighbour is taken, so the border stays within it: with 200 on the
        // left and 80 on the right it moves by -100.
        await change(world, [border, left > right ? -left / 2 : right / 2], 'the shares');
        return `${open.name}: divided the music otherwise`;
      },
    },
    {
      name: 'Rename a section',
      often: 0.5,
      isPossible: isAtPool,
      act: async ({ desk, open, renames }) => {
        // Others are tagged by their names.
        const before = (await sectionNames(desk)).find((name) => /^(?:Outdoor|Garden)/.test(name));
        // Both may have been removed by other actions, which is no failure.
        if (!before) return `${open.name}: no section to rename`;
        // “Outdoor” has 7 letters, so with 3 for renames it becomes “Garden 73”. The new name
        // still begins with Garden, and a later rename finds it again.
        const name = `Garden ${before.length}${renames}`;
        await chipOf(desk, before).getByRole('button').first().dblclick();
        await desk.page.getByRole('textbox', { name: 'Name' }).fill(name);
        await desk.page.keyboard.press('Enter');
        await chipOf(desk, name).waitFor();
        return `${open.name}: ${before} is called ${name}`;
      },
    },
    {
      name: 'Remove a section',
      often: 0.5,
      // At least three sections are left after it, and adding stops at five.
      isPossible: async (world) => (await isAtPool(world)) && (await chips(world.desk).count()) > 3,
      act: async (world, { of }) => {
        const { desk, open } = world;
        const name = of(await sectionNames(desk));
        const chip = chipOf(desk, name);
        // Must be read now, as the chip is gone after the press.
        const count = Number(await chip.locator('small').innerText());
        // Counts the cards that carry a tag: one without gives an empty string, which the filter
        // drops.
        const tagged = async () =>
          (
            await cards(world).evaluateAll((all) =>
              all.map((one) => (one as HTMLElement).style.getPropertyValue('--tag')),
            )
          ).filter(Boolean).length;
        const before = await tagged();
        await chip.hover();
        await chip.getByRole('button', { name: `Remove ${name}` }).click();
        await chip.waitFor({ state: 'detached' });
        // With 12 tagged clips and 4 in the removed section, 8 must still be tagged.
        assert.equal(await tagged(), before - count, 'Clips of other sections lost theirs');
        return `${open.name}: removed ${name} with its ${count} clips`;
      },
    },
    {
      name: 'Add a section',
      isPossible: async (world) => (await isAtPool(world)) && (await chips(world.desk).count()) < 5,
      act: async ({ desk, open }, { below }) => {
        await desk.button('Add section').click();
        const free = desk.page.locator('.section-option:enabled');
        // Counting does not wait, so the first free option must be there before one is drawn.
        await free.first().waitFor();
        const option = free.nth(below(await free.count()));
        const name = await option.locator('b').innerText();
        await option.click();
        await desk.until(async () => (await sectionNames(desk)).includes(name), name);
        return `${open.name}: added ${name}`;
      },
    },
    {
      name: 'Tag several clips',
      often: 2,
      isPossible: async (world) => (await isAtPool(world)) && (await cards(world).count()) > 2,
      act: async (world, { of, below }) => {
        const { desk, open } = world;
        const part = of(await sectionNames(desk));
        // The first clip is drawn from those before the last, so the range holds at least two: of
        // six clips it starts at one of the first five.
        const last = (await cards(world).count()) - 1;
        const from = below(last);
        await chooseSection(world, part);
        await cards(world).nth(from).click();
        await cards(world)
          .nth(last)
          .click({ modifiers: ['Shift'] });
        // The different tags from the first pressed clip to the last. Clips before them are left
        // out, for the press does not concern them.
        const tags = async () =>
          new Set(
            (
              await cards(world).evaluateAll((all) =>
                all.map((one) => (one as HTMLElement).style.getPropertyValue('--tag')),
              )
            ).slice(from),
          );
        const color = await chipOf(desk, part)
          .getByRole('button')
          .first()
          .evaluate((one) => (one as HTMLElement).style.getPropertyValue('--tag'));
        // Pressing may tag the clips or take the tag away, and both are accepted: either none has
        // the section's colour, or all share it. Some with it and some without means that the page
        // is not done yet.
        await desk.until(async () => {
          const all = await tags();
          return !all.has(color) || all.size === 1;
        }, `${part} for all of them`);
        return `${open.name}: pressed clips ${from + 1} to ${last + 1} for ${part}`;
      },
    },
  ];
};
