/*
 * Works through the steps before a film as an editor would: it sets, trims, replaces, adds and
 * removes songs, and moves, reorders, adds and removes sections. Two wrappers, one for songs and
 * one for sections, mark their step as touched, go to it and wait for its first item before the
 * action’s own part runs. That part may therefore count items at once and draw one of them. It
 * answers a phrase, which the wrapper puts behind the couple’s name.
 */
import { basename } from 'node:path';
import type { Locator } from 'playwright-core';
import type { Action, Chance } from '../engine.ts';
import { hasBoard, type Known, SONG_NAMES, showStep, songOf, touch, type World } from './film.ts';

/** What an editor decides on the steps that lead to a film. */

const pressSome = async (handle: Locator, key: string, { below }: Chance): Promise<number> => {
  // From one press to five: a 0 still gives one, so the key is pressed at least once.
  const times = 1 + below(5);
  await handle.focus();
  for (let press = 0; press < times; press++) await handle.press(key);
  return times;
};

/**
 * Answers a place counted from 0, while the told lines add 1. At least one song must be on the
 * page, which `onSong` has waited for.
 */
const anySong = async ({ desk }: World, { below }: Chance): Promise<number> =>
  below(await desk.page.locator('.music-clip').count());

/** A drag along the lower edge of each song. */
const HANDLES = ['Trim start', 'Trim end', 'Fade in', 'Fade out'];

const onSong =
  (act: (world: World, chance: Chance) => Promise<string>): Action<Known>['act'] =>
  async (world, chance) => {
    // The step is marked before the change is tried, so it counts as touched even if the action
    // then changes nothing.
    touch(world, 'Song');
    await showStep(world, 'Song');
    await world.desk.page.locator('.music-clip').first().waitFor();
    return `${world.open.couple}: ${await act(world, chance)}`;
  };

const onSections =
  (
    act: (world: World, sections: Locator, chance: Chance) => Promise<string>,
  ): Action<Known>['act'] =>
  async (world, chance) => {
    touch(world, 'Sections');
    await showStep(world, 'Sections');
    // A locator is looked up anew at each use, so the same `sections` can be counted before and
    // after a change.
    const sections = world.desk.page.getByRole('group', { name: /Drag to reorder/ });
    await sections.first().waitFor();
    return `${world.open.couple}: ${await act(world, sections, chance)}`;
  };

/** A new section takes half of another one's time, and none is shorter than a second. */
const isSplittable = (span: string): boolean => {
  // The span 1:10–1:13 becomes 70 and 73, and 3 seconds can be split. At exactly 2 seconds the
  // answer is no.
  const [start = 0, end = 0] = span.split('–').map((time) => {
    const [minutes = 0, seconds = 0] = time.split(':').map(Number);
    return 60 * minutes + seconds;
  });
  return end - start > 2;
};

const hasSecondSong = ({ desk }: World) => desk.page.locator('.music-clip').nth(1).isVisible();

