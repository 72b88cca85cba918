import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Song } from '../../../common/films/songs.ts';
import { musicLength } from '../../media/playing/model/song-lengths.ts';
import { createSongPlayer, type PlayerState } from '../../media/playing/song-player.ts';
import { baseName } from '../../shared/base-name.ts';
import type { SongClips, SongTimelineClip } from '../model/song-clip.ts';

/** Plays the songs of the timeline; its playhead may stand behind the last of them. */
export interface TimelinePlayer {
  state: StoreApi<PlayerState>;
  take(clips: SongClips): void;
  toggle(): void;
  seek(time: number): void;
  /** Where the playhead is at this moment. */
  now(): number;
  /** Hears of each movement of the playhead. */
  follow(move: (time: number) => void): () => void;
  /** Reads songs that were exported anew to their files, and answers whether there were any. */
  renew(): Promise<boolean>;
  open(): () => void;
}

const AT_END = 0.03;

const asSong = (clip: SongTimelineClip): Song => ({ ...clip, name: baseName(clip.path) });

export const createTimelinePlayer = (
  learnDuration: (path: string, duration: number) => void,
): TimelinePlayer => {
  const player = createSongPlayer(learnDuration);
  const state = createStore<PlayerState>(() => player.state.getState());
  let taken: SongClips | null = null;
  let songs: Song[] = [];
  let behind: number | null = null;
  let heard = 0;

  const now = () => behind ?? heard;
  const seek = (time: number): void => {
    const end = musicLength(songs);
    behind = time > end && !player.state.getState().playing ? time : null;
    player.seek(Math.min(time, end));
    state.setState({ time: now() });
  };

  player.follow((time) => {
    heard = time;
  });
  player.state.subscribe((told) => state.setState({ ...told, time: behind ?? told.time }));

  return {
    state,
    now,
    seek,
    follow: (move) => player.follow((time) => move(behind ?? time)),
    take: (clips) => {
      if (clips === taken) return;
      taken = clips;
      songs = clips.filter((clip) => clip !== null).map(asSong);
      player.take(songs);
    },
    toggle: () => {
      const isOver = !player.state.getState().playing && now() >= musicLength(songs) - AT_END;
      if (isOver) seek(musicLength(songs));
      else player.toggle();
    },
    renew: player.renew,
    open: player.open,
  };
};
