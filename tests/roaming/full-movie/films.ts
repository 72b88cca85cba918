/*
 * Exports films as a user would, through the page, and then reads the colours and the sound back
 * from the file to see which chapters it holds. A chapter goes by the number of its first clip,
 * and the expected numbers of a whole film are noted before its export begins, because the movie
 * may change meanwhile. The actions at the end build on these helpers and share the World: its
 * counters give unused names, and its list of exports names the films that are still awaited. Old
 * films are moved away by `deliver`, which passes over the awaited ones.
 */
import { strict as assert } from 'node:assert';
import { existsSync, mkdirSync, readFileSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import { runFFmpeg } from '../../../backend/tools/run-ffmpeg.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import { type ColourShot, readColourShots } from '../../../scripts/sample/colour-clips.ts';
import { readHeard, readTimes } from '../../../scripts/sample/told-times.ts';
import { EDITORS, filmsIn, knowsWhereTo, timelinesIn } from '../desk.ts';
import { type Action, expectMadeRight } from '../engine.ts';
import type { Known, Movie, World } from './movies.ts';
import {
  bar,
  canExport,
  cardOf,
  chooseFromDrive,
  comeBack,
  generate,
  isOnScreen,
  moveChapter,
  openMovie,
  openOf,
  openOther,
  setOpen,
} from './page.ts';
import { CLIPS_OF_COUPLE, clipsFor, fileOfClip, SPOKEN_SECONDS } from './recordings.ts';

/** Those that Tovix puts there itself, for whole films to come. */
const isCeremony = (film: string): boolean => film.includes('ceremony');

/** A film that was delivered lies elsewhere, and its name is free again. */
export const deliver = (world: World, { withCeremonies = true } = {}): string[] => {
  const { desk, exports } = world;
  // An awaited film has to stay at the path that world.exports holds for it, even when it is
  // already complete.
  const isAwaited = (name: string) =>
    exports.some(({ film }) => film === join(desk.downloads, name));
  const films = filmsIn(desk).filter(
    (film) => (withCeremonies || !isCeremony(film)) && !isAwaited(film),
  );
  const folder = join(desk.stage.folder, 'Delivered');
  mkdirSync(folder, { recursive: true });
  for (const name of films) {
    world.delivered += 1;
    // The number keeps apart films that had the same name at different times: two called a.mp4
    // become “4 a.mp4” and “5 a.mp4”. A rename can't cross file systems, so the downloads and the
    // stage's folder must lie on the same one.
    renameSync(join(desk.downloads, name), join(folder, `${world.delivered} ${basename(name)}`));
  }
  return films;
};

/** A chapter by the first of its colours: its name may change while its film is exported. */
const chapterAt = ({ colours }: Movie, name: string): number => colours[name]?.[0] ?? -1;

/**
 * In the order the chapters have now, so it has to be called before anything may move them. A
 * chapter without colours stands as -1.
 */
export const chaptersOf = (movie: Movie): number[] =>
  movie.chapters.map(({ name }) => chapterAt(movie, name));

/** Between two chapters a fade shows other colours. */
const FADE = 8;
/** As long as what is listened to at a time. */
const MOMENT = FILM_FPS / 4;
/** Of a shot's moments: where one of the recording's seconds ends both may be told. */
const MOST_OTHERS = 0.35;

/**
 * The chapters are given apart from the movie, which is a live object: by the time the film is
 * there, its own list may have another order.
 */
interface Expected {
  movie: Movie;
  chapters: number[];
}

/** It has just these chapters, with their own sound, at the moment that is seen. */
export const assertFilm = (film: string, world: World, expected: Expected): Promise<void> =>
  expectMadeRight(() => checkFilm(film, world, expected));

/**
 * Looks at the order of the chapters first and at the sound of each shot after that. Whatever is
 * wrong is thrown, and assertFilm runs it inside expectMadeRight.
 */
const checkFilm = async (
  film: string,
  { desk, movies }: World,
  { movie, chapters }: Expected,
): Promise<void> => {
  // Each check writes to this same path, so two checks must not run at once.
  const small = join(desk.stage.folder, 'seen.mp4');
  // Only the picture is made small, for quicker reading. The sound is copied as it is, so what is
  // heard below is the film's own.
  const output = ['-vf', 'scale=320:180', '-preset', 'ultrafast', '-c:a', 'copy', small];
  await runFFmpeg({ inputs: [{ file: film }], output });
  // An outro ends in black.
  const shots = (await readColourShots(small)).filter(
    ({ clip, from, to }) => to - from > FADE && clip < movies.length * CLIPS_OF_COUPLE,
  );
  // Gives all clips of the chapter that a clip belongs to. A clip from elsewhere, such as the
  // other couple's, becomes a negative number, 7 giving -7, so that it stands out in the
  // comparison instead of being dropped.
  const ofChapter = (clip: number): number[] =>
    Object.values(movie.colours).find((own) => own.includes(clip)) ?? [-clip];
  // Each shot becomes its chapter's first clip, and neighbours that are equal become one. With
  // chapters [3, 4] and [6], shots of 3, 4, 3, 6 give 3, 3, 3, 6 and then 3, 6. A chapter that
  // comes back later is kept, so 3, 6, 3 would fail.
  const seen = shots.flatMap(({ clip }) => ofChapter(clip).slice(0, 1));
  const inTurn = seen.filter((chapter, place) => chapter !== seen[place - 1]);
  assert.deepEqual(inTurn, chapters, `The chapters in ${film} of ${movie.name}`);

  // The two lists are counted differently: `times` is looked up by frame, `heard` by moments of a
  // quarter of a second.
  const [times, heard] = [
    await readTimes(small),
    await readHeard(small, { seconds: SPOKEN_SECONDS }),
  ];
  // The outro is recognised by its first clip, the same number that ofChapter puts first for a
  // chapter.
  const [first] = clipsFor('outro', movie.firstClip);
  // The sound must come from a clip of the same chapter and tell the second which the picture
  // shows in the middle of the moment. At 24 frames a second a moment has 6 frames, so moment 10
  // is compared with frame 63; if that shows 41.7, second 41 must be heard. A moment without
  // anything heard is wrong.
  const isRight = (own: number[], moment: number): boolean => {
    const { clip = -1, second } = heard[moment] ?? {};
    return (
      own.includes(clip) && second === Math.floor(times[Math.round((moment + 0.5) * MOMENT)] ?? 0)
    );
  };
  const check = ({ clip, from, to }: ColourShot): void => {
    const own = ofChapter(clip);
    // An outro has its song.
    if (own[0] === first) return;
    const moments: number[] = [];
    // Leaves out the first half second of a shot and keeps two whole moments free before its end,
    // where a cut may blur what is heard. At 24 frames a second, a shot from frame 48 to 120 gives
    // moments 10 to 16.
    for (let at = Math.ceil((from + FILM_FPS / 2) / MOMENT); (at + 3) * MOMENT < to; at++)
      moments.push(at);
    const others = moments.filter((moment) => !isRight(own, moment));
    // Of seven moments two may be wrong, as 0.35 × 7 is 2.45, and a third fails the shot. A shot
    // too short for any moment passes, with 0 against 0.
    if (others.length <= MOST_OTHERS * moments.length) return;
    const told = others.map((at) => `${at / 4} s: ${JSON.stringify(heard[at])}`).join(', ');
    throw new Error(`In ${film} of ${movie.name} ${fileOfClip(clip)} has other sound at ${told}`);
  };
  for (const shot of shots) check(shot);
};

/**
 * The counter only goes up, so no path is handed out twice and a file found at one is from the
 * export that was given it. Renamed folders take their numbers from the same counter.
 */
const newFilm = (world: World): string => {
  world.named += 1;
  mkdirSync(world.desk.downloads, { recursive: true });
  return join(world.desk.downloads, `${world.named}.mp4`);
};

const exportButton = (world: World) =>
  bar(world).getByRole('button', { name: 'Export', exact: true });

/**
 * Returns as soon as the button is clicked, so the film need not exist yet and callers wait for it
 * themselves. Its place is chosen before the click, to be ready when the export asks for it.
 */
export const beginExport = async (world: World): Promise<string> => {
  await world.desk.until(() => canExport(world), 'the finished movie');
  await comeBack(world);
  await exportButton(world).waitFor();
  const film = newFilm(world);
  world.desk.stage.choose(film);
  await exportButton(world).click();
  return film;
};

/** Its user goes on as soon as it knows where to. */
const beginExportAside = async (world: World): Promise<void> => {
  const movie = openOf(world);
  // Noted before the export begins, since the user may move or rename chapters while it runs.
  const chapters = chaptersOf(movie);
  const film = await beginExport(world);
  await knowsWhereTo(world.desk);
  // From here on `deliver` leaves this film where it is, and canExportCeremony says no while
  // another movie than this one is open.
  world.exports.push({ film, id: movie.id, chapters, begun: Date.now() });
};

export const exportWhole = async (world: World): Promise<void> => {
  // Ceremonies stay in the downloads, so this export meets those that were put there earlier. A
  // caller who wants them gone delivers first.
  deliver(world, { withCeremonies: false });
  const movie = openOf(world);
  const chapters = chaptersOf(movie);
  const film = await beginExport(world);
  await world.desk.until(() => existsSync(film), `the film of ${movie.name}`);
  await assertFilm(film, world, { movie, chapters });
};

/** Its film alone. */
export const exportChapter = async (world: World, name: string): Promise<string> => {
  const { desk } = world;
  const film = newFilm(world);
  const card = cardOf(world, name);
  await setOpen(card, true);
  desk.stage.choose(film);
  await card.getByRole('button', { name: 'Export video' }).click();
  await desk.until(() => existsSync(film), `the film of ${name}`);
  // That the file exists is not taken as the end: the card is closed only once its button can be
  // used again.
  await desk.until(() => card.getByText('Export video').isEnabled(), 'the end of its export');
  await setOpen(card, false);
  return film;
};

/**
 * An export that runs anywhere on the page counts, not just the open movie's. Several such buttons
 * may match, and isVisible would throw on more than one without first().
 */
export const canExportNow = async (world: World): Promise<boolean> =>
  (await canExport(world)) && !(await world.desk.button('Cancel export').first().isVisible());

export const areAllCut = ({ movies }: World): boolean => movies.every(({ cutting }) => !cutting);

/** What stands there while all is well. */
export const WELL = /in the order above$|^The export has the chapters as they were/;
export const line = (world: World): Promise<string> => bar(world).getByRole('status').innerText();

/** Without its ceremony the film needs all that was recorded. */
const exportIsRefused = async (world: World): Promise<string> => {
  deliver(world);
  const film = await beginExport(world);
  await world.desk.until(async () => /onnect/.test(await line(world)), 'what the export needs');
  assert.ok(!existsSync(film));
  return line(world);
};

export const isNotAskedFor = (world: World) =>
  world.desk.until(async () => WELL.test(await line(world)), 'the end of what was asked for');

/**
 * Found by its clip and not by its name, so it is still found after a rename. It is undefined when
 * no chapter of the movie has that clip.
 */
export const ceremonyOf = ({ chapters, colours, firstClip }: Movie) =>
  chapters.find(({ name }) => colours[name]?.includes(firstClip));

/** Another movie that is exported puts its own there. */
export const canExportCeremony = async (world: World): Promise<boolean> =>
  ceremonyOf(openOf(world)) !== undefined &&
  world.exports.every(({ id }) => id === world.open) &&
  (await isOnScreen(world));

/**
 * Each action's `act` throws when something is wrong, and otherwise returns in words what it did.
 * Actions that move or rename footage put it back or note its new place, since later ones work on
 * the same World.
 */
export const filmActions: Action<Known>[] = [
  {
    name: 'Export the whole film',
    isPossible: canExportNow,
    act: async (world, chance) => {
      const { desk } = world;
      const movie = openOf(world);
      deliver(world, { withCeremonies: chance.below(2) === 0 });
      // With 1 the other movie is opened while the film is made, with 2 the first chapter's card
      // is toggled and later toggled back, and otherwise the user just waits.
      const goesOn = chance.below(3);
      const chapters = chaptersOf(movie);
      const [first] = movie.chapters;
      const film = await beginExport(world);
      const toggle = () =>
        cardOf(world, first?.name ?? '')
          .locator('.hm-caret')
          .click();
      if (goesOn === 1) await openOther(world);
      if (goesOn === 2) await toggle();
      await desk.until(() => existsSync(film), `the film of ${movie.name}`);
      if (goesOn === 2) await toggle();
      // `movie` is the one that was exported, which need not be the open one by now.
      await assertFilm(film, world, { movie, chapters });
      return `${movie.name}: exported ${chapters.length} chapters${goesOn === 1 ? ', another one open' : ''}`;
    },
  },
  {
    name: 'Begin to export the whole film, and go on',
    often: 0.25,
    isPossible: canExportNow,
    act: async (world, chance) => {
      deliver(world, { withCeremonies: chance.below(2) === 0 });
      // The film is neither awaited nor checked here; it stays listed in world.exports.
      await beginExportAside(world);
      return `${openOf(world).name}: began to export ${openOf(world).chapters.length} chapters`;
    },
  },
  {
    name: 'Cancel an export, and begin it again',
    often: 0.5,
    isPossible: canExportNow,
    act: async (world, chance) => {
      const { desk } = world;
      const movie = openOf(world);
      deliver(world, { withCeremonies: chance.below(2) === 0 });
      const film = await beginExport(world);
      await knowsWhereTo(desk);
      const most = chance.below(60);
      // Reads “43%” in the bar as 43. Without a percentage a film that exists counts as 100 and
      // none as 0, so an export that ends between two looks doesn't leave the wait below hanging.
      const percent = async () =>
        Number(/(\d+)%/.exec(await bar(world).innerText())?.[1] ?? (existsSync(film) ? 100 : 0));
      await desk.until(async () => (await percent()) >= most, `${most}% of ${movie.name}`);
      const cancel = bar(world).getByRole('button', { name: 'Cancel export' });
      if (await cancel.isVisible()) await cancel.click();
      // The film may have been finished before the click, or the button already gone. Whether the
      // file exists decides which of the two happened, and only a cancelled export is begun again.
      const isCancelled = !existsSync(film);
      if (isCancelled) await exportWhole(world);
      // The second export has a name of its own, so it can't hide a cancelled film that turns up
      // late. One that was finished in time must still be there.
      assert.notEqual(existsSync(film), isCancelled, 'A cancelled export leaves no film');
      return `${movie.name}: cancelled its export at ${most}%, and exported it`;
    },
  },
  {
    name: 'Export while something is away',
    anytime: true,
    isPossible: async (world) => world.desk.isCutOff() && (await canExportNow(world)),
    act: async (world, chance) => {
      const movie = openOf(world);
      const chapters = chaptersOf(movie);
      deliver(world, { withCeremonies: chance.below(2) === 0 });
      const film = await beginExport(world);
      // Either the film appears or the line says something else than that all is well. If both are
      // so, the film counts and is checked.
      const hasEnded = async () => existsSync(film) || !WELL.test(await line(world));
      await world.desk.until(hasEnded, 'a film, or why there is none');
      if (!existsSync(film)) return `${movie.name}: not exported: ${await line(world)}`;
      await assertFilm(film, world, { movie, chapters });
      return `${movie.name}: exported all the same`;
    },
  },
  {
    name: 'Deliver a film, export the other couple’s, and the first again',
    often: 0.25,
    isPossible: async (world) => areAllCut(world) && (await canExportNow(world)),
    act: async (world) => {
      const movie = openOf(world);
      await exportWhole(world);
      // Unlike the delivery inside exportWhole, this takes the ceremonies along, so the other
      // couple's export finds none of the first one's.
      deliver(world);
      const other = await openOther(world);
      await generate(world);
      await exportWhole(world);
      await openMovie(world, movie);
      await exportWhole(world);
      return `${movie.name}: exported and delivered; ${other.name}: exported; ${movie.name}: exported again`;
    },
  },
  {
    name: 'The computer goes off during two exports',
    often: 0.25,
    isPossible: async (world) => areAllCut(world) && (await canExportNow(world)),
    act: async (world) => {
      const { desk } = world;
      deliver(world);
      await beginExportAside(world);
      await openOther(world);
      await generate(world);
      // The second export is begun only if the other movie allows it by then, so one or two may be
      // running when the computer goes off.
      if (await canExportNow(world)) await beginExportAside(world);
      await desk.kill();
      // Looked up after the kill and before the start: a film that was already there counts as
      // finished, and no interruption is expected for it.
      const lost = world.exports.filter(({ film }) => !existsSync(film)).map(({ id }) => id);
      // Nothing goes on with these exports, and films still listed would be held back by
      // `deliver`.
      world.exports = [];
      await desk.start();
      const names = world.movies.filter(({ id }) => lost.includes(id)).map(({ name }) => name);
      for (const name of names) {
        // A single interrupted movie is spoken of as “your full movie”; with two, each has a
        // message with its own name.
        const which = names.length > 1 ? `“${name}”` : 'your full movie';
        await desk.page.getByText(`The export of ${which} was interrupted.`).waitFor();
      }
      await openMovie(world, openOf(world));
      return `The computer went off while ${names.join(' and ') || 'nothing'} was exported, and it was said`;
    },
  },
  {
    name: 'A recorder is away for a moment',
    often: 0.25,
    isPossible: async (world) =>
      ceremonyOf(openOf(world)) !== undefined && (await canExportNow(world)),
    act: async (world) => {
      const movie = openOf(world);
      const recorder = join(world.desk.drive, movie.folder, 'REC.wav');
      const away = `${recorder}.away`;
      renameSync(recorder, away);
      // The recorder is put back even when the refusal doesn't come as expected, or later actions
      // would lack it. The drive itself may be away just then, so the rename waits until the file
      // can be seen.
      const said = await exportIsRefused(world).finally(async () => {
        await world.desk.until(() => existsSync(away), 'the drive with the recorder');
        renameSync(away, recorder);
      });
      // The export has to wait until the page has noticed that the recorder is back.
      await isNotAskedFor(world);
      await exportWhole(world);
      return `${movie.name}: its recorder was away (${said}), came back, and is in the film`;
    },
  },
  {
    name: 'Rename the footage’s folder and find it again',
    often: 0.5,
    isPossible: async (world) =>
      ceremonyOf(openOf(world)) !== undefined && (await canExportNow(world)),
    act: async (world, chance) => {
      const { desk } = world;
      const movie = openOf(world);
      world.named += 1;
      const folder = `${movie.id} ${world.named}`;
      renameSync(join(desk.drive, movie.folder), join(desk.drive, folder));
      // Noted at once, because other actions find the footage through movie.folder.
      movie.folder = folder;
      // Half of the time the movie is left and opened again, so the missing folder is met both on
      // a page that stayed and on one opened anew.
      const isLeft = chance.below(2) === 0;
      if (isLeft) {
        await openOther(world);
        await openMovie(world, movie);
      }
      await exportIsRefused(world);
      const relink = bar(world).getByRole('button', { name: 'Relink…' });
      // The other couple's files have the same names.
      const other = chance.below(2) === 0 && world.movies.find(({ id }) => id !== movie.id);
      if (other) {
        await chooseFromDrive(world, join(desk.drive, other.folder));
        await relink.click();
        const refusal = desk.page.locator('.toast', { hasText: 'of the same name.' });
        const isTaken = async () => WELL.test(await line(world));
        await desk.until(async () => (await isTaken()) || refusal.isVisible(), 'an answer');
        // Whatever is taken is in the film.
        if (await isTaken()) await exportWhole(world);
        await refusal.getByRole('button').last().click();
        await refusal.waitFor({ state: 'detached' });
        // After the refusal the movie must still ask for its footage, so that the right folder
        // below is what settles it.
        assert.match(await line(world), /onnect/);
      }
      // The folder is chosen before the click, like a film's place before its export.
      await chooseFromDrive(world, join(desk.drive, folder));
      await relink.click();
      await isNotAskedFor(world);
      await exportWhole(world);
      const tried = other ? ` after ${other.name}’s was refused` : '';
      return `${movie.name}: found its footage in ${folder}${tried}, and exported it`;
    },
  },
  {
    name: 'Export the ceremony',
    isPossible: canExportCeremony,
    act: async (world, chance) => {
      const { desk } = world;
      const movie = openOf(world);
      const { name = '' } = ceremonyOf(movie) ?? {};
      // With the earlier ceremonies out of the way, the one that is found below can only be from
      // this export.
      const delivered = deliver(world);
      await comeBack(world);
      const card = cardOf(world, name);
      await setOpen(card, true);
      // The pattern is anchored at both ends, so that it doesn't fit “Export video” on the same
      // card.
      await card.getByRole('button', { name: /^(Export|Show export)$/ }).click();
      // While the ceremony is made, the user either goes to the other movie, returns and moves a
      // chapter, or just closes the card.
      const isLeft = chance.below(2) === 0;
      if (isLeft) {
        await openOther(world);
        await openMovie(world, movie);
        await moveChapter(world, chance);
      } else await setOpen(card, false);
      const film = await desk.until(
        () => filmsIn(desk).find(isCeremony),
        `the ceremony of ${movie.name}`,
      );
      // One chapter is expected, by the movie's first clip. This holds as long as the ceremony's
      // colours begin with that clip, since checkFilm calls a chapter by its first.
      await assertFilm(join(desk.downloads, film), world, { movie, chapters: [movie.firstClip] });
      return `${movie.name}: exported ${name} as ${film}, after ${delivered.length} were delivered`;
    },
  },
  {
    name: 'Export a chapter',
    isPossible: canExport,
    act: async (world, { of }) => {
      const movie = openOf(world);
      const names = movie.chapters.map(({ name }) => name);
      // Leaves out the ceremony by its number, so its present name doesn't matter.
      const others = names.filter((name) => chapterAt(movie, name) !== movie.firstClip);
      if (others.length === 0) return 'There is no other chapter than the ceremony';
      const name = of(others);
      const film = await exportChapter(world, name);
      await assertFilm(film, world, { movie, chapters: [chapterAt(movie, name)] });
      return `${movie.name}: exported ${name} alone`;
    },
  },
  {
    name: 'Deliver films',
    often: 0.5,
    act: async (world) => `Moved away: ${deliver(world).join(', ') || 'nothing'}`,
  },
  {
    name: 'A timeline of one chapter',
    often: 0.5,
    isPossible: canExport,
    act: async (world, { of }) => {
      const { desk } = world;
      const movie = openOf(world);
      const { name } = of(movie.chapters);
      const editor = of(EDITORS);
      // What was there before is noted first, as the new timeline is known only by not being in
      // this list.
      const before = timelinesIn(desk);
      const card = cardOf(world, name);
      await setOpen(card, true);
      await card.getByRole('button', { name: 'Open in' }).click();
      await desk.page.getByRole('menuitem', { name: editor }).click();
      const file = await desk.until(
        () => timelinesIn(desk).find((own) => !before.includes(own)),
        `the timeline of ${name}`,
      );
      const clips = movie.colours[name]?.map(fileOfClip) ?? [];
      // Reads the file anew at each try, as it may not be fully written when it appears. One clip
      // of the chapter is enough; a chapter without colours would never satisfy this.
      const isWhole = () => clips.some((clip) => readFileSync(file, 'utf8').includes(clip));
      await desk.until(isWhole, `${clips} on the timeline of ${name}`);
      await setOpen(card, false);
      return `${movie.name}: a timeline of ${name} for ${editor}`;
    },
  },
  {
    name: 'A timeline for an editor',
    anytime: true,
    isPossible: canExport,
    act: async (world, { of }) => {
      const { desk } = world;
      const movie = openOf(world);
      const editor = of(EDITORS);
      const before = timelinesIn(desk);
      const button = bar(world).getByRole('button', { name: 'Open in' });
      await button.click();
      await desk.page.getByRole('menuitem', { name: editor }).click();
      // Waits for the button and not for a file, because while something is away there may be no
      // timeline at all.
      await desk.until(() => button.isEnabled(), 'the timeline');
      const said = await line(world);
      const file = timelinesIn(desk).find((own) => !before.includes(own));
      if (!file || !WELL.test(said)) {
        // Going without a timeline is accepted only while something is cut off and the line says
        // so. A missing file beside a line that all is well fails.
        assert.ok(desk.isCutOff() && !WELL.test(said), `No timeline: ${said}`);
        return `${movie.name}: no timeline: ${said}`;
      }
      const text = readFileSync(file, 'utf8');
      // A chapter counts as there once one of its clips is named in the file. One without colours
      // counts as left out.
      const left = movie.chapters.filter(
        ({ name }) => !movie.colours[name]?.some((clip) => text.includes(fileOfClip(clip))),
      );
      await expectMadeRight(() =>
        assert.deepEqual(left, [], `What is not on the timeline of ${movie.name}`),
      );
      return `${movie.name}: a timeline for ${editor}`;
    },
  },
];
