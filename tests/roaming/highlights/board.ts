/*
 * Holds what an editor can do with the film on its board, each action paired with a test of
 * whether it is possible now. Most of them bring the board to the front, act through the page as a
 * user would, and wait until the page or the saved film shows the result. The saved film follows
 * the page with a delay, so rounds are recognised by the time they were made and changes are
 * awaited in the record before anything else reads it. State that outlives an action is kept on
 * world.open, while the small helpers for menus, rounds and revisions leave their panels closed
 * again for the next action.
 */
import { strict as assert } from 'node:assert';
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { basename, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { Locator, Page } from 'playwright-core';
import { savedFilm } from '../../support/open-film.ts';
import { knowsWhereTo } from '../desk.ts';
import type { Action, Chance } from '../engine.ts';
import { expectSoon } from '../projects/works.ts';
import {
  hasBoard,
  type Known,
  look,
  nameOf,
  newestRound,
  openFilm,
  shots,
  showBoard,
  shownRound,
  showStep,
  speechesOnBoard,
  touch,
  volumeOf,
  type World,
} from './film.ts';
import { WAYS_OUT } from './leaving.ts';

/** What an editor does with a film on its board. */

const drag = async ({ desk }: World, from: Locator, to: Locator): Promise<void> => {
  // A passing notice may lie over them.
  for (const tile of [to, from]) await tile.hover({ trial: true });
  // Measured after the trial hovers, because these may scroll a tile into view and move both.
  const [start, end] = [await from.boundingBox(), await to.boundingBox()];
  if (!start || !end) throw new Error('Nothing to drag there');
  await desk.page.mouse.move(start.x + start.width / 2, start.y + start.height / 2);
  await desk.page.mouse.down();
  await desk.page.mouse.move(end.x + end.width / 2, end.y + end.height / 2, { steps: 4 });
  await desk.page.mouse.up();
};

const keyOf = (tile: Locator): Promise<string | null> => tile.getAttribute('data-film-key');

/**
 * Needs a count of at least 2. Of 2, with first 1, the second is (1 + 1 + 0) % 2 = 0: it goes
 * round the end and never meets the first.
 */
const twoOf = (count: number, { below }: Chance): [number, number] => {
  const first = below(count);
  return [first, (first + 1 + below(count - 1)) % count];
};

/** Opens the board first: what is there is chosen from. */
const anyShot = async (world: World, { below }: Chance): Promise<{ at: number; tile: Locator }> => {
  await showBoard(world);
  // There has to be a shot to choose from, so callers ask hasShots or count for themselves before.
  const at = below(await shots(world).count());
  return { at, tile: shots(world).nth(at) };
};

/** None are left where all sections went but one that has no clips. */
const hasShots = async (world: World): Promise<boolean> => {
  // Without a board there is nothing to show, so this comes first. The question has an effect of
  // its own: afterwards the board is in front.
  if (!(await hasBoard(world))) return false;
  await showBoard(world);
  return (await shots(world).count()) > 0;
};

/**
 * Answers whether the entry could be pressed. A disabled one is left alone, and Escape closes the
 * menu, which would otherwise stay over the board for the next action.
 */
const inMenuOf = async ({ desk }: World, tile: Locator, item: RegExp): Promise<boolean> => {
  await tile.click({ button: 'right' });
  const entry = desk.page.getByRole('menuitem', { name: item });
  await entry.waitFor();
  if (await entry.isEnabled()) {
    await entry.click();
    return true;
  }
  await desk.page.keyboard.press('Escape');
  return false;
};

/**
 * Reads the record, not the page: a round that was just made or removed may not be counted right
 * yet.
 */
const roundCount = async ({ desk }: World) => (await savedFilm(desk.page)).drafts?.length ?? 0;

/** Counted, a round that was taken back would be missed until that is saved. */
const hasRoundSince = async ({ desk }: World, time: number): Promise<boolean> =>
  (await savedFilm(desk.page)).drafts?.some(
    ({ createdAt = '' }) => Date.parse(createdAt) >= time,
  ) ?? false;

/** A round has its film a moment after its button was pressed. */
export const generate = async (world: World, before = async () => {}): Promise<number> => {
  const { open } = world;
  const from = await shownRound(world);
  const speeches = await speechesOnBoard(world);
  // The speeches are read before anything changes. If the shown round is marked as rewritten the
  // field is cleared, so that it does not keep those of an earlier call.
  open.speeches = open.rewritten?.includes(from) ? undefined : speeches;
  // Runs after what is on the board was noted and directly before the press, so that a caller can
  // place a change right in front of it.
  await before();
  // Taken before the press: a round counts from this moment on, and one that was quickly made
  // would be missed by a later time.
  const began = Date.now();
  await world.desk.button('GENERATE').click();
  await world.desk.until(() => hasRoundSince(world, began), 'the next round');
  await newestRound(world);
  // The mark belongs to the round that was shown before the press, and goes once its successor is
  // there; marks of other rounds stay.
  open.rewritten = open.rewritten?.filter((round) => round !== from);
  return roundCount(world);
};

/** A board whose sections have too few shots asks for them first. */
export const canGenerate = async (world: World) => {
  if (!(await hasBoard(world))) return false;
  await showBoard(world);
  return world.desk.button('GENERATE').isVisible();
};

/** A film that opens with speech is not revised in words. */
const canRevise = async (world: World) =>
  (await canGenerate(world)) && (await world.desk.page.locator('[data-docu-kind]').count()) === 0;

/**
 * Opens the list, lets act work in it, and closes it with the same button. act must leave the list
 * open, or the second press would open it again.
 */
export const inRounds = async <Result>(
  world: World,
  act: (rounds: Locator) => Promise<Result>,
): Promise<Result> => {
  const { desk } = world;
  await showBoard(world);
  await desk.button('Rounds').click();
  // The full movie’s chapters are rows like them, and stay in the page once it was looked at.
  const rounds = desk.page.locator('.vel-dockroundlist .vel-dockround');
  await rounds.first().waitFor();
  const result = await act(rounds);
  await desk.button('Rounds').click();
  return result;
};

const hasRounds = async (world: World) => (await hasBoard(world)) && (await roundCount(world)) > 1;

/**
 * A round that an earlier version made has no songs to come back to: those of the round that was looked
 * at stay, and a notice offers the others.
 */
const canComeBack = async (world: World) =>
  (await hasRounds(world)) && !(await savedFilm(world.desk.page)).boardEdits?.beforeFitting;

/** Of those that are not shown: today’s music is not theirs. */
const cutsOfOthers = async ({ desk }: World) => {
  const { boardEdits, drafts = [] } = await savedFilm(desk.page);
  // Where no round is named as active, the last one made counts as shown.
  const shown = boardEdits?.activeRoundPath ?? drafts.at(-1)?.moviePath;
  const others = drafts.filter(({ moviePath }) => moviePath !== shown);
  return others.map(({ moviePath = '', boardWorkspace }) => {
    // A round's workspace in the edits goes before the one stored with the round. Ends are rounded
    // to hundredths, so 1.5 and 3 become “1.50,3.00” after the name of the movie.
    const { roundSlots = [] } = boardEdits?.roundWorkspaces?.[moviePath] ?? boardWorkspace ?? {};
    return `${basename(moviePath)}: ${roundSlots.map(({ end }) => end.toFixed(2))}`;
  });
};

/** Until its film is saved, whoever reads that finds the round of before. */
const pressRound = async ({ desk }: World, round: Locator): Promise<void> => {
  const name = await round.locator('b').innerText();
  await round.click();
  // Page and record have to agree: the row is pressed, and the active path belongs to the round of
  // that name. If no round has that path, the name compared is “Round undefined”, and the wait
  // goes on.
  await desk.until(async () => {
    const { boardEdits, drafts = [] } = await savedFilm(desk.page);
    const shown = drafts.find(({ moviePath }) => moviePath === boardEdits?.activeRoundPath);
    const isPressed = (await round.getAttribute('aria-pressed')) === 'true';
    return isPressed && name === `Round ${shown?.round}`;
  }, `${name} to be shown`);
};

/** Answers which. */
const lookAtAnotherRound = (world: World, { below }: Chance): Promise<string> =>
  inRounds(world, async (rounds) => {
    const shown = await rounds.evaluateAll((all) =>
      all.findIndex((round) => round.ariaPressed === 'true'),
    );
    // Its own was removed: nothing leads back to the board as it is.
    if (shown < 0) return 'no other round';
    // The same turn as in twoOf: with 4 rounds, the shown one at 2 and a draw of 1, the other is
    // (2 + 1 + 1) % 4 = 0. The draw leaves out the shown round, so at least two are needed.
    const others = (await rounds.count()) - 1;
    const other = (shown + 1 + below(others)) % (others + 1);
    const text = await rounds.nth(other).locator('b').innerText();
    // First there, then back. Each press is awaited in the record before the next, so that the way
    // back does not overtake the way there.
    for (const place of [other, shown]) await pressRound(world, rounds.nth(place));
    return text;
  });

const storageWindow = ({ desk }: World): Promise<Page> =>
  desk.panelWith('.vel-broll-simple', 'the window of Storage');

/** What editors write, and the shots, from 0, that it may change; negative ones from the end. */
const REQUESTS: Record<string, number[]> = {
  'Replace the first shot.': [0],
  'Another last shot, please.': [-1],
  'I love shot 2, do not lose it. Replace shot 3': [2],
  'Please don’t touch the first shot.': [],
  'More unicorns.': [],
};
/**
 * Kept apart from the requests above, because it has one exact result and not a set of shots that
 * may change.
 */
const SWAP = 'Swap shots 1 and 2';

/**
 * The names come in the order of the board, which is what the comparisons of before and after rely
 * on.
 */
const namesOnBoard = async (world: World) => {
  await showBoard(world);
  return Promise.all((await shots(world).all()).map(nameOf));
};

const reportOf = ({ desk }: World) => desk.page.getByRole('list', { name: 'Correction results' });

/** False where nothing of what was asked for could be done. */
const isRevised = async (world: World, began: number): Promise<boolean> => {
  const { page, button, until } = world.desk;
  const report = reportOf(world);
  const hasRound = () => hasRoundSince(world, began);
  // Either sign ends the wait: a request that cannot be done brings a report and no round.
  await until(
    async () => (await hasRound()) || (await report.isVisible()),
    'an answer to what was asked for',
  );
  await newestRound(world);
  // What could not be done stays written down, until somebody takes it out.
  const notes = page.getByRole('textbox', { name: 'Requested changes' });
  // The button opens and closes the notes, so it is pressed here only if they are hidden. The
  // press after emptying them closes them again.
  if (!(await notes.isVisible())) await button('Revisions').click();
  await notes.fill('');
  await button('Revisions').click();
  // Asked anew, since the wait may have ended with the report alone. A round that came together
  // with a report counts as revised.
  return hasRound();
};

/** Exactly what was asked for, or nothing: what is not understood is told. */
const isAsAsked = (text: string, before: unknown[], after: unknown[]): boolean => {
  // An unchanged board passes for any text, SWAP included.
  if (isDeepStrictEqual(before, after)) return true;
  const [first, second, ...others] = before;
  if (text === SWAP) return isDeepStrictEqual(after, [second, first, ...others]);
  // Adding the length turns negative places into places from the end: with 5 shots, -1 becomes 4
  // and 2 stays 2. A text with an empty list allows no change at all.
  const changed = (REQUESTS[text] ?? []).map((place) => (place + before.length) % before.length);
  return (
    after.length === before.length &&
    after.every((name, place) => name === before[place] || changed.includes(place))
  );
};

const HERE = 'Downloads';

/** No film is shown while its board lacks shots. */
export const canExport = async (world: World) => {
  if (!(await hasBoard(world))) return false;
  await showBoard(world);
  return world.desk.page.getByText('EXPORT', { exact: true }).isVisible();
};

/** The film that is shown arrives whole, wherever its user is by then. */
const exportFilm = async (world: World, leave = async () => {}): Promise<void> => {
  const { desk, open } = world;
  const path = join(desk.downloads, `${open.couple}.mp4`);
  // A film from an earlier export has the same name; if it stayed, the wait below would end at
  // once.
  rmSync(path, { force: true });
  mkdirSync(desk.downloads, { recursive: true });
  // Read before the press, so the exported film has to be one of the rounds that were there by
  // then.
  const { drafts = [] } = await savedFilm(desk.page);
  desk.stage.choose(path);
  await desk.page.getByText('EXPORT', { exact: true }).click();
  // The place to save is settled before leave runs, so that what is left behind is the export
  // itself and not the question of where to.
  await knowsWhereTo(desk);
  await leave();
  await desk.until(() => existsSync(path), `the film in ${HERE}`);
  const film = readFileSync(path);
  // Compared byte by byte with the movie of each round. Reading a missing file would throw, so a
  // round without its movie on the disk is passed over.
  const isRound = ({ moviePath = '' }) =>
    existsSync(moviePath) && readFileSync(moviePath).equals(film);
  assert(drafts.some(isRound), `${path} is none of its rounds`);
};

export const boardActions: Action<Known>[] = [
  {
    name: 'Swap two shots',
    often: 3,
    anytime: true,
    isPossible: hasBoard,
    act: async (world, chance) => {
      await showBoard(world);
      // Only a board is asked for beforehand, so the count is checked here. With fewer than two
      // shots both places stay undefined and the action tells so instead of failing.
      const count = await shots(world).count();
      const [from, to] = count < 2 ? [] : twoOf(count, chance).map((at) => shots(world).nth(at));
      if (!from || !to) return `${world.open.couple}: has too few shots to swap`;
      const names = [await nameOf(from), await nameOf(to)];
      // A drive that goes meanwhile takes their names along.
      const keys = [await keyOf(from), await keyOf(to)];
      await drag(world, from, to);
      // The locators are places on the board: the swap is done when each place holds the key that
      // the other had.
      await world.desk.until(
        async () => (await keyOf(from)) === keys[1] && (await keyOf(to)) === keys[0],
        `${names.join(' and ')} to change places`,
      );
      return `${world.open.couple}: swapped ${names.join(' and ')}`;
    },
  },
  {
    name: 'Show the next shot',
    often: 3,
    isPossible: hasShots,
    act: async (world, chance) => {
      const { tile, at } = await anyShot(world, chance);
      const before = await nameOf(tile);
      await tile.click();
      // The name is read again after the press; both go into what is told and are not compared.
      return `${world.open.couple}: pressed shot ${at + 1}, ${before}: ${await nameOf(tile)}`;
    },
  },
  {
    name: 'Turn a shot',
    isPossible: hasShots,
    act: async (world, chance) => {
      const { tile, at } = await anyShot(world, chance);
      await inMenuOf(world, tile, /^Rotate/);
      return `${world.open.couple}: turned shot ${at + 1}`;
    },
  },
  {
    name: 'Change a shot’s speed',
    isPossible: hasShots,
    act: async (world, chance) => {
      const { tile, at } = await anyShot(world, chance);
      // An entry that is disabled for this shot is no failure: it is told as a speed that could
      // not be changed.
      const isChanged = await inMenuOf(world, tile, /^Speed/);
      return `${world.open.couple}: ${isChanged ? 'changed' : 'could not change'} the speed of shot ${at + 1}`;
    },
  },
  {
    name: 'Colour a shot',
    isPossible: hasShots,
    act: async (world, chance) => {
      const { tile, at } = await anyShot(world, chance);
      await inMenuOf(world, tile, /^Color/);
      const panel = world.desk.page.getByRole('region', { name: 'Shot color' });
      // One of the first four sliders, moved by three presses of the key. Its own label says which
      // it was.
      const slider = panel.getByRole('slider').nth(chance.below(4));
      for (let press = 0; press < 3; press++) await slider.press('ArrowRight');
      const name = await slider.getAttribute('aria-label');
      await panel.getByRole('button', { name: 'Close', exact: true }).click();
      return `${world.open.couple}: more ${name} in shot ${at + 1}`;
    },
  },
  {
    name: 'Take a step back',
    often: 2,
    anytime: true,
    isPossible: hasBoard,
    act: async ({ desk, open }) => {
      await desk.page.keyboard.press('Control+z');
      return `${open.couple}: took a step back`;
    },
  },
  {
    name: 'Do it again',
    isPossible: hasBoard,
    act: async ({ desk, open }) => {
      await desk.page.keyboard.press('Control+Shift+z');
      return `${open.couple}: did again what was taken back`;
    },
  },
  {
    name: 'Generate a film',
    often: 3,
    isPossible: canGenerate,
    act: async (world) => `${world.open.couple}: made round ${await generate(world)}`,
  },
  {
    name: 'Generate right after a shot was moved',
    often: 0.5,
    // canGenerate has to come first: it brings the board to the front, and the shots are counted
    // there.
    isPossible: async (world) => (await canGenerate(world)) && (await shots(world).count()) > 1,
    act: async (world) => {
      // Handed to generate as the step before the press, so that nothing is waited for between the
      // drop and GENERATE.
      const move = () => drag(world, shots(world).first(), shots(world).last());
      return `${world.open.couple}: moved a shot, and made round ${await generate(world, move)}`;
    },
  },
  {
    name: 'Leave while a round is made',
    isPossible: canGenerate,
    act: async (world, { of }) => {
      await showBoard(world);
      // Taken before the press. After the return, the round is found by this time, whether it was
      // finished during the absence or later.
      const began = Date.now();
      const { told, leave } = of(WAYS_OUT);
      await world.desk.button('GENERATE').click();
      await leave(world);
      // Ways out can end on another screen, and the record that is read below is that of the open
      // film.
      await openFilm(world, world.open);
      await world.desk.until(() => hasRoundSince(world, began), 'the round');
      await newestRound(world);
      return `${world.open.couple}: ${told} while round ${await roundCount(world)} was made`;
    },
  },
  {
    name: 'Generate without the drive',
    often: 2,
    anytime: true,
    // The drive is asked about first; while it is there, the board is not brought to the front for
    // nothing.
    isPossible: async (world) => world.desk.isDriveAway() && (await canGenerate(world)),
    act: async (world) => {
      const began = Date.now();
      const { page, button, until } = world.desk;
      await button('GENERATE').click();
      const why = page.getByRole('alert').filter({ hasText: /drive/i });
      // Both ends are accepted: a round may still be made, or an alert that speaks of the drive
      // says why not.
      await until(
        async () => (await hasRoundSince(world, began)) || (await why.isVisible()),
        'a round, or why there is none',
      );
      // It lies above the shots.
      if (await why.isVisible()) await button('Dismiss error').click();
      return `${world.open.couple}: pressed GENERATE without the drive`;
    },
  },
  {
    name: 'Change a shot while words are worked on',
    often: 0.5,
    // With three shots or more, the first, which words replace, and the last, which the hand
    // changes, are not neighbours.
    isPossible: async (world) => (await canRevise(world)) && (await shots(world).count()) > 2,
    act: async (world) => {
      const { page, button, control } = world.desk;
      const shown = await namesOnBoard(world);
      // Held before the words are sent, so that the change by hand falls into the time in which
      // they are worked on.
      await control('hold', { work: 'revisions' });
      await button('Revisions').click();
      const notes = page.getByRole('textbox', { name: 'Requested changes' });
      await notes.fill('Replace the first shot.');
      const began = Date.now();
      await button('GENERATE').click();
      const report = reportOf(world);
      // Either the words are on their way or the answer is there already; pressing the shot before
      // one of these would be too early.
      await page.getByText('Changes sent.').or(report).first().waitFor();
      const last = shots(world).last();
      // What was asked for before is answered at once.
      if (!(await report.isVisible())) {
        // Closes the notes, then changes the last shot while the answer is held back.
        await button('Revisions').click();
        await last.click();
      }
      // Read before the release: this is the clip that the hand left in the last place, and the
      // revision has to keep it.
      const chosen = await nameOf(last);
      await control('release', { work: 'revisions' });
      if (!(await isRevised(world, began))) return `${world.open.couple}: has no other first shot`;
      const now = await namesOnBoard(world);
      // The one that words and hand both wanted is in the film once.
      const { picks } = (await newestRound(world)) ?? {};
      const isTaken = picks?.[0]?.name === chosen;
      // The first shot may stay as it was only if the round picked for it the very clip that now
      // stands last. The last place has to hold that clip in either case.
      if ((now[0] === shown[0] && !isTaken) || now.at(-1) !== chosen)
        throw new Error(`The first of ${shown} was to be replaced, the last is ${chosen}: ${now}`);
      return `${world.open.couple}: the first shot in words, the last by hand: ${now}`;
    },
  },
  {
    name: 'Look at another round and come back',
    isPossible: canComeBack,
    act: async (world, chance) => {
      // Board and cuts are both noted before the look elsewhere: the board that is come back to
      // and the rounds that were not shown must both be as they were.
      const before = await look(world);
      const cuts = await cutsOfOthers(world);
      const looked = await lookAtAnotherRound(world, chance);
      assert.deepEqual(await look(world), before);
      await expectSoon(world.desk, () => cutsOfOthers(world), cuts, 'The cuts of the other rounds');
      return `${world.open.couple}: looked at ${looked} and came back`;
    },
  },
  {
    name: 'Look at another round between a song’s volume and its film',
    often: 0.5,
    isPossible: async (world) => (await canComeBack(world)) && (await canGenerate(world)),
    act: async (world, chance) => {
      touch(world, 'Song');
      await showStep(world, 'Song');
      // One of 0.2, 0.4, 0.6 and 0.8, as text, because the field is filled and compared with text.
      const value = `${(2 + 2 * chance.below(4)) / 10}`;
      await volumeOf(world).fill(value);
      await showBoard(world);
      const looked = await lookAtAnotherRound(world, chance);
      const round = await generate(world);
      // The look at the other round lies between the setting and the film, so the field is read
      // once more after the round is made: the volume must not have gone back.
      await showStep(world, 'Song');
      assert.equal(await volumeOf(world).inputValue(), value);
      return `${world.open.couple}: a song at ${value}, a look at ${looked}, and round ${round}`;
    },
  },
  {
    name: 'Go on from another round',
    isPossible: hasRounds,
    act: async (world, { below }) => {
      const text = await inRounds(world, async (rounds) => {
        const round = rounds.nth(below(await rounds.count()));
        // The draw includes the round that is shown. That one is pressed already and is left as it
        // is.
        if ((await round.getAttribute('aria-pressed')) !== 'true') await pressRound(world, round);
        return round.locator('b').innerText();
      });
      return `${world.open.couple}: went on from ${text}`;
    },
  },
  {
    name: 'Remove a round',
    often: 0.5,
    // More than two saved rounds are asked for, so that one to go back to remains beside the shown
    // one.
    isPossible: async (world) => (await hasBoard(world)) && (await roundCount(world)) > 2,
    act: async (world, { below }) => {
      // A round that was just brought back is not in the record yet.
      let before = 0;
      const text = await inRounds(world, async (rounds) => {
        before = await rounds.count();
        const round = rounds.nth(below(before));
        const name = await round.locator('b').innerText();
        // The pointer goes onto the row first, as a user's would on the way to its remove button.
        await round.hover();
        await round.getByRole('button', { name: 'Remove this round' }).click();
        await world.desk.until(async () => (await rounds.count()) < before, `${name} to go`);
        return name;
      });
      // It is saved a moment later.
      await world.desk.until(
        async () => (await roundCount(world)) < before,
        `${text} to stay away`,
      );
      return `${world.open.couple}: removed ${text}`;
    },
  },
  {
    name: 'Take a clip from Storage',
    often: 2,
    isPossible: hasShots,
    act: async (world, chance) => {
      await showBoard(world);
      const storage = world.desk.button('Storage');
      await storage.click();
      const panel = await storageWindow(world);
      const cards = panel.locator('.vel-broll-source');
      const count = await cards.count();
      let told = 'found Storage empty';
      if (count > 0) {
        // Choosing a shot brings the board to the front again. The press on it then makes it the
        // one that Replace works on.
        const { tile, at } = await anyShot(world, chance);
        const before = await nameOf(tile);
        await tile.click();
        const card = cards.nth(chance.below(count));
        await card.click();
        // The proposal that was shown last is chosen already, and a press lets go of it.
        if ((await card.getAttribute('aria-pressed')) !== 'true') await card.click();
        // The press on the shot may only now have put another card in its place.
        const name = await nameOf(panel.locator('.vel-broll-source[aria-pressed=true]').first());
        // The name is taken from the card that is pressed at this point, not from the one drawn
        // above, and the board has to show exactly that one.
        await panel.getByRole('button', { name: 'Replace', exact: true }).click();
        await world.desk.until(async () => (await nameOf(tile)) === name, `${name} on the board`);
        told = `put ${name} from Storage in place of shot ${at + 1}, ${before}`;
      }
      // The same button closes Storage. The wait for its end keeps the next action from pressing
      // it while it is still counted as open.
      await storage.click();
      await world.desk.until(
        async () => (await storage.getAttribute('aria-expanded')) === 'false',
        'the end of Storage',
      );
      return `${world.open.couple}: ${told}`;
    },
  },
  {
    name: 'Ask for changes in words',
    often: 2,
    isPossible: canRevise,
    act: async (world, { of }) => {
      const { page, button } = world.desk;
      // One of six: the swap and the five requests, whose keys are the texts themselves.
      const text = of([SWAP, ...Object.keys(REQUESTS)]);
      const shown = await namesOnBoard(world);
      await button('Revisions').click();
      const notes = page.getByRole('textbox', { name: 'Requested changes' });
      await notes.fill(text);
      const began = Date.now();
      await button('GENERATE').click();
      // Its answer is not needed: where nothing could be done the board is unchanged, and
      // isAsAsked lets that pass. It is awaited for the round and for the emptied notes.
      await isRevised(world, began);
      const now = await namesOnBoard(world);
      if (!isAsAsked(text, shown, now)) throw new Error(`“${text}” made ${now} of ${shown}`);
      return `${world.open.couple}: “${text}” made ${now} of ${shown}`;
    },
  },
  {
    name: 'Export the film',
    isPossible: canExport,
    act: async (world) => {
      await exportFilm(world);
      return `${world.open.couple}: exported the film`;
    },
  },
  {
    name: 'Leave while the film is exported',
    often: 0.5,
    isPossible: canExport,
    act: async (world, { of }) => {
      const { told, leave } = of(WAYS_OUT);
      // leave runs inside the export, after the place is chosen and before the file is waited for.
      await exportFilm(world, () => leave(world));
      await openFilm(world, world.open);
      return `${world.open.couple}: ${told} while the film was exported`;
    },
  },
  {
    name: 'Deliver the films',
    often: 0.5,
    // Needs no board, only a film that was exported before. A folder that does not exist cannot be
    // listed, so that is asked first.
    isPossible: ({ desk }) => existsSync(desk.downloads) && readdirSync(desk.downloads).length > 0,
    act: async ({ desk }) => {
      const delivered = join(desk.stage.folder, 'Delivered');
      mkdirSync(delivered, { recursive: true });
      const names = readdirSync(desk.downloads);
      // Exports of a couple share one name, so the time in front keeps a later delivery from
      // replacing an earlier one. Afterwards the folder is empty, and the action is not possible
      // again before something new arrives.
      for (const name of names)
        renameSync(join(desk.downloads, name), join(delivered, `${Date.now()} ${name}`));
      return `Moved ${names.join(', ')} out of ${HERE}`;
    },
  },
];
