/*
 * Runs Live chapters from preparation to export against a faked page and back-end. `openLive`
 * builds a movie with one chapter and opens it, and each test replaces just the bridge calls it
 * cares about, then drives the chapter through `live` and reads the outcome from `part`, the
 * movie's reports or the recorded requests. Much of the work goes on after a call has returned,
 * which is why many expectations wait with `vi.waitFor`. The tests centre on when a film must be
 * made anew, which files may go into an export, and what is said when one fails.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { FullMovieExportRequest } from '../../../common/bridge/full-movie.ts';
import type { LiveChapterRequest } from '../../../common/bridge/live-chapters.ts';
import type { DesktopBridge } from '../../../common/bridge/table.ts';
import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';
import type { WrittenFilm } from '../../../common/films/written-film.ts';
import { pathOfAsked } from '../../../common/media/source.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { useToastList } from '../../kit/toasts.tsx';
import { tellRelinked } from '../../media/relinked.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import type { ProjectStorage } from '../../projects/storage/project-storage.ts';
import { followMovedFiles } from '../moved-files.ts';
import { createMovie } from '../movie.ts';
import { createWholeFilm } from '../whole-film.ts';
import { chapterLanes } from './lanes.ts';
import { createLive } from './live.ts';

afterEach(() => vi.unstubAllGlobals());

/** A take in files of 10 s each: the chapter plays by itself unless it has a recorder. */
const prepared = ({ files, recorders = [] }: LiveChapterRequest): LiveChapterResult => {
  // Laid end to end: the file at index 0 runs from 0 to 10 and the one at index 1 from 10 to 20.
  // The first has no `shared`, as nothing comes before it.
  const video = files.map((file, index) => ({
    ...{ file, tlStart: 10 * index, tlEnd: 10 * index + 10, srcIn: 0 },
    ...(index > 0 && { shared: 0 }),
  }));
  const preparedFiles = files.map((path) => ({
    ...{ path, duration: 10, hasVideo: true, hasAudio: true, sourcePlayable: true },
  }));
  return {
    ...{ video, audio: video, duration: 10 * files.length, sync: [], syncWarning: null },
    ...{ preparedFiles, hasRecorder: recorders.length > 0, sourceLinked: true, outputDir: '/out' },
  };
};

/**
 * The chapter is `party`, with clips `/0.mp4`, `/1.mp4` and so on that all carry its tag. Entries
 * in `bridge` are spread last and replace the defaults, so `asked` stays empty in a test that
 * brings its own `prepareLiveChapter`.
 */
const openLive = (count: number, bridge: Partial<DesktopBridge> = {}) => {
  const asked: LiveChapterRequest[] = [];
  openCloudPage({
    checkFilesExist: async (paths) => paths.map((path) => !path.startsWith('/away')),
    pathToFileUrl: async (path) => `media://file${path}`,
    prepareLiveChapter: async (request) => {
      asked.push(request);
      // A film path comes back only for a request that carries an earlier result, as `renderLive`
      // sends it. A first preparation therefore has a result but no film.
      const moviePath = request.prepared ? '/out/live.mp4' : undefined;
      return { ok: true, ...prepared(request), ...(moviePath && { moviePath }) };
    },
    cancelLiveChapter: async () => {},
    onLiveChapterProgress: () => () => {},
    onFullMovieExportProgress: () => () => {},
    fullMovieHoldFilm: async (film) => film,
    fullMovieReleaseFilms: async () => {},
    ...bridge,
  });
  const storage = {
    available: false,
    // With storage unavailable `remember` returns early, so no tags of other films interfere.
    // `writesOf` is still needed, because opening and closing a chapter write its copy without
    // asking whether storage is available.
    getItem: () => null,
    setItem: () => {},
    removeItem: () => {},
    writesOf: () => ({ setChapterFlow: async () => {} }),
  } as unknown as ProjectStorage;
  const footage = Array.from({ length: count }, (_, index) => ({
    ...{ path: `/${index}.mp4`, name: `${index}.mp4`, tag: 'party' },
  }));
  const files = footage.map(({ path }) => path);
  const chapters = [
    { id: 'party', name: 'Party', engine: 'live' as const, live: { footage, files } },
  ];
  const getUserId = () => 'usr_1';
  const movie = createMovie({ projectId: 'zaze_1', initial: { chapters }, storage, getUserId });
  const live = createLive(movie, 'party');
  const close = live.open();
  const report = () => movie.reports.getState().party;
  return { asked, movie, live, close, report, part: live.part.getState };
};

