/*
 * Changes finished chapters and has them made again, keeping the world's lists of clips in step
 * with the page. A movie's colours hold the clips of each chapter by name, and its spare holds
 * those that no chapter uses; a clip taken from one has to be put into the other. An outro that is
 * left while it is made is marked in remaking, and makeAgain, called from the player's promises,
 * picks it up if the making was cut off.
 */
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import type { Action } from '../engine.ts';
import { addRecorder, liveNames, recorderIn, speechOf } from './chapters.ts';
import { keepOutro } from './earlier-outros.ts';
import type { Known, World } from './movies.ts';
import {
  canExport,
  cardOf,
  chooseFromDrive,
  generate,
  isOnScreen,
  note,
  openMovie,
  openOf,
  openOther,
  setOpen,
} from './page.ts';
import { CLIPS, clipsFor, fileOfClip } from './recordings.ts';

/**
 * Found by its first clip and not by its name, so a renamed outro is still found. Ceremony, speech
 * and evening take 2 + 1 + 2 clips, so with firstClip 0 the outro's first is clip 5. takeOut
 * removes from the end, which leaves this clip in place while the chapter has more than one.
 */
export const outroOf = (world: World): string | undefined => {
  const { chapters, colours, firstClip } = openOf(world);
  const [clip = -1] = clipsFor('outro', firstClip);
  return chapters.find(({ name }) => colours[name]?.includes(clip))?.name;
};

/** What is exported meanwhile still has the clips that are taken out. */
export const isFree = ({ exports, open }: World): boolean => exports.every(({ id }) => id !== open);

/** Of which a clip can go. */
const longNames = (world: World): string[] =>
  liveNames(world).filter((name) => (openOf(world).colours[name]?.length ?? 0) > 1);

export const pill = (card: Locator, text: string | RegExp) =>
  card.locator('.hm-pill', { hasText: text });

/** What a finished chapter was made of. */
export const showFiles = async (card: Locator): Promise<void> => {
  await setOpen(card, true);
  await card.getByTitle(/^View files/).click();
};

export const showFilm = async (card: Locator): Promise<void> => {
  const back = card.getByRole('button', { name: 'Back to the finished film' });
  // Nothing to click if the film is shown already; the pill is waited for either way.
  if (await back.isVisible()) await back.click();
  await pill(card, 'Done').waitFor();
};

/** Whether it has been made or not. */
export const showClips = async (card: Locator): Promise<void> => {
  await setOpen(card, true);
  const back = card.getByTitle('View files');
  // A chapter that was made shows its film with a button to the files, one that was not shows its
  // clips at once. One of the two must be there before the next line, as isVisible does not wait.
  await card.locator('.mp-card').first().or(back).waitFor();
  if (await back.isVisible()) await back.click();
};

const clipIn = (card: Locator, { desk }: World, path: string): Locator =>
  card.locator(`[data-path="${join(desk.drive, path)}"]`);

/** The last one, which is free for other chapters then; its user may have meant it to stay. */
const takeOut = async (world: World, card: Locator, name: string): Promise<number> => {
  const movie = openOf(world);
  // The record changes before the page does, and the caller has to put the returned clip into
  // spare. The chapter needs a clip to give: with none, -1 stands for no clip.
  const clip = movie.colours[name]?.pop() ?? -1;
  // File names repeat from couple to couple, so the movie's folder is part of the path. Clip 8 is
  // V6.mp4, and so is clip 23 of a couple that begins at 15.
  const own = clipIn(card, world, join(movie.folder, fileOfClip(clip)));
  const tryToRemove = async (): Promise<boolean> => {
    // At the page's end a notice or the chapter's own line may lie over it.
    await own.evaluate((clip) => clip.scrollIntoView({ block: 'center' }));
    await own.hover();
    // What opens above it takes it away from under the pointer, and its button goes.
    return own
      .getByTitle('Remove clip')
      .click({ timeout: 2000 })
      .then(
        () => true,
        () => false,
      );
  };
  const remove = async () => {
    // A failed click gives false, so scrolling, hovering and clicking are all done again.
    await world.desk.until(tryToRemove, 'the button that removes a clip');
    await own.waitFor({ state: 'detached' });
  };
  await remove();
  // Undo has to bring the clip back. It is then removed a second time, so it is out at the end, as
  // the record says.
  await world.desk.page.keyboard.press('Control+z');
  await own.waitFor();
  await remove();
  return clip;
};

/** What was away may have ended its making: then its user begins it once more. */
export const makeAgain = async (world: World): Promise<void> => {
  const card = cardOf(world, outroOf(world) ?? '');
  // Called again and again by a promise, so it does nothing unless the making was cut off and the
  // pill says Failed.
  if (openOf(world).remaking !== 'cut off' || !(await pill(card, 'Failed').isVisible())) return;
  await setOpen(card, true);
  await card.getByRole('button', { name: 'Back to files and song' }).click();
  // generate presses its button only when every pill is Done or Ready, so a failed chapter must
  // get here first.
  await pill(card, 'Ready').waitFor();
  await setOpen(card, false);
  // Not waited for, and the mark "cut off" stays: should it fail again, the next call begins it
  // once more.
  await generate(world, false);
};

