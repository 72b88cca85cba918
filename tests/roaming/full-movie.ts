/*
 * Plays a user who works on the full movies of two couples, and tells by the colours of a film's
 * shots whether an export holds the right chapters in the right order. `begin` makes footage in
 * which each clip has a numbered colour, stores the projects and generates both movies. Actions
 * then use the page as a user would, and write what the cards show into the shared world. Later
 * openings and promises compare the page, the stored projects and the exported films with it, so
 * names, colours and chapters have to change together.
 */
import { strict as assert } from 'node:assert';
import { copyFileSync, existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import type { Locator } from 'playwright-core';
import { runFFmpeg } from '../../backend/tools/run-ffmpeg.ts';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { MulticamCamera } from '../../common/projects/full-movie-project.ts';
import type { StoredChapter, StoredMovie } from '../../common/projects/stored-movie.ts';
import { makeColourClips, readColourShots } from '../../scripts/sample/colour-clips.ts';
import { beatTimes, makeSong } from '../../scripts/sample/song.ts';
import { generateFilm, type TestHouse } from '../../service/test-client.ts';
import { multicamJob } from '../../ui/fullmovie/multicam/cloud-job.ts';
import type {} from '../../ui/projects/storage/tovix-project-storage.ts';
import { scanOf } from '../support/film.ts';
import { heardFar, record, speechLoudness } from '../support/speech.ts';
import type { Desk } from './desk.ts';
import type { Action, Chance, Player, UserPromise, World as WorldOf } from './engine.ts';
import { fillFolder } from './footage.ts';

const SONG = { bpm: 120, seconds: 8 };
const CEREMONY_SECONDS = 14;
const CLIP_SECONDS = 3;
/** Of one couple, by what they are filmed for: their colours stand in this order. */
const CLIPS = { ceremony: 2, evening: 2, outro: 4, spare: 6 };
/**
 * 14 by the counts above: the first couple has colours 0 to 13, the second 14 to 27, and the third
 * couple's begin at 28. Another count moves the numbers of whatever comes after it.
 */
const CLIPS_OF_COUPLE = Object.values(CLIPS).reduce((sum, count) => sum + count);

interface Movie {
  id: string;
  name: string;
  /**
   * The number of the couple's first colour, 0 or 14. The ceremony's clips come first, so this
   * number also finds the ceremony when its chapter has been renamed.
   */
  firstClip: number;
  /** What its screen showed last, chapter by chapter. */
  chapters: ShownChapter[];
  /** Clips that no chapter has yet. */
  spare: string[];
  /** The chapter whose cut is under way at the service. */
  cutting?: string;
  /** By the names of chapters, the colours that may be in their films. */
  colours: Record<string, number[]>;
}

interface ShownChapter {
  name: string;
  /**
   * What the card says before its first ' · ', such as '2 files'. The rest of that line is not
   * compared.
   */
  contents: string;
}

/**
 * Plain data only, since `roam` copies a kept beginning with `structuredClone`. Page elements or
 * functions do not belong here.
 */
interface Known {
  movies: Movie[];
  /**
   * The id of the movie on the screen. It is empty until the first `openMovie`, and `openOf`
   * throws for as long as it names no movie.
   */
  open: string;
  /** Where finished films were taken away to. */
  delivered: number;
  /** Names that are taken. */
  named: number;
  /** Films that are exported while their user goes on. */
  exports: { film: string; id: string; chapters: number[] }[];
}
type World = WorldOf<Known>;

const range = (from: number, count: number): number[] =>
  Array.from({ length: count }, (_, index) => from + index);

/** Clips of all kinds; each couple's cameras call them the same. */
const makeFootage = async (into: string, firstClip: number): Promise<void> => {
  await makeSong(into, 'Last dance.wav', SONG);
  const said = speechLoudness(CEREMONY_SECONDS, 41);
  // Recorder and cameras get one and the same speech: `REC.wav` as it was said, the cameras as it
  // is heard from afar.
  const heard = heardFar(said, { from: 0, seconds: CEREMONY_SECONDS });
  await record(into, 'REC.wav', said);
  const sound = await record(into, 'room.wav', heard);
  const seconds = CEREMONY_SECONDS;
  const cameras = await makeColourClips(into, CLIPS.ceremony, { seconds, after: firstClip });
  for (const [index, file] of cameras.entries()) {
    await runFFmpeg({
      inputs: [{ file }, { file: sound }],
      output: ['-c:v', 'copy', '-c:a', 'aac', join(into, `CAM${index + 1}.mp4`)],
    });
  }
  // The numbers go on after the cameras' colours: with 2 of 14 used up, the other 12 of the second
  // couple begin at 14 + 2 = 16.
  const after = firstClip + CLIPS.ceremony;
  const others = CLIPS_OF_COUPLE - CLIPS.ceremony;
  const clips = await makeColourClips(into, others, {
    ...{ seconds: CLIP_SECONDS, after, hasSound: true },
  });
  // The order of the clips becomes their file numbers: V7 of the second couple has colour 14 + 2 +
  // 7 - 1 = 22. 'Add a Live chapter' reckons from the file name back to the colour by this rule,
  // so both have to change together.
  for (const [index, clip] of clips.entries()) renameSync(clip, join(into, `V${index + 1}.mp4`));
};

/**
 * Answers a flow that already has its song analysis, its tags and its scan for duplicates, as if a
 * user had gone through those steps. At 120 beats a minute, beats lie 0.5 seconds apart; each
 * fourth one is a downbeat, so those lie 2 seconds apart. One section spans the whole song.
 */
const outroOf = (files: string[], song: string): StoredFlow => {
  const beats = beatTimes(SONG);
  const footage = files.map((path) => ({
    ...{ path, name: path.slice(path.lastIndexOf('/') + 1), duration: CLIP_SECONDS },
    ...{ tag: 'outdoor', tagTouched: true },
  }));
  return {
    songs: [{ path: song, name: 'Last dance', duration: SONG.seconds, trimEnd: SONG.seconds }],
    songAnalyses: {
      [song]: {
        bpm: SONG.bpm,
        beats,
        downbeats: beats.filter((_b, i) => i % 4 === 0),
        segments: [],
      },
    },
    sections: [{ id: 'outdoor', label: 'Outdoor', start: 0, end: SONG.seconds }],
    dupScan: scanOf(footage),
    files: footage,
  };
};

/** The service cuts a short ceremony, as the application would send a long one. */
const cutCeremony = async (
  { stage, page }: Desk,
  {
    projectId,
    cameras,
    recorder,
  }: { projectId: string; cameras: MulticamCamera[]; recorder: string },
): Promise<StoredMovie> => {
  const job = multicamJob({
    ...{ cameras, audioFile: recorder, cameraAudioCamId: null, ambienceCam: null },
    ...{ kind: 'ceremony', label: null },
    fullMovieChapter: { id: 'ceremony', name: 'Ceremony', parentProjectId: projectId },
  });
  if (!job) throw new Error('No ceremony can be cut of this');
  // The job decides under which names its files go up, so they are copied to those names first.
  // Both couples have a `CAM1.mp4` and are prepared at the same time: a folder for each project
  // keeps them apart.
  const folder = join(stage.folder, 'up', projectId);
  mkdirSync(folder, { recursive: true });
  const uploads = job.clips.map(({ name, path }) => {
    copyFileSync(path, join(folder, name));
    return join(folder, name);
  });
  // The token is that of the user who is signed in to the window, so the film is made in that
  // user's name.
  const saved = await page.evaluate(() => window.desktopBridge?.authSecureLoad());
  // Full addresses are used as they are, and bare paths get the service's address in front. A
  // Buffer is sent raw, any other body as JSON. Only a reply that begins with '{' is parsed; the
  // others come back as text.
  const call: TestHouse['call'] = async (method, path, body, token) => {
    const reply = await fetch(path.startsWith('http') ? path : stage.service.address + path, {
      method,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
      ...(body !== undefined && { body: body instanceof Buffer ? body : JSON.stringify(body) }),
    });
    const text = await reply.text();
    return { status: reply.status, data: text.startsWith('{') ? JSON.parse(text) : text };
  };
  const token = saved?.tokens?.access_token ?? '';
  // The cast hides that this house has nothing but `call`. Should `generateFilm` come to use more
  // of a house, that would be missing only when it runs.
  const { jobId, resultUrl } = await generateFilm(
    { call } as TestHouse,
    token,
    uploads,
    job.settings,
  );
  // The result and the run's state share this one record, so they cannot disagree about what the
  // cut was made from. It has to name the same cameras and recorder as the movie itself.
  const madeFrom = {
    ...{ cameras: cameras.map(({ id, role, files }) => ({ id, role, files })) },
    ...{ recorderFiles: [recorder], cameraAudioCamId: null, ambienceCam: null },
  };
  return {
    ...{ cameras, recorderFiles: [recorder], audioFile: recorder, cloudJobId: jobId },
    uploadedFiles: { [jobId]: job.files },
    result: { cloud: true, jobId, video: resultUrl, reviewRanges: [], madeFrom },
    runState: { status: 'done', madeFrom },
  };
};

const saveMovie = async (desk: Desk, { id, name, firstClip }: Movie): Promise<void> => {
  const folder = join(desk.drive, id);
  // `firstClip` has to be part of the recipe. The text of the maker is the same for both couples,
  // so without it they would share one kept folder, and the second couple would get the first
  // one's colours.
  await fillFolder(folder, { CLIPS, CEREMONY_SECONDS, CLIP_SECONDS, SONG, firstClip }, (into) =>
    makeFootage(into, firstClip),
  );
  const clip = (number: number) => join(folder, `V${number}.mp4`);
  // V1 and V2 go to the evening and V3 to V6 to the outro. V7 to V12 stay in the folder as spares
  // for chapters that are added later.
  const evening = range(1, CLIPS.evening).map(clip);
  const outro = range(1 + CLIPS.evening, CLIPS.outro).map(clip);
  const cameras = range(1, CLIPS.ceremony).map(
    (number): MulticamCamera => ({
      ...{ id: `${number}`, name: `Camera ${number}`, role: number === 1 ? 'primary' : 'wide' },
      files: [join(folder, `CAM${number}.mp4`)],
    }),
  );
  const recorder = join(folder, 'REC.wav');
  const ceremony = await cutCeremony(desk, { projectId: id, cameras, recorder });
  // Each chapter keeps its material in another way: the ceremony's cut lies in the movie around
  // it, the evening lists its files, and the outro carries a whole flow.
  const chapters: StoredChapter[] = [
    { id: 'ceremony', name: 'Ceremony', engine: 'zaze' },
    { id: 'ch_evening', name: `Evening of ${name}`, engine: 'uncut', uncut: { files: evening } },
    {
      id: 'closing',
      name: 'Outro',
      engine: null,
      flow: outroOf(outro, join(folder, 'Last dance.wav')),
    },
  ];
  await desk.page.evaluate(
    ([id, name, zaze]) =>
      window.desktopBridge?.saveProject(id, { type: 'zaze', name, savedAt: Date.now(), zaze }),
    [id, name, { ...ceremony, chapters }] as const,
  );
};

/** Another couple, of whom there are highlights only. */
const THIRD = 'Eva & Ron';

/**
 * Stores six clips as a highlights project, with colours 28 to 33, clear of both movies. 'Begin a
 * movie and delete it' expects an outro of just these 6 files when it looks at this couple's full
 * movie.
 */
const saveThird = async ({ drive, page }: Desk): Promise<void> => {
  const folder = join(drive, 'proj_eva');
  const after = 2 * CLIPS_OF_COUPLE;
  await fillFolder(folder, { CLIPS, CLIP_SECONDS, after }, (into) =>
    makeColourClips(into, CLIPS.spare, { seconds: CLIP_SECONDS, after }),
  );
  const files = readdirSync(folder).map((name) => ({
    ...{ path: join(folder, name), name, duration: CLIP_SECONDS },
    ...{ tag: 'outdoor', tagTouched: true },
  }));
  const flow = {
    ...{ projectId: 'proj_eva', stepIndex: 1, stepOrderVersion: 1, files, dupScan: scanOf(files) },
    sections: [{ id: 'outdoor', label: 'Outdoor', start: 0, end: 1 }],
  };
  await page.evaluate(
    ([name, flow]) =>
      window.tovixProjectStorage.saveProjects([{ id: 'proj_eva', name, renamed: true, flow }]),
    [THIRD, flow] as const,
  );
};

/**
 * Answers the movie itself and no copy: what an action writes on it is known to all that come
 * later.
 */
const openOf = ({ movies, open }: World): Movie => {
  const movie = movies.find(({ id }) => id === open);
  if (!movie) throw new Error('No movie is open');
  return movie;
};

const cards = ({ desk }: World) => desk.page.locator('.hm-card');
/**
 * Goes by the exact name, so the names within a movie have to differ. New ones take their number
 * from `world.named`, which only goes up.
 */
const cardOf = (world: World, name: string): Locator =>
  cards(world).filter({
    has: world.desk.page.locator('.hm-name').getByText(name, { exact: true }),
  });

/**
 * Reads all cards in a single call, in the order in which they stand. That order is part of every
 * comparison, so a chapter in another place counts as a difference.
 */
const look = (world: World): Promise<ShownChapter[]> =>
  cards(world).evaluateAll((all) =>
    all.map((card) => ({
      name: card.querySelector('.hm-name')?.textContent ?? '',
      contents: card.querySelector('.hm-meta')?.textContent?.split(' · ')[0] ?? '',
    })),
  );

const showProjects = async ({ desk }: World): Promise<void> => {
  const list = desk.page.getByRole('tab', { name: /^Full movie/ });
  const ways = ['Show projects', 'All projects', 'Projects'].map((name) => desk.button(name));
  // One round makes one click at most and then looks again, since the list may lie several pages
  // away and each page has other buttons. It ends once the tab of full movies can be seen.
  await desk.until(async () => {
    if (await list.isVisible()) return true;
    for (const way of ways)
      if (await way.first().isVisible()) {
        await way.first().click();
        return false;
      }
  }, 'the list of full movies');
  await list.click();
};

/** Its chapters are there as they were left. */
const showsMovie = async (world: World, movie: Movie): Promise<void> => {
  const { desk } = world;
  await cards(world).first().waitFor();
  const isShown = async () => JSON.stringify(await look(world)) === JSON.stringify(movie.chapters);
  // A hundred waits of a tenth of a second give the cards some ten seconds to fill. Then the
  // assertion looks once more and, unlike a wait that has run out, tells what differs.
  for (let tries = 0; tries < 100 && !(await isShown()); tries++)
    await desk.page.waitForTimeout(100);
  assert.deepEqual(await look(world), movie.chapters, `${movie.name} as it was left`);
};

/**
 * Movies are changed through here, as `world.open` has to follow the screen: `openOf` reads it,
 * and so do the actions and promises built on that. The id is set before the check, so a mismatch
 * is found with the new movie already counted as open.
 */
const openMovie = async (world: World, movie: Movie): Promise<void> => {
  await showProjects(world);
  await world.desk.button(`Open project ${movie.name}`).click();
  world.open = movie.id;
  await showsMovie(world, movie);
};

const pills = (world: World): Promise<string[]> => cards(world).locator('.hm-pill').allInnerTexts();

const canExport = ({ desk }: World) => desk.page.getByText('Full movie is ready').isVisible();

/**
 * Makes what the open movie still lacks, and clicks nothing if it is finished. With `isAwaited`
 * false it returns right after the click, while chapters may still be in the making.
 */
const generate = async (world: World, isAwaited = true): Promise<void> => {
  const { desk } = world;
  const button = desk.button('Generate full movie');
  const isReady = async () => (await button.isVisible()) && (await button.isEnabled());
  // For a moment chapters that open seem to have no films.
  await desk.until(async () => (await canExport(world)) || (await isReady()), 'Generate');
  if (await canExport(world)) return;
  await desk.until(
    async () => (await pills(world)).every((pill) => pill === 'Done' || pill === 'Ready'),
    'chapters that are ready',
  );
  await button.click();
  if (isAwaited) await isFinished(world);
};

const isFinished = (world: World) => world.desk.until(() => canExport(world), 'the finished movie');

const begin = async (desk: Desk): Promise<Known> => {
  const movies = ['Ana & Tom', 'Lia & Noa'].map((name, index): Movie => {
    // For the second couple this gives 14 for the ceremony, 16 for the evening and 18 for the
    // outro; the spare clips V7 to V12 have colours 22 to 27.
    const firstClip = index * CLIPS_OF_COUPLE;
    const evening = firstClip + CLIPS.ceremony;
    const outro = evening + CLIPS.evening;
    const id = `zaze_${index}`;
    const spare = range(1 + CLIPS.evening + CLIPS.outro, CLIPS.spare);
    // `chapters` and `colours` go by the names on the cards, not by the stored ones: the ceremony
    // is stored as 'Ceremony' and shown as 'Ceremony Multicam'.
    return {
      ...{ id, name, firstClip },
      spare: spare.map((number) => join(desk.drive, id, `V${number}.mp4`)),
      chapters: [
        { name: 'Ceremony Multicam', contents: '2 files' },
        { name: `Evening of ${name}`, contents: `${CLIPS.evening} files` },
        { name: 'Outro', contents: `${CLIPS.outro} files` },
      ],
      colours: {
        'Ceremony Multicam': range(firstClip, CLIPS.ceremony),
        [`Evening of ${name}`]: range(evening, CLIPS.evening),
        Outro: range(outro, CLIPS.outro),
      },
    };
  });
  await Promise.all([...movies.map((movie) => saveMovie(desk, movie)), saveThird(desk)]);
  // The projects were stored without the page's own controls; loaded anew, it begins with them in
  // place.
  await desk.page.reload();
  const known: Known = { movies, open: '', delivered: 0, named: 0, exports: [] };
  const world = { ...known, desk };
  // Both movies are finished before the first action, so a row can begin with an export. The
  // second one is left open.
  for (const movie of movies) {
    await openMovie(world, movie);
    await generate(world);
  }
  // `world` is a copy made by spreading, so `openMovie` set `open` there and not in `known`. The
  // movies are the same objects in both and need no carrying over.
  return { ...known, open: world.open };
};

/** What a user has changed on the open movie's page. */
const note = async (world: World): Promise<void> => {
  // Call it only when the change is on the screen: what is read here is what `showsMovie` demands
  // from then on, and what the stored project is compared with once another movie is open.
  openOf(world).chapters = await look(world);
};

const isOnScreen = (world: World) => cards(world).first().isVisible();

/**
 * The caller has to have opened the field. Selecting everything first replaces the old name in
 * place of adding to it, and the wait at the end matters because callers then look for the card by
 * its new name.
 */
const typeName = async ({ desk }: World, name: string): Promise<void> => {
  const field = desk.page.locator('.hm-name-input');
  await field.waitFor();
  await desk.page.keyboard.press('Control+a');
  await desk.page.keyboard.type(name);
  await desk.page.keyboard.press('Enter');
  await field.waitFor({ state: 'detached' });
};

/** A card that was named is open already. */
const setOpen = async (card: Locator, isOpen: boolean): Promise<void> => {
  const isClosed = (await card.getAttribute('data-chapter-collapsed')) === 'true';
  // Equal values mean that the card is in the wrong state: closed and wanted open, or open and
  // wanted closed. Only then is it clicked, so a second call with the same wish changes nothing.
  if (isClosed === isOpen) await card.locator('.hm-caret').click();
};

const anyCard = async (world: World, { of }: Chance): Promise<{ card: Locator; name: string }> => {
  const { name } = of(await look(world));
  return { card: cardOf(world, name), name };
};

/** Finished ones; what is still written is hidden. */
const filmsIn = ({ downloads }: Desk): string[] =>
  (existsSync(downloads) ? readdirSync(downloads, { recursive: true }) : [])
    .map(String)
    .filter((name) => /(?<!\.part)\.mp4$/.test(name) && !basename(name).startsWith('.'));

/** A film that was delivered lies elsewhere, and its name is free again. */
const deliver = (world: World): string[] => {
  const { desk } = world;
  const films = filmsIn(desk);
  const folder = join(desk.stage.folder, 'Delivered');
  mkdirSync(folder, { recursive: true });
  for (const name of films) {
    // The running number keeps films of one name apart: two called 'Full movie.mp4' become '1 Full
    // movie.mp4' and '2 Full movie.mp4'.
    world.delivered += 1;
    renameSync(join(desk.downloads, name), join(folder, `${world.delivered} ${basename(name)}`));
  }
  return films;
};

/** A chapter by the first of its colours: its name may change while its film is exported. */
const chapterAt = ({ colours }: Movie, name: string): number => colours[name]?.[0] ?? -1;

/** The film's shots, told by the chapters that they may come from. */
const chaptersIn = async (
  film: string,
  { movies }: World,
  { colours }: Movie,
): Promise<number[]> => {
  const found: number[] = [];
  for (const { clip, from, to } of await readColourShots(film)) {
    // Between two chapters, or at a film's end, a fade shows other colours.
    if (to - from <= 8 || clip >= movies.length * CLIPS_OF_COUPLE) continue;
    // Each shot stands for the first colour of the chapter that owns it. One that no chapter of
    // this movie owns becomes a negative number: clip 3 in the second couple's film gives -3,
    // which no expected list contains.
    const [first = -clip] = Object.values(colours).find((own) => own.includes(clip)) ?? [];
    // Neighbouring shots of one chapter count once. In the second movie, shots 14, 15, 14, 16, 17
    // give 14, 16. A chapter that comes back after another is listed again, so a wrong order
    // shows.
    if (found.at(-1) !== first) found.push(first);
  }
  return found;
};

const openOther = async (world: World, { of }: Chance): Promise<Movie> => {
  const next = of(world.movies.filter(({ id }) => id !== world.open));
  await openMovie(world, next);
  return next;
};

const moveChapter = async (world: World, chance: Chance): Promise<string> => {
  const { card, name } = await anyCard(world, chance);
  const key = chance.of(['ArrowUp', 'ArrowDown']);
  await card.locator('.hm-grip').focus();
  await world.desk.page.keyboard.press(`Alt+${key}`);
  // The first card may be told to go up, or the last to go down. Taking the order from the screen
  // covers that without a rule of its own.
  await note(world);
  return `${openOf(world).name}: moved ${name}, ${key}`;
};

/**
 * Leaves the card open and its chapter without footage. The caller adds files, closes the card and
 * notes it, and sets `colours` if a film of the chapter is to be checked.
 */
const addChapter = async (world: World, type: 'Live' | 'Multicam') => {
  const { desk } = world;
  world.named += 1;
  const name = `Part ${world.named}`;
  await desk.button('Add chapter').click();
  await typeName(world, name);
  const card = cardOf(world, name);
  if ((await card.getAttribute('data-chapter-collapsed')) === 'true')
    await card.locator('.hm-caret').click();
  await card.getByRole('button', { name: type, exact: true }).click();
  return { name, card };
};

/** The shortest that several cameras are cut of. */
const LONG_SECONDS = 605;

const makeLongRecordings = async (into: string): Promise<void> => {
  // All three recordings hold the same speech, a little over ten minutes of it. A plain grey
  // picture of 64 by 36 at five frames a second keeps that length cheap; no film of it is compared
  // by colour.
  const said = speechLoudness(LONG_SECONDS, 7);
  const picture = ['-f', 'lavfi', '-i', 'color=gray:size=64x36:rate=5'];
  await record(into, 'A.mp4', said, ...picture);
  await record(into, 'B.mp4', said, ...picture);
  await record(into, 'R.wav', said);
};

/**
 * A fixed row finds its actions by these names, and where `roam` finds none it chooses by lot. An
 * action that changes cards has to end with `note`, or the next `showsMovie` fails on a change
 * that was wanted.
 */
const actions: Action<Known>[] = [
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
      const { colours } = openOf(world);
      const movie = openOf(world);
      // `cutting` and `colours` both go by name and have to move along, or 'The cut fails' would
      // look for a card that is gone. A chapter without known colours gets an empty list, for
      // which `chapterAt` answers -1.
      if (movie.cutting === name) movie.cutting = next;
      colours[next] = colours[name] ?? [];
      delete colours[name];
      await note(world);
      return `${openOf(world).name}: called ${name} ${next}`;
    },
  },
  {
    name: 'Move a chapter',
    anytime: true,
    isPossible: async (world) => (await isOnScreen(world)) && (await cards(world).count()) > 1,
    act: moveChapter,
  },
  {
    name: 'Remove a chapter',
    anytime: true,
    // At least three, so that two are left and a chapter can still be moved.
    isPossible: async (world) => (await isOnScreen(world)) && (await cards(world).count()) > 2,
    act: async (world, chance) => {
      const { desk } = world;
      const { card, name } = await anyCard(world, chance);
      // If it went, `cutting` would name a missing card, and 'The cut fails', which also releases
      // the held jobs, could not find it.
      if (name === openOf(world).cutting) return `${name} is being cut, and stays`;
      await card.locator('.hm-head').hover();
      const remove = card.getByRole('button', { name: 'Delete chapter' });
      await remove.click();
      await card.waitFor({ state: 'detached' });
      const isTakenBack = chance.below(2) === 0;
      // The chapter's entry in `colours` is kept either way. Undo needs it again, and so does the
      // check of an export that began while the chapter was still there.
      if (isTakenBack) {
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
      return `${openOf(world).name}: removed ${name}${isTakenBack ? ', and took it back' : ''}`;
    },
  },
  {
    name: 'Add a Live chapter',
    isPossible: async (world) => (await isOnScreen(world)) && openOf(world).spare.length > 0,
    act: async (world, chance) => {
      const { desk } = world;
      const movie = openOf(world);
      // Takes one or two clips, or the last one if no more are left. They leave `spare` for good:
      // a clip in two chapters could not tell which of them a shot came from.
      const files = movie.spare.splice(0, 1 + chance.below(2));
      const { name, card } = await addChapter(world, 'Live');
      // The answer has to lie ready before the click that asks for files.
      desk.stage.choose(...files);
      await card.getByText('Drop your footage').click();
      for (const file of files) await card.getByTitle(basename(file)).click();
      const clipOf = (file: string) =>
        movie.firstClip + CLIPS.ceremony + Number(/V(\d+)/.exec(file)?.[1]) - 1;
      movie.colours[name] = files.map(clipOf);
      await card.locator('.hm-pill', { hasText: 'Ready' }).waitFor();
      await card.locator('.hm-caret').click();
      await note(world);
      return `${movie.name}: added ${name} with ${files.length} clips`;
    },
  },
  {
    name: 'Cut a chapter from several cameras',
    often: 0.5,
    // One cut at a time for both movies: jobs are held at the service as a whole, and 'The cut
    // fails' ends the first one that it finds being processed.
    isPossible: async (world) =>
      (await canExport(world)) && world.movies.every(({ cutting }) => !cutting),
    act: async (world) => {
      const { desk } = world;
      const movie = openOf(world);
      const folder = join(desk.drive, 'long');
      if (!existsSync(folder)) await fillFolder(folder, { LONG_SECONDS }, makeLongRecordings);
      const { name, card } = await addChapter(world, 'Multicam');
      // The place in this list is the place of the file button: two cameras, then the recorder.
      // Waiting for each name keeps one answer from being taken for the next question.
      for (const [place, file] of ['A.mp4', 'B.mp4', 'R.wav'].entries()) {
        desk.stage.choose(join(folder, file));
        await card.getByRole('button', { name: 'Choose files' }).nth(place).click();
        await card.getByText(file).first().waitFor();
      }
      // It gets no further before somebody ends it.
      await desk.control('hold', { work: 'jobs', progress: 5 });
      // Not awaited, since a held job would never bring the finished movie. The hold comes before
      // the click, or the job might get past it.
      await generate(world, false);
      await card.locator('.hm-pill', { hasText: 'Processing' }).waitFor();
      await card.locator('.hm-caret').click();
      movie.cutting = name;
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
      // The job may not have reached the service yet, so this asks again until there is one to
      // fail. If the card already shows an end, there is none, and that is enough.
      await desk.until(async () => {
        const jobs: { id: string; status: string }[] = await desk.control('jobs');
        const cut = jobs.find(({ status }) => status === 'processing');
        if (cut) await desk.control(`jobs/${cut.id}`, { status: 'error', errorMessage: 'No.' });
        return cut !== undefined || isOver();
      }, 'the cut at the service');
      // Only after the job has failed: released earlier, it could go on. Without the release,
      // later jobs would be held as well.
      await desk.control('release', { work: 'jobs' });
      await desk.until(isOver, 'the end of the cut');
      await card.locator('.hm-head').hover();
      await card.getByRole('button', { name: 'Delete chapter' }).click();
      await card.waitFor({ state: 'detached' });
      delete movie.cutting;
      await note(world);
      return `${movie.name}: the cut failed, and its chapter was removed`;
    },
  },
  {
    name: 'Generate',
    often: 2,
    isPossible: async (world) =>
      (await world.desk.button('Generate full movie').isVisible()) &&
      (await pills(world)).every((pill) => pill === 'Done' || pill === 'Ready'),
    act: async (world, chance) => {
      // Half of the time the row goes on at once, so the next action meets chapters that are still
      // being made.
      await generate(world, chance.below(2) === 0);
      return `${openOf(world).name}: generated what was missing`;
    },
  },
  {
    name: 'Export the whole film',
    isPossible: async (world) =>
      (await canExport(world)) && !(await world.desk.button('Cancel export').first().isVisible()),
    act: async (world, chance) => {
      const { desk } = world;
      const movie = openOf(world);
      deliver(world);
      // What the user does meanwhile: 0 waits, 1 opens the other movie, 2 folds or unfolds the
      // first card and puts it back, 3 goes on with other work. In the last case the film gets a
      // numbered name of its own, and a promise checks it once it is there.
      const goesOn = chance.below(4);
      world.named += 1;
      const film = join(desk.downloads, goesOn === 3 ? `${world.named}.mp4` : 'Full movie.mp4');
      mkdirSync(desk.downloads, { recursive: true });
      // Settled before the export begins, as cards may be moved or renamed while it runs.
      const expected = movie.chapters.map(({ name }) => chapterAt(movie, name));
      const [first] = movie.chapters;
      const bar = desk.page.locator('.hm-film');
      // The pattern fits 'Show export' as well as 'Export': after a delivery the page may still
      // offer the film that was moved.
      await desk.until(() => bar.getByRole('button', { name: /xport$/ }).isVisible(), 'Export');
      // One that was delivered is looked for when the window has the focus again.
      await desk.page.evaluate(() => window.dispatchEvent(new Event('focus')));
      await bar.getByRole('button', { name: 'Export', exact: true }).waitFor();
      desk.stage.choose(film);
      await bar.getByRole('button', { name: 'Export', exact: true }).click();
      if (goesOn === 3) {
        world.exports.push({ film, id: movie.id, chapters: expected });
        return `${movie.name}: began to export ${expected.length} chapters`;
      }
      if (goesOn === 1) await openOther(world, chance);
      if (goesOn === 2)
        await cardOf(world, first?.name ?? '')
          .locator('.hm-caret')
          .click();
      await desk.until(() => existsSync(film), `the film of ${movie.name}`);
      if (goesOn === 2)
        await cardOf(world, first?.name ?? '')
          .locator('.hm-caret')
          .click();
      // Compared with `movie`, which was taken at the start; by now `openOf` may answer the other
      // couple's.
      assert.deepEqual(await chaptersIn(film, world, movie), expected, `The film of ${movie.name}`);
      return `${movie.name}: exported ${expected.length} chapters${goesOn === 1 ? ', another one open' : ''}`;
    },
  },
  {
    name: 'Export the ceremony',
    isPossible: async (world) => {
      const { colours, firstClip, chapters } = openOf(world);
      return (
        (await isOnScreen(world)) && chapters.some(({ name }) => colours[name]?.includes(firstClip))
      );
    },
    act: async (world, chance) => {
      const { desk } = world;
      const movie = openOf(world);
      // Found by its first colour, as it may have any name by now.
      const { name = '' } =
        movie.chapters.find((own) => movie.colours[own.name]?.includes(movie.firstClip)) ?? {};
      const delivered = deliver(world);
      await desk.page.evaluate(() => window.dispatchEvent(new Event('focus')));
      const card = cardOf(world, name);
      await setOpen(card, true);
      await card.getByRole('button', { name: /^(Export|Show export)$/ }).click();
      const isLeft = chance.below(2) === 0;
      if (isLeft) {
        await openOther(world, chance);
        await openMovie(world, movie);
        await moveChapter(world, chance);
      } else await setOpen(card, false);
      // No name is chosen for this film, so the first one to turn up in Downloads is taken for it.
      // That is why earlier films are delivered before the export.
      const [film = ''] = await desk.until(
        () => (filmsIn(desk).length > 0 ? filmsIn(desk) : null),
        `the ceremony of ${movie.name}`,
      );
      const shown = await chaptersIn(join(desk.downloads, film), world, movie);
      assert.deepEqual(shown, [movie.firstClip], film);
      return `${movie.name}: exported ${name} as ${film}, after ${delivered.length} were delivered`;
    },
  },
  {
    name: 'Export a chapter',
    isPossible: canExport,
    act: async (world, { of }) => {
      const { desk } = world;
      const movie = openOf(world);
      const names = movie.chapters.map(({ name }) => name);
      // The ceremony has another export button and an action of its own.
      const others = names.filter((name) => chapterAt(movie, name) !== movie.firstClip);
      if (others.length === 0) return 'There is no other chapter than the ceremony';
      const name = of(others);
      deliver(world);
      mkdirSync(desk.downloads, { recursive: true });
      const film = join(desk.downloads, 'Chapter.mp4');
      const card = cardOf(world, name);
      await setOpen(card, true);
      desk.stage.choose(film);
      await card.getByRole('button', { name: 'Export video' }).click();
      await desk.until(() => existsSync(film), `the film of ${name}`);
      // The file can be there before the page is done with the export, so the card is closed only
      // when its button works again.
      await desk.until(() => card.getByText('Export video').isEnabled(), 'the end of its export');
      await setOpen(card, false);
      assert.deepEqual(await chaptersIn(film, world, movie), [chapterAt(movie, name)], name);
      return `${movie.name}: exported ${name} alone`;
    },
  },
  {
    name: 'Deliver films',
    often: 0.5,
    act: async (world) => `Moved away: ${deliver(world).join(', ') || 'nothing'}`,
  },
  {
    name: 'Open the other couple’s movie',
    anytime: true,
    often: 2,
    act: async (world, chance) => `Opened ${(await openOther(world, chance)).name}`,
  },
  {
    name: 'A look at the highlights',
    anytime: true,
    isPossible: isOnScreen,
    act: async (world) => {
      const { desk } = world;
      const movie = openOf(world);
      await desk.button('Highlights').click();
      await desk.button('New project').waitFor();
      await desk.button('Full movie').click();
      // The page's own button leads back here, not `openMovie`, so this checks that the same movie
      // is still open and unchanged.
      await showsMovie(world, movie);
      return `${movie.name}: looked at its highlights, and came back`;
    },
  },
  {
    name: 'A timeline for an editor',
    isPossible: canExport,
    act: async (world, { of }) => {
      const { desk } = world;
      const editor = of(['Premiere Pro', 'DaVinci Resolve', 'Final Cut Pro']);
      const bar = desk.page.locator('.hm-film');
      await bar.getByRole('button', { name: 'Open in' }).click();
      await desk.page.getByRole('menuitem', { name: editor }).click();
      await desk.until(
        () => bar.getByRole('button', { name: 'Open in' }).isEnabled(),
        'the timeline',
      );
      const line = await bar.getByRole('status').innerText();
      // What went wrong with a timeline would stand in place of either.
      assert.match(line, /in the order above$|^The export has the chapters as they were/);
      return `${openOf(world).name}: a timeline for ${editor}`;
    },
  },
  {
    name: 'Begin a movie and delete it',
    often: 0.5,
    act: async (world, { below }) => {
      const { desk } = world;
      const before = await idsOnDisk(world);
      // Counts by ids that were not there before, so the projects of the couples never enter into
      // it.
      const added = async () => (await idsOnDisk(world)).filter((id) => !before.includes(id));
      await showProjects(world);
      await desk.page.getByRole('tab', { name: /^Highlights/ }).click();
      await desk.button(`Open project ${THIRD}`).click();
      await desk.button('New project').waitFor();
      await desk.button('Full movie').click();
      const outro = cardOf(world, 'Outro');
      await outro.locator('.hm-meta', { hasText: `${CLIPS.spare} files` }).waitFor();
      assert.deepEqual(await added(), [], 'a look at the full movie begins none');
      if (below(2) === 0) {
        await openMovie(world, openOf(world));
        return `Looked at the full movie of ${THIRD}`;
      }
      // Looking began no project; this first change to a chapter is what makes one.
      await outro.locator('.hm-name').dblclick();
      await typeName(world, 'Last dance');
      await desk.until(async () => (await added()).length === 1, 'the new movie');
      await showProjects(world);
      // The couples' movies have ' & ' in their names, so the new one is the row without it. A
      // couple named in another way would be matched here too.
      const row = desk.page.locator('.project-row').filter({ hasNotText: / & / });
      await row.getByTitle('Remove project').click();
      await desk.page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
      await desk.until(async () => (await added()).length === 0, 'the new movie to go');
      // `world.open` still names the movie from before, as none of these steps went through
      // `openMovie`; this brings the screen back in line with it.
      await openMovie(world, openOf(world));
      return `Began a movie of ${THIRD}, and deleted it from its list`;
    },
  },
];