test('only a change of what is filmed or heard has the chapter prepared again', async () => {
  const { live, close, report, part } = openLive(3);
  expect(report()?.api?.ready).toBe(true);
  await live.preparing.run();
  expect(part().result?.duration).toBe(30);
  expect(part().submittedFiles?.[0]?.submittedAt).toBeGreaterThan(0);
  // Without a recorder the chapter plays from its own recordings, one address for each of the
  // three.
  await vi.waitFor(() => expect(report()?.monitor?.sourceUrls).toHaveLength(3));

  const { footage = [] } = part();
  // A length isn't part of what `filmedIn` compares, so the result survives.
  live.footage.changeFiles(footage.map((file) => ({ ...file, duration: 10 })));
  expect(part().result).toBeTruthy();
  // Its drive came back under another name.
  live.footage.changeFiles(
    footage.map((file) => (file.path === '/1.mp4' ? { ...file, path: '/new/1.mp4' } : file)),
    new Map([['/1.mp4', '/new/1.mp4']]),
  );
  // The paths inside the result followed the move, or the film would still name `/1.mp4` where the
  // chapter has `/new/1.mp4`.
  expect(part().result?.video.map(({ file }) => file)).toEqual(part().files);
  live.footage.changeFiles(footage.map((file, index) => (index ? file : { ...file, tag: null })));
  expect(part()).toMatchObject({ result: null, excludedFiles: ['/0.mp4'] });
  // This clip arrives without a tag. The chapter has a single section, so the clip gets its id and
  // isn't excluded, while `/0.mp4`, known before and untagged by hand, stays out.
  const added = { path: '/added.mp4', name: 'added.mp4', tag: null };
  live.footage.changeFiles([...(part().footage ?? []), added]);
  expect(part().excludedFiles).toEqual(['/0.mp4']);
  await live.preparing.run();
  // Of the three paths one is left: the second `/a.wav` is a duplicate, and the `.ogg` file isn't
  // taken.
  live.recorders.add(['/a.wav', '/b.ogg', '/a.wav']);
  expect(part()).toMatchObject({ result: null, recorders: ['/a.wav'] });
  // Five more on top of the one already there would make six. The whole addition is refused, not
  // cut down to the four that would still fit.
  live.recorders.add(['/1.wav', '/2.wav', '/3.wav', '/4.wav', '/5.wav']);
  expect(live.page.getState().recorderMessage).toBe('You can select up to 5 recorder files.');
  expect(part().recorders).toEqual(['/a.wav']);
  // Closing takes back what the chapter reported, so the movie can't go on using a closed
  // chapter's functions.
  close();
  expect(report()).toMatchObject({ api: null, monitor: null, isRunning: false });
});

test('recordings follow each other as they were filmed, whatever they are called', async () => {
  // The times put `/1.mp4` first, then `/2.mp4`, then `/0.mp4`, which differs from the order of
  // the names.
  const times: Record<string, number> = { '/0.mp4': 3, '/1.mp4': 1, '/2.mp4': 2 };
  const { live, close, asked, part } = openLive(3, { getCaptureTimes: async () => times });
  // Sorting begins when the chapter is opened but waits for the capture times, so the new order
  // shows up a little later.
  await vi.waitFor(() => expect(part().files).toEqual(['/1.mp4', '/2.mp4', '/0.mp4']));
  await live.preparing.run();
  expect(asked[0]?.files).toEqual(part().files);
  close();
});

