import { desktopBridge } from '../../../bridge.ts';
import { ENERGY_LEVELS } from '../../../film/model/song-energy.ts';
import type { SongFile } from '../../../media/playing/model/song-file.ts';
import {
  COARSE_PEAKS,
  cachedSongPeaks,
  loadSongPeaks,
  type SongPeaks,
} from '../../../media/playing/song-peaks.ts';
import { createRuns } from '../../../shared/latest-run.ts';
import { drawnSong, type EditorView, type Waveform } from './state.ts';

const drawWaveform = async (song: SongFile): Promise<SongPeaks | null> => {
  const fetch = desktopBridge()?.audioWaveform;
  if (!fetch) return null;
  const pairs = await loadSongPeaks(song, fetch, COARSE_PEAKS).catch(() => null);
  return pairs && pairs.length >= 2 ? pairs : null;
};

/** Looks how the drawn song looks; what is shown stays until there is an answer. */
export const createWaveformLoading = ({ state }: EditorView) => {
  const runs = createRuns();

  const look = async (song: SongFile): Promise<Omit<Waveform, 'song'>> => {
    const pairs = await drawWaveform(song);
    if (pairs) return { pairs };
    const peaks = desktopBridge()?.audioPeaks(song.path, ENERGY_LEVELS);
    const levels = await peaks?.catch(() => null);
    return levels?.length ? { levels } : {};
  };

  return {
    load: async (): Promise<void> => {
      const still = runs.begin();
      const song = drawnSong(state.getState().given);
      if (!song?.path) return;
      const pairs = cachedSongPeaks(song, COARSE_PEAKS);
      const waveform = pairs ? { pairs } : await look(song);
      if (still()) state.setState({ waveform: { song, ...waveform } });
    },
    drop: runs.drop,
  };
};
