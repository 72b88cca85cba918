/*
 * Drives a second window in which a couple's film is edited, and checks that it shows, keeps and
 * exports the right one. The window of a desk is held in a weak map, which openStudio fills and
 * from which the other functions get the page. Whose film it is gets read from the page's address
 * whenever it is needed. After an edit the look of the timeline is kept with the couple, and the
 * next opening must show the same. Exports are compared with that timeline, with the film's songs
 * and with the files on disk.
 */
import { strict as assert } from 'node:assert';
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Browser, Page } from 'playwright-core';
import type { StudioPayload } from '../../common/bridge/studio.ts';
import { readColourShots } from '../../scripts/sample/colour-clips.ts';
import { devtoolsAddress, drivePage } from '../app/harness.ts';
import type { Desk } from './desk.ts';
import type { Action } from './engine.ts';
import { readMarks } from './marked-songs.ts';
import type { Couple, Known, World } from './media-pool.ts';

/** What is done in the Studio, beside whatever the main window shows. */

const windows = new WeakMap<Desk, { browser: Browser; page: Page }>();

/**
 * A closed window counts as none, even while its entry is still in the map.
 */
export const studioOf = ({ desk }: World): Page | null => {
  const page = windows.get(desk)?.page;
  return page && !page.isClosed() ? page : null;
};

/**
 * For steps that cannot go on without the window: it throws where studioOf answers null.
 */
export const opened = (world: World): Page => {
  const page = studioOf(world);
  if (!page) throw new Error('The Studio is not open');
  return page;
};

/**
 * The part of the address after the # is JSON, encoded for a URL. Its projectId finds the couple,
 * and its jobId is the key under which the couple's films and edits are kept.
 */
export const filmOf = ({ couples }: World, page: Page): { couple: Couple; film: string } => {
  const payload: StudioPayload = JSON.parse(decodeURIComponent(new URL(page.url()).hash.slice(1)));
  const couple = couples.find(({ id }) => id === payload.projectId);
  if (!couple) throw new Error(`Nobody’s film: ${page.url()}`);
  return { couple, film: payload.jobId ?? '' };
};

/** Without it nothing leaves the Studio. */
export const hasItsFootage = (world: World): boolean => {
  // The window is looked for first, since whose film it is can be read from an open page only.
  const page = studioOf(world);
  return page !== null && !filmOf(world, page).couple.isLost;
};

/** The footage of its film was found in the main window: it follows. */
export const studioHasFootage = async (world: World): Promise<void> => {
  const page = studioOf(world);
  // Couples are told apart by their folder here: when the Studio shows another one's film, there
  // is nothing to wait for.
  if (!page || filmOf(world, page).couple.folder !== world.open.folder) return;
  await page.getByText('Connect the drive with the original files.').waitFor({ state: 'detached' });
};

const clipsOf = (page: Page) => page.locator('.studio-clip');

/** The clips in their order, each with its part of the film's length. */
const look = async (page: Page): Promise<string[]> => {
  // Reads what is there at this moment and does not wait, so callers first see to it that the
  // clips are shown.
  const clips = await clipsOf(page).evaluateAll((all) =>
    all.map((one) => ({
      name: one.getAttribute('title') ?? '',
      width: Number.parseFloat((one as HTMLElement).style.width),
    })),
  );
  // Widths are told as percentages of their sum, so that the zoom of the timeline makes no
  // difference: 20 and 60 become 25 and 75, and so do 40 and 120.
  const length = clips.reduce((sum, { width }) => sum + width, 0);
  return clips.map(({ name, width }) => `${name} ${Math.round((width / length) * 100)}`);
};

/** Leaves it as its user left it. */
const remember = async (world: World): Promise<string[]> => {
  const page = opened(world);
  // What is kept must be what the Studio has saved, or the next opening would be compared with a
  // state that was still on its way.
  await page.locator('.studio-saved', { hasText: 'Saved' }).waitFor();
  const { couple, film } = filmOf(world, page);
  couple.edits[film] = await look(page);
  return couple.edits[film];
};

/** Its window is gone, by itself or with its application. */
export const forgetClosedStudio = (world: World): void => {
  // An open window is left alone, so this may be called at any time.
  if (studioOf(world)) return;
  const studio = windows.get(world.desk);
  windows.delete(world.desk);
  // The connection is given up without waiting. Its other end may be gone already, so a failure to
  // close it means nothing.
  void studio?.browser.close().catch(() => {});
};

/** Who quits closes it too: Tovix ends with its last window. */
export const leaveStudio = async (world: World): Promise<void> => {
  const page = studioOf(world);
  if (!page) return;
  const close = page.getByRole('button', { name: 'Close', exact: true });
  // The window may be gone before the press has ended.
  await close.click().catch(() => {});
  // As a failed press is ignored above, this wait is what decides whether the window has closed.
  await world.desk.until(() => page.isClosed(), 'the end of the Studio');
  forgetClosedStudio(world);
};