test('a cancelled preparation leaves neither a film nor an error; too many files are refused', async () => {
  // Filled in once the back-end is asked, which lets the test answer after the cancellation
  // instead of before it.
  let answer = (_reply: { ok: false; error: string }) => {};
  const slow = openLive(2, {
    prepareLiveChapter: () =>
      new Promise((resolve) => {
        answer = resolve;
      }),
  });
  const run = slow.live.preparing.run();
  await vi.waitFor(() => expect(slow.report()?.isRunning).toBe(true));
  await Promise.resolve();
  slow.live.preparing.cancel();
  // The late answer is itself a failure. `prepareLive` checks the signal before it looks at the
  // reply, so this text never becomes the chapter's error.
  answer({ ok: false, error: 'ffmpeg was killed' });
  await run;
  expect(slow.live.preparing.state.getState()).toMatchObject({ isPreparing: false, error: '' });
  expect(slow.part().result ?? null).toBeNull();

  // One clip more than the limit. The refusal comes before the back-end is called, which is why
  // `asked` is empty, and it still counts as a failure in the report.
  const many = openLive(101);
  expect(many.report()?.api?.ready).toBe(false);
  await many.live.preparing.run();
  expect(many.asked).toEqual([]);
  expect(many.live.preparing.state.getState().error).toMatch('up to 100 files');
  expect(many.report()?.hasFailed).toBe(true);
});

test('a film that was joined for an export is released, also when the export fails', async () => {
  const released: string[] = [];
  const { live } = openLive(2, {
    exportDraftMovie: async () => ({ ok: false, error: 'The disk is full' }),
    // `push` returns the new length, so the comparison both records the path and answers true.
    discardLiveExport: async (path) => released.push(path) > 0,
  });
  await live.preparing.run();
  live.exportFilm();
  await vi.waitFor(() => expect(released).toEqual(['/out/live.mp4']));
  expect(live.preparing.state.getState().error).toBe('The disk is full');
  // The joined film was made for this export alone. If its path had been kept in the result, the
  // chapter would point to a file that is gone.
  expect(live.part.getState().result?.moviePath).toBeUndefined();
});

test('the whole film has every recording of the chapter, and names what is away', async () => {
  const films: unknown[] = [];
  const { live, movie } = openLive(2, {
    fullMovieExport: async (request) => {
      films.push(...request.films);
      return { ok: true, file: '/whole.mp4' };
    },
  });
  await live.preparing.run();
  const whole = createWholeFilm(movie);
  await whole.exportFilm();
  // Each recording goes in whole, from 0 for 10 seconds. Without a recorder no joined film is
  // needed, so the paths are those of the recordings themselves.
  const range = { sourceStart: 0, duration: 10 };
  expect(films).toEqual([
    { name: 'Party 1', path: '/0.mp4', segments: [range] },
    { name: 'Party 2', path: '/1.mp4', segments: [{ ...range, shared: 0 }] },
  ]);
  expect(whole.state.getState()).toMatchObject({ phase: 'done', outPath: '/whole.mp4' });

  // In another order it would be another film.
  whole.state.setState({ phase: 'idle' });
  useToastList.setState([], true);
  // Not awaited yet, so that the chapters disappear while the export is under way. It must then
  // end without a finished state, and a toast explains why.
  const late = whole.exportFilm();
  movie.changeChapters(() => []);
  await late;
  expect(whole.state.getState()).toMatchObject({ phase: 'idle', outPath: null });
  expect(useToastList.getState().at(-1)?.message).toContain('as they were when it began');
  // No chapter is left now, so this export is turned down with another message.
  await whole.exportFilm();
  expect(movie.screen.getState().message).toBe('Finish at least one chapter first.');
});

