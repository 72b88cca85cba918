/*
 * Puts the files of one couple where those of the other belong, and checks that the open movie
 * does not take them for its own. The two swap actions exchange the folders, look at the movie in
 * one of the ways in `LOOKS`, change the folders back and export. `insist` links the movie to the
 * other folder on purpose and then leads it back to its own files. Pictures are judged by clip
 * number and timelines by the paths in them. `canSwap` guards all three actions.
 */
import { strict as assert } from 'node:assert';
import { existsSync, readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import { EDITORS, timelinesIn } from '../desk.ts';
import { type Action, type Chance, expectMadeRight } from '../engine.ts';
import {
  areAllCut,
  assertFilm,
  beginExport,
  canExportNow,
  ceremonyOf,
  chaptersOf,
  deliver,
  isNotAskedFor,
  line,
  WELL,
} from './films.ts';
import { closeMonitor, footOf, monitorOf, tilesOf } from './monitor.ts';
import type { Known, World } from './movies.ts';
import { bar, cards, chooseFromDrive, comeBack, look, openMovie, openOf, setOpen } from './page.ts';
import { CLIPS_OF_COUPLE, fileOfClip } from './recordings.ts';
import { showClips, showFilm } from './remaking.ts';

/** The folders of two couples are called alike, and their cameras' files have the same names. */

const swapFolders = ({ desk, movies }: World): void => {
  const [one = '', other = ''] = movies.map(({ folder }) => join(desk.drive, folder));
  // A folder cannot be renamed onto another that has files in it, so one of them waits aside. A
  // second call restores the first state.
  const aside = join(desk.drive, 'aside');
  renameSync(one, aside);
  renameSync(other, one);
  renameSync(aside, other);
};

/**
 * With Tovix open, the folders change under it and the movie is looked at again. Otherwise they
 * change between quitting and starting, and the movie has to be opened anew.
 */
const swap = async (world: World, isClosed: boolean): Promise<void> => {
  const { desk } = world;
  if (!isClosed) {
    swapFolders(world);
    await comeBack(world);
    return;
  }
  await desk.quit();
  swapFolders(world);
  await desk.start();
  await openMovie(world, openOf(world));
};

/** What no element of the open movie ever shows. */
const assertOwnPicture = async (world: World, picture: Locator, what: string): Promise<void> => {
  const { firstClip, name } = openOf(world);
  const path = join(world.desk.stage.folder, 'shown.png');
  await picture.screenshot({ path });
  const [seen] = await readColourShots(path);
  const { clip = -1 } = seen ?? {};
  // Say a couple has 10 clips and this movie's first is 10: clip 12 is its own, clip 3 fails, and
  // clip 25 passes because it belongs to neither movie. A picture without a readable colour is -1,
  // which fails, as it lies below the limit but in no range.
  const isOfCouple = clip < world.movies.length * CLIPS_OF_COUPLE;
  const isOwn = clip >= firstClip && clip < firstClip + CLIPS_OF_COUPLE;
  await expectMadeRight(() =>
    assert.ok(!isOfCouple || isOwn, `${what} of ${name} shows the other couple: ${clip}`),
  );
};

const openInEditor = async (world: World, editor: string): Promise<void> => {
  const { page, until } = world.desk;
  const button = bar(world).getByRole('button', { name: 'Open in' });
  await button.click();
  await page.getByRole('menuitem', { name: editor }).click();
  // An enabled button only says that the attempt is over, not that a timeline was written. Callers
  // look for the file or read the line to learn which.
  await until(() => button.isEnabled(), 'the timeline');
};

/**
 * One way of looking at the open movie. The text that it answers goes into the report of the
 * action.
 */
type Look = (world: World, chance: Chance) => Promise<string>;

const watchMonitor: Look = async (world, { below }) => {
  const place = below(await tilesOf(world).count());
  const tile = tilesOf(world).nth(place);
  await tile.click();
  const monitor = monitorOf(world);
  // The tile toggles: if the monitor was open with this chapter already, the first click has
  // closed it.
  if (!(await monitor.isVisible())) await tile.click();
  await monitor.waitFor();
  const { name = '' } = (await look(world))[place] ?? {};
  await assertOwnPicture(world, monitor, `The monitor with ${name}`);
  const play = footOf(world).getByRole('button', { name: 'Play' });
  await play.click();
  const pause = footOf(world).getByRole('button', { name: 'Pause' });
  const refusal = monitor.getByRole('status');
  // Either the button turns to Pause or a status in the monitor says why nothing plays. Both are
  // accepted, but the picture must not be the other couple's in either case, so it is checked once
  // more.
  await pause.or(refusal).first().waitFor();
  await assertOwnPicture(world, monitor, `The monitor that plays ${name}`);
  const said = (await refusal.isVisible()) ? await refusal.innerText() : 'it played';
  await closeMonitor(world);
  return `the monitor with ${name}: ${said}`;
};

/** Each may be done, or be refused for want of the couple's own files. */
const LOOKS: Look[] = [
  async (world, { below }) => {
    const movie = openOf(world);
    const chapters = chaptersOf(movie);
    const film = await beginExport(world);
    // The attempt ends when the film is on the disk or when the line no longer matches `WELL`.
    // Whether the file exists then tells the two apart.
    const hasEnded = async () => existsSync(film) || !WELL.test(await line(world));
    await world.desk.until(hasEnded, 'a film, or why there is none');
    if (!existsSync(film)) return `no film: ${await line(world)}`;
    // Not everybody looks at a film before it is sent.
    if (below(2) === 0) return 'a film that nobody looked at';
    await assertFilm(film, world, { movie, chapters });
    return 'a film of their own';
  },
  async (world, { of }) => {
    const { desk } = world;
    const movie = openOf(world);
    // Taken beforehand, so that a timeline from an earlier action is not mistaken for the new one.
    const before = timelinesIn(desk);
    await openInEditor(world, of(EDITORS));
    const file = timelinesIn(desk).find((own) => !before.includes(own));
    const text = file ? readFileSync(file, 'utf8') : '';
    const clips = Object.values(movie.colours).flat().map(fileOfClip);
    // While the folders are exchanged, the movie's own folder name leads to the other couple's
    // files, which are called the same. A path that looks right is therefore a wrong file here. If
    // no timeline was written, the text is empty and nothing is found.
    const named = clips.filter((clip) => text.includes(`${movie.folder}/${clip}`));
    await expectMadeRight(() =>
      assert.deepEqual(named, [], `The other couple’s files on a timeline of ${movie.name}`),
    );
    return `no timeline: ${await line(world)}`;
  },
  watchMonitor,
  async (world, { below }) => {
    const places = await cards(world).count();
    for (let index = 0; index < places; index++)
      await assertOwnPicture(world, cards(world).nth(index).locator('.hm-poster'), 'A card');
    // The posters of all cards are checked, but the clips of one chapter only. Its card is turned
    // back to the film and closed afterwards, as other actions expect to find it.
    const place = below(places);
    const card = cards(world).nth(place);
    const { name = '' } = (await look(world))[place] ?? {};
    await showClips(card);
    const posters = card.locator('.mp-card');
    const count = await posters.count();
    for (let index = 0; index < count; index++)
      await assertOwnPicture(world, posters.nth(index), `A clip in ${name}`);
    await showFilm(card);
    await setOpen(card, false);
    return `${count} clips in ${name}`;
  },
];

/**
 * What is known already is checked first; the page is asked only if all of that holds. A running
 * export reads from the folders that would be renamed.
 */
const canSwap = async (world: World): Promise<boolean> =>
  world.exports.length === 0 &&
  areAllCut(world) &&
  ceremonyOf(openOf(world)) !== undefined &&
  (await canExportNow(world));

/** The export has asked for its files: they are looked for in that folder. */
const lookIn = async (world: World, folder: string): Promise<void> => {
  // The folder is chosen before the click, because the click is what asks for it.
  await chooseFromDrive(world, join(world.desk.drive, folder));
  await bar(world).getByRole('button', { name: 'Relink…' }).click();
};

/** Where the movie has followed its files into the other couple's folder, they have to be found again. */
const exportOwn = async (world: World): Promise<void> => {
  const { desk } = world;
  const movie = openOf(world);
  const chapters = chaptersOf(movie);
  deliver(world, { withCeremonies: false });
  const tryIt = async (): Promise<string> => {
    // The path is returned whether or not the film came to be, so the caller has to look for the
    // file.
    const film = await beginExport(world);
    const hasEnded = async () => existsSync(film) || !WELL.test(await line(world));
    await desk.until(hasEnded, `the film of ${movie.name}, or what it needs`);
    return film;
  };
  // The first attempt may end with a question for files. Then the movie is pointed to its own
  // folder once, and the second film is the one that is judged.
  let film = await tryIt();
  if (!existsSync(film)) {
    await lookIn(world, movie.folder);
    await isNotAskedFor(world);
    film = await tryIt();
  }
  await assertFilm(film, world, { movie, chapters });
};

const swapAction = (isClosed: boolean): Action<Known> => ({
  name: `Two couples’ folders change places while Tovix is ${isClosed ? 'closed' : 'open'}`,
  often: 0.5,
  isPossible: canSwap,
  // The look has to happen between the two swaps. The second one puts the folders back, and only
  // then is the film exported and compared with the movie's own chapters.
  act: async (world, chance) => {
    const movie = openOf(world);
    deliver(world);
    await swap(world, isClosed);
    const seen = await chance.of(LOOKS)(world, chance);
    await swap(world, isClosed);
    await isNotAskedFor(world);
    await exportOwn(world);
    return `${movie.name}: the other couple lay in its place (${seen}); then it was exported`;
  },
});

const isAskedFor = (world: World) =>
  world.desk.until(async () => !WELL.test(await line(world)), 'what the export needs');

/** A film was made of the wrong wedding by then, which is put right once somebody has seen it. */
const insist: Action<Known> = {
  name: 'Take the other couple’s files all the same, and put that right',
  often: 0.25,
  isPossible: canSwap,
  act: async (world, chance) => {
    const { desk, movies } = world;
    const movie = openOf(world);
    const other = movies.find(({ id }) => id !== movie.id)?.folder ?? '';
    deliver(world);
    // The counter goes up before it is used, so each new folder name is unused: after 4 comes
    // “zaze_0 5”. Renaming takes the files away from where the movie knows them, which makes the
    // export ask.
    world.named += 1;
    const folder = `${movie.id} ${world.named}`;
    renameSync(join(desk.drive, movie.folder), join(desk.drive, folder));
    // Paths are built from this field, so it has to follow the rename at once.
    movie.folder = folder;
    await beginExport(world);
    await isAskedFor(world);
    await lookIn(world, other);
    const insisting = desk.page.getByRole('button', { name: /anyway$/ });
    // The other folder is either accepted straight away or only after a button that ends in
    // “anyway”. The wait covers both, and the button is clicked only if it is there.
    const isTaken = async () => WELL.test(await line(world));
    await desk.until(async () => (await isTaken()) || insisting.isVisible(), 'an answer');
    if (await insisting.isVisible()) await insisting.click();
    await isNotAskedFor(world);
    const wrong = await beginExport(world);
    const hasEnded = async () => existsSync(wrong) || !(await isTaken());
    await desk.until(hasEnded, 'a film, or what it needs');
    // Those that were not asked for before.
    if (!existsSync(wrong)) {
      // These files come from the movie's own folder. What was linked to the other couple before
      // stays so, and the film still has wrong clips.
      await lookIn(world, folder);
      await isNotAskedFor(world);
      const film = await beginExport(world);
      await desk.until(() => existsSync(film), 'the film with the wrong clips');
    }
    // With the other couple's folder out of the way, the files that were taken from it cannot be
    // found, so the timeline has to ask for them. This gives the chance to link the movie to its
    // own folder; the other one returns only after that.
    const aside = join(desk.drive, 'aside');
    renameSync(join(desk.drive, other), aside);
    await openInEditor(world, 'Premiere Pro');
    await isAskedFor(world);
    await lookIn(world, folder);
    await isNotAskedFor(world);
    renameSync(aside, join(desk.drive, other));
    // The other couple's folder is back by now, and the monitor must show the movie's own clips
    // all the same.
    const seen = await watchMonitor(world, chance);
    // Where it still lies, the wrong film is not what the movie shows any more.
    if (chance.below(2) === 0) deliver(world, { withCeremonies: false });
    const chapters = chaptersOf(movie);
    const film = await beginExport(world);
    await desk.until(() => existsSync(film), `the film of ${movie.name}`);
    await assertFilm(film, world, { movie, chapters });
    return `${movie.name}: had the other couple’s files in its film, and then its own again (${seen})`;
  },
};

export const otherCoupleActions: Action<Known>[] = [swapAction(false), swapAction(true), insist];
