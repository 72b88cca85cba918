/*
 * Drives the chapters of the open movie through the page, from naming, dragging and removing them
 * to preparing, cutting and exporting them, and checks what comes out. The helpers add a chapter,
 * hand it files from the drive and wait for the pill on its card; the actions string such helpers
 * together and return a sentence on what was done. Beside the page runs a record in the world:
 * which clips a chapter holds, by its name, which clips are spare, and which chapter is being cut.
 * An action that changes the page has to change this record too, and then calls note. A cut spans
 * several actions: one begins it under a hold on the jobs, and another lets it fail or end.
 */
import { strict as assert } from 'node:assert';
import { existsSync, readdirSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Locator } from 'playwright-core';
import { probeMedia } from '../../../backend/tools/probe-media.ts';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import { filmsIn } from '../desk.ts';
import { type Action, expectMadeRight } from '../engine.ts';
import { fillFolder } from '../footage.ts';
import { exportChapter } from './films.ts';
import type { Known, World } from './movies.ts';
import {
  anyCard,
  canExport,
  cardOf,
  cards,
  chooseFromDrive,
  generate,
  isOnScreen,
  look,
  moveChapter,
  note,
  openMovie,
  openOf,
  openOther,
  pills,
  removeCard,
  setOpen,
  typeName,
} from './page.ts';
import { clipsFor, fileOfClip, LONG, makeLongRecordings } from './recordings.ts';

/**
 * Leaves the card open, since the callers go on to put files into it. The counter in the world
 * only goes up here and is shared with the renaming below, so the name of a removed chapter does
 * not come back: after 3 the next is Part 4.
 */
const addChapter = async (world: World, type: 'Live' | 'Multicam') => {
  const { desk } = world;
  world.named += 1;
  const name = `Part ${world.named}`;
  // A notice may lie over its middle.
  await desk.button('Add chapter').click({ position: { x: 60, y: 16 } });
  await typeName(world, name);
  const card = cardOf(world, name);
  await setOpen(card, true);
  await card.getByRole('button', { name: type, exact: true }).click();
  return { name, card };
};

/**
 * Takes full paths and returns once the card says Ready. The files are set before the click that
 * asks for them. It writes nothing into colours; addLiveClips does that for its callers.
 */
const addLive = async (world: World, files: string[]) => {
  const { name, card } = await addChapter(world, 'Live');
  await chooseFromDrive(world, ...files);
  await card.getByText('Drop your footage').click();
  const count = card.locator('output');
  await count.waitFor();
  // The version before has to be told of each that it is to be in the film.
  if (!(await count.innerText()).includes('selected'))
    for (const file of files) await card.getByTitle(basename(file)).click();
  await card.locator('.hm-pill', { hasText: 'Ready' }).waitFor();
  return { name, card };
};

/**
 * Turns clip numbers into paths in the movie's folder and records them under the new name. The
 * array itself is kept, not a copy, so a clip pushed onto the record later grows the caller's
 * array too.
 */
const addLiveClips = async (world: World, clips: number[]) => {
  const { folder, colours } = openOf(world);
  const files = clips.map((clip) => join(world.desk.drive, folder, fileOfClip(clip)));
  const added = await addLive(world, files);
  colours[added.name] = clips;
  return added;
};

/** An upload may have failed for want of the service. */
const isBeingCut = async (world: World): Promise<boolean> => {
  // With no cut the name is empty. A locator looks at the page only when asked, and the check of
  // the name comes first, so no pill is looked up then.
  const { cutting = '' } = openOf(world);
  const pill = cardOf(world, cutting).locator('.hm-pill', { hasText: 'Processing' });
  return cutting !== '' && (await pill.isVisible());
};

/**
 * The drag takes an index in this list for the place of a handle on the page, so both have to be
 * in the same order.
 */
const chapterNames = async (world: World): Promise<string[]> =>
  (await look(world)).map(({ name }) => name);

export const recorderIn = (card: Locator) => card.getByRole('region', { name: 'Sound recorder' });

