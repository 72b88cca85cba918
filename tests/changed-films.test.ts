/*
 * Edits a finished film without its screens and checks that each film built is the one its board
 * shows. A fake page and bridge answer the flow, and each draft request is recorded so that it can
 * be compared with the board's state. One test draws edits from a seeded chance, so a failing
 * sequence can be repeated from its seed. The others follow songs that are exchanged, undone,
 * brought back with an older round, or exported anew under the same path. The board follows some
 * changes later, so tests wait for it where they need the result.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { DraftBuildRequest } from '../common/bridge/renders.ts';
import type { DraftRound } from '../common/films/rounds.ts';
import type { Section } from '../common/films/sections.ts';
import type { Song } from '../common/films/songs.ts';
import { FLOW_KEY } from '../common/projects/storage-keys.ts';
import { readPieces, STORAGE } from '../ui/board/model/board-pieces.ts';
import type { BuildOutcome } from '../ui/board/rounds/build.ts';
import { moveBoundary } from '../ui/film/model/cut-joins.ts';
import { moveSection, removeSection } from '../ui/film/model/sections.ts';
import { withoutSong, withSongAt } from '../ui/film/model/song-list.ts';
import { addToStory } from '../ui/film/model/story-layout.ts';
import { useToastList } from '../ui/kit/toasts.tsx';
import { musicLength } from '../ui/media/playing/model/song-lengths.ts';
import { createProjectStorage } from '../ui/projects/storage/project-storage.ts';
import { createHighlights } from '../ui/veloran/flow/highlights.ts';
import { createChance } from './support/chance.ts';
import { openCloudPage } from './support/cloud-page.ts';
import { settle } from './support/open-board.ts';
import {
  CLIP_SECONDS,
  cutsFor,
  heardIn,
  proposedFilm,
  SONG_PATHS,
  withSong,
} from './support/proposed-film.ts';

/**
 * Builds per seed. Edits pile up from one build to the next, so later builds test a film that has
 * been changed many times.
 */
const ROUNDS = 12;
/** A film's last picture may give way to black so long before its music ends. */
const LONGEST_END = 4.2;

// openFilm replaces global objects, which would otherwise reach into the next test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/**
 * Spells the songs and their volumes into the path, so equal paths prove an equal mix: '/a.mp3' at
 * 0.5 gives '/mix of /a.mp3 0.5'. Trims do not show in it.
 */
const mixOf = (songs: Song[]): string =>
  `/mix of ${songs.map(({ path, volume }) => `${path} ${volume}`)}`;

/** A film at work without its screens; its rounds are there as soon as they are asked for. */
const openFilm = () => {
  // Requests in the order they were made, so the last entry belongs to the latest round.
  const built: DraftBuildRequest[] = [];
  /** Files that hold another song than they did. */
  const rewritten = new Map<string, string>();
  // Size, duration and heard beats all go through this, so a rewritten file changes in each of
  // them while its path stays the same.
  const songIn = (path: string) => rewritten.get(path) ?? path;
  const page = openCloudPage({
    buildVeloranMusicBed: async (songs) => {
      return { ok: true, path: mixOf(songs), duration: musicLength(songs) };
    },
    veloranBuildDraft: async (request) => {
      // push returns the new length, so the first round is /round1.mp4 and the numbers never
      // repeat within a film.
      const path = `/round${built.push(request)}.mp4`;
      return { ok: true, path, documentary: null, soundUnavailable: false };
    },
    onVeloranDraftProgress: () => () => {},
    // The service tells songs apart by their sizes.
    statFile: async (path) => ({ size: songIn(path).length, mtimeMs: 1 }),
    probeDurations: async ([path = '']) => {
      // The song is put into an empty list just to learn its duration, so the probe agrees with
      // what withSong gives a film.
      const [song] = withSong([], 0, songIn(path));
      return { ok: true, durationsByPath: { [path]: song?.duration ?? 0 } };
    },
    checkFilesExist: async (paths) => paths.map(() => true),
    resolveMediaPaths: async () => [],
    detectSongLeadingSilence: async () => 0,
    detectSongEnding: async () => ({ trailingSilence: 0, silenceRanges: [] }),
    audioWaveform: async () => null,
    getCaptureTimes: async () => ({}),
  });
  page.answers = ({ method, path, body }) => {
    if (path === '/veloran/contract-from-analysis') return cutsFor(body);
    // The file name serves as the analysis id. The later GET carries it in its path, and adding a
    // slash gives the song's path again, which works for songs that lie at the root.
    if (path === '/veloran/song-analysis')
      return { analysisId: body.filename, upload: { url: 'put:song' } };
    const [, song] = /^\/veloran\/song-analysis\/([^/]+)$/.exec(path) ?? [];
    return song && method === 'GET'
      ? { status: 'done', result: heardIn(songIn(`/${song}`)) }
      : undefined;
  };
  const nothing = () => {};
  // Adds to the window instead of replacing it, so what is already there stays.
  Object.assign(window, { addEventListener: nothing, removeEventListener: nothing });
  Object.assign(window, { dispatchEvent: () => true });
  vi.stubGlobal('document', { dispatchEvent: () => true });
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: nothing });
  const stored = JSON.stringify(proposedFilm());
  const getUserId = () => 'usr_1';
  const storage = createProjectStorage({
    browserStorage: {
      length: 0,
      key: () => null,
      // The film is found under one user's key only, so getUserId has to return that same id.
      getItem: (key) => (key === `${FLOW_KEY}.usr_1` ? stored : null),
      setItem: nothing,
      removeItem: nothing,
    },
    bridge: () => undefined,
    owner: getUserId,
    chapterWriter: () => undefined,
  });
  const flow = createHighlights({
    storage,
    getUserId,
    beginAnew: nothing,
    leave: nothing,
    askToStop: async () => true,
    remove: async () => {},
  });
  // The film is opened here, and what open returns is kept as close, which each test calls at its
  // end.
  return { flow, built, page, rewritten, close: flow.open() };
};