test('a timeline never names another wedding’s recording in the place of a chapter’s own', async () => {
  const fullMovieOpenInEditor = vi.fn(async () => ({ ok: true, opened: true, file: '' }) as const);
  const { live, movie } = openLive(1, {
    fullMovieOpenInEditor,
    // A file is called another wedding's only where a size was passed along for it. The sizes
    // noted in the record further down are what trigger that answer.
    resolveMediaPaths: async (paths, marks) =>
      paths.map((path, at) => ({
        path,
        exists: false,
        ...(marks?.[at]?.bytes && { isOther: true }),
      })),
  });
  Object.assign(window, { addEventListener: () => {}, removeEventListener: () => {} });
  await live.preparing.run();
  // Set after the preparation, so the chapter has a result and the check is first met on the way
  // to the editor.
  movie.record.setState({ sources: { '/0.mp4': { bytes: 70 } } });
  live.openEditor('premiere');
  await vi.waitFor(() => expect(live.leaving.getState()).toBeNull());
  expect(live.preparing.state.getState().error).toBe(
    'Party: connect the drive with the original files.',
  );
  // The failure has to come from the check in `open`, before the editor gets any chapter.
  expect(fullMovieOpenInEditor).not.toHaveBeenCalled();
});

test('why a film was not exported is said elsewhere, and whose it is, once its movie was left', async () => {
  const error = 'The disk is full.';
  const { live, movie } = openLive(1, { exportDraftMovie: async () => ({ ok: false, error }) });
  useProjectsAndJobs.setState({ projects: [{ id: movie.projectId, name: 'Maya & Tom' }] });
  useToastList.setState([], true);
  await live.preparing.run();
  // Exports once, waits until `leaving` is empty again, and returns the toasts so far. The
  // chapter's own error is expected both times; only the toast depends on whether the movie was
  // left.
  const exportInVain = async () => {
    live.exportFilm();
    await vi.waitFor(() => expect(live.leaving.getState()).toBeNull());
    expect(live.preparing.state.getState().error).toBe(error);
    return useToastList.getState().map(({ message }) => message);
  };
  Object.assign(window, { addEventListener: () => {}, removeEventListener: () => {} });
  const leave = movie.open();
  // While the movie is open the error in the chapter is enough, so there is no toast.
  expect(await exportInVain()).toEqual([]);
  leave();
  expect(await exportInVain()).toEqual([`Party of “Maya & Tom” was not exported: ${error}`]);
});

test('an exported film is shown until a chapter has another one, or its file is gone', async () => {
  let madeOf: string[] | undefined;
  const fullMovieExport = vi.fn(async (request: FullMovieExportRequest) => {
    madeOf = request.madeOf;
    return { ok: true, file: '/whole.mp4' } as const;
  });
  const revealFile = vi.fn(async () => {});
  const gone = new Set<string>();
  // Stands for the look at the disk. It also checks that the film is remembered with the same
  // sources, in the same order, as the export was asked with.
  const isFilmThere = async ({ path, sources }: WrittenFilm) => {
    // In the same order: of others it would be another film.
    expect(sources?.map(pathOfAsked)).toEqual(madeOf);
    return !gone.has(path);
  };
  const { live, movie } = openLive(1, { fullMovieExport, revealFile, isFilmThere });
  // Collects the listeners that are added to the window, so the test can call them itself as
  // though the user had come back to it.
  const focus: (() => Promise<void>)[] = [];
  Object.assign(window, {
    addEventListener: (_event: string, look: () => Promise<void>) => focus.push(look),
    removeEventListener: () => {},
  });
  await live.preparing.run();
  const whole = createWholeFilm(movie);
  const stop = whole.follow();
  useToastList.setState([], true);
  await whole.exportFilm();
  expect(useToastList.getState()).toEqual([]);
  // Nothing has changed since the first export, so the existing file is revealed and no second one
  // is written.
  await whole.exportFilm();
  await vi.waitFor(() => expect(revealFile).toHaveBeenCalledWith('/whole.mp4'));
  expect(fullMovieExport).toHaveBeenCalledOnce();
  expect(madeOf).toEqual(['/0.mp4']);
  gone.add('/whole.mp4');
  // The file has vanished meanwhile. Looking again must bring the state back to idle, or the
  // button would go on offering a film that no longer exists.
  await Promise.all(focus.map((look) => look()));
  expect(whole.state.getState().phase).toBe('idle');

  gone.clear();
  await whole.exportFilm();
  // A new recorder drops the chapter's result. Once it is prepared again, the film exported before
  // no longer shows what the movie has.
  live.recorders.change(['/a.wav']);
  await live.preparing.run();
  expect(whole.state.getState().phase).toBe('idle');
  stop();
});

