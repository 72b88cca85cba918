import { readdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import type { StoredFlow } from '../../../common/films/flow.ts';
import { makeColourClips } from '../../../scripts/sample/colour-clips.ts';
import { beatTimes, makeSong } from '../../../scripts/sample/song.ts';
import { canSpeak } from '../../../scripts/sample/voices.ts';
import { hasRecogniser } from '../../../service/scans/recogniser.ts';
import { sectionColor } from '../../../ui/film/model/sections.ts';
import { FLOW_STEPS } from '../../../ui/film/model/steps.ts';
import type {} from '../../../ui/projects/storage/tovix-project-storage.ts';
import { scanOf } from '../../support/film.ts';
import { makeMedia } from '../../support/media.ts';
import { savedFilm } from '../../support/open-film.ts';
import type { Desk } from '../desk.ts';
import type { World as WorldOf } from '../engine.ts';
import { fillFolder } from '../footage.ts';
import { markSong, toneOf } from '../marked-songs.ts';
import type { SeenFilm } from '../seen-film.ts';

/** Two couples' highlights, and where everything of them is found in the window. */

export const COUPLES = ['Ana & Tom', 'Lia & Noa'];
export const CLIPS = 10;
const CLIP_SECONDS = 5;
const SONGS = { 'First dance.wav': 0, 'Last dance.wav': 5 };
export const SONG_NAMES = Object.keys(SONGS);
const SONG = { bpm: 132, seconds: 20 };
const PARTS = { preparation: 'Preparation', party: 'Party' };

/**
 * Said in clips of the second couple, and taken up by a recorder as well: shorter ones it would not be sure
 * of. The first goes on in the camera's next clip.
 */
export const SPEECHES = {
  'Toast.mp4':
    'please raise your glass to my best friend and her husband may your house be full of music and your days be long and bright and may we dance at your table again next summer',
  'Thanks.mp4':
    'thank you for coming to our wedding tonight we love you all and we will dance with every one of you until the morning',
};
export const SPEECH_NAMES = Object.keys(SPEECHES);
const SPEECH = { seconds: 8, from: 0.6 };
export const RECORDER = 'Recorder.wav';
/** Heard through the recorder alone, above every voice. */
export const RECORDER_MARK = 7;

/** As cameras have it, sound goes on behind the last picture. */
const PICTURE_SECONDS = SPEECH.seconds - 0.1;

const makeSpeeches = async (into: string, after: number): Promise<void> => {
  const pictures = await makeColourClips(into, 2, {
    ...{ seconds: PICTURE_SECONDS, after, tellsTime: true, fps: 50 },
  });
  const voices = Object.values(SPEECHES).map((text) => `flite=text='${text}':voice=slt`);
  for (const [index, name] of SPEECH_NAMES.entries()) {
    const picture = pictures[index] ?? '';
    const sound = ['-f', 'lavfi', '-i', `${voices[index]},adelay=${SPEECH.from * 1000},apad`];
    // As long as its film says: a clip of another length is not the one that is looked for.
    const length = ['-t', `${SPEECH.seconds}`];
    await makeMedia(into, name, '-i', picture, ...sound, '-c:v', 'copy', ...length);
    rmSync(picture);
  }
  const padded = voices.map((voice, index) => `${voice},apad=whole_dur=10,atrim=end=10[v${index}]`);
  const said = `${padded.join(';')};[v0][v1]concat=n=2:v=0:a=1,aresample=44100[said]`;
  const own = `aevalsrc='${toneOf(RECORDER_MARK, 0.06)}':s=44100[own]`;
  const recording = `${said};${own};[said][own]amix=normalize=0:duration=first[out]`;
  await makeMedia(into, RECORDER, '-filter_complex', recording, '-map', '[out]');
};

/** Cameras begin their names anew: each couple's clips are called the same. */
export interface Film {
  id: string;
  couple: string;
  /** Of its footage, on the drive. */
  folder: string;
  /** Among all colours. */
  firstClip: number;
  /** It opens with what was said that day. */
  hasSpeech: boolean;
  /** Where something was decided last: the others are as they were. */
  touched: Step[];
  /** What it showed when it was left. */
  shown?: Partial<Shown>;
  /** The project that the film of before went to when this one was made anew. */
  before?: string;
  wasAskedForInterviews?: boolean;
  /** One was taken out: of much fewer there would be no film. */
  lacksClip?: boolean;
  /** Another one was made of the same footage: nothing of this one changes until it is opened again. */
  made?: MadeFilm;
  /** The rounds on which the script was changed, which the next film has only. */
  rewritten?: string[];
  /** The speeches that its board showed when the last film was asked for; unknown where the script was changed. */
  speeches?: string[];
}

/** A film as it was when another one took its place. */
export interface MadeFilm {
  /** At the service. */
  job: string;
  seen: SeenFilm;
  /** On its board. */
  speeches: string[];
  /** Its board and its songs were those of its last round. */
  isSettled: boolean;
}

type Step = 'Song' | 'Footage' | 'Sections' | 'Tag';
const MOST_TOUCHED = 2;

export const touch = ({ open }: World, step: Step): void => {
  open.touched = [step, ...open.touched.filter((one) => one !== step)].slice(0, MOST_TOUCHED);
};

export interface Known {
  films: Film[];
  /** Films that were made anew, and left no project: each is expected to, once it is opened by its row. */
  atService: Film[];
  open: Film;
  /** By couples. */
  notes: Record<string, string>;
}
export type World = WorldOf<Known>;

const storedFilm = async (
  desk: Desk,
  { id, folder: name, firstClip, hasSpeech }: Film,
): Promise<StoredFlow> => {
  const folder = join(desk.drive, name);
  await fillFolder(
    folder,
    {
      ...{
        CLIPS,
        CLIP_SECONDS,
        SONGS,
        SONG,
        SPEECHES,
        SPEECH,
        firstClip,
        hasSpeech,
        RECORDER_MARK,
      },
      speeches: `${makeSpeeches}`,
    },
    async (into) => {
      const couple = firstClip / CLIPS;
      for (const [place, [name, key]] of Object.entries(SONGS).entries()) {
        const song = await makeSong(into, name, { ...SONG, key: key + couple });
        await markSong(song, couple * SONG_NAMES.length + place);
      }
      const clips = await makeColourClips(into, CLIPS, {
        ...{ seconds: CLIP_SECONDS, after: firstClip, tellsTime: true, fps: 50 },
      });
      for (const [index, clip] of clips.entries())
        renameSync(clip, join(into, `C${String(index + 1).padStart(2, '0')}.mp4`));
      if (hasSpeech) await makeSpeeches(into, 2 * CLIPS);
    },
  );
  const parts = Object.entries(PARTS);
  const partOf = (place: number, count: number) => Math.floor((place * parts.length) / count);
  const files = readdirSync(folder)
    .sort()
    .filter((name) => name.endsWith('.mp4'))
    .map((name, index) => ({
      ...{ path: join(folder, name), name, tagTouched: true },
      duration: name in SPEECHES ? SPEECH.seconds : CLIP_SECONDS,
      tag: name in SPEECHES ? null : parts[partOf(index, CLIPS)]?.[0],
    }));
  const song = join(folder, 'First dance.wav');
  const beats = beatTimes(SONG);
  const downbeats = beats.filter((_beat, index) => index % 4 === 0);
  const length = SONG.seconds / parts.length;
  return {
    ...{ projectId: id, stepIndex: 3, stepOrderVersion: 1, weddingDate: '2026-06-20' },
    songs: [{ path: song, name: 'First dance', duration: SONG.seconds, trimEnd: SONG.seconds }],
    songAnalyses: { [song]: { bpm: SONG.bpm, beats, downbeats, segments: [] } },
    sections: parts.map(([part, label], place) => ({
      ...{ id: part, label, color: sectionColor(part, place) },
      ...{ start: place * length, end: (place + 1) * length },
    })),
    dupScan: scanOf(files, 2),
    files,
  };
};

export const songOf = ({ desk, open }: World, name: string): string =>
  join(desk.drive, open.folder, name);

export const showStep = async ({ desk }: World, step: Step | 'Export'): Promise<void> => {
  const tab = desk.page.locator('.ui-rail button, nav button, button').filter({
    hasText: new RegExp(`^\\d${step}$`),
  });
  await tab.first().click();
  // The page before it can still be pressed for a moment.
  const id = FLOW_STEPS.find(({ label }) => label === step)?.id;
  await desk.page.locator(`.vel-stage[data-step="${id}"]`).waitFor();
};

/** What the Tag step offers where the film on the board is the one that is asked for. */
export const BACK = 'Back to export';

export const isOnBoard = ({ desk }: World) =>
  desk.button('GENERATE').or(desk.button('ADJUST SHOTS')).first().isVisible();

/** Whatever step is shown: no film is being made in its place. */
export const hasBoard = ({ desk }: World): Promise<boolean> =>
  desk.page.locator('.vel-stepchip:not([aria-disabled])').filter({ hasText: 'Export' }).isVisible();

export const shots = ({ desk }: World) =>
  desk.page.locator('.vel-clustergrid > .vel-boardtile[data-film-key]');

export const nameOf = (tile: Locator): Promise<string | null> => tile.getAttribute('title');

/** Without the service new music is given up only then. */
const LONGEST_FITTING_MS = 150_000;

/** All sections with their shots. */
export const showBoard = async (world: World): Promise<void> => {
  if (!(await isOnBoard(world))) await showStep(world, 'Export');
  const fitting = world.desk.button(/^(Fitting the film|Waiting for a connection)/);
  const isFitting = () => fitting.isVisible();
  await world.desk.until(async () => (await isOnBoard(world)) || (await isFitting()), 'the board');
  await fitting.waitFor({ state: 'hidden', timeout: LONGEST_FITTING_MS });
  await world.desk.until(() => isOnBoard(world), 'the board');
  const closed = world.desk.page.locator('.vel-clusterbar[aria-expanded=false]');
  if ((await closed.count()) > 0) await world.desk.button('ALL').click();
  await world.desk.until(async () => (await closed.count()) === 0, 'all sections');
};

export const projects = ({ desk }: World) =>
  desk.page.evaluate(() =>
    window.tovixProjectStorage
      .listProjects()
      .map(({ id, name, cloudJobId: job }) => ({ id, name, job })),
  );

export const projectIds = async (world: World): Promise<string[]> =>
  (await projects(world)).map(({ id }) => id);

/**
 * The open film's is marked, and stands above the others: these are found by their names. Films that were
 * made anew share one, and are told apart by their order.
 */
export const rowOf = async (world: World, film: Film): Promise<Locator> => {
  const rows = world.desk.page.locator('.vel-projectrow');
  // Reels lead there with a button of another name.
  const toProjects = world.desk.button(/^(Show p|P)rojects$/).first();
  if (!(await rows.first().isVisible())) await toProjects.click();
  await rows.first().waitFor();
  const { projectId: openId } = await savedFilm(world.desk.page);
  const namesakes = await world.desk.until(async () => {
    const listed = await projects(world);
    const isWhole = (await rows.count()) === listed.length;
    const isListed = isWhole && listed.some(({ id }) => id === film.id);
    if (!isListed) return null;
    return listed.filter(({ id, name }) => name === film.couple && id !== openId);
  }, `${film.couple} in the list`);
  if (film.id === openId) return rows.and(world.desk.page.locator('.is-current'));
  const title = world.desk.page.getByTitle(film.couple, { exact: true });
  return rows
    .and(world.desk.page.locator(':not(.is-current)'))
    .filter({ has: title })
    .nth(namesakes.findIndex(({ id }) => id === film.id));
};

export const openFilm = async (world: World, film: Film): Promise<void> => {
  const { desk } = world;
  const { id, couple } = film;
  await (await rowOf(world, film)).locator('button').first().click();
  const stopUpload = desk.button('Stop and open');
  await desk.until(async () => {
    if (await stopUpload.isVisible()) await stopUpload.click();
    return (await savedFilm(desk.page)).projectId === id;
  }, `${couple}’s film`);
  await desk.page.locator('.vel-stage[data-step]').waitFor();
};

/** Its newest round, once none is made any more. */
export const newestRound = ({ desk }: World) =>
  desk.until(async () => {
    const { drafts } = await savedFilm(desk.page);
    const isMade = await desk.page.locator('.vel-generatebtn[aria-busy=true]').count();
    return isMade === 0 ? drafts?.at(-1) : null;
  }, 'the round');

/** The film whose edits are on the board. */
export const shownRound = async (world: World): Promise<string> => {
  const newest = await newestRound(world);
  const { boardEdits } = await savedFilm(world.desk.page);
  return boardEdits?.activeRoundPath ?? newest.moviePath ?? '';
};

/** With their lengths: a word less makes one shorter. */
export const speechesOnBoard = async (world: World): Promise<string[]> => {
  await showBoard(world);
  return world.desk.page
    .locator('[data-docu-kind=speech]')
    .evaluateAll((all) =>
      all.map((tile) => `${(tile as HTMLElement).title} ${tile.ariaDescription}`),
    );
};

/** What its steps and its board say of a film, in the words and places that a user sees. */
export interface Shown {
  songs: string[];
  recorders: string[];
  sections: string[];
  tags: string[];
  shots: string[];
  rounds: string[];
}

const textsOf = (places: Locator): Promise<string[]> =>
  places.evaluateAll((all) =>
    all.map((place) => {
      const texts = document.createTreeWalker(place, NodeFilter.SHOW_TEXT);
      const words: string[] = [];
      while (texts.nextNode()) words.push(texts.currentNode.textContent?.trim() ?? '');
      return words.join(' ');
    }),
  );

/** Of the song that is chosen. */
export const volumeOf = ({ desk }: World) =>
  desk.page.getByRole('slider', { name: 'Volume', exact: true });

const lookAtSongs = async (world: World): Promise<string[]> => {
  const { page } = world.desk;
  await showStep(world, 'Song');
  const clips = page.locator('.music-clip');
  await clips.first().waitFor();
  const places = await clips.evaluateAll((all) =>
    all.map((clip) => {
      const round = (text = '') => text.replace(/\d+\.\d+/g, (number) => (+number).toFixed(1));
      const parts = [...clip.querySelectorAll<HTMLElement>('.music-handle')];
      const handles = parts.map((part) => [part.ariaLabel, round(part.style.cssText)].join(' '));
      // How much time the timeline shows is nobody's decision.
      const { offsetLeft, offsetWidth } = clip as HTMLElement;
      const unit = (all[0] as HTMLElement).offsetWidth;
      const place = [offsetLeft, offsetWidth].map((pixels) => (pixels / unit).toFixed(1));
      return [...place, ...handles].join('; ');
    }),
  );
  const heads = page.locator('.music-head[data-selected]');
  const volumes: string[] = [];
  for (const head of await heads.all()) {
    await head.locator('h2').click();
    volumes.push(await volumeOf(world).inputValue());
  }
  return [...(await textsOf(heads.locator(':scope > :not(footer)'))), ...volumes, ...places];
};

const lookAtRecorders = async (world: World): Promise<string[]> => {
  await showStep(world, 'Footage');
  await world.desk.button('Recorder audio').waitFor();
  return textsOf(world.desk.page.locator('.sound-files li'));
};

const lookAtTags = async (world: World): Promise<string[]> => {
  const { page } = world.desk;
  await showStep(world, 'Tag');
  const cards = page.locator('.mp-card');
  await cards.first().waitFor();
  const sections = await textsOf(page.locator('.mp-section'));
  const clips = await cards.evaluateAll((all) =>
    all.map((card) => {
      const name = card.querySelector('.mp-name')?.getAttribute('title');
      return `${name} ${(card as HTMLElement).style.getPropertyValue('--tag')}`;
    }),
  );
  return [...sections, ...clips];
};

const lookAtShots = async (world: World): Promise<string[]> => {
  await showBoard(world);
  return world.desk.page.locator('[data-section-id]').evaluateAll((all) =>
    all.map((section) => {
      const tiles = [...section.querySelectorAll<HTMLElement>('.vel-clustergrid > *')];
      const names = tiles.map(({ dataset: { filmFrame }, title, ariaDescription }) => {
        if (!filmFrame) return [title, ariaDescription].join(' ');
        const [path = '', start = 0, , rotation = 0] = JSON.parse(filmFrame);
        return `${path.split('/').at(-1)}@${start}+${rotation ?? 0}`;
      });
      return [section.getAttribute('data-section-id'), ...names].join(' ');
    }),
  );
};

const lookAtRounds = async ({ desk }: World): Promise<string[]> => {
  const rounds = desk.button('Rounds');
  const isOpen = (await rounds.getAttribute('aria-expanded')) === 'true';
  if (!isOpen) await rounds.click();
  const list = desk.page.locator('.vel-dockroundlist');
  await list.waitFor();
  const texts = await textsOf(list.locator('.vel-dockround'));
  if (!isOpen) await rounds.click();
  return texts;
};

const lookAtSections = async (world: World): Promise<string[]> => {
  await showStep(world, 'Sections');
  const parts = world.desk.page.getByRole('group', { name: /Drag to reorder/ });
  await parts.first().waitFor();
  return textsOf(parts);
};

/** Each step takes a moment to be shown: those are left out that nobody has touched. */
export const look = async (world: World): Promise<Partial<Shown>> => {
  // A board that is shown cuts its film to songs and sections that changed, which moves their borders.
  await showBoard(world);
  await newestRound(world);
  const { touched } = world.open;
  return {
    ...(touched.includes('Song') && { songs: await lookAtSongs(world) }),
    ...(touched.includes('Footage') && { recorders: await lookAtRecorders(world) }),
    ...(touched.includes('Sections') && { sections: await lookAtSections(world) }),
    ...(touched.includes('Tag') && { tags: await lookAtTags(world) }),
    shots: await lookAtShots(world),
    rounds: await lookAtRounds(world),
  };
};

/** Both films with their first round. */
export const beginFilms = async (desk: Desk): Promise<Known> => {
  const canHear = (await canSpeak()) && (await hasRecogniser());
  const films = COUPLES.map(
    (couple, index): Film => ({
      ...{ id: `proj_${index}`, couple, folder: couple, firstClip: index * CLIPS },
      hasSpeech: index === 1 && canHear,
      touched: [],
    }),
  );
  const records = await Promise.all(films.map((film) => storedFilm(desk, film)));
  await desk.page.evaluate(
    (projects) => window.tovixProjectStorage.saveProjects(projects),
    films.map(({ id, couple }, index) => ({
      ...{ id, name: couple, renamed: true, flow: records[index] ?? {} },
    })),
  );
  const [first = films[0] as Film, ...others] = films;
  const world: World = { desk, films, atService: [], open: first, notes: {} };
  for (const film of [first, ...others]) {
    await openFilm(world, film);
    if (film.hasSpeech) {
      await showStep(world, 'Footage');
      await desk.button('Speeches').click();
      await showStep(world, 'Tag');
    }
    // Pressed before its clips were looked at, Generate only begins that.
    const generate = desk.page.locator('.mp-palette-generate:enabled');
    await desk.until(async () => {
      if (await generate.isVisible()) await generate.click();
      return (await savedFilm(desk.page)).cloudJobId;
    }, `${film.couple}’s job`);
    await newestRound(world);
    film.shown = await look(world);
    world.open = film;
  }
  return { films, atService: [], open: world.open, notes: {} };
};