type Flow = ReturnType<typeof openFilm>['flow'];

/** What an editor may do to a finished film on any of its steps, by chance. */
const changesOf = ({ film, music, cutMap, footage, board }: Flow, seed: number) => {
  const { below, of } = createChance(seed);
  const changeSongs = (change: (songs: Song[]) => Song[]) =>
    music.changeSongs(change(film.getState().songs));
  const shape = (change: (sections: Section[]) => Section[]) =>
    cutMap.changeSections(change(film.getState().sections));
  const shot = () => of(board.shown.getState().entries).name;
  const actions: Record<string, () => unknown> = {
    song: () => changeSongs((songs) => withSong(songs, below(2), of(SONG_PATHS))),
    // Takes a song away only if there is a second one, so this edit never leaves the film without
    // music.
    single: () => changeSongs((songs) => (songs[1] ? withoutSong(songs, below(2)) : songs)),
    louder: () =>
      changeSongs((songs) => songs.map((song) => ({ ...song, volume: below(10) / 10 }))),
    // Counted back from the song's full duration, so repeated trims do not add up: a song of 180
    // seconds and a draw of 3 give 177, whatever it was before.
    trim: () =>
      changeSongs((songs) => songs.map((song) => ({ ...song, trimEnd: song.duration - below(5) }))),
    // Sections have one inner boundary fewer than their number, hence the minus one.
    boundary: () => shape((all) => moveBoundary(all, below(all.length - 1), below(40))),
    add: () => {
      const section = { id: of(['kiseh', 'couple', 'party', 'cake']), label: 'More' };
      shape((all) => addToStory(all, section, (time) => time));
    },
    // At least two sections remain, which leaves a boundary to move.
    remove: () => shape((all) => (all.length > 2 ? removeSection(all, below(all.length)) : all)),
    move: () => shape((all) => moveSection(all, below(all.length), below(all.length))),
    replace: () => board.clips.replace(shot()),
    reorder: () => board.clips.reorder(shot(), { name: shot(), side: 'after' }),
    round: () => board.rounds.select(of(film.getState().drafts)),
    undo: board.undo,
    clip: () => {
      const { files } = film.getState();
      // toSpliced returns a copy, so the array held in the film's state is not changed behind its
      // back.
      footage.changeFiles(files.toSpliced(below(files.length), 1));
    },
  };
  return {
    below,
    of,
    act: () => {
      const name = of(Object.keys(actions));
      actions[name]?.();
      // The name goes into the message of a failed check, which then lists the edits that led
      // there.
      return name;
    },
  };
};

/** Places that the music has for more shots are filled from Storage first. */
const buildFilm = async (flow: Flow, of: <T>(all: T[]) => T): Promise<BuildOutcome> => {
  const { film, board } = flow;
  const outcome = await board.build.generate();
  const { missing, source, clusters } = board.shown.getState();
  const [{ sectionId } = {}] = missing.sections;
  if (outcome.ok || !sectionId) return outcome;
  const around = { ...source, clusters };
  const stored = readPieces(around, film.getState().boardEdits).get(STORAGE) ?? [];
  // Storage must hold at least one piece here, as an id is read from the one drawn.
  board.clips.transfer([{ kind: 'storage', id: of(stored).id }], { kind: 'film', sectionId });
  return buildFilm(flow, of);
};

