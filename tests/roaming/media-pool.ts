/*
 * Plays a user of the media pool at random and keeps, beside the page, a record of what that user
 * should find there. `begin` makes the footage of two weddings and saves three projects over it;
 * after that the actions press, wait for the page to follow, and update the record of the open
 * couple. A film's clips and songs are noted in `asked` when it begins, and stay there until the
 * finished film is compared with them or a failure, a cancel or an earlier film settles it. A
 * renamed folder sets `isLost` for the projects that share it, which holds back the usual pool
 * actions until the footage is found.
 */
import { strict as assert } from 'node:assert';
import { cpSync, existsSync, mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import type { MediaPoolProject } from '../../common/projects/media-pool-project.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { readTimes } from '../../scripts/sample/told-times.ts';
import { aloneStudioActions } from './alone-studio.ts';
import { type Desk, filmsIn } from './desk.ts';
import type { Action, Chance, Player, UserPromise, World as WorldOf } from './engine.ts';
import { fillFolder } from './footage.ts';
import { makeMarkedSong, readMarks } from './marked-songs.ts';
import { neverSeen, nextCardActions } from './next-card.ts';
import { lookAtSections, sectionAndSongActions, sectionNames } from './songs-and-sections.ts';
import { forgetClosedStudio, leaveStudio, studioActions, studioHasFootage } from './studio.ts';

/**
 * Also the number of colours that one wedding takes: the second wedding's clips begin at colour 6,
 * so a shot's colour tells whose clip it is.
 */
const CLIPS = 6;
const CLIP_SECONDS = 5;
/**
 * Seconds by file name. The order counts: a song's tone is `firstSong` plus its place here.
 * `begin` gives two tones to a wedding, so a third song would share its tone with the next
 * wedding's first.
 */
const SONGS = { 'First dance.wav': 10, 'Party.wav': 8 };
/**
 * The first and the third belong to wedding 0 and so share folder, clips and songs: renaming that
 * folder loses the footage of both.
 */
const PROJECTS = [
  { name: 'Ana & Tom', wedding: 0 },
  { name: 'Lia & Noa', wedding: 1 },
  { name: 'For Ana’s parents', wedding: 0 },
];
/**
 * As the page writes them; the saved projects tag their clips with the same words in lower case.
 */
const PARTS = ['Preparation', 'Ceremony', 'Party'];

/** What a film was made of, as its pool showed it. */
export interface Asked {
  /** The clips of each section. */
  parts: string[][];
  /**
   * File names without folders, as the same song may be chosen from either of two places.
   */
  songs: string[];
}

/** A film as it was made. */
interface Film {
  /**
   * Clip names in the order of the film, less the last one.
   */
  shots: string[];
  /**
   * Sorted by name, not in the order in which they are heard.
   */
  songs: string[];
}

/** A couple's project. One wedding may have several, made of the same footage. */
export interface Couple {
  /**
   * The project is loaded and saved under it, `proj_0` to `proj_2`.
   */
  id: string;
  /**
   * Rows in the list of projects are found by this text anywhere in them, so no project's name may
   * be part of another's.
   */
  name: string;
  /** Where the footage lies by now. */
  folder: string;
  /** Its songs lie there too, beside those of other weddings. */
  music: string;
  /** Among all colours, and all songs. */
  firstClip: number;
  firstSong: number;
  /** Of the last Generate, until its film was seen. */
  asked: Asked | null;
  /** A restart ended what was going up. */
  wasInterrupted: boolean;
  /** What its pool showed last. */
  shown?: Shown;
  /** What its films hold, by their jobs, */
  films: Record<string, Film>;
  /** and how they were left in the Studio. */
  edits: Record<string, string[]>;
  /** Footage was renamed, and is to be found again. */
  isLost: boolean;
}

/**
 * Two of these are compared with deepEqual. An attribute that is missing stays in its place as
 * null, so that a lost title or tag shows as a difference.
 */
interface Shown {
  /**
   * Pairs of title and `--tag` value, in the order of the cards.
   */
  clips: (string | null)[][];
  /**
   * Label and pressed state in one text; an element without `aria-pressed` ends in the word null.
   */
  songs: (string | null)[];
  timeline: (string | null)[];
  sections: (string | null)[];
}

/**
 * `open` is one of the objects in `couples`, not a copy: what is written through one is seen
 * through the other.
 */
export interface Known {
  couples: Couple[];
  open: Couple;
  /** How often folders were renamed. */
  renames: number;
  /** Another couple's clips lie where somebody's own were. */
  hasNextCard?: boolean;
}
export type World = WorldOf<Known>;

const makeFootage = (folder: string, { firstClip, firstSong }: Couple) =>
  fillFolder(folder, { CLIPS, CLIP_SECONDS, SONGS, firstClip, firstSong }, async (into) => {
    // With `firstSong` 2, First dance.wav gets tone 2 and Party.wav tone 3, which `songName` turns
    // back into names.
    for (const [index, [name, seconds]] of Object.entries(SONGS).entries())
      await makeMarkedSong(join(into, name), firstSong + index, seconds);
    // The colours go on from `firstClip`, which `checkFilm` subtracts again to get from a colour
    // to a clip's name.
    const options = { seconds: CLIP_SECONDS, after: firstClip, tellsTime: true };
    const clips = await makeColourClips(into, CLIPS, options);
    // Cameras begin their names anew: each couple's clips are called the same.
    for (const [index, clip] of clips.entries()) renameSync(clip, join(into, `C${index + 1}.mp4`));
  });

/**
 * A look at this very moment: it does not wait, and is false when nothing matches. Whoever expects
 * a change puts it into `desk.until`.
 */
const is = (locator: Locator) => locator.first().isVisible();
/**
 * The screens of a project are told apart by one button or text each. If the app words them
 * otherwise, the actions that wait for them wait in vain.
 */
const isPool = ({ desk }: World) => is(desk.button(/Generate Highlight/));
const isResult = ({ desk }: World) => is(desk.page.getByText('Export complete'));
const isFailure = ({ desk }: World) => is(desk.page.getByText('The film could not be made'));
const hdButton = ({ desk }: World) => desk.button('Render in full quality (HD)');
/** Other projects' films are made in HD by themselves, one at a time: its user has to ask again. */
const askForHd = async (world: World, answer: Locator): Promise<void> => {
  const { desk } = world;
  const isBusy = () => is(desk.page.getByText('Another export is already in progress'));
  await hdButton(world).click();
  // While another export is in the way, the button is pressed again on each look. A press that
  // finds no button within two seconds is dropped, and the next look decides.
  await desk.until(async () => {
    if (await is(answer)) return true;
    // The film that is made may be this one by now.
    if (await isBusy())
      await hdButton(world)
        .click({ timeout: 2000 })
        .catch(() => {});
    return false;
  }, 'an answer about the HD film');
};
/** Its card, in whose place the film comes. */
const isRunning = async (world: World) =>
  (await is(world.desk.page.locator('.media-pool-run'))) && !(await isResult(world));

/** The film of the open project may wait until another's footage is up, behind an older one. */
const isTold = async (world: World): Promise<boolean> => {
  // The pool says nothing of a film that is awaited.
  if (await isPool(world)) return false;
  const { awaitedJobId } = await storedOf(world, world.open);
  // Without an awaited job there is nothing left to tell. With one, a finished film on the page
  // does not count, as it is an older one; the card of the run or a failure does.
  return !awaitedJobId || (await isRunning(world)) || (await isFailure(world));
};

const cards = ({ desk }: World) => desk.page.locator('.mp-card');
/**
 * By the exact title, which is the file's name.
 */
const card = (world: World, name: string) =>
  cards(world).filter({ has: world.desk.page.getByTitle(name, { exact: true }) });
/**
 * In the order of the cards on the page, which is how `Move a clip` sees that a card has arrived.
 */
const clipNames = (world: World) =>
  cards(world).evaluateAll((all) =>
    all.map((one) => one.querySelector('.mp-name')?.getAttribute('title') ?? ''),
  );

const showProjects = async ({ desk }: World): Promise<void> => {
  const show = desk.button('Show projects');
  // The short way, where the page offers it; otherwise the list is reached through Highlights and
  // Projects.
  if (await is(show)) return show.click();
  await desk.page.getByRole('button', { name: 'Highlights', exact: true }).first().click();
  await desk.button('Projects').first().click();
  const all = desk.button('All projects');
  const rail = desk.page.locator('.project-row').first();
  // Either the rows are there at once, or a button leads to them that has to be pressed as well.
  await desk.until(async () => (await is(all)) || (await is(rail)), 'the list of projects');
  if (await is(all)) await all.click();
};

/**
 * The reasons that a user may be given for a failure. `readFailure` takes a page with none of them
 * for a finding.
 */
const WHY_NOT =
  /upload was interrupted|read the source files|Could not prepare|internet connection|Network dropped|Sign in again/i;

/** Its user is told once. */
const readFailure = async ({ desk, open }: World): Promise<void> => {
  const text = await desk.page.innerText('.app-workspace');
  // A failure is excused just when something was cut off before it. Otherwise the text of the page
  // becomes the message.
  assert.ok(open.wasInterrupted, text);
  assert.match(text, WHY_NOT);
  // The film is settled by its failure; left set, `showPool` would call it given up without a
  // word.
  open.asked = null;
};

/**
 * One project may have several rows. Callers take the first, or narrow them by what else stands in
 * the row.
 */
const rowsOf = ({ desk }: World, { name }: Couple) =>
  desk.page.locator('.project-row').filter({ hasText: name });

/**
 * Goes by the list and the row's menu, and leaves `world.open` as it is: who opens another couple
 * sets it afterwards.
 */
const openCouple = async (world: World, couple: Couple): Promise<void> => {
  const { desk } = world;
  const { id } = couple;
  await showProjects(world);
  await rowsOf(world, couple).first().getByRole('button', { name: 'More' }).click();
  await desk.page.getByRole('menuitem', { name: /Edit project|View progress/ }).click();
  // A project may come up with its pool, a finished film, a failure or a film under way, and each
  // of them shows that it is open.
  await desk.until(
    async () =>
      (await isPool(world)) ||
      (await isResult(world)) ||
      (await isFailure(world)) ||
      (await isRunning(world)),
    `the project ${id}`,
  );
};

/**
 * What is saved, which may lag behind what the page shows.
 */
const storedOf = ({ desk }: World, { id }: Couple): Promise<MediaPoolProject> =>
  desk.page.evaluate(
    (id) => window.desktopBridge?.loadProject(id) as Promise<MediaPoolProject>,
    id,
  );

/** All that its project calls by path is there. */
const hasFootage = async (world: World, couple: Couple): Promise<boolean> => {
  const { mpClips = [], songPath, song2Path } = await storedOf(world, couple);
  const paths = [songPath, song2Path, ...mpClips.map(({ path }) => path)];
  // The next card may lie in their old places.
  const areOwn = mpClips.every(({ path }) => dirname(path) === couple.folder);
  // Clips have to lie in the couple's present folder; songs may lie in the music folder too and
  // need only exist. A song that was not chosen has no path and counts as there.
  return areOwn && paths.every((path) => !path || existsSync(path));
};

/**
 * Goes by the folder's present path, and includes the couple that is asked about.
 */
const filmsOfWedding = ({ couples }: Pick<Known, 'couples'>, { folder }: Couple): Couple[] =>
  couples.filter((couple) => couple.folder === folder);

const relink = async (world: World, page: Page, couple: Couple): Promise<void> => {
  const { desk } = world;
  const button = page.getByRole('button', { name: 'Relink…' });
  // The app may find the footage without being asked. Then no button comes, and nothing is
  // pressed.
  await desk.until(async () => (await is(button)) || (await hasFootage(world, couple)), 'Relink…');
  if (!(await is(button))) return;
  // The answer is laid ready before the press that asks for it.
  desk.stage.choose(couple.folder);
  await button.click();
  await button.waitFor({ state: 'detached' });
};

const footageIsFound = async (world: World, found: Couple): Promise<void> => {
  // Relinking one project has to help the others of the same wedding as well, so each is waited
  // for before its mark is taken away.
  for (const couple of filmsOfWedding(world, found)) {
    await world.desk.until(
      () => hasFootage(world, couple),
      `${couple.name} to find its footage too`,
    );
    couple.isLost = false;
  }
};

/** What was going up may end with whatever was cut off; it says so. */
const noteCutOff = ({ couples }: Pick<Known, 'couples'>): void => {
  // All couples, not just the open one, as a film of another project may be on its way at the same
  // time.
  for (const couple of couples) couple.wasInterrupted = true;
};

const loseFootage = (world: World, folder: string): void => {
  noteCutOff(world);
  // The list is complete before the loop changes a folder. That matters, as `world.open` is in it,
  // and the others are found by having the same folder as it.
  for (const couple of filmsOfWedding(world, world.open))
    Object.assign(couple, { folder, isLost: true });
};

/** For a project that shows what it is made of. */
const assertNoFilmLost = ({ asked }: Couple): void =>
  assert.equal(asked, null, 'A film was given up without a word');

/** Whatever its project shows, its clips and songs are seen afterwards. */
const showPool = async (world: World): Promise<void> => {
  const { desk, open } = world;
  // More than one screen may lie before the pool. A finished film is checked and a failure is read
  // before it is left, since neither can be seen from the pool.
  await desk.until(async () => {
    if (await isResult(world)) {
      await checkFilm(world);
      await desk.button('Back to your picks').click();
    }
    if (await isFailure(world)) {
      await readFailure(world);
      await desk.button('Try again').click();
    }
    return isPool(world);
  }, 'the pool');
  // Checking a film and reading a failure both clear `asked`. If it is still set here, the pool
  // came back with neither a film nor a reason.
  assertNoFilmLost(open);
  // What was cut off before is settled now; a later failure needs a new interruption to be
  // excused.
  open.wasInterrupted = false;
};

/**
 * More than a look: by way of `showPool` it may check a film, read a failure, and clear `asked`
 * and `wasInterrupted`.
 */
const look = async (world: World): Promise<Shown> => {
  await showPool(world);
  const { page } = world.desk;
  await cards(world).first().waitFor();
  const clips = await cards(world).evaluateAll((all) =>
    all.map((one) => [
      one.querySelector('.mp-name')?.getAttribute('title') ?? null,
      (one as HTMLElement).style.getPropertyValue('--tag') || null,
    ]),
  );
  // Takes in the cards of the songs and whatever can be pressed within them.
  const songs = await page
    .locator('.song-card, .song-card [aria-pressed]')
    .evaluateAll((all) =>
      all.map((one) => `${one.getAttribute('aria-label')} ${one.getAttribute('aria-pressed')}`),
    );
  // Null makes `until` look again. A timeline without songs gives an empty list, which is an
  // answer and ends the wait at once.
  const timeline = await world.desk.until(async () => {
    const blocks = page.locator('.song-clip');
    const titles = await blocks.evaluateAll((all) => all.map((one) => one.getAttribute('title')));
    // So long is a song whose own length nobody knows yet.
    return titles.some((title) => title?.includes('• 1:00.0')) ? null : titles;
  }, 'the lengths of the songs');
  return { clips, songs, timeline, sections: await lookAtSections(world.desk) };
};

/** Before another project is opened: it is to be found like this again. */
const noteShown = async (world: World): Promise<void> => {
  // Where no pool is on the page, the older picture is dropped rather than kept, so that the
  // project is not compared with a state it has left.
  world.open.shown = (await isPool(world)) ? await look(world) : undefined;
};

/** The film that its project calls its last one. */
const lastFilm = async (world: World): Promise<string> => {
  const { outputPath } = await storedOf(world, world.open);
  assert.ok(outputPath, 'The project has no film');
  // A film on disk is read where it lies. One at an address is fetched into a single file that the
  // next fetch overwrites, so films are to be read one after the other.
  if (!/^https?:/.test(outputPath)) return outputPath;
  const path = join(world.desk.stage.folder, 'service film.mp4');
  writeFileSync(path, Buffer.from(await (await fetch(outputPath)).arrayBuffer()));
  return path;
};

/**
 * Just under half a second, at the 25 frames a second that `checkFilm` counts with.
 */
const LEAST_SHOT_FRAMES = 12;
/**
 * Seconds at the end of a film within which a dark stretch is not taken for a shot of its own,
 * unless it is longer than 25 frames.
 */
const BLACK = 1.5;
/** Clips tell their time in eighths of a second; two shots may share one. */
const FRAMES_OF_A_TIME = 5;

/**
 * For `firstSong` 2, mark 3 is Party.wav. Mark 0 falls outside the list and becomes "song 0",
 * which matches no song that was asked for.
 */
const songName = ({ firstSong }: Couple, mark: number): string =>
  Object.keys(SONGS)[mark - firstSong] ?? `song ${mark}`;

/** What was asked for is in it, each picture once, over its own songs. */
const checkFilm = async (world: World): Promise<void> => {
  const { open } = world;
  const { asked, firstClip } = open;
  // Cleared before anything is compared, so a film is checked once, and coming back to the same
  // result does nothing.
  open.asked = null;
  if (!asked) return;
  const { cloudJobId } = await storedOf(world, open);
  const path = await lastFilm(world);
  // A film may have been moved away since, as `Deliver a film` does; then it is let go unchecked.
  if (!existsSync(path)) return;
  const [colours, times, marks] = await Promise.all([
    readColourShots(path),
    readTimes(path),
    readMarks(path),
  ]);
  // One time is told for each frame: 250 of them make a film of 10 seconds.
  const length = times.length / 25;
  // After its last shot a film fades out in black.
  const shots = colours.filter(({ to, from }) => to / 25 < length - BLACK || to - from > 25);
  // With `firstClip` 6, colour 8 is C3.mp4. A clip of the other wedding comes out as a name
  // outside C1 to C6, which no section holds.
  const names = shots.map(({ clip }) => `C${clip - firstClip + 1}.mp4`);
  const told = `${basename(path)}: ${names.join(' ')}, asked for ${JSON.stringify(asked)}`;
  const partOf = (name: string) => asked.parts.findIndex((part) => part.includes(name));
  // The place of each shot's section among those asked for, or -1 for a clip that is in none. The
  // last shot is left out.
  const seen = names.slice(0, -1).map(partOf);
  assert.ok(
    seen.every((part) => part >= 0),
    `Another clip than was asked for: ${told}`,
  );
  // The places may repeat but not fall. If C1 and C4 are in the first section and C2 in the
  // second, C1 C4 C2 gives 0 0 1 and passes, while C1 C2 C4 gives 0 1 0 and does not.
  assert.deepEqual(seen, seen.toSorted(), `The sections are not in their order: ${told}`);
  for (const [at, { from, to }] of shots.slice(0, -1).entries())
    assert.ok(to - from >= LEAST_SHOT_FRAMES, `Shot ${at + 1} only flashes: ${told}`);
  const footage = asked.parts.flat().length * CLIP_SECONDS;
  // Pictures have to come again where the footage is too short for the film, so repeats count just
  // with two seconds to spare for each section. Six clips in three sections make 30 seconds: a
  // film under 24 seconds may not repeat itself.
  if (footage > length + asked.parts.length * 2) {
    const seen = new Map<string, number>();
    for (const { clip, from, to } of shots.slice(0, -1))
      for (const time of times.slice(from, to)) {
        // The clip belongs to the key, since different clips tell the same times.
        const picture = `C${clip - firstClip + 1}.mp4 at ${time} s`;
        seen.set(picture, (seen.get(picture) ?? 0) + 1);
      }
    // An eighth of a second lasts about three frames, so a picture that is shown twice in full has
    // about six and is found.
    const again = [...seen].flatMap(([picture, frames]) =>
      frames > FRAMES_OF_A_TIME ? picture : [],
    );
    assert.ok(again.length === 0, `Pictures come twice, ${again.join(', ')}: ${told}`);
  }
  const heard = marks.map((mark) => songName(open, mark));
  // A song that lies on both tracks counts once. `sort` works in place, which is why the songs are
  // kept sorted below.
  assert.deepEqual(
    heard.sort(),
    [...new Set(asked.songs)].sort(),
    `Other songs are heard: ${told}`,
  );
  // Its last shot fades out.
  if (cloudJobId) open.films[cloudJobId] = { shots: names.slice(0, -1), songs: heard };
};

/**
 * Works out from the saved project what a film begun now should hold.
 */
const askedNow = async (world: World): Promise<Asked> => {
  const { mpClips = [], mpSections, ...songs } = await storedOf(world, world.open);
  const sections = (mpSections ?? []) as { id: string }[];
  // In the saved order of the sections, with the clips of each in the order of the pool. Clips
  // without a tag are in no part, and a section without clips is dropped, so places here need not
  // be places on the page.
  const parts = sections
    .map(({ id }) => mpClips.filter(({ tag }) => tag === id).map(({ name }) => name))
    .filter((part) => part.length > 0);
  const chosen = [
    { path: songs.songPath, on: songs.song1Enabled },
    { path: songs.song2Path, on: songs.song2Enabled },
  ].filter(({ path }) => path);
  // A switch that was not saved counts as on.
  const placed = chosen.filter(({ on }) => on !== false);
  // With one song switched off, the other is expected alone; with both off, both are expected.
  const played = placed.length > 0 ? placed : chosen;
  return { parts, songs: played.map(({ path }) => basename(path ?? '')) };
};

/**
 * The pool can be seen with lost footage too, but what is asked of it then is to find the footage.
 */
const isAtPool = async (world: World) => !world.open.isLost && (await isPool(world));

const chooseSection = async ({ desk }: World, name: string): Promise<void> => {
  const chip = desk.page.locator('.mp-section').filter({ hasText: name }).getByRole('button');
  // A chip that is pressed already is left alone, so callers need not know which section is
  // chosen.
  if ((await chip.first().getAttribute('aria-pressed')) !== 'true') await chip.first().click();
};

/**
 * `share` is how far across the target the drop falls, 0.5 being its middle. `Move a clip` takes
 * 0.8, so that the clip comes behind the last card and not before it.
 */
const drag = async ({ desk }: World, from: Locator, to: Locator, share = 0.5): Promise<void> => {
  const [start, end] = [await from.boundingBox(), await to.boundingBox()];
  if (!start || !end) throw new Error('Nothing to drag there');
  await desk.page.mouse.move(start.x + start.width / 2, start.y + start.height / 3);
  await desk.page.mouse.down();
  // In steps, so that the page sees the pointer move on its way and not just arrive.
  await desk.page.mouse.move(end.x + end.width * share, end.y + end.height / 3, { steps: 6 });
  await desk.page.mouse.up();
};

const beginFilm = async (world: World): Promise<void> => {
  const { desk, open } = world;
  // A first try may have failed for what was away.
  await showPool(world);
  // `askedNow` reads what is saved, and a change that is not saved yet would be missing from it.
  await desk.page.waitForTimeout(400);
  open.wasInterrupted = false;
  const asked = await askedNow(world);
  await desk.button(/Generate Highlight/).click();
  await desk.until(async () => !(await isPool(world)), 'the beginning of the film');
  // Set just when the pool is gone: with a film asked for, a visible pool means that the film was
  // given up.
  open.asked = asked;
};

const waitForUpload = async (world: World): Promise<void> => {
  const isUp = () => is(world.desk.page.getByText('Upload complete'));
  // Also ends when the film does, as a short upload may be over between two looks.
  await world.desk.until(
    async () => (await isUp()) || !(await isRunning(world)),
    'the end of the upload',
  );
};

/** Answers the row of a film that the service could not make. */
const letFilmFail = async (world: World): Promise<Locator> => {
  const { desk, open } = world;
  // Told before the film begins, so that it meets this job.
  await desk.control('fail', { work: 'jobs' });
  await beginFilm(world);
  await desk.until(() => isFailure(world), 'the failure');
  // This failure was arranged, and is not put before `readFailure`, which would ask what had been
  // cut off.
  open.asked = null;
  await showProjects(world);
  return rowsOf(world, open)
    .filter({ has: desk.button('Try again') })
    .first();
};

const canGenerate = async (world: World) =>
  (await isAtPool(world)) && (await world.desk.button(/Generate Highlight/).isEnabled());

/** Some may be removed, but never all sections. */
const partsNow = async ({ desk }: World): Promise<string[]> => {
  const names = await sectionNames(desk);
  // Sections by other names are taken just when none of these three is left.
  const parts = PARTS.filter((part) => names.includes(part));
  return parts.length > 0 ? parts : names;
};

const oneOf = async (world: World, { of }: Chance): Promise<string> => of(await clipNames(world));

/**
 * A fixed row calls actions by their names, so a name that changes here has to change there.
 * `isPossible` reads the page or the record without changing them; `act` waits until the page
 * shows what it did, and returns a line that tells it.
 */
const actions: Action<Known>[] = [
  {
    name: 'Tag a clip',
    often: 10,
    anytime: true,
    isPossible: isAtPool,
    act: async (world, chance) => {
      const name = await oneOf(world, chance);
      const part = chance.of(await partsNow(world));
      await chooseSection(world, part);
      // Compared for a change rather than a value, so it does not matter whether the press gives
      // the clip a tag or takes one away.
      const tag = () => card(world, name).evaluate((one) => (one as HTMLElement).style.cssText);
      const before = await tag();
      await card(world, name).click();
      await world.desk.until(async () => (await tag()) !== before, `the tag of ${name}`);
      return `${world.open.name}: pressed ${name} for ${part}`;
    },
  },
  {
    name: 'Remove a clip',
    // With more than three before, at least three clips are left to make films of.
    isPossible: async (world) => (await isAtPool(world)) && (await cards(world).count()) > 3,
    act: async (world, chance) => {
      const name = await oneOf(world, chance);
      await card(world, name).hover();
      await world.desk.button(`Remove ${name}`).click();
      await card(world, name).waitFor({ state: 'detached' });
      return `${world.open.name}: removed ${name}`;
    },
  },
  {
    name: 'Add the footage again',
    isPossible: async (world) => (await isAtPool(world)) && (await cards(world).count()) < CLIPS,
    act: async (world) => {
      const { desk, open } = world;
      desk.stage.choose(open.folder);
      await desk.button('Add').click();
      // Exactly six again: a clip that was still there must not come a second time.
      await desk.until(async () => (await cards(world).count()) === CLIPS, 'all clips');
      return `${open.name}: added the folder again`;
    },
  },
  {
    name: 'Move a clip',
    often: 3,
    anytime: true,
    isPossible: isAtPool,
    act: async (world, chance) => {
      const names = await clipNames(world);
      // The last card is left out, since moving it to the end would change nothing and the wait
      // below would prove nothing.
      const from = chance.below(names.length - 1);
      await drag(world, cards(world).nth(from), cards(world).nth(names.length - 1), 0.8);
      await world.desk.until(
        async () => (await clipNames(world)).at(-1) === names[from],
        `${names[from]} at the end`,
      );
      return `${world.open.name}: moved ${names[from]} to the end`;
    },
  },
  {
    name: 'Choose a song',
    isPossible: isAtPool,
    act: async (world, { of }) => {
      const { desk, open } = world;
      const track = of([1, 2]);
      const others: string[] = [];
      // Just songs that this track does not have yet, or the old label would answer the wait below
      // at once.
      for (const name of Object.keys(SONGS))
        if (!(await is(desk.button(`Song ${track}: ${name}`)))) others.push(name);
      const song = of(others);
      // The song lies in both folders under the same name, and a film counts it as the same song
      // from either.
      desk.stage.choose(join(of([open.folder, open.music]), song));
      await desk.page
        .locator('.song-card')
        .nth(track - 1)
        .click();
      await desk.button(`Song ${track}: ${song}`).waitFor();
      return `${open.name}: song ${track} is ${song}`;
    },
  },
  {
    name: 'Take the second song out',
    isPossible: async (world) =>
      (await isAtPool(world)) && (await is(world.desk.button('Remove Song 2'))),
    act: async ({ desk, open }) => {
      await desk.button('Remove Song 2').click();
      await desk.button('Song 2').waitFor();
      return `${open.name}: took the second song out`;
    },
  },
  {
    name: 'Switch a song',
    often: 0.5,
    isPossible: async (world) =>
      (await isAtPool(world)) && (await is(world.desk.button(/timeline: Song 2/))),
    act: async ({ desk, open }) => {
      await desk.button(/timeline: Song 2/).click();
      return `${open.name}: switched the second song`;
    },
  },
  {
    name: 'Lay a song elsewhere',
    // Asks just for a song on the timeline, so lost footage does not hold it back.
    isPossible: async ({ desk }) => is(desk.page.locator('.song-clip')),
    act: async (world) => {
      const { desk, open } = world;
      const block = desk.page.locator('.song-clip').last();
      const before = await block.getAttribute('title');
      const place = await block.boundingBox();
      const head = await desk.page.getByLabel('Playhead position').boundingBox();
      if (!place || !head) throw new Error('No song to drag');
      const [middle, y] = [place.x + place.width / 2, place.y + place.height / 2];
      // The playhead lies above the song, and would be dragged in its place.
      const isUnderHead = Math.abs(head.x + head.width / 2 - middle) < head.width;
      // With a playhead 10 wide, centred 5 beside the middle of the song, the song is taken 20
      // further to the right.
      const x = middle + (isUnderHead ? 2 * head.width : 0);
      await desk.page.mouse.move(x, y);
      await desk.page.mouse.down();
      await desk.page.mouse.move(x + 25, y, { steps: 5 });
      await desk.page.mouse.up();
      await desk.until(
        async () => (await block.getAttribute('title')) !== before,
        'the song to move',
      );
      return `${open.name}: moved the last song to ${await block.getAttribute('title')}`;
    },
  },
  {
    name: 'Order the sections',
    isPossible: isAtPool,
    act: async (world, { below }) => {
      const { desk, open } = world;
      const chips = desk.page.locator('.mp-section');
      const names = () => chips.evaluateAll((all) => all.map((one) => one.textContent));
      const before = await names();
      // Leaves out the last chip, on which the others are dropped, and the one before it, which is
      // there already. Of four chips the first or the second is moved, and is then the last but
      // one.
      const from = below(before.length - 2);
      await drag(world, chips.nth(from), chips.last());
      await desk.until(async () => (await names()).at(-2) === before[from], 'the section to move');
      return `${open.name}: put ${before[from]} before the last section`;
    },
  },
  {
    name: 'Begin a new project',
    often: 0.5,
    isPossible: isAtPool,
    act: async (world) => {
      const { desk, open } = world;
      // Taken before and compared after, so that an empty project in between may leave no trace in
      // this one.
      const before = await look(world);
      await desk.button('New Project').click();
      const keep = desk.button('Save & Close');
      const empty = desk.page.getByText('Drop your footage');
      // The question about saving need not come.
      await desk.until(async () => (await is(keep)) || (await is(empty)), 'an empty project');
      if (await is(keep)) await keep.click();
      await empty.waitFor();
      await openCouple(world, open);
      assert.deepEqual(await look(world), before);
      return `${open.name}: began a new project, and came back`;
    },
  },
  {
    name: 'Generate a film',
    often: 1.5,
    isPossible: canGenerate,
    act: async (world, { below }) => {
      await beginFilm(world);
      // Who leaves next leaves it on its way to the service, or at the service.
      if (below(2) === 0) await waitForUpload(world);
      return `${world.open.name}: began a film of ${JSON.stringify(world.open.asked)}`;
    },
  },
  {
    name: 'Try a film again that failed',
    often: 0.5,
    isPossible: canGenerate,
    act: async (world) => {
      const { desk, open } = world;
      const row = await letFilmFail(world);
      await row.getByRole('button', { name: 'Try again', exact: true }).click();
      await desk.until(() => isRunning(world), 'the next try');
      // Starting from the row does not go through `beginFilm`, and `letFilmFail` cleared what was
      // asked for, so it is noted anew.
      open.asked = await askedNow(world);
      return `${open.name}: a film failed, and was begun again from its row`;
    },
  },
  {
    name: 'Delete the row of a film that failed',
    often: 0.5,
    isPossible: canGenerate,
    act: async (world) => {
      const { desk, open } = world;
      const before = await look(world);
      const row = await letFilmFail(world);
      // Counted while the failed row is still in the list, so that one row fewer tells that it is
      // gone. The project's other rows have the same name and stay.
      const count = await rowsOf(world, open).count();
      await row.getByRole('button', { name: 'More' }).click();
      await desk.page.getByRole('menuitem', { name: 'Delete permanently' }).click();
      await desk.page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
      await desk.until(async () => (await rowsOf(world, open).count()) < count, 'its row to go');
      await openCouple(world, open);
      assert.deepEqual(await look(world), before);
      return `${open.name}: a film failed, and its row was deleted`;
    },
  },
  {
    name: 'Open an earlier film',
    often: 2,
    // `films` holds those that were checked and had a job, so two have to be known before an
    // earlier one can be chosen.
    isPossible: ({ open }) => Object.keys(open.films).length > 1,
    act: async (world, { below }) => {
      const { desk, open } = world;
      await noteShown(world);
      await showProjects(world);
      const made = rowsOf(world, open).filter({ hasText: 'Ready' });
      await made.nth(1).waitFor();
      // The first ready row is passed over: of three, the second or the third is opened.
      const place = 1 + below((await made.count()) - 1);
      await made.nth(place).getByRole('button', { name: 'More' }).click();
      await desk.page.getByRole('menuitem', { name: 'Edit project' }).click();
      // One that is on its way may fail at this moment.
      const isShown = async () => (await isResult(world)) || (await isFailure(world));
      await desk.until(isShown, 'the earlier film');
      // It is not the one that was asked for last.
      if (await isResult(world)) open.asked = null;
      return `${open.name}: opened film ${place + 1} of the list`;
    },
  },
  {
    name: 'Wait for the upload',
    isPossible: isRunning,
    act: async (world) => {
      await waitForUpload(world);
      return `${world.open.name}: waited for the upload`;
    },
  },
  {
    name: 'Wait for the film',
    often: 3,
    isPossible: isRunning,
    act: async (world) => {
      await world.desk.until(async () => !(await isRunning(world)), 'the end of the film');
      return `${world.open.name}: waited for the film`;
    },
  },
  {
    name: 'Cancel the film',
    often: 0.5,
    isPossible: ({ desk }) => is(desk.button('Cancel').or(desk.button('Watch progress'))),
    act: async (world) => {
      const { desk, open } = world;
      // Kept from before the press: another path afterwards means that the film was finished after
      // all.
      const { outputPath } = await storedOf(world, open);
      // It may be finished before it is pressed, or before the service hears of it.
      const press = (name: string) =>
        desk
          .button(name)
          .click({ timeout: 2000 })
          .catch(() => {});
      if (await is(desk.button('Watch progress'))) await press('Watch progress');
      await press('Cancel');
      await desk.until(async () => !(await isRunning(world)), 'the end of the film');
      // After a start an older film comes in its place.
      const isMade = (await storedOf(world, open)).outputPath !== outputPath;
      // A film that was made has still to be checked, and a failure to be read, so what was asked
      // for stays noted for both.
      if (!isMade && !(await isFailure(world))) open.asked = null;
      return `${open.name}: cancelled the film`;
    },
  },
  {
    name: 'Back to the picks',
    often: 2,
    isPossible: async (world) => (await isResult(world)) || (await isFailure(world)),
    act: async (world) => {
      await showPool(world);
      return `${world.open.name}: went back to the picks`;
    },
  },
  {
    name: 'Open another project',
    often: 3,
    act: async (world, { of }) => {
      const { desk } = world;
      const other = of(world.couples.filter((couple) => couple !== world.open));
      // Has to come before the other project is opened, as it reads the page that still shows this
      // one and writes to `world.open`.
      await noteShown(world);
      await openCouple(world, other);
      world.open = other;
      // This project was left with a film under way. Its end or its progress has to show before
      // the pool is compared.
      if (other.asked) await desk.until(() => isTold(world), 'its film to be told');
      // Not compared while its footage is lost, nor when no pool was seen before it was left.
      if (other.shown && !other.isLost) assert.deepEqual(await look(world), other.shown);
      return `Opened ${other.name}`;
    },
  },
  {
    name: 'Rename the footage’s folder',
    isPossible: ({ open }) => !open.isLost,
    act: async (world, { of }) => {
      const { open } = world;
      // "wedding_0 3" becomes "wedding_0" again, which has no number behind a space and stays as
      // it is. The choice is then between this name, if it is free, and one with the next number.
      const first = open.folder.replace(/ \d+$/, '');
      // Back to a name that it had before, too.
      const folder = of([first, `${first} ${++world.renames}`].filter((to) => !existsSync(to)));
      renameSync(open.folder, folder);
      // After the renaming, which still needs the old path that this call replaces.
      loseFootage(world, folder);
      return `${open.name}: the folder is called ${basename(folder)} now`;
    },
  },
  {
    name: 'Find the footage again',
    often: 4,
    isPossible: async (world) => world.open.isLost && (await isPool(world)),
    act: async (world) => {
      const { desk, open } = world;
      await showPool(world);
      await relink(world, desk.page, open);
      await studioHasFootage(world);
      await footageIsFound(world, open);
      return `${open.name}: found the footage again`;
    },
  },
  {
    name: 'Find the footage from Generate',
    often: 4,
    isPossible: async (world) =>
      world.open.isLost &&
      (await isPool(world)) &&
      (await world.desk.button(/Generate Highlight/).isEnabled()),
    act: async (world) => {
      const { desk, open } = world;
      await showPool(world);
      // A first try may have found it.
      if (!(await hasFootage(world, open))) {
        // With lost footage, no film is expected of this press but a message that offers to
        // relink; so `asked` is not set.
        await desk.button(/Generate Highlight/).click();
        desk.stage.choose(open.folder);
        await desk.page.locator('.toast').getByRole('button', { name: 'Relink…' }).click();
      }
      await footageIsFound(world, open);
      return `${open.name}: found the footage again when a film was to be made`;
    },
  },
  {
    name: 'Make the film in HD',
    often: 4,
    isPossible: async (world) => (await isResult(world)) && (await is(hdButton(world))),
    act: async (world) => {
      const { desk, open } = world;
      const relink = desk.button('Relink…');
      const end = desk.page.getByText('HD ready');
      // One that was made before needs no footage.
      await askForHd(world, open.isLost ? relink.or(end) : end);
      if (await is(relink)) {
        desk.stage.choose(open.folder);
        await relink.click();
        await footageIsFound(world, open);
        await askForHd(world, end);
      }
      return `${open.name}: made the film in HD`;
    },
  },
  {
    name: 'Deliver a film',
    often: 0.5,
    isPossible: ({ desk }) => filmsIn(desk).length > 0,
    act: async ({ desk }, { of }) => {
      const film = of(filmsIn(desk));
      const delivered = join(desk.stage.folder, 'Delivered');
      mkdirSync(delivered, { recursive: true });
      // The time in front keeps films of the same name apart. The project still names the old
      // place, where the film is no longer found.
      renameSync(join(desk.downloads, film), join(delivered, `${Date.now()} ${basename(film)}`));
      return `Moved ${film} out of Downloads`;
    },
  },
  ...sectionAndSongActions({ isAtPool, cards, chooseSection }),
  ...nextCardActions({ loseFootage, footageIsFound, isResult }),
  ...studioActions({ isResult, footageIsFound, relink, songName }),
  ...aloneStudioActions({
    isResult,
    songName,
    storedOf,
    hasFootage,
    openCouple,
    filmsOfWedding,
    noteShown,
    noteCutOff,
  }),
];

/**
 * Where `after` is given, it names the steps or events that the check belongs to.
 */
const promises: UserPromise<Known>[] = [
  neverSeen,
  {
    promise: 'What is cut off says so',
    after: ['The drive is unplugged', 'The service is away'],
    // Notes rather than checks: from here on `readFailure` excuses a failure, as long as the page
    // gives its reason.
    check: async (world) => noteCutOff(world),
  },
  {
    promise: 'A film that fails says why',
    check: async (world) => {
      if (await isFailure(world)) await readFailure(world);
    },
  },
  {
    promise: 'What is there again is not called away',
    after: ['All is there again'],
    // Waits for the offer to go, as the app may need a moment to notice. Footage under a new name
    // is left out, since there the offer is right.
    check: async (world) => {
      const { desk } = world;
      const isCalledAway = () => is(desk.button('Relink…'));
      if (await isAtPool(world)) await desk.until(async () => !(await isCalledAway()), 'its clips');
    },
  },
  {
    promise: 'A film holds what was asked for',
    after: ['Wait for the film'],
    check: async (world) => {
      if (await isResult(world)) await checkFilm(world);
    },
  },
];

/** Older versions had one edit for all films of a project: newer films have nothing to do with it. */
const keepOldEdit = ({ stage }: Desk, { id, folder }: Couple): void => {
  const clip = { file: join(folder, 'C6.mp4'), name: 'C6.mp4', in: 0, dur: 2, srcDur: 5, speed: 1 };
  const edit = { clips: [{ id: 'c1', section: null, stabilize: false, ...clip }], audio: [] };
  // Writing a file makes no folder for it, so the folder of saved projects has to be there before
  // this is called.
  const path = join(stage.userData, 'saved_projects', `${id}.studio.json`);
  writeFileSync(path, JSON.stringify({ ...edit, volume: 1, v: 1 }));
};

const begin = async (desk: Desk): Promise<Known> => {
  // Wedding 1 begins at clip 6 and song 2, so neither colours nor tones are shared between the
  // weddings.
  const couples = PROJECTS.map(
    ({ name, wedding }, index): Couple => ({
      ...{ id: `proj_${index}`, name, folder: join(desk.drive, `wedding_${wedding}`) },
      music: join(desk.drive, 'Music', `${wedding}`),
      ...{ firstClip: wedding * CLIPS, firstSong: wedding * 2, asked: null, wasInterrupted: false },
      ...{ films: {}, edits: {}, isLost: false },
    }),
  );
  for (const couple of couples) {
    const { id, name, folder, music } = couple;
    // The third project finds the folder that the first one made, and uses the same files.
    if (!existsSync(folder)) {
      await makeFootage(folder, couple);
      for (const song of Object.keys(SONGS)) cpSync(join(folder, song), join(music, song));
    }
    // The tags go round: C1 and C4 are for the preparation, C2 and C5 for the ceremony, C3 and C6
    // for the party.
    const mpClips = Array.from({ length: CLIPS }, (_, index) => ({
      ...{ id: index + 1, name: `C${index + 1}.mp4`, path: join(folder, `C${index + 1}.mp4`) },
      ...{ duration: CLIP_SECONDS, tag: ['preparation', 'ceremony', 'party'][index % 3] },
    }));
    // The first song is laid at its full length, and no second one is chosen yet.
    const length = SONGS['First dance.wav'];
    const project = {
      ...{ name, mpClips, songPath: join(folder, 'First dance.wav') },
      ...{ song1Duration: length, songTrimEnd: length },
    };
    // The function runs in the page and sees nothing of this scope, so both values are handed over
    // as its argument.
    await desk.page.evaluate(([id, project]) => window.desktopBridge?.saveProject(id, project), [
      id,
      project,
    ] as const);
  }
  for (const couple of couples) keepOldEdit(desk, couple);
  // The projects were saved past the page's own controls, so it is loaded anew before one is
  // looked for in its list.
  await desk.page.reload();
  // Just for opening the first project, which changes nothing in it; what is known is returned
  // without the desk.
  const world: World = { desk, couples, open: couples[0] as Couple, renames: 0 };
  await openCouple(world, world.open);
  return { couples, open: world.open, renames: 0 };
};

export const mediaPool: Player<Known> = {
  ...{ product: 'media-pool', begin, actions, promises },
  // The cards of the pool are read, so the Studio has to be left first.
  look: async (world) => {
    await leaveStudio(world);
    return look(world);
  },
  // The interruption is noted before the project opens, so that a failure it shows then is
  // excused.
  goOn: async (world) => {
    forgetClosedStudio(world);
    noteCutOff(world);
    await openCouple(world, world.open);
  },
  // Goes by the page of the open project, and says nothing of films that other projects have under
  // way.
  busy: async (world) => ((await isRunning(world)) ? 'a film is made' : null),
};