/**
 * Needs the recording in the movie's folder on the drive, and the card open. The wait for its name
 * shows that the recorder's region has taken the file, and not just that the button was pressed.
 */
export const addRecorder = async (world: World, card: Locator): Promise<void> => {
  const recorder = recorderIn(card);
  await chooseFromDrive(world, join(world.desk.drive, openOf(world).folder, 'TOAST.wav'));
  await recorder.getByRole('button', { name: 'Choose files' }).click();
  await recorder.getByText('TOAST.wav').waitFor();
};

/**
 * The speech clips are what speechOf knows the chapter by later, so a recorder added to other
 * clips would not be found by it. The card stays open.
 */
const addSpoken = async (world: World) => {
  const added = await addLiveClips(world, clipsFor('speech', openOf(world).firstClip));
  await addRecorder(world, added.card);
  return added;
};

/** Of a ceremony that nobody has seen yet; they come onto the drive once somebody needs them. */
export const longRecordings = async ({ desk }: World): Promise<string[]> => {
  // The recordings are made in the stage's folder and then renamed into place, so the drive does
  // not show a half-filled folder. Later calls find the folder there and skip the making.
  const folder = join(desk.drive, 'long');
  const copied = join(desk.stage.folder, 'long');
  if (!existsSync(folder)) await fillFolder(copied, LONG, makeLongRecordings);
  await desk.until(() => existsSync(desk.drive), 'the drive');
  // Asked a second time because the drive may have been away at the first look, which makes the
  // folder seem missing. Renaming onto a folder that has files in it would fail.
  if (!existsSync(folder)) renameSync(copied, folder);
  // Callers rely on the order: the first file goes into a Live chapter as its recording, and the
  // index of a file is its place among the cameras, with R.wav last.
  const files = readdirSync(folder).filter((file) => /^Long|^R.wav$/.test(file));
  return files.map((file) => join(folder, file));
};

/** The recorder stands behind all cameras. */
export const chooseCamera = async (
  world: World,
  card: Locator,
  { file, place }: { file: string; place: number },
): Promise<void> => {
  await chooseFromDrive(world, file);
  // The place counts the buttons of the card from 0, so those of places already filled must still
  // be there: the third file presses the third button. The first match is taken below, as the name
  // may stand in the card more than once and a locator waits for one element only.
  await card.getByRole('button', { name: 'Choose files' }).nth(place).click();
  await card.getByText(basename(file)).first().waitFor();
};

/** Those of whole clips without a recorder. */
export const liveNames = (world: World): string[] => {
  // A chapter is judged by its first clip alone: one with clips 7 and 9 counts if 7 is an evening
  // or a spare clip. One without recorded clips gets -1, which stands for no clip.
  const { firstClip, chapters, colours } = openOf(world);
  const clips = [...clipsFor('evening', firstClip), ...clipsFor('spare', firstClip)];
  return chapters
    .map(({ name }) => name)
    .filter((name) => clips.includes(colours[name]?.[0] ?? -1));
};

/** The chapter with a recorder. */
export const speechOf = (world: World): string | undefined => {
  // Goes by the first speech clip, wherever it stands in the chapter, and gives undefined if no
  // chapter has it. The two actions that add such a chapter ask this first, so they do not add a
  // second one beside it.
  const { firstClip, chapters, colours } = openOf(world);
  const [speech = -1] = clipsFor('speech', firstClip);
  return chapters.find(({ name }) => colours[name]?.includes(speech))?.name;
};

/**
 * How long the page's own thread is blocked, so that the drop and the press after it queue up
 * behind the block.
 */
const BUSY_MS = 200;