test('an export that is cancelled while a chapter gets its film ends there', async () => {
  let finish: (() => void) | undefined;
  const fullMovieExport = vi.fn(async () => ({ ok: true, file: '/whole.mp4' }) as const);
  const { live, movie } = openLive(1, {
    fullMovieExport,
    fullMovieExportCancel: async () => ({ ok: true }),
    prepareLiveChapter: async (request) => {
      // Only the request for the film is held up. The first preparation goes through, which gives
      // the export a chapter to begin with.
      if (request.prepared)
        await new Promise<void>((resolve) => {
          finish = resolve;
        });
      return { ok: true, ...prepared(request), moviePath: request.prepared ? '/live.mp4' : '' };
    },
  });
  // The recorder is what makes the export ask for a film of this chapter; without one its
  // recordings would go in as they are.
  live.recorders.add(['/a.wav']);
  await live.preparing.run();
  const whole = createWholeFilm(movie);
  await vi.waitFor(() => expect(movie.reports.getState().party?.monitor).toBeTruthy());
  const exporting = whole.exportFilm();
  // `finish` is set once the film has been asked for, so the cancellation falls right into that
  // wait.
  await vi.waitUntil(() => finish);
  whole.cancel();
  expect(whole.state.getState().phase).toBe('idle');
  finish?.();
  await exporting;
  // Only where to.
  expect(fullMovieExport).toHaveBeenCalledOnce();
  expect(movie.screen.getState().message).toBe('Export cancelled');
});

// Each row changes the chapter in another way while the export waits for its film: a new recorder
// list, removal from the movie, or closing. The export should go through in all three cases with
// the film it had asked for.
test.each<[string, (opened: ReturnType<typeof openLive>) => void]>([
  ['is changed', ({ live }) => live.recorders.change([])],
  ['is removed', ({ movie }) => movie.changeChapters(() => [])],
  ['is left', ({ close }) => close()],
])('an export has a chapter that %s meanwhile as it was when it began', async (_what, change) => {
  const exported: string[] = [];
  const opened = openLive(1, {
    prepareLiveChapter: async (request) => {
      // Called inside the request for the film, so the change lands after the export began and
      // before the film is there.
      if (request.prepared) change(opened);
      return { ok: true, ...prepared(request), moviePath: request.prepared ? '/live.mp4' : '' };
    },
    fullMovieExport: async ({ films }) => {
      exported.push(...films.map(({ path }) => path));
      return { ok: true, file: '/whole.mp4' };
    },
  });
  const { live, movie } = opened;
  live.recorders.add(['/a.wav']);
  await live.preparing.run();
  const whole = createWholeFilm(movie);
  await vi.waitFor(() => expect(movie.reports.getState().party?.monitor).toBeTruthy());
  await whole.exportFilm();
  // An empty message shows that the change wasn't taken for a failure or a cancellation.
  expect(movie.screen.getState().message).toBe('');
  expect(exported).toEqual(['/live.mp4']);
});