/** Cut in two, a clip is still one picture after the other. */
const apart = (list: (string | undefined)[]) => list.filter((name, at) => name !== list[at - 1]);

/**
 * Takes the name before the first space, without the percentage: “C3.mp4 12”, “C3.mp4 13” and
 * “C5.mp4 75” become C3.mp4 and C5.mp4.
 */
const namesIn = (clips: string[]) => apart(clips.map((clip) => clip.split(' ')[0]));

/**
 * What the Studio's actions need from the main window's side.
 */
export interface Ways {
  isResult: (world: World) => Promise<boolean>;
  /** With one film of a wedding all have found their footage. */
  footageIsFound: (world: World, couple: Couple) => Promise<void>;
  /** Presses "Relink…", unless it was pressed before: songs may come later than the clips. */
  relink: (world: World, page: Page, couple: Couple) => Promise<void>;
  /**
   * Turns a mark that is heard in a film into the name of the couple's song.
   */
  songName: (couple: Couple, mark: number) => string;
}

/**
 * Makes an action of one change to the timeline. The change answers what it did; the action then
 * waits until that is saved and keeps the new look as the one to expect. Whether the timeline
 * changed at all is not checked, so an undo with nothing to undo passes too.
 */
const edit = (
  name: string,
  often: number,
  change: (page: Page, chance: { below: (count: number) => number }) => Promise<string>,
): Action<Known> => ({
  name,
  often,
  anytime: true,
  // With two clips at least, one is left after a removal, and there is another to move a clip
  // behind.
  isPossible: async (world) => {
    const page = studioOf(world);
    return page !== null && (await clipsOf(page).count()) > 1;
  },
  act: async (world, chance) => {
    const page = opened(world);
    const told = await change(page, chance);
    return `Studio: ${told}: ${(await remember(world)).join(', ')}`;
  },
});

/**
 * Answers the clip's title, read before the key is pressed.
 */
const choose = async (page: Page, at: number): Promise<string> => {
  const clip = clipsOf(page).nth(at);
  const name = (await clip.getAttribute('title')) ?? '';
  // Very short ones lie under their neighbours until the timeline is zoomed.
  await clip.press('Enter');
  return name;
};

/** Answers whether the film was made; else why not is on screen. */
const exportFilm = async (
  world: World,
  film: string,
  as: string | RegExp = 'Export film · 720p',
): Promise<boolean> => {
  const { desk } = world;
  const page = opened(world);
  // The path is handed over before the menu is used, so that it is ready when the export asks
  // where to save.
  desk.stage.choose(film);
  await page.getByRole('button', { name: 'Export', exact: true }).click();
  await page.getByRole('menuitem', { name: as }).click();
  const refusal = page
    .locator('.toast')
    .getByText(/Source media is unavailable|Cannot read original media/);
  // Either outcome ends the wait, so a refused export is answered at once.
  await desk.until(async () => existsSync(film) || (await refusal.isVisible()), 'the film');
  return existsSync(film);
};

/** Presses "Edit in Studio", and looks whether the film is the one on screen. */
export const openStudio = async (world: World): Promise<string> => {
  const { desk } = world;
  await desk.button('Edit in Studio').click();
  const address = devtoolsAddress(desk.stage.userData) ?? '';
  const studio = await drivePage(address, ({ url }) => url.includes('/studio.html'));
  // Kept before anything is checked, so that the window can still be found and closed when a check
  // fails.
  windows.set(desk, studio);
  const { page } = studio;
  // The look is read without waiting, so both the saved state and the first clip must be there
  // before it.
  await page.locator('.studio-saved', { hasText: 'Saved' }).waitFor();
  await clipsOf(page).first().waitFor();
  const { couple, film } = filmOf(world, page);
  // The very same object is meant, not one with equal content.
  assert.equal(couple, world.open, 'Another couple’s film');
  // There are two cases. A film that was seen here before must look exactly as it was left. One
  // that was made but not yet opened is compared with the shots and songs it was made of.
  const known = couple.edits[film];
  if (known) assert.deepEqual(await look(page), known, 'The film is not as it was left');
  const made = couple.films[film];
  if (made && !known) {
    const shots = apart(made.shots);
    // Only as many clips as the film has shots are compared: further ones at the end of the
    // timeline are let through.
    const shown = namesIn(await look(page)).slice(0, shots.length);
    assert.deepEqual(shown, shots, 'Another film than the one on screen');
    const songs = await page.locator('.studio-song').allInnerTexts();
    // One song may be both.
    const chosen = [...new Set(songs)].sort();
    // The names are compared in order, so the film's own list has to be sorted and without doubles
    // as well.
    assert.deepEqual(chosen, made.songs, 'Other songs than those of the film');
  }
  // Opening counts as a visit too: what is shown now is expected the next time.
  return `Studio: opened ${couple.name}: ${(await remember(world)).join(', ')}`;
};

