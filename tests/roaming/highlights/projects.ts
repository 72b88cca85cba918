/*
 * Treats films as whole projects: opens, deletes and renames around them, and makes them anew from
 * other tags or clips. Most of the work is in `makeAnew`, which notes the old film before the
 * change and afterwards files it under the project that has appeared for it, or under `atService`
 * if none has. The open film usually keeps its id and gets the new job. Notes in `shown`, `made`
 * and `before` have to follow, because later openings are compared with them through `isAsItWas`.
 */
import { strict as assert } from 'node:assert';
import { renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import { savedFilm } from '../../support/open-film.ts';
import type { Action, Chance } from '../engine.ts';
import {
  BACK,
  type Film,
  hasBoard,
  isOnBoard,
  type Known,
  look,
  nameOf,
  newestRound,
  openFilm,
  projectIds,
  projects,
  rowOf,
  type Shown,
  shots,
  showBoard,
  showStep,
  touch,
  type World,
} from './film.ts';
import { WAYS_OUT } from './leaving.ts';
import { isAsItWas, jobOf, seeMade } from './made-films.ts';
import { chosenSpeeches } from './speech.ts';

/** What happens to whole films beside each other. */

/** Answers what was asked before. */
const removeFilm = async (world: World, film: Film): Promise<string> => {
  const { desk, films } = world;
  const row = await rowOf(world, film);
  await row.hover();
  await row.getByRole('button', { name: 'Delete project' }).click();
  const question = desk.page.getByRole('dialog');
  const asking = desk.page.getByText('Asking the Tovix service');
  await question.or(asking).first().waitFor();
  // Nobody knows what belongs to a film before the service has sent its list.
  if (await asking.isVisible()) await desk.control('release', { path: '/jobs' });
  // Read before the press, as the dialog and its text are gone afterwards.
  const text = await question.locator('p').innerText();
  await question.getByRole('button', { name: 'Delete', exact: true }).click();
  await question.waitFor({ state: 'hidden' });
  // The film is dropped from `films` once its project is gone from the list, so no later action
  // picks a film that was deleted.
  await desk.until(async () => !(await projectIds(world)).includes(film.id), 'it to go');
  films.splice(films.indexOf(film), 1);
  await desk.page.keyboard.press('Escape');
  return text;
};

const UPLOAD = '/jobs/*/upload-slot';

/** On the Tag page; answers what it was. */
type Change = (world: World, chance: Chance) => Promise<string>;

const cards = ({ desk }: World) => desk.page.locator('.mp-card');

const tagOtherwise: Change = async (world, { below }) => {
  const sections = world.desk.page.locator('.mp-section');
  // Both places are drawn before the click, from 0 on; the report counts sections from 1, so place
  // 0 is told as section 1.
  const [section, card] = [below(await sections.count()), below(await cards(world).count())];
  await sections.nth(section).locator('button').first().click();
  const clip = await cards(world).nth(card).locator('.mp-name').getAttribute('title');
  await cards(world).nth(card).click();
  return `${clip} in section ${section + 1}`;
};

/** One that the film of before has; that alone asks for no new film. */
const takeClipOut: Change = async (world, chance) => {
  await showBoard(world);
  // Names are read on the board, since a clip that is merely among the footage would not change
  // the film by its removal.
  const clip = chance.of(await Promise.all((await shots(world).all()).map(nameOf))) ?? '';
  await showStep(world, 'Tag');
  // The exact title keeps apart names that contain each other, such as `clip 1` and `clip 10`.
  const card = cards(world).filter({ has: world.desk.page.getByTitle(clip, { exact: true }) });
  await card.hover();
  await card.getByTitle('Remove clip').click();
  // The card has to be gone before the tagging that follows counts the cards and picks one of
  // them.
  await card.waitFor({ state: 'detached' });
  return `took ${clip} out, ${await tagOtherwise(world, chance)}`;
};

interface Anew {
  change?: Change;
  /** While its footage is on its way. */
  leave?: () => Promise<void>;
}

/** Of other tags or clips. */
const makeAnew = async (
  world: World,
  chance: Chance,
  { change = tagOtherwise, leave }: Anew = {},
): Promise<string> => {
  const { desk, open } = world;
  const { drafts = [] } = await savedFilm(desk.page);
  touch(world, 'Tag');
  const { tags, ...all } = await look(world);
  const touched = open.touched.filter((step) => step !== 'Tag');
  // Noted before anything changes: a project that is not in `ids` later on is new, and so is a job
  // other than this one.
  const [ids, job] = [await projectIds(world), await jobOf(world)];
  // Has to come before the change, while the screen still shows the film that is about to be
  // followed.
  const made = await seeMade(world, job ?? '');
  const { rounds } = all;
  // What no round has yet was set up for the film that follows.
  const shown: Partial<Shown> = made.isSettled ? all : { rounds };
  // A deep copy, because `open` goes on to be the new film and its lists change with it. It still
  // has the id of `open`, which is replaced once the project of the old film is known. The step
  // `Tag` is left out of `touched`, as the new tags belong to the film that follows.
  const earlier = { ...structuredClone(open), shown, touched, made };
  // Who leaves by a quit comes back to another page.
  const shortage = () => desk.page.locator('.mp-capacity');
  const chosen = await chosenSpeeches(world);
  await showStep(world, 'Tag');
  await cards(world).first().waitFor();
  const goOn = desk.page.locator('.mp-palette-generate');
  // Read before the change: a button that leads back means that the tags are still those of the
  // film that was made.
  const isCurrent = (await goOn.innerText()) === BACK;
  const changed = await change(world, chance);
  // Read again after the change, which may have asked for nothing new. Then the button is not
  // called `Generate`, its click makes no film, and the notes on the old film are not used.
  const name = await goOn.innerText();
  await goOn.click();
  if (name !== 'Generate') return `${open.couple}: ${changed}, as it was already`;
  // Neither the old job nor a missing one counts as new. With the old job `a`, undefined and null
  // give false, `a` gives false and `b` gives true.
  const hasNewJob = async () => ![job, null].includes((await jobOf(world)) ?? null);
  /** A press before all clips were looked at only begins that. */
  const pressAgain = async () => {
    // Presses just while the old job is still the saved one and the button is enabled under the
    // same name, so a film that is already on its way is not asked for twice.
    const generate = desk.page.locator('.mp-palette-generate:enabled', { hasText: name });
    if ((await jobOf(world)) === job && (await generate.isVisible())) await generate.click();
  };
  // The entry that will hold the new film: `open` itself, unless leaving gives the new film a
  // project of its own.
  let anew = open;
  if (leave) {
    await desk.until(async () => {
      if ((await shortage().isVisible()) || (await hasNewJob())) return true;
      await pressAgain();
      return false;
    }, 'the upload, or why there is none');
    // Kept from before leaving, as it is what tells the project of the film that was left from all
    // others afterwards.
    const sent = await jobOf(world);
    if (await hasNewJob()) {
      await leave();
      await desk.button('Projects').first().waitFor();
      // What was given up for another film is a project of its own.
      const apart = (await projects(world)).find(({ id, job }) => job === sent && id !== open.id);
      if (apart)
        anew = { ...structuredClone(open), id: apart.id, shown: undefined, before: undefined };
      await openFilm(world, anew);
      // After a kill the film is as it was before it went up, but for its tags.
      if ((await jobOf(world)) === job) await showStep(world, 'Tag');
    }
  }
  const tryAgain = desk.button('Try again');
  // Waits for one of two ends: null keeps it waiting, while `short` and `made` end it. An
  // interrupted upload is tried again on the way, but just where the film was left on purpose;
  // elsewhere a failure stays as it is and the wait runs out.
  const answer = await desk.until(async () => {
    if (await shortage().isVisible()) return 'short';
    // An upload that was left is interrupted.
    if (leave && (await tryAgain.isVisible())) {
      await tryAgain.click();
      await tryAgain.waitFor({ state: 'hidden' });
    }
    await pressAgain();
    return (await isOnBoard(world)) && (await hasNewJob()) ? 'made' : null;
  }, 'the film that is made anew');
  if (answer === 'short')
    return `${open.couple}: ${(await shortage().innerText()).replace(/\s+/g, ' ')}`;
  await newestRound(world);
  await showBoard(world);
  const speeches = desk.page.locator('[data-docu-kind=speech]');
  assert.equal(await speeches.count(), chosen, 'It opens with other speech');
  const now = await jobOf(world);
  // The saved list may lag behind the screen. Reading the added projects too early could miss the
  // one for the film of before.
  await desk.until(
    async () => (await projects(world)).some((saved) => saved.id === anew.id && saved.job === now),
    'its project to have the new film',
  );
  // With `p` and `q` before and `p`, `q` and `r` now, this is `r`: the project that the film of
  // before was moved to.
  const added = (await projectIds(world)).filter((id) => !ids.includes(id));
  // A film that nobody has worked on gives its place to the new one.
  if (drafts.length > 1) assert.equal(added.length, 1, 'The film of before is not there');
  // The rounds noted as rewritten were those of the old film, and `seeMade` would compare the new
  // ones with them.
  anew.rewritten = [];
  if (anew === open) {
    // The film of before has the recorder that its round was made with.
    const { plan } = drafts.at(-1)?.documentary ?? {};
    if (made.isSettled && plan && earlier.shown.recorders)
      earlier.shown.recorders = plan.recorders?.map((path) => basename(path)) ?? [];
    // The tags, too, unless there were others already, or sections that no round has.
    if (isCurrent && made.isSettled)
      Object.assign(earlier, { shown: { ...earlier.shown, tags }, touched: open.touched });
    // Those that followed it find it where it is now.
    for (const film of world.films) if (film.before === open.id) film.before = added[0];
    // The project that was added holds the old film, so the note gets its id. Without one, the old
    // film is kept in `atService`, from where it can still be opened by a row in a list.
    for (const id of added) world.films.push({ ...earlier, id });
    if (added.length === 0) world.atService.push(earlier);
    open.before = added[0] ?? open.before;
  } else {
    // A film that was left for a new one has the tags that this was asked for with.
    Object.assign(open, { shown, touched });
    // Here `open` stays the old film under its own id, and the new one joins the list beside it
    // and becomes the open film.
    world.films.push(anew);
    world.open = anew;
  }
  return `${open.couple}: ${changed}, and made the film anew`;
};

/**
 * Goes by the id noted in `before`, so it finds the direct predecessor and not just any earlier
 * film of the couple. A film without such a note has none.
 */
const filmBefore = ({ films, open }: World): Film | undefined =>
  films.find(({ id }) => id === open.before);

/** Earlier versions did not keep the songs of a round. */
const forgetRoundSongs = ({ desk }: World, { id }: Film): Promise<void> =>
  desk.page.evaluate(async (id) => {
    const { tovixProjectStorage: storage } = window;
    const project = await storage.request({ op: 'load', id });
    const text = JSON.stringify(project, (name, value) =>
      name === 'roundSongs' ? undefined : value,
    );
    await storage.request({ op: 'save', project: JSON.parse(text) });
  }, id);

export const projectActions: Action<Known>[] = [
  {
    name: 'Open another film',
    often: 2,
    isPossible: hasBoard,
    act: async (world, { of }) => {
      // Noted while the film is still open, for the comparison when someone comes back to it.
      world.open.shown = await look(world);
      const next = of(world.films.filter((film) => film !== world.open));
      await openFilm(world, next);
      await isAsItWas(world, next);
      return `Opened ${next.couple}`;
    },
  },
  {
    name: 'Open a film as an earlier version left it',
    often: 0.5,
    isPossible: hasBoard,
    act: async (world) => {
      const { films, open } = world;
      // Another film is opened first, so that coming back loads the project as it was rewritten in
      // storage and does not go on with what is on screen.
      await openFilm(world, films.find((film) => film !== open) as Film);
      await forgetRoundSongs(world, open);
      await openFilm(world, open);
      return `${open.couple}: opened the film as an earlier version left it`;
    },
  },
  {
    name: 'Look for the rounds of the film before',
    isPossible: async (world) => filmBefore(world) !== undefined && (await hasBoard(world)),
    act: async (world) => {
      const { desk, open } = world;
      const before = filmBefore(world) as Film;
      open.shown = await look(world);
      await desk.button('Rounds').click();
      const way = desk.button('Open project');
      await desk.until(() => way.isVisible(), 'a way to the rounds of before');
      await way.click();
      // Waits for the id of the saved film, since comparing any sooner might still look at the
      // film that was left.
      const isOpen = async () => (await savedFilm(desk.page)).projectId === before.id;
      await desk.until(isOpen, 'the film of before');
      await isAsItWas(world, before);
      return `${open.couple}: found the rounds of the film before`;
    },
  },
  {
    name: 'Tag clips and make the film anew',
    often: 0.5,
    isPossible: hasBoard,
    act: (world, chance) => makeAnew(world, chance),
  },
  {
    name: 'Take a clip out and make the film anew',
    isPossible: async (world) =>
      (await hasBoard(world)) &&
      !world.films.some(({ lacksClip, id }) => lacksClip && id === world.open.id),
    act: async (world, chance) => {
      const { open } = world;
      const told = await makeAnew(world, chance, { change: takeClipOut });
      // Noted even if a shortage kept the film from being made, because the clip is out all the
      // same. It keeps this action from taking a second clip out of the same film.
      open.lacksClip = true;
      return told;
    },
  },
  {
    name: 'Leave while footage goes up',
    often: 0.5,
    isPossible: hasBoard,
    act: async (world, chance) => {
      const { desk } = world;
      const { told: way, leave } = chance.of(WAYS_OUT);
      // Held before the film is asked for, so that its upload cannot be over by the time it is
      // left.
      await desk.control('hold', { path: UPLOAD });
      let left = '';
      const told = await makeAnew(world, chance, {
        leave: async () => {
          left = `; ${way} while its footage went up`;
          await leave(world);
          // Released after leaving, so that the upload can go through when it is tried again.
          await desk.control('release', { path: UPLOAD });
        },
      });
      // Once more for the runs in which `leave` was not called, such as a shortage; the hold would
      // otherwise stop uploads of later actions.
      await desk.control('release', { path: UPLOAD });
      return told + left;
    },
  },
  {
    name: 'Delete a film',
    often: 0.5,
    // With more than two films, at least two are left, so there is still another film to open.
    isPossible: ({ films }) => films.length > 2,
    act: async (world, { of }) => {
      const { films, open } = world;
      return `Deleted a film: ${await removeFilm(world, of(films.filter((one) => one !== open)))}`;
    },
  },
  {
    name: 'Delete a film right after a start',
    often: 0.25,
    isPossible: ({ films }) => films.length > 2,
    act: async (world, { of }) => {
      const { desk, films, open } = world;
      await newestRound(world);
      await desk.quit();
      // Held while the program is closed, so the list of jobs cannot arrive before the film is
      // deleted. `removeFilm` releases it if it sees the program asking; the release below covers
      // the case that the question came at once.
      await desk.control('hold', { path: '/jobs' });
      await desk.start();
      const text = await removeFilm(world, of(films.filter((one) => one !== open)));
      await desk.control('release', { path: '/jobs' });
      await openFilm(world, open);
      return `Deleted a film before the service had sent its list of jobs: ${text}`;
    },
  },
  {
    name: 'Rename the footage’s folder and find it again',
    often: 0.5,
    isPossible: hasBoard,
    act: async (world, { of }) => {
      const { desk, open } = world;
      const step = of(['Footage', 'Tag', 'Export'] as const);
      const folder = `${open.couple} ${Date.now() % 10_000}`;
      renameSync(join(desk.drive, open.folder), join(desk.drive, folder));
      // All films of the couple share the footage, so they all need the new name, not just the
      // open one.
      for (const film of world.films) if (film.couple === open.couple) film.folder = folder;
      await desk.page.reload();
      await openFilm(world, open);
      await showStep(world, step);
      desk.stage.choose(join(desk.drive, folder));
      await desk.button('Relink…').filter({ visible: true }).first().click();
      // The click merely starts the search. The folder is found when the saved paths of all clips
      // contain its new name.
      await desk.until(async () => {
        const { files = [] } = await savedFilm(desk.page);
        return files?.every(({ path }) => path.includes(folder));
      }, 'the clips');
      // There it is a step like others, which would be taken back for a tag's.
      if (step === 'Tag') {
        await desk.page.reload();
        await openFilm(world, open);
      }
      return `${open.couple}: renamed the folder of the footage and found it again from ${step}`;
    },
  },
];