// The last column names the step after which the file at `path` belongs to another wedding, which
// is also the last step that may happen. Party has no recorder and needs no film, so its file is
// swapped once Toast's film was made; Toast's own file is swapped before that.
test.each([
  ['Party', 'while others were made', '/0.mp4', 'film'],
  ['Toast', 'before it was made', '/toast.mp4', 'place'],
])(
  'no export takes another wedding’s recording that came to the place of %s %s',
  async (name, _when, path, last) => {
    const done: string[] = [];
    const { live, movie } = openLive(1, {
      prepareLiveChapter: async (request) => {
        if (request.prepared) done.push('film');
        return { ok: true, ...prepared(request), moviePath: request.prepared ? '/live.mp4' : '' };
      },
      resolveMediaPaths: async (paths, marks) =>
        paths.map((asked, at) => {
          // The file turns into another one only after the step in `last` was recorded, and only
          // where a size is known to compare with.
          const isOther = asked === path && Boolean(marks?.[at]?.bytes) && done.includes(last);
          return { path: asked, exists: !isOther, ...(isOther && { isOther }) };
        }),
      fullMovieExport: async ({ isEarly }) => {
        // The early call comes before the films are made, the other one writes the result. Had the
        // export gone on, `whole film` would be the last entry.
        done.push(isEarly ? 'place' : 'whole film');
        return { ok: true, file: '/whole.mp4' };
      },
    });
    Object.assign(window, { addEventListener: () => {}, removeEventListener: () => {} });
    movie.record.setState({ sources: { [path]: { bytes: 70 } } });
    const footage = [{ path: '/toast.mp4', name: 'toast.mp4', tag: 'party' }];
    movie.changeChapters((chapters) => [
      ...chapters,
      { id: 'toast', name: 'Toast', engine: 'live', live: { footage, recorders: ['/a.wav'] } },
    ]);
    const toast = createLive(movie, 'toast');
    toast.open();
    // One after the other, so both chapters have a result before the export starts. Neither run
    // asks for a film, so `done` is still empty here.
    for (const { preparing } of [live, toast]) await preparing.run();
    await vi.waitFor(() => expect(movie.reports.getState().toast?.monitor).toBeTruthy());
    await createWholeFilm(movie).exportFilm();
    expect(done.at(-1)).toBe(last);
    expect(movie.screen.getState().message).toBe(
      `${name}: connect the drive with the original files.`,
    );
  },
);

test('a chapter is prepared on while another movie is open, and shows how far it is', async () => {
  let finish: (() => void) | undefined;
  const { live, movie, close } = openLive(1, {
    prepareLiveChapter: async (request) => {
      await new Promise<void>((resolve) => {
        finish = resolve;
      });
      return { ok: true, ...prepared(request) };
    },
  });
  const run = live.preparing.run();
  await vi.waitUntil(() => finish);
  close();
  // A second object for the same chapter, as when the user returns to the movie. It has to find
  // the run that the first one started, which the report shows as still running.
  const again = createLive(movie, 'party');
  const closeAgain = again.open();
  expect(movie.reports.getState().party?.isRunning).toBe(true);
  // Answers the request of the closed chapter. The result is expected in the new object, because
  // both read the same record.
  finish?.();
  await run;
  expect(again.part.getState().result?.duration).toBe(10);
  expect(movie.reports.getState().party?.isRunning).toBe(false);
  closeAgain();
});

test('a recorder lies where it is heard, and the next one goes on from there', () => {
  const result = prepared({ key: '', files: ['/a.mp4', '/b.mp4'], recorders: ['/1.wav'] });
  const recorder = (path: string, duration: number) => ({
    ...{ path, duration, hasVideo: false, hasAudio: true, sourcePlayable: false },
  });
  const [first, second] = result.preparedFiles;
  // Listed out of order on purpose. `/b.mp4` fills 10 to 20. `/1.wav` comes first with offset 20:
  // it has 25 seconds, so 5 are left, which cover 10 to 15 from second 20 of the file. `/2.wav`
  // starts 4 seconds into the clip, at 14, but that stretch is taken until 15, so it goes on from
  // there, 1 second into its file, to the end at 20.
  const recorderMatches = [
    { recorder: recorder('/2.wav', 50), offset: -4, drift: 0 },
    { recorder: recorder('/1.wav', 25), offset: 20, drift: 0 },
  ];
  const preparedFiles = [first, { ...second, recorderMatches }] as typeof result.preparedFiles;
  const { recorder: lane } = chapterLanes({ ...result, preparedFiles });
  expect(lane.map(({ file, start, end, from }) => [file, start, end, from])).toEqual([
    ['/1.wav', 10, 15, 20],
    ['/2.wav', 15, 20, 1],
  ]);
});