test.each([1, 20])(
  'whatever is changed, the film that is built is the one on its board: %i',
  async (seed) => {
    const { flow, built, close } = openFilm();
    const { film, board, steps } = flow;
    // Opening does not wait for the first round, so the test does before it changes anything.
    await vi.waitFor(() => expect(film.getState().drafts).toHaveLength(1));
    const { below, of, act } = changesOf(flow, seed);

    const done: string[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      steps.show('sections');
      // Counts down to zero inclusive, so at least one edit is made: a draw of 2 gives three.
      for (let changes = below(3); changes >= 0; changes--) {
        done.push(act());
        // Some edits follow at once and others after the film has settled, so both cases occur.
        if (below(2)) await settle();
      }
      steps.show('grid');
      expect(await buildFilm(flow, of), `${done}`).toMatchObject({ ok: true });

      const { entries, source, slots } = board.shown.getState();
      // The last request is the one that succeeded just now, as earlier attempts may have lacked
      // shots.
      const { cuts = [], songPath } = built.at(-1) ?? {};
      const { songs, sections, review, songAnalysis, files } = film.getState();
      const length = musicLength(songs);
      const pictureEnd = slots.at(-1)?.end ?? 0;
      // The same clips in the same order: each entry on the board is traced through its source row
      // to a path.
      expect(
        cuts.map(({ file }) => file),
        `${done}`,
      ).toEqual(entries.map(({ rawRow }) => source.files.get(rawRow.file ?? '')?.path));
      expect(cuts.reduce((sum, { dur }) => sum + dur, 0)).toBeCloseTo(pictureEnd, 2);
      // The picture may end before the music, but by less than the longest closing black.
      expect(length - pictureEnd).toBeLessThan(LONGEST_END);
      expect([sections.at(-1)?.end, songPath]).toEqual([length, mixOf(songs)]);
      expect(review?.song_contract?.music_analysis).toMatchObject({ beats: songAnalysis?.beats });
      // Equal numbers mean that no section is left without a place for a shot.
      expect(new Set(slots.map(({ section }) => section)).size, `${done}`).toBe(sections.length);
      const lengths = new Map(files.map(({ path }) => [path, CLIP_SECONDS]));
      // A cut uses up its length times its speed: from 2, for 3 seconds at double speed, it
      // reaches 8. This has to lie within the clip, with 0.01 to spare for rounding. Paths no
      // longer among the film's files have no limit here.
      for (const { file, start, dur, speed = 1 } of cuts)
        expect(start + dur * speed).toBeLessThan(
          (lengths.get(file) ?? Number.POSITIVE_INFINITY) + 0.01,
        );
    }
    close();
  },
);

test('another song changes only the part of a finished film that lies under it', async () => {
  const { flow, close } = openFilm();
  const { film, board, music, cutMap } = flow;
  const { of } = createChance(1);
  await vi.waitFor(() => expect(film.getState().drafts).toHaveLength(1));
  const [, fast = '', slow = ''] = SONG_PATHS;
  /** What is shown until the second song comes in. */
  const opening = () => {
    const { entries, slots } = board.shown.getState();
    const { songs, sections } = film.getState();
    // Without a second song this is NaN and no shot passes the comparison. The count checked
    // further down rules out such an empty result.
    const change = Number(songs[1]?.startTime);
    const shots = slots.map(({ start, end }, at) => ({ start, end, name: entries[at]?.name }));
    return {
      shots: shots.filter(({ end }) => end < change),
      sections: sections.flatMap(({ id, start = 0 }) => (start < change ? { id, start } : [])),
    };
  };
  music.changeSongs(withSong(film.getState().songs, 1, fast));
  cutMap.changeSections(moveBoundary(film.getState().sections, 3, 55));
  expect(await buildFilm(flow, of)).toMatchObject({ ok: true });
  const before = opening();
  expect(before.shots.length).toBeGreaterThan(8);

  music.changeSongs(withSongAt(film.getState().songs, 1, slow));
  await settle();
  // Another song must neither add nor drop parts of the day.
  expect(film.getState().sections).toHaveLength(5);
  music.changeSongs(withSong(film.getState().songs, 1, slow));
  // However many cuts the song has, nobody has to look for their shots.
  expect(await board.build.generate()).toMatchObject({ ok: true });
  // Names and times before the second song are compared exactly, so even a small shift there
  // fails.
  expect(opening()).toEqual(before);
  expect(film.getState().sections.at(-1)?.end).toBe(musicLength(film.getState().songs));

  /** When the last part of the day begins in the second song, and its shots. */
  const party = () => {
    const { entries, slots } = board.shown.getState();
    const own = slots.filter(({ section }) => section === 'party');
    // The start is measured from the second song, so it can be compared even after the first song
    // has become longer or shorter. The count under missing is the number of places in this part,
    // filled or not.
    return {
      start: Number(own[0]?.start) - Number(film.getState().songs[1]?.startTime),
      shots: entries.flatMap(({ name, sectionId }) => (sectionId === 'party' ? name : [])),
      missing: own.length,
    };
  };
  const end = party();
  music.changeSongs(withSong(film.getState().songs, 0, fast));
  await board.build.followMusic();
  // Shots and number of places have to be the same; only the start may differ, by less than 0.05
  // seconds.
  expect(party()).toEqual({ ...end, start: expect.closeTo(end.start, 1) });
  close();
});

