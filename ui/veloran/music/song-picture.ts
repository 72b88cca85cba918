import type { FlowState } from '../../../common/films/flow.ts';
import type { Song } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { filmSongs } from '../../film/music-bed.ts';
import type { FilmStore } from '../../film/saving.ts';
import { COARSE_PEAKS, loadSongPeaks, songPeaksKey } from '../../media/playing/song-peaks.ts';

/** The song whose waveform lies under the sections: the only one, or the mix of both. */
export const drawnSongOf = (film: FlowState): Song | undefined =>
  film.songs.length === 1 ? film.songs[0] : filmSongs(film)[0];

/** Looks how the film's music looks before its sections are shaped over it. */
export const prepareSongPicture = (film: FilmStore): (() => void) => {
  let asked = '';
  const look = (state: FlowState): void => {
    const song = drawnSongOf(state);
    const fetch = desktopBridge()?.audioWaveform;
    const key = song?.path && songPeaksKey(song, COARSE_PEAKS);
    if (!key || !fetch || key === asked) return;
    asked = key;
    requestIdleCallback(() => void loadSongPeaks(song, fetch, COARSE_PEAKS).catch(() => {}));
  };
  look(film.getState());
  return film.subscribe(look);
};