test('a sound recorder whose drive went away is found in another folder, and the film of it stays', async () => {
  // The files that exist at the moment. Both checks below read this set, so deleting a path from
  // it acts like unplugging the drive.
  const there = new Set(['/0.mp4', '/1.mp4', '/away/ZOOM/REC1.WAV']);
  const { live, part } = openLive(2, {
    checkFilesExist: async (paths) => paths.map((path) => there.has(path)),
    resolveMediaPaths: async (paths) => paths.map((path) => ({ path, exists: there.has(path) })),
    probeDurations: async () => ({ ok: true, durationsByPath: {} }),
    selectFolder: async () => '/new',
  });
  live.recorders.add(['/away/ZOOM/REC1.WAV']);
  await live.preparing.run();
  const { result } = part();
  expect(result?.hasRecorder).toBe(true);

  there.delete('/away/ZOOM/REC1.WAV');
  // The folder is listed next to the file, so a search that asks for either of them under `/new`
  // finds it.
  for (const path of ['/new/ZOOM', '/new/ZOOM/REC1.WAV']) there.add(path);
  await live.recordersAway.relink();
  expect(part().recorders).toEqual(['/new/ZOOM/REC1.WAV']);
  // The recorder has moved but is the same sound, so the result made with it remains valid.
  expect(part().result?.hasRecorder).toBe(true);
  expect(live.recordersAway.state.getState().offline.size).toBe(0);
});

test('a film that shows another wedding is not watched any more once its own recordings were found', async () => {
  const { live, report, part } = openLive(1, {
    // The film counts as present only while its first source is `/0.mp4`, so the move further down
    // makes it the film of other recordings.
    isFilmThere: async ({ sources = [] }) => pathOfAsked(sources[0] ?? '') === '/0.mp4',
    prepareLiveChapter: async (request) => {
      // The second request hands the earlier result back with a film path added, instead of
      // building a new one.
      const result = request.prepared ?? prepared(request);
      return { ok: true, ...result, ...(request.prepared && { moviePath: '/out/live.mp4' }) };
    },
  });
  live.recorders.add(['/a.wav']);
  await live.preparing.run();
  await live.preparing.prepareMovie();
  await vi.waitFor(() => expect(report()?.monitor?.videoUrl).toMatch('/out/live.mp4'));
  const { footage = [] } = part();
  const own = footage.map((file) => ({ ...file, path: '/own/0.mp4' }));
  live.footage.changeFiles(own, new Map([['/0.mp4', '/own/0.mp4']]));
  // The address must go once the clip points to `/own/0.mp4`, although the file of the film itself
  // was never removed.
  await vi.waitFor(() => expect(report()?.monitor?.videoUrl).toBeNull());
});

