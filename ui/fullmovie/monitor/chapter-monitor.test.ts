/*
 * Tests the chapter monitor without a page: clicks go straight to its methods, and the state
 * store, the player's playback or a fake media element shows the outcome. Most cases turn on
 * timing, so promises for the drive check and the film are held open and settled by hand, with a
 * change of chapter in between.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createChapterMonitor } from './chapter-monitor.ts';

afterEach(() => vi.unstubAllGlobals());

test('a click while the drive wakes up counts once, and for its own chapter alone', async () => {
  // Holds the answer of each drive check until wake() gives it; splice(0) empties the list, so a
  // later wake answers just the checks asked since.
  const waking: (() => void)[] = [];
  const checkFilesExist = () =>
    new Promise<boolean[]>((resolve) => {
      waking.push(() => resolve([true]));
    });
  vi.stubGlobal('window', { desktopBridge: { checkFilesExist } });
  const { player, playOrPause, select } = createChapterMonitor();
  const media = { paused: true, currentTime: 0, play: vi.fn(async () => {}), pause: vi.fn() };
  player.attach(media);
  const click = (id: string) =>
    playOrPause({ id, name: id, sourceFiles: [{ path: '/a.mp4' }], videoUrl: 'media:a' });
  const wake = async (clicks: Promise<void>[]) => {
    for (const answer of waking.splice(0)) answer();
    await Promise.all(clicks);
  };

  select('party');
  // Both clicks wait on the drive at once. The second makes the first stale, so one play comes of
  // the two.
  await wake([click('party'), click('party')]);
  expect(media.play).toHaveBeenCalledTimes(1);
  const late = click('party');
  // Turning to another chapter drops the waiting click, so the count stays at 1 although the drive
  // answers.
  select('ceremony');
  await wake([late]);
  expect(media.play).toHaveBeenCalledTimes(1);
});

test('a chapter that is finished shows itself, but not in the place of one that plays', () => {
  const { state, player, select, offer } = createChapterMonitor();
  select('opening');
  offer('party');
  expect(state.getState().selectedId).toBe('party');
  // Set directly, since no media is attached here; offer() looks at this flag alone.
  player.playback.setState({ playing: true });
  offer('ceremony');
  expect(state.getState().selectedId).toBe('party');
});

test('a chapter whose film is still to be made does not tell how far another one was', () => {
  const { player, select } = createChapterMonitor();
  select('opening');
  // Leaves 3 of 6 seconds behind, which the next selection must set back to 0.
  player.report({ current: 3, duration: 6, playing: false });
  select('party');
  expect(player.playback.getState()).toMatchObject({ current: 0, duration: 0 });
});

test('a film that could not be loaded is loaded again by a click on Play', async () => {
  const { state, select, playOrPause, fail } = createChapterMonitor();
  const entry = { id: 'party', name: 'Party', videoUrl: 'media:party' };
  select('party');
  // The entry has no source files, so this sets the plain preview error and does not wait for a
  // drive.
  fail(entry);
  // Read before the click, because the retry is seen as this counter going up by one.
  const { loading } = state.getState();
  await playOrPause(entry);
  expect(state.getState()).toMatchObject({
    ...{ error: '', waitingId: 'party', loading: loading + 1 },
  });
});

test('a chapter whose picture is not there yet plays as soon as it is', async () => {
  const { state, select, playOrPause } = createChapterMonitor();
  select('party');
  // With no media attached the player cannot start, so the chapter is noted as waiting; selecting
  // another one clears that.
  await playOrPause({ id: 'party', name: 'Party', videoUrl: 'media:party' });
  expect(state.getState().waitingId).toBe('party');
  select('ceremony');
  expect(state.getState().waitingId).toBeNull();
});

test('a film that could not be made is told where it was asked for', async () => {
  const { state, playOrPause, select } = createChapterMonitor();
  // Replaced once the preview is asked for, so the test waits for isPreparing before it calls it.
  let fail = () => {};
  const onPreparePreview = () =>
    new Promise<{ ok: false; error: string }>((resolve) => {
      fail = () => resolve({ ok: false, error: 'The song is gone.' });
    });
  const ask = () => playOrPause({ id: 'opening', name: 'Intro', onPreparePreview });
  select('opening');
  const seen = ask();
  await vi.waitFor(() => expect(state.getState().isPreparing).toBe(true));
  fail();
  await seen;
  expect(state.getState()).toMatchObject({ error: 'The song is gone.', isPreparing: false });

  // The error of the first try is still set, but without a videoUrl there is nothing to reload, so
  // the film is asked for again.
  const left = ask();
  await vi.waitFor(() => expect(state.getState().isPreparing).toBe(true));
  // Clears waitingId, by which the failure that comes afterwards is known to concern nobody:
  // isPreparing ends, yet no error appears under the other chapter.
  select('ceremony');
  fail();
  await left;
  expect(state.getState()).toMatchObject({ error: '', isPreparing: false, waitingId: null });
});
