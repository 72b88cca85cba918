/*
 * Plays an editor who works on the films of two couples, made from clips of plain colour. begin
 * stores both films, makes a first round of each and notes what its board showed; after that the
 * actions work on world.open, and look reads the board as clip names by section. Two things are
 * carried from action to action: which film is open, and what each board showed last, which is
 * compared when its film is opened again. The promise reads the colours of the finished movie and
 * holds them against the board.
 */
import { strict as assert } from 'node:assert';
import { readdirSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Locator } from 'playwright-core';
import type { StoredFlow } from '../../common/films/flow.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { beatTimes, makeSong } from '../../scripts/sample/song.ts';
import type {} from '../../ui/projects/storage/tovix-project-storage.ts';
import { scanOf } from '../support/film.ts';
import { savedFilm } from '../support/open-film.ts';
import type { Desk } from './desk.ts';
import type { Action, Chance, Player, UserPromise, World as WorldOf } from './engine.ts';
import { fillFolder } from './footage.ts';

/**
 * Both films have this many clips, so the first takes colours 0 to 7 and the second 8 to 15.
 */
const CLIPS = 8;
const CLIP_SECONDS = 4;
const SONG = { bpm: 120, seconds: 12 };
const PARTS = ['outdoor', 'party'];

/** A couple's film. Cameras begin their names anew: each couple's clips are called the same. */
interface Film {
  id: string;
  couple: string;
  /** Among all colours. */
  firstClip: number;
  /** What its board showed last. */
  shown?: Shown;
}

interface Shown {
  /** The clips of each section. */
  shots: Record<string, string[]>;
}

interface Known {
  films: Film[];
  open: Film;
}
type World = WorldOf<Known>;

/**
 * Fills the couple's folder on the drive, then writes the record that the program would hold of
 * it: tagged files, the song with its beats, and the sections.
 */
const makeFilm = async (desk: Desk, { id, firstClip }: Film): Promise<StoredFlow> => {
  const folder = join(desk.drive, id);
  await fillFolder(folder, { CLIPS, CLIP_SECONDS, SONG, firstClip }, async (into) => {
    await makeSong(into, 'First dance.wav', SONG);
    const clips = await makeColourClips(into, CLIPS, { seconds: CLIP_SECONDS, after: firstClip });
    // Both folders get C1.mp4 to C8.mp4, so a name alone does not tell whose clip it is; the
    // colour does.
    for (const [index, clip] of clips.entries()) renameSync(clip, join(into, `C${index + 1}.mp4`));
  });
  // The tags split the clips evenly: index × 2 / 8, rounded down, is 0 for the first four, which
  // become outdoor, and 1 for the last four, which become party.
  const files = readdirSync(folder)
    .filter((name) => name.endsWith('.mp4'))
    .map((name, index) => ({
      ...{ path: join(folder, name), name, duration: CLIP_SECONDS, tagTouched: true },
      tag: PARTS[Math.floor((index * PARTS.length) / CLIPS)],
    }));
  const song = join(folder, 'First dance.wav');
  const beats = beatTimes(SONG);
  // Four beats to a bar: at 120 beats a minute that is one downbeat every two seconds.
  const downbeats = beats.filter((_beat, index) => index % 4 === 0);
  // Twelve seconds for two parts make six each: outdoor runs from 0 to 6, party from 6 to 12,
  // without a gap.
  const length = SONG.seconds / PARTS.length;
  return {
    ...{ projectId: id, stepIndex: 3, stepOrderVersion: 1, weddingDate: '2026-06-20' },
    songs: [{ path: song, name: 'First dance', duration: SONG.seconds, trimEnd: SONG.seconds }],
    songAnalyses: { [song]: { bpm: SONG.bpm, beats, downbeats, segments: [] } },
    sections: PARTS.map((part, place) => ({
      ...{ id: part, label: part, start: place * length, end: (place + 1) * length },
    })),
    dupScan: scanOf(files),
    files,
  };
};

const isOnBoard = ({ desk }: World) => desk.button('GENERATE').isVisible();
const tiles = ({ desk }: World) => desk.page.locator('.vel-clustergrid > .vel-boardtile');
const nameOf = (tile: Locator) => tile.getAttribute('title');

/**
 * Waits until the saved film carries the new id. Without that, whoever reads it next could still
 * get the film that was open before.
 */
const openFilm = async ({ desk }: World, { id, couple }: Film): Promise<void> => {
  await desk.button('Projects').click();
  await desk.page.getByTitle(couple, { exact: true }).click();
  await desk.until(async () => (await savedFilm(desk.page)).projectId === id, `the film ${id}`);
};

/** Its newest round, once the one that is made is there. */
const newestRound = ({ desk }: World) =>
  desk.until(async () => {
    // While GENERATE is disabled this answers null and the wait goes on, so the last draft is not
    // taken for the newest while another is being made.
    const { drafts } = await savedFilm(desk.page);
    return (await desk.button('GENERATE').isEnabled()) ? drafts?.at(-1) : null;
  }, 'the round');

/**
 * Goes from the middle of one tile to the middle of the other, in four steps, so that the page
 * sees movement between press and release. A tile that is not visible has no box, and nothing is
 * dragged.
 */
const drag = async ({ desk }: World, from: Locator, to: Locator): Promise<void> => {
  const [start, end] = [await from.boundingBox(), await to.boundingBox()];
  if (!start || !end) throw new Error('Nothing to drag there');
  await desk.page.mouse.move(start.x + start.width / 2, start.y + start.height / 2);
  await desk.page.mouse.down();
  await desk.page.mouse.move(end.x + end.width / 2, end.y + end.height / 2, { steps: 4 });
  await desk.page.mouse.up();
};