/** A song that fades in, under a film that fades out, is heard a second later than in another. */
const HEARD_AFTER_FRAMES = 100;

/** The film holds what its timeline shows, over its own songs. */
export const exportAndLook = async (
  world: World,
  { songName }: Pick<Ways, 'songName'>,
): Promise<string> => {
  const { desk } = world;
  const page = opened(world);
  // The time makes the name a new one, since an older file of that name would pass for the export.
  const film = join(desk.stage.folder, `Studio ${Date.now()}.mp4`);
  assert.ok(await exportFilm(world, film), await page.innerText('body'));
  // The file may be there before it is complete, so it is read after the Studio has said that it
  // is done.
  await page.getByText('Film exported').waitFor();
  const { couple, film: jobId } = filmOf(world, page);
  const [shots, marks] = await Promise.all([readColourShots(film), readMarks(film)]);
  // Clips are numbered through all couples, but named from 1 within each: clip 14 of a couple
  // whose first is 12 is C3.mp4.
  const names = shots.map(({ clip }) => `C${clip - couple.firstClip + 1}.mp4`);
  assert.deepEqual(
    apart(names),
    namesIn(await look(page)),
    'The film is not what its timeline shows',
  );
  const songs = couple.films[jobId]?.songs;
  const heard = marks.map((mark) => songName(couple, mark));
  // Songs are compared if those of the film are known. All that is heard must belong to it, but
  // not all of its songs have to be heard.
  assert(!songs || heard.every((song) => songs.includes(song)), `Other songs: ${heard}`);
  // The end of the last shot, in frames, is the film's length. One of 100 frames or fewer may be
  // silent.
  const isLong = (shots.at(-1)?.to ?? 0) > HEARD_AFTER_FRAMES;
  assert(!isLong || heard.length > 0, 'The film is silent');
  return `Studio: exported ${names.join(' ')}`;
};

