/*
 * Finds something to draw for the editor's song and puts it in the view's store. Pairs come from
 * the cache or the bridge; coarser levels are asked for when there are none, and a song with
 * neither gives way to the first of the film's songs. A load that is no longer the latest leaves
 * the store alone.
 */
import { desktopBridge } from '../../../bridge.ts';
import { ENERGY_LEVELS } from '../../../film/model/song-energy.ts';
import { isSameFile, type SongFile } from '../../../media/playing/model/song-file.ts';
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
  // One pair or none counts as no answer, which sends look on to the levels.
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
      const { given } = state.getState();
      const song = drawnSong(given);
      if (!song?.path) return;
      // The drive of a film's only song may be away while its mix is there to be heard.
      const [heard] = given.songs;
      const songs = heard && !isSameFile(heard, song) ? [song, heard] : [song];
      // If no song gives pairs or levels, this bare entry is stored and replaces what was shown.
      let waveform: Waveform = { song };
      for (const next of songs) {
        const pairs = cachedSongPeaks(next, COARSE_PEAKS);
        const looks = pairs ? { pairs } : await look(next);
        // Asked after each wait: a load outdated meanwhile must not overwrite the newer one's
        // result.
        if (!still()) return;
        if (!looks.pairs && !looks.levels) continue;
        waveform = { song: next, ...looks };
        break;
      }
      state.setState({ waveform });
    },
    drop: runs.drop,
  };
};