/** Whoever knows where things are presses the next one while the page is still busy with what was dropped. */
const dropAndPress = async ({ desk: { page, until } }: World): Promise<void> => {
  // Expects the mouse to be down already, over the place of the drop. Where the button is and
  // whether it is open are read first, because a blocked page could not answer.
  const monitor = page.getByRole('button', { name: 'Monitor', exact: true });
  const isOpen = async () => (await monitor.getAttribute('aria-expanded')) === 'true';
  const wasOpen = await isOpen();
  const { x, y, width, height } = (await monitor.boundingBox()) as DOMRect;
  // Runs inside the page, where nothing from here can be reached, so the time comes in as an
  // argument. The empty loop blocks on purpose; a timer would let the page go on working.
  const beBusy = (time: number) => {
    for (const end = performance.now() + time; performance.now() < end; );
  };
  // All are sent without waiting for one another, in this order: block, drop, go to the button,
  // press, release. Awaited one by one, the drop would be dealt with before the press was even
  // sent.
  await Promise.all([
    page.evaluate(beBusy, BUSY_MS),
    page.mouse.up(),
    page.mouse.move(x + width / 2, y + height / 2),
    page.mouse.down(),
    page.mouse.up(),
  ]);
  // The press has to have counted once, after which the click puts the monitor back as it was.
  // Without the wait, that click could come before the change it is meant to undo.
  await until(async () => (await isOpen()) !== wasOpen, 'the monitor, which was pressed');
  await monitor.click();
};

/**
 * The acts rely on their isPossible and do not ask again. With no spare clip left, for instance,
 * adding one would go on with clip -1.
 */
