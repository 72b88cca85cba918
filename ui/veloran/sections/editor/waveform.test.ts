/*
 * Checks which song gets its waveform drawn when some of the songs cannot be read. The fake bridge
 * gives no pairs, so each case rests on audioPeaks, which answers for the listed paths alone.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Song } from '../../../../common/films/songs.ts';
import { openCloudPage } from '../../../../tests/support/cloud-page.ts';
import { createEditorView } from './state.ts';
import { createWaveformLoading } from './waveform.ts';

afterEach(() => vi.unstubAllGlobals());

const songOf = (path: string): Song => ({
  ...{ path, name: path, duration: 60, trimStart: 0, trimEnd: 60 },
  ...{ startTime: 0, fadeIn: 0, fadeOut: 0 },
});

test.each([
  [['/drive/song.mp3', '/mixes/song.wav'], '/drive/song.mp3'],
  [['/mixes/song.wav'], '/mixes/song.wav'],
])('with %j there, %s is drawn', async (there, drawn) => {
  openCloudPage({
    audioWaveform: async () => null,
    // An empty list counts as no levels, so load passes over that song and tries the next one.
    audioPeaks: async (path) => (there.includes(path) ? [0.5, 1] : []),
  });
  const view = createEditorView({
    ...{ songs: [songOf('/mixes/song.wav')], waveformSong: songOf('/drive/song.mp3') },
    ...{ analysis: null, analysisState: 'done', sections: [], onSectionsChange: () => {} },
  });
  await createWaveformLoading(view).load();
  expect(view.state.getState().waveform).toMatchObject({ song: { path: drawn }, levels: [0.5, 1] });
});
