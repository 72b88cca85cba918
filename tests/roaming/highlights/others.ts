/*
 * Checks that a film keeps to its own couple's footage while files of another couple are within
 * reach. The actions rename folders on the desk's drive, then point the film to the wrong folder
 * or swap the two, and end with the film on its own clips again. Whose picture is on screen is
 * told by counting dots for a couple's clip numbers, which start at `firstClip`. Paths are built
 * from a film's `folder`, so a lasting rename has to be noted there, while a passing swap is not.
 */
import { strict as assert } from 'node:assert';
import { renameSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { SOURCES_AWAY } from '../../../common/bridge/renders.ts';
import { countClipDots, readColourShots } from '../../../scripts/sample/colour-clips.ts';
import { savedFilm } from '../../support/open-film.ts';
import { EDITORS, timelinesIn } from '../desk.ts';
import type { Action } from '../engine.ts';
import { canExport, canGenerate, generate } from './board.ts';
import {
  CLIPS,
  type Film,
  hasBoard,
  type Known,
  look,
  newestRound,
  openFilm,
  shots,
  showBoard,
  showStep,
  type World,
} from './film.ts';
import { holdsItsBoard } from './finished.ts';
import { COUPLE, openReel } from './reels.ts';

/** Cameras and folders call the footage of all couples alike: none may ever be taken for another's. */

const otherCouple = ({ films, open }: World): Film | undefined =>
  films.find(({ couple }) => couple !== open.couple);

/**
 * Worked out anew from `folder` at each call, so a path from before a rename has to be kept in a
 * variable if it is needed later.
 */
const folderOf = ({ desk }: World, { folder }: Film): string => join(desk.drive, folder);

/** Of a shot; fewer are a fade's. */
const FEWEST_FRAMES = 10;

/** Less than a small tile. */
const FEW_DOTS = 400;

/**
 * Counts the dots of one couple's clips in a picture of `screen`, by default the stage. The clips
 * are the `CLIPS` numbers from `firstClip` on. The picture is written to the same file each time,
 * so two calls must not run at once.
 */
const dotsOf = async (
  { desk }: World,
  firstClip: number,
  screen = desk.page.locator('.vel-stage'),
): Promise<number> => {
  const picture = join(desk.stage.folder, 'seen.png');
  await screen.screenshot({ path: picture });
  const clips = Array.from({ length: CLIPS }, (_, place) => firstClip + place);
  return countClipDots(picture, clips);
};

const showsNoOthers = async (world: World, where: string): Promise<void> => {
  // The two actions that call this need a second couple to be possible, so the fallback to 0 is
  // not reached from them.
  const dots = await dotsOf(world, otherCouple(world)?.firstClip ?? 0);
  assert(dots < FEW_DOTS, `${world.open.couple} see another couple ${where}: ${dots} dots`);
};

const swapFolders = (world: World, other: Film): void => {
  // Both paths are fixed first, then the folders change places by way of a third name, since
  // neither can be renamed onto the other while that still has files. `folder` stays as it is in
  // both films: the path of one now leads to the files of the other, and a second call puts
  // everything back.
  const [own, others] = [folderOf(world, world.open), folderOf(world, other)];
  const between = join(world.desk.drive, 'between');
  renameSync(own, between);
  renameSync(others, own);
  renameSync(between, others);
};

/**
 * The movies of all saved rounds in order, or an empty list when no rounds are saved.
 */
const roundsOf = async ({ desk }: World): Promise<string[]> =>
  (await savedFilm(desk.page)).drafts?.map(({ moviePath = '' }) => moviePath) ?? [];

/** What is tried while others' files lie in the places of the film's own. */
const TRIES: Record<string, (world: World) => Promise<void>> = {
  'a round': async (world) => {
    const { button, page } = world.desk;
    if (!(await canGenerate(world))) return;
    // The notice alone is not enough: the list of rounds must also be the same afterwards, so
    // nothing was made from the others' files. A board that cannot generate just now passes
    // without a try.
    const before = await roundsOf(world);
    await button('GENERATE').click();
    await page.getByText(SOURCES_AWAY).first().waitFor();
    assert.deepEqual(await roundsOf(world), before);
  },
  'a timeline': async (world) => {
    const { desk } = world;
    if (!(await canExport(world))) return;
    // As with a round, the refusal must leave no new timeline behind.
    const before = timelinesIn(desk);
    await desk.button('OPEN IN').click();
    await desk.page.getByRole('menuitem', { name: EDITORS[0] }).click();
    await desk.page
      .getByText(/(clip|file)s? (is|are) offline/)
      .first()
      .waitFor();
    assert.deepEqual(timelinesIn(desk), before);
  },
  'a look at a shot': async (world) => {
    const shot = shots(world).first();
    // Nothing is asserted here; the action that picks this try looks at the screen for the other
    // couple right after it.
    if ((await shot.count()) > 0) await shot.hover();
  },
  'a look at all projects': async (world) => {
    const { button, page, until } = world.desk;
    await button('Projects').first().click();
    await button('All projects').click();
    await page.getByRole('tab', { name: 'Highlights' }).click();
    for (const { couple } of world.films) {
      const other = world.films.find((film) => film.couple !== couple);
      const row = page.locator('.project-row').filter({ hasText: couple }).first();
      // Looks at one row, not the whole page, since the other couple's pictures rightly stand in
      // the rows beside it. It is asked repeatedly, so a row may take a while to lose a wrong
      // picture.
      const seesNone = async () => (await dotsOf(world, other?.firstClip ?? 0, row)) < FEW_DOTS;
      await until(seesNone, `${couple} without another couple’s picture`);
    }
    await button('Highlights').click();
    // Back to the film and its board, where the action goes on to look for the other couple.
    await openFilm(world, world.open);
    await showBoard(world);
  },
  'a reel': async (world) => {
    const { button, page } = world.desk;
    // The reel is compared with a couple other than `COUPLE`, whichever film is open, so
    // `otherCouple` would not do here: it goes by the open film.
    const others = world.films.find(({ couple }) => couple !== COUPLE)?.firstClip ?? 0;
    await openReel(world.desk);
    await button('Generate Reel').click();
    await button('OK').click();
    await page
      .getByText(/clips? (is|are) offline/)
      .first()
      .waitFor();
    const dots = await dotsOf(world, others, page.locator('.reels'));
    assert(dots < FEW_DOTS, `The reel shows another couple: ${dots} dots`);
    await button('Highlights').click();
    await openFilm(world, world.open);
    await showBoard(world);
  },
};

const lookIn = async ({ desk }: World, folder: string): Promise<void> => {
  // The folder is set before the click, so that it is there when the program asks for one. More
  // than one such button may be on the page, hence the filter for a visible one.
  desk.stage.choose(folder);
  await desk.button('Relink…').filter({ visible: true }).first().click();
};

/**
 * True once all saved files lie directly in `folder`; one in a folder below it does not count.
 * Without a saved list of files the answer is undefined, so a wait goes on.
 */
const isIn = async ({ desk }: World, folder: string) =>
  (await savedFilm(desk.page)).files?.every(({ path }) => dirname(path) === folder);

/** As its user does it, who then opens its film on a step. */
const renameFolder = async (world: World, step: Parameters<typeof showStep>[1]): Promise<void> => {
  const { desk, films, open } = world;
  const folder = `${open.couple} ${Date.now() % 10_000}`;
  // The order matters: `folderOf` still needs the old name here, and the next line replaces it.
  // All films of the couple get the new name, as they share the folder. The number is the clock's
  // last four digits, so 1700000008901 gives 8901.
  renameSync(folderOf(world, open), join(desk.drive, folder));
  for (const film of films) if (film.couple === open.couple) film.folder = folder;
  await desk.page.reload();
  await openFilm(world, open);
  await showStep(world, step);
};

/** Which clips a film shows until it fades out, by their places among the couple's own. */
const clipsIn = async (film: string, { firstClip }: Film): Promise<number[]> => {
  // A shot from 0 to 10 is dropped and one from 0 to 11 stays. The last of those left is cut off,
  // too, and the rest become places counted from `firstClip`: 0 to `CLIPS` - 1 are the couple's
  // own, and whatever is below or above belongs to someone else.
  const shots = (await readColourShots(film)).filter(({ from, to }) => to - from > FEWEST_FRAMES);
  return shots.slice(0, -1).map(({ clip }) => clip - firstClip);
};

export const otherActions: Action<Known>[] = [
  {
    name: 'Take the other couple’s footage by mistake, and put that right',
    often: 0.25,
    // Speeches lie in one of the folders alone.
    isPossible: async (world) =>
      !world.open.hasSpeech && otherCouple(world) !== undefined && (await canGenerate(world)),
    act: async (world) => {
      const { desk, open } = world;
      // Stays right after the rename below, which changes the folder of the open film's couple
      // alone.
      const others = folderOf(world, otherCouple(world) as Film);
      // With its folder renamed, the film no longer finds its clips, which is what brings up the
      // button that `lookIn` presses.
      await renameFolder(world, 'Tag');
      await lookIn(world, others);
      await desk.button('Use them anyway').click();
      await desk.until(() => isIn(world, others), 'the other couple’s clips');
      const round = await generate(world);
      const { moviePath: wrong = '' } = await newestRound(world);
      const isOwn = (clip: number) => clip >= 0 && clip < CLIPS;
      // The wrong footage was chosen on purpose, so at least one clip must be foreign. If all were
      // the couple's own, the choice had no effect and the repair below would prove nothing.
      assert(!(await clipsIn(wrong, open)).every(isOwn), 'It is not made of what was chosen');

      // Takes the wrong footage away, so that the film misses its clips once more and can be sent
      // to the right ones. The name is given back as soon as those are found, because the films of
      // the other couple still need it.
      renameSync(others, `${others} away`);
      await showStep(world, 'Tag');
      await lookIn(world, folderOf(world, open));
      await desk.until(() => isIn(world, folderOf(world, open)), 'the couple’s own clips');
      renameSync(`${others} away`, others);
      await showBoard(world);
      // Nothing here presses a button for a new round: once the right clips are back, the newest
      // round has to become another movie by itself. Just then is it compared with its board.
      const isAnew = async () => (await newestRound(world)).moviePath !== wrong;
      await desk.until(isAnew, 'the round that is made anew');
      await holdsItsBoard(world);
      return `${open.couple}: took the other couple’s footage for round ${round}, and put that right`;
    },
  },
  {
    name: 'Look for the footage in the other couple’s folder first',
    often: 0.5,
    isPossible: async (world) => otherCouple(world) !== undefined && (await hasBoard(world)),
    act: async (world, { of }) => {
      const { desk, open } = world;
      const other = otherCouple(world) as Film;
      const step = of(['Footage', 'Tag', 'Export'] as const);
      // The path from before the rename. It no longer exists on the drive, but the saved film must
      // still name it after the refusal, which shows that no file of the other folder was taken.
      const before = folderOf(world, open);
      await renameFolder(world, step);
      const refusal = desk.page.getByText('of the same name.').first();
      await lookIn(world, folderOf(world, other));
      await refusal.waitFor();
      await showsNoOthers(world, `on ${step}`);
      assert(await isIn(world, before), 'Files of the other couple were taken');
      await lookIn(world, folderOf(world, open));
      await desk.until(() => isIn(world, folderOf(world, open)), 'the clips');
      await refusal.waitFor({ state: 'hidden' });
      // There it is a step like others, which would be taken back for a tag's.
      if (step === 'Tag') {
        await desk.page.reload();
        await openFilm(world, open);
      }
      return `${open.couple}: looked for the footage in ${other.folder}, then found it, from ${step}`;
    },
  },
  {
    name: 'Swap the couples’ folders for a while',
    often: 0.5,
    isPossible: async (world) => otherCouple(world) !== undefined && (await hasBoard(world)),
    act: async (world, { of, below }) => {
      const { desk, open } = world;
      const other = otherCouple(world) as Film;
      await newestRound(world);
      const before = await look(world);
      // Half of the runs swap the folders while the program is closed, the others under the open
      // film. The quit has to come before the swap and the start after it.
      const isClosed = below(2) === 0;
      if (isClosed) await desk.quit();
      swapFolders(world, other);
      if (isClosed) {
        await desk.start();
        await openFilm(world, open);
      }
      await showStep(world, 'Tag');
      const notice = desk.page
        .getByText(/clips (is|are) offline/)
        .filter({ visible: true })
        .first();
      const own = folderOf(world, open);
      // After the swap the couple's own files lie under the other couple's path, so a film that
      // went there has found the right ones. Either this or the notice that clips are offline is a
      // good end.
      const isFound = () => isIn(world, folderOf(world, other));
      await desk.until(async () => (await notice.isVisible()) || (await isFound()), 'a notice');
      await showsNoOthers(world, 'on Tag');
      // Who was sent there once looks there for its own, which lie there now.
      if (await isFound()) {
        // Swapping back puts the other couple's files where the film now looks, so the notice has
        // to come after all. The film is then sent to its own folder by hand, and this run ends
        // without a try.
        swapFolders(world, other);
        await notice.waitFor();
        await lookIn(world, own);
        await desk.until(() => isIn(world, own), 'the clips');
        await desk.page.reload();
        await openFilm(world, open);
        return `${open.couple}: the film followed its clips to the other couple’s folder, and back`;
      }
      await showBoard(world);
      const tried = of(Object.keys(TRIES));
      await TRIES[tried]?.(world);
      await showsNoOthers(world, `on the board, after ${tried}`);
      // No relinking this time: the saved paths are right again, so the notice has to go by itself
      // and the film has to look as it did before the swap.
      swapFolders(world, other);
      await showStep(world, 'Tag');
      await notice.waitFor({ state: 'hidden' });
      assert.deepEqual(await look(world), before);
      await showStep(world, 'Tag');
      // That the others are gone is not enough, as an empty page would pass as well. More than
      // `FEW_DOTS` of the couple's own clips must be seen.
      const isBack = async () => (await dotsOf(world, open.firstClip)) > FEW_DOTS;
      await desk.until(isBack, 'the couple’s own pictures');
      const when = isClosed ? 'while Tovix was closed' : 'under the open film';
      return `${open.couple}: the couples’ folders were swapped ${when}, and back after ${tried}`;
    },
  },
];