test('a round that was made with other songs comes back whole, with them', async () => {
  const { flow, built, close } = openFilm();
  const { film, board, music } = flow;
  const { of } = createChance(1);
  await vi.waitFor(() => expect(film.getState().drafts).toHaveLength(1));
  const [own = '', , slow = ''] = SONG_PATHS;
  // Returns the song and the shots, and on each call also checks that no shot is missing or left
  // over and that the sections end with the music.
  const shown = () => {
    const { entries, missing, extra } = board.shown.getState();
    expect([missing.total, extra.total]).toEqual([0, 0]);
    const { songs, sections } = film.getState();
    expect(sections.at(-1)?.end).toBe(musicLength(songs));
    return { song: songs[0]?.path, shots: entries.map(({ name }) => name) };
  };
  const first = shown();
  // A change of its own before the song changes, so that undoing the song can be seen to leave
  // this shot replaced.
  board.clips.replace(first.shots[1] ?? '');
  const changed = shown();
  expect(changed.shots).not.toEqual(first.shots);
  music.changeSongs(withSong(film.getState().songs, 0, slow));
  await board.build.followMusic();
  // On the board another song is one step, which is taken back before the shot.
  board.undo();
  expect(shown()).toEqual(changed);
  // Brings the other song back, so that the second round is built with it.
  board.redo();
  expect(await buildFilm(flow, of)).toMatchObject({ ok: true });
  const second = shown();
  expect(second.song).toBe(slow);

  const [one, two] = film.getState().drafts as [DraftRound, DraftRound];
  await settle();
  // Choosing the older round restores its song as well as its shots, and a single undo returns to
  // the newer one.
  board.rounds.select(one);
  expect(shown()).toEqual(first);
  board.undo();
  expect(shown()).toEqual(second);
  board.redo();
  expect(await buildFilm(flow, of)).toMatchObject({ ok: true });
  // Built again, the restored round asks for the same music and the same cuts as the very first
  // request.
  expect(built.at(-1)).toMatchObject({ songPath: built[0]?.songPath, cuts: built[0]?.cuts });

  board.rounds.select(two);
  expect(shown()).toEqual(second);
  await settle();
  // Presses the action of the latest toast, which takes back the choice of the round. If there
  // were no toast nothing would happen, and the next check would fail on the song.
  useToastList.getState().at(-1)?.action?.onClick?.();
  expect(film.getState().songs).toMatchObject([{ path: own }]);
  expect(await buildFilm(flow, of)).toMatchObject({ ok: true });
  expect(shown().song).toBe(own);
  close();
});

test('a song that was exported anew is heard anew, and the next film is cut to it', async () => {
  const { flow, built, page, rewritten, close } = openFilm();
  const { film } = flow;
  const { of } = createChance(1);
  // Counts the analysis requests since the film was opened, not just the latest ones.
  const analysed = () => page.bodies('/veloran/song-analysis').length;
  const [path = '', , slow = ''] = SONG_PATHS;
  await vi.waitFor(() => expect(film.getState().drafts).toHaveLength(1));
  // The film is of an earlier version, which kept nothing of its songs' files.
  expect(await buildFilm(flow, of)).toMatchObject({ ok: true });
  // A song whose file has not changed is not sent for analysis again.
  expect(analysed()).toBe(0);

  // The path stays and the content changes. The fake size is the length of the path text, so the
  // two songs need names of different length for the change to be noticed.
  rewritten.set(path, slow);
  // Expects one request after each of two builds: the first hears the new file, and the second
  // must not ask again.
  for (const times of [1, 1]) {
    expect(await buildFilm(flow, of)).toMatchObject({ ok: true });
    expect(analysed()).toBe(times);
  }
  const { songs, review } = film.getState();
  // The path is the old one but the duration is that of the new content, so the song was measured
  // again.
  expect(songs).toMatchObject([{ path, duration: withSong([], 0, slow)[0]?.duration }]);
  const beats = heardIn(slow).beats.map((beat) => expect.closeTo(beat, 3));
  expect(review?.song_contract?.music_analysis).toMatchObject({ beats });
  // Adds up the lengths of the cuts, to show that the pictures were fitted to the new music as
  // well.
  const seconds = built.at(-1)?.cuts.reduce((sum, { dur }) => sum + dur, 0) ?? 0;
  expect(musicLength(songs) - seconds).toBeLessThan(LONGEST_END);
  close();
});