const idsOnDisk = async ({ desk }: World): Promise<string[]> =>
  ((await desk.page.evaluate(() => window.desktopBridge?.listProjects())) ?? []).map(
    ({ id = '' }) => id,
  );

const promises: UserPromise<Known>[] = [
  {
    promise: 'An export has the chapters as they were when it began',
    check: async (world) => {
      // Films that are not there yet stay on the list for the next round, and one that passed is
      // taken off. The loop goes over a filtered copy, so replacing the list inside it skips
      // nothing.
      for (const { film, id, chapters } of world.exports.filter((own) => existsSync(own.film))) {
        const movie = world.movies.find((own) => own.id === id) as Movie;
        assert.deepEqual(await chaptersIn(film, world, movie), chapters, film);
        world.exports = world.exports.filter((own) => own.film !== film);
      }
    },
  },
  {
    promise: 'What ends an export says so',
    after: ['Quit and start', 'Kill and start', 'Load the window again'],
    check: async (world) => {
      // An export without a film by now has gone with the window it ran in, so it is no longer
      // waited for.
      world.exports = world.exports.filter(({ film }) => existsSync(film));
    },
  },
  {
    promise: 'No movie comes, goes or changes by itself',
    check: async (world) => {
      const projects =
        (await world.desk.page.evaluate(() => window.desktopBridge?.listProjects())) ?? [];
      // Highlights are passed over by their type, and the open movie is left to `showsMovie`. With
      // one of two movies open, a single entry is expected: the other's name, then its chapters in
      // order. A movie begun and not deleted would stand beside it.
      const told = projects.flatMap(({ id, name, type, ...project }) => {
        const { chapters = [] } = (project as { zaze?: StoredMovie }).zaze ?? {};
        return type === 'zaze' && id !== world.open
          ? [[name, ...chapters.map((own) => own.name)]]
          : [];
      });
      const left = world.movies.filter(({ id }) => id !== world.open);
      const expected = left.map(({ name, chapters }) => [name, ...chapters.map((own) => own.name)]);
      assert.deepEqual(told, expected);
    },
  },
  {
    promise: 'A finished chapter stays finished',
    check: async (world) => {
      if (!(await isOnScreen(world)) || world.desk.isCutOff()) return;
      const { cutting = '' } = openOf(world);
      const cut = cutting && (await cardOf(world, cutting).locator('.hm-pill').innerText());
      await world.desk.until(async () => {
        const others = (await pills(world)).filter((pill) => pill === 'Setup' || pill === 'Failed');
        // The chapter being cut may account for one such pill. If it shows 'Failed', one is
        // allowed; if it shows 'Processing', none is. The wait gives chapters that have just
        // opened time to show their films.
        return others.length <= (cut === 'Setup' || cut === 'Failed' ? 1 : 0);
      }, 'all chapters to be as they were');
    },
  },
];

export const fullMovie: Player<Known> = {
  ...{ product: 'full-movie', begin, look, actions, promises },
  // After a restart this also compares the cards with those noted before it.
  goOn: (world) => openMovie(world, openOf(world)),
  busy: async (world) => {
    // A held cut ends only through 'The cut fails', so waiting for it at the end of a row would
    // never succeed. While there is one, no other chapter counts as work under way either.
    const isCut = openOf(world).cutting !== undefined;
    return !isCut && (await pills(world)).includes('Processing') ? 'a chapter is made' : null;
  },
};
