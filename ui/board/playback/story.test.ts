/*
 * Checks what the story asks to be built and what comes of it. The first test has the timeline
 * preview and a draft made from the same numbered clips through the back-end's channels, then
 * compares the numbers read from their frames. The second answers the bridge itself and looks only
 * at the requested entries. Both replace the global window before a board is opened, start
 * following and wait until the story is ready.
 */
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { draftChannels } from '../../../backend/renders/drafts.ts';
import { previewChannels } from '../../../backend/renders/previews.ts';
import type { DraftBuildRequest, TimelinePreviewRequest } from '../../../common/bridge/renders.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { BoardRow } from '../../../common/films/review.ts';
import { callerOf, testApplication } from '../../../tests/support/application.ts';
import { smallReview } from '../../../tests/support/board.ts';
import { makeNumberedClip, readNumbers } from '../../../tests/support/clips.ts';
import { makeMedia, tone } from '../../../tests/support/media.ts';
import { openBoard } from '../../../tests/support/open-board.ts';
import { restoreFilm } from '../../film/record.ts';
import { noteReplaced } from '../../media/replaced-files.ts';
import { PREVIEW_FPS } from '../model/preview-entries.ts';

const app = testApplication();
afterAll(app.remove);
afterEach(() => vi.unstubAllGlobals());

test('what plays before a film is rendered shows the same frames at the same time', async () => {
  const folder = app.folders.application;
  // With three rates the numbers advance at a different pace in each clip, so a wrong speed or
  // offset shows up as a wrong number.
  const rates = { 'A.mp4': 25, 'B.mp4': 50, 'C.mp4': 30 };
  const files = await Promise.all(
    Object.entries(rates).map(async ([name, fps]) => {
      // Each clip lasts six seconds whatever its rate: 150, 300 and 180 frames.
      const path = await makeNumberedClip(folder, name, { fps, frames: 6 * fps });
      return { path, name, cloudName: name, duration: 6 };
    }),
  );
  const song = await makeMedia(folder, 'song.wav', ...tone(12));
  // Each slot starts where the one before ends: 0 to 0.71, 0.71 to 1.33 and so on. The lengths run
  // from 0.34 to 2.15 seconds, and most ends fall between frames.
  const ends = [0.71, 1.33, 2.06, 2.4, 4.55, 5.02, 6];
  const slots = ends.map((end, index) => ({
    ...{ section: 'party', kind: 'half' as const },
    ...{ start: ends[index - 1] ?? 0, end },
  }));
  const selections = slots.map((_slot, index): BoardRow => {
    // The seven rows take the clips in turn and begin 0.37 seconds apart. The last runs from 2.22
    // to 5.22, still inside its six seconds of film.
    const start = 0.37 * index;
    const file = files[index % 3]?.name;
    return {
      ...{ section_rank: index + 1, key: `${index}`, file, section_id: 'party' },
      ...{ start, end: start + 3 },
    };
  });
  const review = {
    ...smallReview(),
    selections,
    tovix_edit: { order: ends.map((_end, index) => index + 1) },
    song_contract: {
      ...smallReview().song_contract,
      slots,
      content_sections: [{ id: 'party', start: 0, end: 6 }],
      song_ending: { schema: 1, fps: 25, video_end: 6, audio_end: 6, output_end: 6 },
    },
  };
  vi.stubGlobal('window', {
    dispatchEvent: () => true,
    addEventListener: () => {},
    desktopBridge: {
      checkFilesExist: async (paths: string[]) => paths.map(() => true),
      pathToFileUrl: async (path: string) => path,
      onVeloranDraftProgress: () => () => {},
      buildVeloranTimelinePreview: (request: TimelinePreviewRequest) =>
        callerOf(app, previewChannels)('build-veloran-timeline-preview', request),
      veloranBuildDraft: (request: DraftBuildRequest) =>
        callerOf(app, draftChannels)('veloran-build-draft', { ...request, songPath: song }),
    },
  });
  const { board, film } = openBoard({
    ...restoreFilm({
      review,
      files,
      sections: [{ id: 'party', label: 'Party', color: '', start: 0, end: 6 }],
      cloudJobId: 'job_1',
      songs: [{ path: song, duration: 12 }],
    }),
  });
  board.story.follow();
  // The first round is made by itself.
  await vi.waitFor(() => {
    // Both have to be there: the preview and the draft are built apart, and either may finish
    // first.
    expect(board.story.state.getState().status).toBe('ready');
    expect(film.getState().drafts).toHaveLength(1);
  });
  const [preview, round] = await Promise.all(
    [board.story.state.getState().url, film.getState().drafts[0]?.moviePath ?? ''].map((path) =>
      readNumbers(path),
    ),
  );
  expect(round).toHaveLength(6 * FILM_FPS);
  const strangers = round?.filter((number, frame) => {
    // The middle of the round's frame is looked up, not its edge, where rounding could tip it
    // either way. Were the round at 25 frames a second and the preview at 30, frame 10 would give
    // 10.5 / 25 * 30 = 12.6, so preview frames 11 to 13 are compared.
    const at = Math.floor(((frame + 0.5) / FILM_FPS) * PREVIEW_FPS);
    // A negative start would make slice count from the end of the list, hence the zero.
    const near = preview?.slice(Math.max(0, at - 1), at + 2) ?? [];
    // While the film shows one frame, its fastest clip goes on by two.
    return !near.some((other) => Math.abs(other - number) <= 2);
  });
  // Comparing the list itself makes a failure print the numbers that have no match.
  expect(strangers).toEqual([]);
});

test('another wedding’s clip in the place of a film’s own is black in what plays before it is rendered', async () => {
  const other = '/day/A2.mp4';
  const made: TimelinePreviewRequest[] = [];
  vi.stubGlobal('window', {
    ...{ addEventListener: () => {}, removeEventListener: () => {}, dispatchEvent: () => true },
    desktopBridge: {
      // Only the second clip is reported as another wedding's; the others exist as they are.
      resolveMediaPaths: async (paths: string[]) =>
        paths.map((path) => ({ path, exists: path !== other, isOther: path === other })),
      pathToFileUrl: async (path: string) => path,
      buildVeloranTimelinePreview: async (film: TimelinePreviewRequest) => {
        made.push(film);
        return { ok: true, path: '/preview.mp4' };
      },
    },
  });
  const { board, close } = openBoard({ drafts: [], generateState: 'done' });
  const stop = board.story.follow();
  await vi.waitFor(() => expect(board.story.state.getState().status).toBe('ready'));
  stop();
  close();
  // The replaced files are kept outside the board, so closing it does not empty them for a later
  // test.
  noteReplaced(new Set());
  // One inner list means one request. The entries that still named the other clip were given up
  // before they reached the bridge, and the empty path keeps its place between its neighbours.
  expect(made.map(({ entries }) => entries.map(({ path }) => path))).toEqual([
    ['/day/A1.mp4', '', '/day/B1.mp4'],
  ]);
});