export const stepActions: Action<Known>[] = [
  {
    name: 'Change a song’s volume',
    isPossible: hasBoard,
    act: onSong(async (world, chance) => {
      const song = await anySong(world, chance);
      await world.desk.page.locator('.music-head').nth(song).click();
      const volume = world.desk.page.getByRole('slider', { name: 'Volume', exact: true });
      // Steps of a tenth from 0.2 to 1, so a song stays above silence. The `min` below caps the
      // sum at 1.
      const value = 0.2 + chance.below(9) / 10;
      await volume.fill(String(Math.min(1, value)));
      return `song ${song + 1} at ${await volume.inputValue()}`;
    }),
  },
  {
    name: 'Trim or fade a song',
    often: 2,
    isPossible: hasBoard,
    act: onSong(async (world, chance) => {
      const song = await anySong(world, chance);
      const name = chance.of(HANDLES);
      const handle = world.desk.page.locator('.music-clip').nth(song).getByTitle(name);
      // The handles go inwards: those at the end to the left, those at the start to the right.
      // Thus a press trims more away or makes a fade longer.
      const key = name === 'Trim end' || name === 'Fade out' ? 'ArrowLeft' : 'ArrowRight';
      const times = await pressSome(handle, key, chance);
      return `${name.toLowerCase()} of song ${song + 1}, ${times} steps`;
    }),
  },
  {
    name: 'Replace a song',
    isPossible: hasBoard,
    act: onSong(async (world, chance) => {
      const path = songOf(world, chance.of(SONG_NAMES));
      const song = await anySong(world, chance);
      world.desk.stage.choose(path);
      await world.desk.page.getByRole('button', { name: 'Replace' }).nth(song).click();
      const title = world.desk.page.locator(`.music-head h2[title="${path}"]`);
      // Both lanes may hold the same file by now, and then two titles match, of which the first is
      // enough.
      await title.first().waitFor();
      return `song ${song + 1} is ${basename(path)} now`;
    }),
  },
  {
    name: 'Add or remove a second song',
    often: 0.5,
    isPossible: hasBoard,
    act: onSong(async (world, chance) => {
      const { page, button, stage } = world.desk;
      if (await hasSecondSong(world)) {
        // Either song may go, also the first one, after which the other is the only one left.
        const song = 1 + chance.below(2);
        await button(`Remove song ${song}`).click();
        return `removed song ${song}`;
      }
      const path = songOf(world, chance.of(SONG_NAMES));
      const drop = page.getByRole('button', { name: /Drop your song/ });
      // The place to drop a song is out of sight while the second lane is closed, so the lane is
      // opened first.
      if (!(await drop.isVisible())) await button('Open the second lane').click();
      stage.choose(path);
      await drop.click();
      await page.locator('.music-clip').nth(1).waitFor();
      return `added ${basename(path)}`;
    }),
  },
  {
    name: 'Move a border between sections',
    often: 2,
    isPossible: hasBoard,
    act: onSections(async ({ desk }, sections, chance) => {
      const borders = desk.page.getByTitle('Drag — snaps to transitions');
      // With a single section there is no border, and nothing could be drawn from none.
      if ((await borders.count()) === 0) return 'has one section only';
      const key = chance.of(['ArrowLeft', 'ArrowRight']);
      await pressSome(borders.nth(chance.below(await borders.count())), key, chance);
      return `sections are ${(await sections.locator('span').allTextContents()).join(', ')}`;
    }),
  },
  {
    name: 'Put sections in another order',
    often: 0.5,
    isPossible: hasBoard,
    act: onSections(async (_world, sections, { below }) => {
      const section = sections.nth(below(await sections.count()));
      await section.focus();
      await section.press('Alt+ArrowRight');
      return `sections are ${(await sections.locator('b').allTextContents()).join(', ')}`;
    }),
  },
  {
    name: 'Add or remove a section',
    often: 0.5,
    isPossible: hasBoard,
    act: onSections(async ({ desk }, sections, { below, of }) => {
      const count = await sections.count();
      const names = await sections.locator('b').allTextContents();
      // Three sections or more lose one. Two lose one on a 0 of 0 to 2 and otherwise gain one, and
      // a single section is left in place and gets another.
      if (count > 2 || (count === 2 && below(3) === 0)) {
        const section = sections.nth(below(count));
        await section.getByRole('button', { name: 'Remove section' }).click();
        await desk.until(async () => (await sections.count()) < count, 'a section to go');
      } else {
        await desk.button('Add section').click();
        // At most two sections are there at this point, so at least one of the three names is free
        // to be drawn.
        const missing = ['Preparation', 'Outdoor', 'Party'].filter((name) => !names.includes(name));
        await desk.page
          .getByRole('button', { name: new RegExp(`^${of(missing)}`) })
          .first()
          .click();
        await desk.page.getByRole('dialog', { name: 'Add section' }).waitFor({ state: 'hidden' });
        // Which section gives up half its time isn’t known here. The new one is therefore awaited
        // only if each of them is long enough to be split, as otherwise the count may stay as it
        // was.
        const hasRoom = (await sections.locator('span').allTextContents()).every(isSplittable);
        if (hasRoom) await desk.until(async () => (await sections.count()) > count, 'the section');
      }
      return `sections are ${(await sections.locator('b').allTextContents()).join(', ')}`;
    }),
  },
  {
    name: 'Look at the steps',
    anytime: true,
    isPossible: hasBoard,
    act: async (world, { of }) => {
      const step = of(['Song', 'Footage', 'Sections', 'Tag'] as const);
      await showStep(world, step);
      // Ends on Export whichever step was looked at.
      await showStep(world, 'Export');
      return `${world.open.couple}: looked at ${step}`;
    },
  },
];