export const studioActions = (ways: Ways): Action<Known>[] => [
  {
    name: 'Open the Studio',
    often: 6,
    isPossible: async (world) => (await ways.isResult(world)) && !studioOf(world),
    act: openStudio,
  },
  edit('Order the film', 2, async (page, { below }) => {
    const count = await clipsOf(page).count();
    // The last clip is where the drag ends, so it is not drawn itself: of four clips one of the
    // first three is moved.
    const at = below(count - 1);
    const [from, to] = [clipsOf(page).nth(at), clipsOf(page).last()];
    const name = await from.getAttribute('title');
    // Both places are taken before the mouse is pressed, as clips may shift during the drag.
    const [start, end] = [await from.boundingBox(), await to.boundingBox()];
    if (!start || !end) throw new Error('Nothing to drag there');
    await page.mouse.move(start.x + start.width / 2, start.y + start.height / 2);
    await page.mouse.down();
    // The drop lies at four fifths of the last clip, well past its middle, to come after it and
    // not before it.
    await page.mouse.move(end.x + end.width * 0.8, end.y + end.height / 2, { steps: 6 });
    await page.mouse.up();
    return `moved ${name} to the end`;
  }),
  edit('Trim a shot', 2, async (page, { below }) => {
    const at = below(await clipsOf(page).count());
    const name = await choose(page, at);
    // The last handle within the clip is the one at its end. It is looked up after the clip was
    // chosen.
    const edge = await clipsOf(page).nth(at).locator('i').last().boundingBox();
    if (!edge) throw new Error('No edge to trim');
    await page.mouse.move(edge.x + edge.width / 2, edge.y + edge.height / 2);
    await page.mouse.down();
    // Moving to the left of the edge takes something from the end of the shot.
    await page.mouse.move(edge.x - 12, edge.y + edge.height / 2, { steps: 4 });
    await page.mouse.up();
    return `trimmed ${name}`;
  }),
  edit('Split a shot', 1, async (page, { below }) => {
    const name = await choose(page, below(await clipsOf(page).count()));
    // The steps come between choosing the shot and the cut, so that the cut is not asked for right
    // where choosing it has led.
    for (let step = 0; step < 14; step++) await page.keyboard.press('ArrowRight');
    await page.keyboard.press('s');
    return `split ${name}`;
  }),
  edit('Change a shot’s speed', 1, async (page, { below }) => {
    const name = await choose(page, below(await clipsOf(page).count()));
    await page.getByRole('button', { name: 'Slow motion' }).click();
    return `slow motion for ${name}`;
  }),
  edit('Replace a shot', 1, async (page, { below }) => {
    const name = await choose(page, below(await clipsOf(page).count()));
    await page.getByRole('button', { name: 'Replace shot' }).click();
    const other = page.getByRole('button', { name: /^Swap in/ });
    const chosen = other.nth(below(await other.count()));
    // Read before the press, after which the button may be gone or stand for another shot.
    const label = await chosen.getAttribute('aria-label');
    await chosen.locator('..').hover();
    await chosen.click();
    return `${label} for ${name}`;
  }),
  edit('Add a shot', 0.5, async (page, { below }) => {
    const add = page.getByRole('button', { name: /to the end of the film$/ });
    const chosen = add.nth(below(await add.count()));
    const label = await chosen.getAttribute('aria-label');
    await chosen.locator('..').hover();
    await chosen.click();
    return label ?? '';
  }),
  edit('Stabilize a shot', 0.5, async (page, { below }) => {
    const name = await choose(page, below(await clipsOf(page).count()));
    // Each press turns the switch over, so a shot that was stabilized before loses it again.
    await page.getByRole('switch', { name: 'Stabilize shot' }).click();
    return `stabilized ${name}, or left it as it was`;
  }),
  edit('Remove a shot', 1, async (page, { below }) => {
    const name = await choose(page, below(await clipsOf(page).count()));
    await page.keyboard.press('Delete');
    return `removed ${name}`;
  }),
  edit('Undo in the Studio', 2, async (page) => {
    await page.keyboard.press('Control+z');
    return 'took a step back';
  }),
  edit('Redo in the Studio', 1, async (page) => {
    await page.keyboard.press('Control+Shift+z');
    return 'did a step again';
  }),
  {
    name: 'Find the footage in the Studio',
    often: 4,
    isPossible: (world) => {
      const page = studioOf(world);
      return page !== null && filmOf(world, page).couple.isLost;
    },
    act: async (world) => {
      const page = opened(world);
      const { couple } = filmOf(world, page);
      // The files are found first. Only then is the couple told to have its footage, on which the
      // later actions depend.
      await ways.relink(world, page, couple);
      await ways.footageIsFound(world, couple);
      return `Studio: found the footage of ${couple.name}`;
    },
  },
  {
    name: 'Export from the Studio without the footage',
    often: 4,
    // Without a window hasItsFootage answers false as well, so the window has to be asked for
    // separately.
    isPossible: (world) => studioOf(world) !== null && !hasItsFootage(world),
    act: async (world, { of }) => {
      const film = join(world.desk.stage.folder, `Studio ${Date.now()}`);
      // The menu entry and the file ending are drawn as a pair, since the file is looked for under
      // exactly that ending.
      const [as, ending] = of([
        ['Export film · 720p', 'mp4'],
        [/Save timeline XML/, 'xml'],
        [/Save timeline FCPXML/, 'fcpxml'],
      ] as const);
      const isMade = await exportFilm(world, `${film}.${ending}`, as);
      assert.ok(!isMade, `${ending} was made of other files`);
      return `Studio: no ${ending} was exported without the footage`;
    },
  },
  {
    name: 'Export from the Studio',
    often: 3,
    isPossible: hasItsFootage,
    act: (world) => exportAndLook(world, ways),
  },
  {
    name: 'Save a timeline',
    often: 3,
    isPossible: hasItsFootage,
    act: async (world) => {
      const { desk } = world;
      const page = opened(world);
      const path = join(desk.stage.folder, `Film ${Date.now()}.xml`);
      desk.stage.choose(path);
      await page.getByRole('button', { name: 'Export', exact: true }).click();
      await page.getByRole('menuitem', { name: /Save timeline XML/ }).click();
      await desk.until(() => existsSync(path), 'the timeline');
      await page.getByText('Timeline XML saved').waitFor();
      const files = [...readFileSync(path, 'utf8').matchAll(/<pathurl>([^<]+)<\/pathurl>/g)].map(
        ([, url = '']) => fileURLToPath(url.replace('file://localhost', 'file://')),
      );
      // Without this a timeline that names nothing would pass, as the loop below would have
      // nothing to check.
      assert.ok(files.length > 0, 'The timeline names no files');
      const { couple } = filmOf(world, page);
      // Another couple's may lie where they were.
      const isOwn = (file: string) => [couple.folder, couple.music].includes(dirname(file));
      for (const file of files)
        assert.ok(existsSync(file) && isOwn(file), `The timeline names ${file}`);
      // A file used by several clips is counted once.
      return `Studio: saved a timeline of ${new Set(files).size} files`;
    },
  },
  {
    name: 'Close the Studio',
    often: 1,
    isPossible: (world) => studioOf(world) !== null,
    act: async (world) => {
      await leaveStudio(world);
      return 'Studio: closed it';
    },
  },
];