export const chapterActions: Action<Known>[] = [
  {
    name: 'Name a chapter',
    anytime: true,
    isPossible: isOnScreen,
    act: async (world, chance) => {
      const { card, name } = await anyCard(world, chance);
      world.named += 1;
      const next = `Part ${world.named}`;
      await card.locator('.hm-name').dblclick();
      await typeName(world, next);
      const movie = openOf(world);
      // The record goes by name, so the cut and the clips have to move to the new one. Otherwise
      // isBeingCut would look for a card that is no longer called that, and liveNames and speechOf
      // would miss the chapter.
      if (movie.cutting === name) movie.cutting = next;
      movie.colours[next] = movie.colours[name] ?? [];
      delete movie.colours[name];
      await note(world);
      return `${movie.name}: called ${name} ${next}`;
    },
  },
  {
    name: 'Move a chapter',
    anytime: true,
    isPossible: async (world) => (await isOnScreen(world)) && (await cards(world).count()) > 1,
    act: moveChapter,
  },
  {
    name: 'Drag a chapter',
    often: 0.5,
    anytime: true,
    isPossible: async (world) => (await isOnScreen(world)) && (await cards(world).count()) > 1,
    act: async (world, { of, below }) => {
      const { page } = world.desk;
      const names = await chapterNames(world);
      // Two separate draws, so both may give the same place. Then the handle is only pressed and
      // released, and the order expected below is the old one.
      const [from, to] = [names.indexOf(of(names)), names.indexOf(of(names))];
      // All close while one is dragged: then the others are elsewhere.
      const areClosed = !(await page.locator('[data-chapter-collapsed="false"]').count());
      const isOnCard = below(2) === 0 && areClosed;
      const handles = isOnCard ? cards(world).locator('.hm-grip') : page.locator('.vel-dockround');
      await handles.nth(from).hover();
      // Measured after the hover, which may have scrolled the page. If something else covers the
      // middle, or it lies outside the window, the result is null and the action gives up before
      // the mouse is pressed.
      const target = await handles.nth(to).evaluate((handle) => {
        const { x, y, width, height } = handle.getBoundingClientRect();
        const middle = { x: x + width / 2, y: y + height / 2 };
        return handle.contains(document.elementFromPoint(middle.x, middle.y)) ? middle : null;
      });
      if (!target) return `Place ${to + 1} is out of sight`;
      await page.mouse.down();
      await page.mouse.move(target.x, target.y, { steps: 20 });
      // One that is where it was dropped was pressed only.
      if (from === to || below(2) === 0) await page.mouse.up();
      else await dropAndPress(world);
      // Taken out first and then put in, so the chapter ends up on the very place it was dropped
      // on: A B C D with A dragged from 0 to 2 becomes B C A D.
      const [name = ''] = names.splice(from, 1);
      names.splice(to, 0, name);
      const areMoved = async () => isDeepStrictEqual(await chapterNames(world), names);
      await world.desk.until(areMoved, `${name} on place ${to + 1}`);
      await note(world);
      return `${openOf(world).name}: dragged ${name} to place ${to + 1} ${isOnCard ? 'by its card' : 'in the dock'}`;
    },
  },
  {
    name: 'Remove a chapter',
    anytime: true,
    // One that is cut may go as well.
    isPossible: async (world) => (await isOnScreen(world)) && (await cards(world).count()) > 2,
    act: async (world, chance) => {
      const { desk } = world;
      const movie = openOf(world);
      const { card, name } = await anyCard(world, chance);
      // The actions that fail or end the cut look for this card by its name, so it has to stay
      // until one of them removes it.
      if (name === movie.cutting) return `${name} is being cut, and stays`;
      // What is being made waits for a service that is away.
      const isHeld = await card.getByRole('button', { name: 'Delete chapter' }).isDisabled();
      if (desk.isCutOff() && isHeld) return `${name} waits for the service, and stays`;
      await removeCard(card);
      const isTakenBack = chance.below(2) === 0;
      if (isTakenBack) {
        // The button is sought two elements above the text of the notice. The record of clips was
        // not touched by the removal, so taking it back needs only the card to return.
        await desk.page
          .getByText(`${name} was removed.`)
          .locator('..')
          .locator('..')
          .getByRole('button', { name: 'Undo' })
          .last()
          .click();
        await card.waitFor();
      }
      await note(world);
      return `${movie.name}: removed ${name}${isTakenBack ? ', and took it back' : ''}`;
    },
  },
  {
    name: 'Add a Live chapter',
    isPossible: async (world) => (await isOnScreen(world)) && openOf(world).spare.length > 0,
    act: async (world, chance) => {
      const movie = openOf(world);
      // Takes one or two clips, or the one that is left: a draw of two from a single spare clip
      // gives one. They leave the spare ones at once, so no later action puts them into another
      // chapter.
      const clips = movie.spare.splice(0, 1 + chance.below(2));
      const { name, card } = await addLiveClips(world, clips);
      await setOpen(card, false);
      await note(world);
      return `${movie.name}: added ${name} with ${clips.length} clips`;
    },
  },
  {
    name: 'Add a clip to a Live chapter',
    isPossible: async (world) =>
      (await isOnScreen(world)) && openOf(world).spare.length > 0 && liveNames(world).length > 0,
    act: async (world, { of }) => {
      const { desk } = world;
      const movie = openOf(world);
      const name = of(liveNames(world));
      const card = cardOf(world, name);
      await setOpen(card, true);
      const add = card.getByRole('button', { name: 'Add', exact: true });
      const back = card.getByTitle('View files');
      // The card shows either the button or the way back to its files, so it waits for whichever
      // comes before asking which it is.
      await add.or(back).waitFor();
      if (await back.isVisible()) await back.click();
      const [clip = -1] = movie.spare.splice(0, 1);
      await chooseFromDrive(world, join(desk.drive, movie.folder, fileOfClip(clip)));
      await add.click();
      // Recorded before the wait, because the count on the card includes the new clip: two clips
      // and one more make "3 files". The chapter had at least one before, so the plural holds.
      movie.colours[name]?.push(clip);
      const count = `${movie.colours[name]?.length} files`;
      await card.locator('.hm-meta', { hasText: count }).waitFor();
      await card.locator('.hm-pill', { hasText: 'Ready' }).waitFor();
      await setOpen(card, false);
      await note(world);
      return `${movie.name}: ${name} has a clip more`;
    },
  },
  {
    name: 'Add a Live chapter with a recorder, and prepare it behind another movie',
    isPossible: async (world) => (await canExport(world)) && !speechOf(world),
    act: async (world) => {
      const movie = openOf(world);
      const { name, card } = await addSpoken(world);
      await setOpen(card, false);
      await note(world);
      // Not waited for, so that the other movie is opened meanwhile. Done is looked for only after
      // coming back, and the card is a locator, which finds its element afresh then.
      await generate(world, false);
      const other = await openOther(world);
      await openMovie(world, movie);
      await card.locator('.hm-pill', { hasText: 'Done' }).waitFor();
      return `${movie.name}: prepared ${name} with its recorder while ${other.name} was open`;
    },
  },
  {
    name: 'Cancel a chapter that is prepared, and prepare it again',
    often: 0.5,
    isPossible: async (world) => (await canExport(world)) && !speechOf(world),
    act: async (world) => {
      const movie = openOf(world);
      const { name, card } = await addSpoken(world);
      await generate(world, false);
      const pill = (text: string) => card.locator('.hm-pill', { hasText: text });
      const cancel = card.getByRole('button', { name: 'Cancel', exact: true });
      await cancel.or(pill('Done')).first().waitFor();
      // The chapter may be done before the click lands, so a failed click is no error and is given
      // up after half a second. The pill tells what happened: Ready means cancelled, Done means
      // too late.
      await cancel.click({ timeout: 500 }).catch(() => {});
      await pill('Ready').or(pill('Done')).waitFor();
      const isCancelled = await pill('Ready').isVisible();
      await setOpen(card, false);
      // Only a cancelled chapter needs this; either way it ends up prepared.
      if (isCancelled) await generate(world);
      await note(world);
      return `${movie.name}: ${isCancelled ? 'cancelled' : 'was too late for'} ${name}, which is prepared`;
    },
  },
  {
    name: 'Put a long recording into a Live chapter',
    often: 0.25,
    isPossible: canExport,
    act: async (world) => {
      const movie = openOf(world);
      const [file = ''] = await longRecordings(world);
      const { name, card } = await addLive(world, [file]);
      const clip = card.locator(`[data-path="${file}"]`);
      const moments = clip.getByTitle(/mark the moments/);
      // Whether moments can be marked decides what is expected of the film: with one marked it
      // must be short, without the whole recording must be in it.
      const isMarked = await moments.isVisible();
      if (isMarked) {
        await moments.click();
        await card.getByTitle('Mark this moment').first().click();
      }
      await setOpen(card, false);
      await generate(world);
      const film = await exportChapter(world, name);
      const { format } = await probeMedia(film, ['-show_format']);
      // Half the length parts the two cases with room to spare: of 600 s, a film of 590 is whole
      // and one of 20 is not. Exactly one of whole and marked may be true, hence the test for
      // unequal.
      const isWhole = Number(format.duration) > LONG.seconds / 2;
      await expectMadeRight(() =>
        assert.notEqual(
          isWhole,
          isMarked,
          `${name} lasts ${format.duration} s, marked: ${isMarked}`,
        ),
      );
      // It is far too long for every film that follows.
      await removeCard(card);
      return `${movie.name}: ${name} had ${isMarked ? 'a moment' : 'all'} of a long recording`;
    },
  },
  {
    name: 'Cut a chapter from several cameras',
    often: 0.5,
    // Asks all movies and not just the open one, because the hold on the jobs names no movie, and
    // the failing cut takes the first job it finds in process.
    isPossible: async (world) =>
      (await canExport(world)) &&
      world.movies.every(({ cutting, remaking }) => !cutting && !remaking),
    act: async (world) => {
      const { desk } = world;
      const movie = openOf(world);
      const files = await longRecordings(world);
      const { name, card } = await addChapter(world, 'Multicam');
      for (const [place, file] of files.entries()) {
        // Has to be seen before the recorder goes in: with the cameras alone the card still says
        // that it needs something.
        if (file.endsWith('R.wav')) await card.locator('.hm-meta', { hasText: 'needs' }).waitFor();
        await chooseCamera(world, card, { file, place });
      }
      await card.locator('.hm-pill', { hasText: 'Ready' }).waitFor();
      // It gets no further before somebody ends it.
      await desk.control('hold', { work: 'jobs', progress: 5 });
      await generate(world, false);
      await card.locator('.hm-pill', { hasText: 'Processing' }).waitFor();
      await setOpen(card, false);
      // Set once the card says Processing. From here the actions that end the cut become possible,
      // and no second one begins in any movie.
      movie.cutting = name;
      // This is the array of LONG itself, so nothing may be pushed onto it.
      movie.colours[name] = LONG.clips;
      await note(world);
      return `${movie.name}: began to cut ${name}`;
    },
  },
  {
    name: 'The cut fails',
    isPossible: async (world) => (await isOnScreen(world)) && Boolean(openOf(world).cutting),
    act: async (world) => {
      const { desk } = world;
      const movie = openOf(world);
      const card = cardOf(world, movie.cutting ?? '');
      const isOver = () => card.locator('.hm-pill', { hasText: /Failed|Setup|Ready/ }).isVisible();
      // The job may not have reached the service yet, so it is asked again until one is in process
      // and can be given an error. A card that already shows an end will do as well.
      await desk.until(async () => {
        const jobs: { id: string; status: string }[] = await desk.control('jobs');
        const cut = jobs.find(({ status }) => status === 'processing');
        if (cut) await desk.control(`jobs/${cut.id}`, { status: 'error', errorMessage: 'No.' });
        return cut !== undefined || isOver();
      }, 'the cut at the service');
      // Comes after the error: released first, the cut could run on to its end. Without it, later
      // jobs would still be held.
      await desk.control('release', { work: 'jobs' });
      await desk.until(isOver, 'the end of the cut');
      await removeCard(card);
      delete movie.cutting;
      await note(world);
      return `${movie.name}: the cut failed, and its chapter was removed`;
    },
  },
  {
    name: 'The cut ends',
    often: 0.25,
    isPossible: isBeingCut,
    act: async (world) => {
      const { desk } = world;
      const movie = openOf(world);
      const name = movie.cutting ?? '';
      const card = cardOf(world, name);
      await desk.control('release', { work: 'jobs' });
      const done = card.locator('.hm-pill', { hasText: 'Done' });
      // A cut may have been broken off since it began, and is then started once more, now without
      // the hold. Either way the chapter has to reach Done before its export is asked for.
      const interrupted = card.locator('.hm-pill', { hasText: /Failed|Ready/ });
      await done.or(interrupted).waitFor();
      if (await interrupted.isVisible()) await desk.button('Generate full movie').click();
      await done.waitFor();
      await setOpen(card, true);
      const find = () => filmsIn(desk).find((film) => film.includes(name));
      const way = card.getByRole('button', { name: /^(Export|Show export)/ });
      // It may be on its way already.
      if ((await way.innerText()) === 'Export') await way.click();
      // So long a film takes its time, and tells how far it is.
      for (let told = ''; !find(); ) {
        // Each round waits for one change in the card's text, or for the film itself. The first
        // ends as soon as the card has any text, since nothing has been told yet; after that the
        // text has to differ from the last one.
        const isFurther = async () => (await card.innerText()) !== told || find() !== undefined;
        await desk.until(isFurther, `the next percent of ${name}`);
        told = await card.innerText();
      }
      const film = find() ?? '';
      const shots = await readColourShots(join(desk.downloads, film));
      // Clips that appear in several shots count once, and the order of the shots is not checked.
      // The sort compares as text, which puts 10 before 9, so the clips of LONG have to be in that
      // order.
      assert.deepEqual([...new Set(shots.map(({ clip }) => clip))].sort(), LONG.clips, film);
      delete movie.cutting;
      // It is far too long for every film that follows.
      await removeCard(card);
      await note(world);
      return `${movie.name}: ${name} was cut and exported, and then removed`;
    },
  },
  {
    name: 'Generate',
    often: 2,
    // A chapter in any other state, such as one still being processed, rules this out.
    isPossible: async (world) =>
      (await world.desk.button('Generate full movie').isVisible()) &&
      (await pills(world)).every((pill) => pill === 'Done' || pill === 'Ready'),
    act: async (world, chance) => {
      // Half the time the action does not wait for the result, so that the next one meets a page
      // that may still be at work.
      const isPatient = chance.below(2) === 0;
      // A cut that was interrupted is begun again, and gets no further before somebody ends it.
      await generate(world, isPatient && !openOf(world).cutting);
      return `${openOf(world).name}: generated what was missing`;
    },
  },
];