/** Its setup, open and empty of its film. */
export const renewOutro = async (world: World, name: string): Promise<Locator> => {
  await keepOutro(world, name);
  const card = cardOf(world, name);
  await setOpen(card, true);
  const renew = card.getByRole('button', { name: `New ${name.toLowerCase()}` });
  const add = card.getByRole('button', { name: 'Add', exact: true });
  // Its files are shown already if it was begun before, and something was away.
  await renew.or(add).first().waitFor();
  // Only a finished chapter has this button; with the files shown already there is nothing to
  // renew.
  if (await renew.isVisible()) await renew.click();
  return card;
};

/** Finished chapters are changed, and made again. */
export const remakingActions: Action<Known>[] = [
  {
    name: 'Look at the files of a finished chapter',
    often: 0.5,
    isPossible: canExport,
    act: async (world, { of, below }) => {
      const movie = openOf(world);
      const { name } = of(movie.chapters);
      const card = cardOf(world, name);
      await showFiles(card);
      await card.getByRole('button', { name: 'Back to the finished film' }).waitFor();
      const isLeft = below(3) === 0;
      if (isLeft) {
        await openOther(world);
        await openMovie(world, movie);
        // Coming back may show the card closed, and showFilm needs it open to find its button.
        await setOpen(card, true);
      }
      await showFilm(card);
      await setOpen(card, false);
      return `${movie.name}: looked at the files of ${name}${isLeft ? ', and went elsewhere' : ''}`;
    },
  },
  {
    name: 'Make the outro again with other clips',
    often: 0.5,
    // A cut that is held at the service holds it up as well.
    isPossible: async (world) =>
      world.movies.every(({ cutting }) => !cutting) &&
      (await canExport(world)) &&
      outroOf(world) !== undefined &&
      openOf(world).spare.length > 0 &&
      isFree(world),
    act: async (world, { below }) => {
      const movie = openOf(world);
      const name = outroOf(world) ?? '';
      const card = await renewOutro(world, name);
      const [clip = -1] = movie.spare.splice(0, 1);
      // An outro of four clips grows to five. From then on the last one goes out as a new one
      // comes in, so it stays at five.
      const isExchanged = (movie.colours[name]?.length ?? 0) > CLIPS.outro;
      // Put at the end of spare, while new clips are taken from the front, so with others waiting
      // it does not come straight back.
      if (isExchanged) movie.spare.push(await takeOut(world, card, name));
      const path = join(movie.folder, fileOfClip(clip));
      await chooseFromDrive(world, join(world.desk.drive, path));
      await card.getByRole('button', { name: 'Add', exact: true }).click();
      const added = clipIn(card, world, path);
      await added.waitFor();
      // Clicked only if it does not bear the tag yet.
      if (!/is-tagged/.test((await added.getAttribute('class')) ?? '')) await added.click();
      movie.colours[name]?.push(clip);
      const count = `${movie.colours[name]?.length} files`;
      // The page must count as many clips as the record does, and note may only read it after
      // that.
      await card.locator('.hm-meta', { hasText: count }).waitFor();
      await note(world);
      await pill(card, 'Ready').waitFor();
      await setOpen(card, false);
      const goesOn = below(3) > 0;
      await generate(world, !goesOn);
      // Marks a making that goes on while the user does other things. It is cleared once all pills
      // are Done.
      if (goesOn) movie.remaking = 'alone';
      return `${movie.name}: ${goesOn ? 'began to make' : 'made'} ${name} again`;
    },
  },
  {
    name: 'Take a clip out of a Live chapter',
    // Only chapters with more than one clip are offered, so none is emptied.
    isPossible: async (world) =>
      (await isOnScreen(world)) && isFree(world) && longNames(world).length > 0,
    act: async (world, { of }) => {
      const movie = openOf(world);
      const name = of(longNames(world));
      const card = cardOf(world, name);
      await showClips(card);
      movie.spare.push(await takeOut(world, card, name));
      await pill(card, 'Ready').waitFor();
      await setOpen(card, false);
      await note(world);
      return `${movie.name}: ${name} has a clip less`;
    },
  },
  {
    name: 'Take a recorder out and put it back',
    often: 0.5,
    isPossible: async (world) => (await canExport(world)) && speechOf(world) !== undefined,
    act: async (world) => {
      const name = speechOf(world) ?? '';
      const card = cardOf(world, name);
      await showClips(card);
      await recorderIn(card).getByRole('button', { name: 'Remove TOAST.wav' }).click();
      // The removal must have gone through before the recorder is added again, or the second wait
      // could be met by the old state.
      await pill(card, 'Ready').waitFor();
      await addRecorder(world, card);
      await pill(card, 'Ready').waitFor();
      await setOpen(card, false);
      return `${openOf(world).name}: took the recorder out of ${name}, and put it back`;
    },
  },
];
