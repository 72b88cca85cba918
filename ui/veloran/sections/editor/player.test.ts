/*
 * Plays through a real editor with a fake audio element, to see what survives a change of song.
 * Frames and media events happen only when the test sends them, so each step is under its control.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Song } from '../../../../common/films/songs.ts';
import { createEditor } from './editor.ts';
import type { SectionsEditorProps } from './given.ts';

// No file is read: the blob holds just the path.
vi.mock('../../../media/playing/song-blob.ts', () => ({
  loadSongBlob: async ({ path }: Song) => new Blob([path]),
}));

afterEach(() => {
  vi.unstubAllGlobals();
});

const songOf = (path: string, duration: number, more: Partial<Song> = {}): Song => ({
  ...{ path, name: path, duration, trimStart: 0, trimEnd: 0 },
  ...{ startTime: 0, fadeIn: 0, fadeOut: 0, ...more },
});

const given = (song: Song): SectionsEditorProps => ({
  ...{ songs: [song], analysis: null, analysisState: 'done' },
  ...{ sections: [{ id: 'party', start: 0, end: 60 }], onSectionsChange: () => {} },
});

const openAudio = () =>
  Object.assign(new EventTarget(), {
    ...{ currentTime: 0, seeking: false, volume: 1 },
    play: async () => {},
    pause: () => {},
  });

test('a song goes on when its mix takes its place, and another one begins anew', async () => {
  const frames: FrameRequestCallback[] = [];
  // Keeps the callbacks instead of running them; the test calls the latest one itself.
  vi.stubGlobal('requestAnimationFrame', (draw: FrameRequestCallback) => frames.push(draw));
  vi.stubGlobal('cancelAnimationFrame', () => {});
  vi.stubGlobal('window', {});
  const { player, take } = createEditor(given(songOf('/song.mp3', 70, { trimStart: 10 })));
  const audio = openAudio();
  player.attach(audio as unknown as HTMLAudioElement);
  const isHeard = async (song: Song) => {
    const { source } = player.state.getState();
    take(given(song));
    // Loading is asynchronous and the source may be emptied on the way, so it waits for a change
    // and then for something to play.
    await vi.waitFor(() => expect(player.state.getState().source).not.toBe(source));
    await vi.waitFor(() => expect(player.state.getState().source).not.toBe(''));
    audio.dispatchEvent(new Event('loadedmetadata'));
    return player.state.getState().playing;
  };
  await player.load();
  player.toggle();
  // The file stands at 25 but its first 10 seconds are trimmed, so the playhead is at 15.
  audio.currentTime = 25;
  frames.at(-1)?.(0);
  expect(player.state.getState()).toMatchObject({ playing: true, playhead: 15 });

  // 70 less 10 is as long as the mix, so playing goes on; untrimmed, the mix stands at 15 itself.
  expect(await isHeard(songOf('/mix.wav', 60))).toBe(true);
  expect(audio.currentTime).toBe(15);
  // 90 seconds against 60 is other music: the player drops the old song and starts from 0, paused.
  expect(await isHeard(songOf('/other.mp3', 90))).toBe(false);
  expect(player.state.getState().playhead).toBe(0);
});
