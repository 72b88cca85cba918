/*
 * Changes the speech of an open film as an editor would: in the script, among the kinds wanted on
 * the Footage step, on the board, and through the recorder’s file. What alters the script also
 * puts the round on show into `open.rewritten`, because that round’s board and its film may differ
 * from then on. Helpers move to the step they need, so an action can’t count on the step it was on
 * before a call. Several actions then make a round, and the longest one goes back to an earlier
 * round and expects its speeches and its sound again.
 */
import { strict as assert } from 'node:assert';
import { renameSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import type { Action, Chance } from '../engine.ts';
import { readMarks } from '../marked-songs.ts';
import { expectSoon } from '../projects/works.ts';
import { canGenerate, generate, inRounds } from './board.ts';
import {
  BACK,
  hasBoard,
  type Known,
  openFilm,
  RECORDER,
  RECORDER_MARK,
  SPEECH_NAMES,
  shots,
  showBoard,
  shownRound,
  showStep,
  songOf,
  speechesOnBoard,
  touch,
  type World,
} from './film.ts';

/** What an editor decides about the speeches that a film opens with. */

const isSpoken = async (world: World) => world.open.hasSpeech && (await hasBoard(world));

/** Until the next film is made, the board shows the speeches of before. */
const noteScript = async (world: World): Promise<void> => {
  const { open } = world;
  // The list is unset until the first change. A round that is changed twice stands in it twice.
  open.rewritten = [...(open.rewritten ?? []), await shownRound(world)];
};

const scriptWindow = ({ desk }: World): Promise<Page> => desk.panelWith('.doc-clip', 'the script');

/**
 * The same button is pressed before and after `use`, to open the script and to close it. Calls
 * must therefore not be nested: the inner one would press the button while the script is open.
 */
const inScript = async <T>(world: World, use: (script: Page) => Promise<T>): Promise<T> => {
  await showStep(world, 'Tag');
  const script = world.desk.button('Script');
  await script.click();
  const used = await use(await scriptWindow(world));
  await script.click();
  return used;
};

/** Those that are wanted of a film. */
const wantedTypes = async (world: World): Promise<Locator[]> => {
  await showStep(world, 'Footage');
  const types = ['Vows', 'Speeches', 'Interviews'].map((name) => world.desk.button(name));
  await types[0]?.waitFor();
  const pressed = await Promise.all(types.map((type) => type.getAttribute('aria-pressed')));
  // States and buttons share their places: true, false, true answers Vows and Interviews. The
  // answer holds locators, so that a caller can click them.
  return types.filter((_type, place) => pressed[place] === 'true');
};

/** What the next film opens with, whichever round is on the board. */
export const chosenSpeeches = async (world: World): Promise<number> => {
  // A film without speech, or one of which no kind is wanted, answers 0 before the script is
  // opened. In the second case the page is left on Footage, otherwise on Tag.
  if (!world.open.hasSpeech || (await wantedTypes(world)).length === 0) return 0;
  return inScript(world, (script) => script.locator('.doc-clip[aria-checked=true]').count());
};

const removeRecorder = ({ desk }: World) => desk.button('Remove recording');

/** Looks where it is chosen. */
export const isRecorded = async (world: World): Promise<boolean> => {
  await showStep(world, 'Footage');
  // `isVisible` answers at once. Without this wait, a page that is still being drawn would look
  // like one without a recorder.
  await world.desk.button('Recorder audio').waitFor();
  return removeRecorder(world).isVisible();
};

/**
 * Brings the recorder into the wanted state, and clicks nothing if it is in it already. The step
 * counts as touched even then, because `touch` comes first.
 */
const chooseRecorder = async (world: World, isWanted: boolean): Promise<void> => {
  touch(world, 'Footage');
  if ((await isRecorded(world)) === isWanted) return;
  if (!isWanted) return removeRecorder(world).click();
  const { button, page, stage } = world.desk;
  // The stage has to know the file before the click that asks for one.
  stage.choose(songOf(world, RECORDER));
  await button('Recorder audio').click();
  await page.locator('.sound-files').getByText(RECORDER).waitFor();
};

const isRecorderHeard = async (world: World): Promise<boolean> =>
  (await readMarks(await shownRound(world))).includes(RECORDER_MARK);

/** A recorder that was just chosen is listened to first. */
const inHeardScript = <T>(world: World, use: (script: Page) => Promise<T>): Promise<T> =>
  inScript(world, async (script) => {
    // A text that isn’t there counts as hidden too, so a script with its sound ready goes on at
    // once.
    await script.getByText('Preparing sound').waitFor({ state: 'hidden' });
    return use(script);
  });

const wordsOf = (place: Page) => place.getByRole('textbox', { name: 'Words of the clip' });

/** Answers what it was. */
const takeFirstWord = async ({ desk }: World, text: Locator): Promise<string> => {
  const before = await text.inputValue();
  const [first = '', ...others] = before.split(/\s+/);
  // The last word goes with its clip alone.
  if (others.length === 0) return 'nothing';
  // Delete works at the caret, which has to stand before the first word and not wherever it was
  // left.
  await text.press('Home');
  await text.press('Delete');
  const refusal = text.locator('xpath=..').getByRole('status');
  const isShorter = async () => (await text.inputValue()) !== before;
  // Two answers end the wait: a changed text, or a message beside it. The line after it then fails
  // with the words of that message if the text is still the same.
  await desk.until(async () => (await isShorter()) || (await refusal.isVisible()), 'an answer');
  assert(await isShorter(), `“${first}” can’t be taken out: ${await refusal.allInnerTexts()}`);
  return `“${first}”`;
};

/** Or leaves it out. */
const chooseSpeech = async (world: World, { below }: Chance): Promise<string> => {
  await noteScript(world);
  return inScript(world, async (script) => {
    const clips = script.locator('.doc-clip');
    const clip = clips.nth(below(await clips.count()));
    // The click turns the state round, so the state from before tells what happened: a speech that
    // was `true` has been left out. It also gives the wait below something to compare with.
    const before = await clip.getAttribute('aria-checked');
    await clip.locator('header').click();
    await world.desk.until(
      async () => (await clip.getAttribute('aria-checked')) !== before,
      'the speech to be chosen, or not',
    );
    return `${before === 'true' ? 'left out' : 'chose'} a speech`;
  });
};

const takeWordOut = async (world: World, { below }: Chance): Promise<string> => {
  await noteScript(world);
  // One clip is drawn from the script and loses its first word. A clip of a single word is left as
  // it is, and the line then says that nothing was taken.
  const word = await inHeardScript(world, async (script) => {
    const texts = wordsOf(script);
    return takeFirstWord(world, texts.nth(below(await texts.count())));
  });
  return `took ${word} out of the script`;
};

/** Or wants them again. */
const wantNoSpeech = async (world: World): Promise<string> => {
  await noteScript(world);
  const wanted = await wantedTypes(world);
  // Each click releases one pressed kind: with Vows and Speeches pressed, two clicks leave none
  // wanted. If none was pressed to begin with, Speeches is pressed instead, so a second call wants
  // speech again.
  for (const type of wanted) await type.click();
  if (wanted.length > 0) return 'wanted no speeches';
  await world.desk.button('Speeches').click();
  // Those of another kind are chosen there first.
  await inHeardScript(world, async () => {});
  return 'wanted speeches again';
};

const changeRecorder = async (world: World): Promise<string> => {
  const isAdded = !(await isRecorded(world));
  await chooseRecorder(world, isAdded);
  return `${isAdded ? 'added' : 'removed'} the recorder`;
};

/**
 * Each of these can be called with a world and a chance, and answers a phrase for the line that
 * the action tells. A new one has to keep to that, as one is drawn and called without a look at
 * which it is.
 */
const OTHER_SPEECH = [wantNoSpeech, chooseSpeech, takeWordOut, changeRecorder];

type Way = 'its row' | 'Ctrl+Z';

const goBackTo = async (world: World, round: string, way: Way): Promise<void> => {
  // The keys name no round, so this way fits only straight after a single new round was made. The
  // row is found by its exact text, or a longer name that contains this one would match as well.
  if (way === 'Ctrl+Z') return world.desk.page.keyboard.press('Control+z');
  await inRounds(world, (rounds) =>
    rounds.filter({ has: world.desk.page.getByText(round, { exact: true }) }).click(),
  );
};

export const GO_ON_BEFORE = 'Make a round with other speech, and go on from the one before';

export const speechActions: Action<Known>[] = [
  {
    name: GO_ON_BEFORE,
    often: 2,
    isPossible: async (world) => (await isSpoken(world)) && (await canGenerate(world)),
    act: async (world, chance) => {
      const { desk, open } = world;
      // What its board has had written since its film was made goes into the next round alone.
      await generate(world);
      // The round on show is the pressed row, and its name is kept to find that row again later.
      const round = await inRounds(world, (rounds) =>
        rounds.and(desk.page.locator('[aria-pressed=true]')).locator('b').innerText(),
      );
      // The speeches and the sound are read before the change, since afterwards the board belongs
      // to another round.
      const before = await speechesOnBoard(world);
      const isHeard = await isRecorderHeard(world);
      const change = await chance.of(OTHER_SPEECH)(world, chance);
      const made = await generate(world);
      const way = chance.of<Way>(['its row', 'Ctrl+Z']);
      await goBackTo(world, round, way);
      await expectSoon(desk, () => speechesOnBoard(world), before, `The speeches of ${round}`);
      await shots(world).first().click();
      const next = await generate(world);
      const isHeardAgain = await isRecorderHeard(world);
      // Going back has to bring the sound along. If the change added or removed the recorder, the
      // round made from the earlier one must still be heard as that one was.
      assert.equal(isHeardAgain, isHeard, `It is heard through other sound than ${round}`);
      return `${open.couple}: ${change} for round ${made}, went back to ${round} by ${way}, and made round ${next}`;
    },
  },
  {
    name: 'Make a round without speeches, or with them again',
    often: 0.5,
    isPossible: async (world) => (await isSpoken(world)) && (await canGenerate(world)),
    act: async (world) => {
      const wanted = await wantNoSpeech(world);
      return `${world.open.couple}: ${wanted}, and made round ${await generate(world)}`;
    },
  },
  {
    name: 'Choose speech in the script',
    isPossible: isSpoken,
    act: async (world, chance) => {
      const { below } = chance;
      await showStep(world, 'Tag');
      const goOn = world.desk.page.locator('.mp-palette-generate');
      // Read before the script is changed, to be compared after the new round: a button that led
      // back to the board must do so again.
      const goesBack = (await goOn.innerText()) === BACK;
      const told = `${world.open.couple}: ${await chooseSpeech(world, chance)}`;
      await showBoard(world);
      // On a 0 of 0 and 1 it stops here, and the changed script waits for whichever action
      // generates next. The same happens on a board that can’t generate.
      if (below(2) === 0 || !(await canGenerate(world))) return told;
      const round = await generate(world);
      await showStep(world, 'Tag');
      if (goesBack) assert.equal(await goOn.innerText(), BACK);
      return `${told}, and made round ${round}`;
    },
  },
  {
    name: 'Ask for interviews where there are speeches',
    often: 0.5,
    isPossible: isSpoken,
    act: async (world) => {
      const { page, button, until } = world.desk;
      await noteScript(world);
      await showStep(world, 'Footage');
      const [speeches, interviews] = [button('Speeches'), button('Interviews')];
      await interviews.waitFor();
      // Where interviews are already asked for, the action turns round and presses Speeches, so
      // later runs of it can go both ways.
      if ((await interviews.getAttribute('aria-pressed')) === 'true') {
        await speeches.click();
        await showStep(world, 'Export');
        return `${world.open.couple}: asked for speeches again`;
      }
      await interviews.click();
      await showStep(world, 'Tag');
      // Has to be read before the speeches are counted, because the count leaves for Footage and
      // works in the script.
      const goesBack = (await page.locator('.mp-palette-generate').innerText()) === BACK;
      const chosen = await chosenSpeeches(world);
      const notices = page.locator('.tag-notices');
      const isTold = async () => {
        const text = await notices.innerText();
        // One of the names is enough, wherever it stands in the notices.
        return SPEECH_NAMES.some((name) => text.includes(name));
      };
      // Whoever changed the script since then has chosen it for interviews.
      if (chosen > 0 && !goesBack && !world.open.wasAskedForInterviews)
        await until(isTold, 'a word about whose speeches the film has');
      // From now on the notice is no longer waited for in this film, whether or not it was seen
      // this time.
      world.open.wasAskedForInterviews = true;
      await showStep(world, 'Export');
      return `${world.open.couple}: asked for interviews, with ${chosen} speeches chosen`;
    },
  },
  {
    name: 'Take speech from the transcript',
    often: 0.5,
    isPossible: isSpoken,
    act: async (world, { below }) => {
      await noteScript(world);
      // It offers what the film is asked to have.
      await showStep(world, 'Footage');
      const speeches = world.desk.button('Speeches');
      await speeches.waitFor();
      // The button is a toggle, so it is pressed only when speeches aren’t wanted yet. A click
      // without this look could switch them off.
      if ((await speeches.getAttribute('aria-pressed')) !== 'true') await speeches.click();
      const said = await inHeardScript(world, async (script) => {
        // What is in the script is not offered a second time.
        const remove = script.getByRole('button', { name: 'Remove clip' });
        // One clip has to leave the script first, so that the transcript has something to offer
        // for certain.
        await remove.nth(below(await remove.count())).click();
        const text = script.getByRole('textbox', { name: /^Transcript / }).first();
        await text.waitFor();
        const said = await text.inputValue();
        // Else the clip comes back as it was: its words are still selected.
        await text.click();
        await script.getByRole('button', { name: 'Add', exact: true }).first().click();
        await script.getByRole('tab', { name: 'Selected clips' }).click();
        return said;
      });
      return `${world.open.couple}: took “${said}” from the transcript`;
    },
  },
  {
    name: 'Take a word out of the script',
    isPossible: isSpoken,
    act: async (world, chance) => `${world.open.couple}: ${await takeWordOut(world, chance)}`,
  },
  {
    name: 'Take a word out of a speech',
    isPossible: isSpoken,
    act: async (world, { below }) => {
      const { page } = world.desk;
      await showBoard(world);
      const speeches = page.locator('[data-docu-kind=speech]');
      const count = await speeches.count();
      // A board without speech is no failure here: the action says so and leaves the script
      // unnoted.
      if (count === 0) return `${world.open.couple}: has no speech on its board`;
      await speeches.nth(below(count)).dblclick();
      const word = await takeFirstWord(world, wordsOf(page));
      await page.keyboard.press('Escape');
      // The dialog must be gone before the round on show is read for the note.
      await page.getByRole('dialog', { name: 'Edit clip' }).waitFor({ state: 'hidden' });
      await noteScript(world);
      return `${world.open.couple}: took ${word} out of a speech`;
    },
  },
  {
    name: 'Add or remove the recorder',
    isPossible: isSpoken,
    act: async (world) => {
      const told = await changeRecorder(world);
      await showStep(world, 'Export');
      return `${world.open.couple}: ${told}`;
    },
  },
  {
    name: 'Unplug the recorder for a moment',
    isPossible: async (world) => (await isSpoken(world)) && (await canGenerate(world)),
    act: async (world, { below }) => {
      const { desk, open } = world;
      // The film has to use the recorder before its absence can matter to it.
      await chooseRecorder(world, true);
      const [path, unplugged] = [songOf(world, RECORDER), join(desk.stage.folder, RECORDER)];
      // A rename takes the file away in one step and leaves no copy behind. It needs both folders
      // on one file system, or it throws.
      renameSync(path, unplugged);
      const isOpened = below(2) === 0;
      // The absence is met in one of two ways: the film is opened anew without the file, or it
      // stays open and just moves to the Tag step.
      if (isOpened) {
        await desk.page.reload();
        await openFilm(world, open);
      }
      await showStep(world, 'Tag');
      await desk.page.locator('.mp-card').first().waitFor();
      // The file has to be back before the round is made, which is expected to have the recorder
      // in it.
      renameSync(unplugged, path);
      const round = await generate(world);
      const when = isOpened ? 'as the film was opened' : 'on the Tag page';
      return `${open.couple}: the recorder was away ${when}, and there for round ${round}`;
    },
  },
];