/**
 * Waits for the round first, since a board that is read earlier could still change. Where no tiles
 * are there, ALL brings them. The answer maps each section's id to the titles of its tiles, in the
 * order of the page.
 */
const look = async (world: World): Promise<Shown> => {
  await newestRound(world);
  if ((await tiles(world).count()) === 0) await world.desk.button('ALL').click();
  await tiles(world).first().waitFor();
  const sections = world.desk.page.locator('[data-section-id]');
  const shots = await sections.evaluateAll((all) =>
    all.map((section) => [
      section.getAttribute('data-section-id'),
      [...section.querySelectorAll('.vel-clustergrid > .vel-boardtile')].map((tile) =>
        tile.getAttribute('title'),
      ),
    ]),
  );
  return { shots: Object.fromEntries(shots) };
};

/**
 * Two different places below count, which must be at least 2. The step from the first is 1 to
 * count - 1, so it never gets back to it: of 5, with first 3 and then 2, the second is (3 + 1 + 2)
 * % 5 = 1.
 */
const twoOf = (count: number, { below }: Chance): [number, number] => {
  const first = below(count);
  return [first, (first + 1 + below(count - 1)) % count];
};

const actions: Action<Known>[] = [
  {
    name: 'Swap two shots',
    often: 3,
    isPossible: async (world) => (await isOnBoard(world)) && (await tiles(world).count()) > 1,
    act: async (world, chance) => {
      const [from, to] = twoOf(await tiles(world).count(), chance).map((at) =>
        tiles(world).nth(at),
      );
      if (!from || !to) throw new Error('Too few shots');
      // The locators stand for places, not for tiles. Names are read before the drag, and the same
      // locators must give them the other way round after it.
      const names = [await nameOf(from), await nameOf(to)];
      await drag(world, from, to);
      await world.desk.until(
        async () => (await nameOf(from)) === names[1] && (await nameOf(to)) === names[0],
        `${names.join(' and ')} to change places`,
      );
      return `${world.open.couple}: swapped ${names.join(' and ')}`;
    },
  },
  {
    name: 'Take a step back',
    isPossible: isOnBoard,
    act: async ({ desk, open }) => {
      await desk.page.keyboard.press('Control+z');
      return `${open.couple}: took a step back`;
    },
  },
  {
    name: 'Generate a film',
    often: 2,
    isPossible: isOnBoard,
    act: async (world) => {
      // Counted before the press, so that exactly one more is waited for.
      const { drafts = [] } = await savedFilm(world.desk.page);
      await world.desk.button('GENERATE').click();
      await world.desk.until(
        async () => (await savedFilm(world.desk.page)).drafts?.length === drafts.length + 1,
        'the next round',
      );
      return `${world.open.couple}: made round ${drafts.length + 1}`;
    },
  },
  {
    name: 'Open the other couple’s film',
    often: 2,
    act: async (world, { of }) => {
      // Noted before leaving, as the next visit to this film is compared with it.
      world.open.shown = await look(world);
      // Compared by identity: world.open has to be one of the objects in world.films, not a copy.
      const next = of(world.films.filter((film) => film !== world.open));
      await openFilm(world, next);
      world.open = next;
      if (next.shown) assert.deepEqual(await look(world), next.shown);
      return `Opened ${next.couple}`;
    },
  },
];

const promises: UserPromise<Known>[] = [
  {
    promise: 'A film holds what its board shows',
    after: ['Generate a film'],
    check: async (world) => {
      const { moviePath = '' } = await newestRound(world);
      const { firstClip } = world.open;
      // Turns a colour back into a name: colour 10 in the film that begins at 8 is C3.mp4. A
      // colour of the other couple falls outside C1 to C8 and cannot match the board.
      const film = (await readColourShots(moviePath)).map(
        ({ clip }) => `C${clip - firstClip + 1}.mp4`,
      );
      const shown = Object.values((await look(world)).shots).flat();
      // After its last shot a film fades out.
      assert.deepEqual(film.slice(0, shown.length), shown, basename(moviePath));
    },
  },
];

const begin = async (desk: Desk): Promise<Known> => {
  const films = ['Ana & Tom', 'Lia & Noa'].map(
    (couple, index): Film => ({ id: `proj_${index}`, couple, firstClip: index * CLIPS }),
  );
  const records = await Promise.all(films.map((film) => makeFilm(desk, film)));
  // Both films are saved in one call, before either is opened.
  await desk.page.evaluate(
    (projects) => window.tovixProjectStorage.saveProjects(projects),
    films.map(({ id, couple }, index) => ({
      ...{ id, name: couple, renamed: true, flow: records[index] ?? {} },
    })),
  );
  const world: World = { desk, films, open: films[0] as Film };
  // Each film gets its first round here, and look waits for that round before the next film is
  // opened. The last one stays open, so the work starts with the second couple.
  for (const film of films) {
    await openFilm(world, film);
    await desk.button('Generate').click();
    film.shown = await look(world);
    world.open = film;
  }
  return { films, open: world.open };
};

export const highlights: Player<Known> = {
  ...{ product: 'highlights', begin, look, actions, promises },
  // After a restart or a reload the program need not show the film, so it is opened by way of the
  // projects again.
  goOn: (world) => openFilm(world, world.open),
  // A board without a visible GENERATE counts as busy; null says that the player is free.
  busy: async (world) => ((await isOnBoard(world)) ? null : 'a film is made'),
};