test('a chapter that was prepared of another wedding’s files is prepared anew once its own were found', async () => {
  const { live, movie, part } = openLive(1, {
    checkFilesExist: async (paths, marks = []) =>
      paths.map((path, at) => {
        // Files outside `/own` exist for any size. The one in `/own` exists for 70 bytes, the size
        // in the record, but not for the 90 bytes with which the chapter was prepared.
        const { bytes } = marks[at] ?? {};
        // What its user has taken for its own counts as both.
        return !path.startsWith('/own') || !bytes || bytes === 70;
      }),
    prepareLiveChapter: async (request) => {
      const result = prepared(request);
      const preparedFiles = result.preparedFiles.map((file) => ({ ...file, bytes: 90 }));
      return { ok: true, ...result, preparedFiles };
    },
  });
  const places = ['/0.mp4', '/theirs/0.mp4', '/own/0.mp4'];
  movie.record.setState({
    sources: Object.fromEntries(places.map((path) => [path, { bytes: 70 }])),
  });
  await live.preparing.run();
  const { footage = [] } = part();
  const find = (from: string, to: string) =>
    live.footage.changeFiles(
      footage.map((file) => ({ ...file, path: to })),
      new Map([[from, to]]),
    );
  // At this place both sizes are accepted, so the film made of it is kept.
  find('/0.mp4', '/theirs/0.mp4');
  // Its user takes them for its own.
  await new Promise((look) => setTimeout(look, 20));
  expect(part().result).toBeTruthy();
  // Here a file of 90 bytes isn't found, which tells that the chapter was prepared of a different
  // file, and the result is dropped.
  find('/theirs/0.mp4', '/own/0.mp4');
  await vi.waitFor(() => expect(part().result).toBeNull());
});

test('a chapter with another wedding’s recorder, which ran under no clip, has its own sound once that was found', async () => {
  const { live, movie, part } = openLive(1, {
    // Only a file of 90 bytes is missing from `/own`. That is the size the result noted for its
    // recorder, while the record knows 70.
    checkFilesExist: async (paths, marks = []) =>
      paths.map((path, at) => !path.startsWith('/own') || marks[at]?.bytes !== 90),
    prepareLiveChapter: async (request) => {
      const heard = { duration: 10, hasVideo: false, hasAudio: true, sourcePlayable: true };
      // The recorder is listed in the result itself and not as a match of any clip, so its size
      // has to be checked there as well.
      const recorders = request.recorders?.map((path) => ({ path, bytes: 90, ...heard }));
      return { ok: true, ...prepared(request), recorders };
    },
  });
  const stop = followMovedFiles(movie.record);
  live.recorders.change(['/theirs/R.wav']);
  movie.record.setState({ sources: { '/theirs/R.wav': { bytes: 70 } } });
  await live.preparing.run();
  expect(part().result).toBeTruthy();
  // The move is announced to everything that listens, not made through this chapter.
  // `followMovedFiles`, started above, carries it into the record.
  tellRelinked(new Map([['/theirs/R.wav', '/own/R.wav']]));
  await vi.waitFor(() => expect(part()).toMatchObject({ recorders: ['/own/R.wav'], result: null }));
  stop();
});

test('a clip that is taken out of a finished chapter stays out', async () => {
  const { live, part } = openLive(2);
  const { footage = [] } = part();
  live.footage.changeFiles([...footage, { path: '/2.mp4', name: '2.mp4', tag: 'party' }]);
  await live.preparing.run();
  // The clip is left out of the new list, which also drops the result and so allows the chapter to
  // take clips by itself again. Its path was noted as offered, and that keeps it away.
  live.footage.changeFiles(footage);
  // The wedding still has it.
  await new Promise((look) => setTimeout(look, 20));
  expect(part().files).toEqual(['/0.mp4', '/1.mp4']);
});

test('a clip that is taken out stays out where another film calls it by where it lay before', async () => {
  const { live, movie, part } = openLive(2);
  const { footage = [] } = part();
  // The wedding's library goes on naming the clips by their first places, `/0.mp4` and `/1.mp4`,
  // also after the chapter has followed them to `/found`.
  movie.record.setState({ library: { files: footage, sections: part().sections ?? [] } });
  const moved = new Map(footage.map(({ path }) => [path, `/found${path}`]));
  live.footage.changeFiles(
    footage.map((file) => ({ ...file, path: `/found${file.path}` })),
    moved,
  );
  // Takes out `/found/0.mp4`. Its earlier place has to count as offered too, or the library's
  // `/0.mp4` would look like a new clip and be merged in.
  live.footage.changeFiles((part().footage ?? []).slice(1));
  await new Promise((look) => setTimeout(look, 20));
  expect(part().files).toEqual(['/found/1.mp4']);
});
