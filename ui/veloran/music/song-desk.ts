import { createContext, useContext } from 'react';
import { useStore } from 'zustand';
import type { Song } from '../../../common/films/songs.ts';
import { desktopBridge } from '../../bridge.ts';
import { withDuration, withSongAt } from '../../film/model/song-list.ts';
import {
  createSongPlayer,
  type PlayerState,
  type SongPlayer,
} from '../../media/playing/song-player.ts';
import { useFilm } from '../flow/context.ts';
import type { Flow } from '../flow/flow.ts';
import { createSongEdits, type SongEdits } from './song-edits.ts';
import { createTimelineDrags, type TimelineDrags } from './timeline/drags.ts';
import {
  createTimelineView,
  followSongs,
  type TimelineView,
  type ViewStore,
} from './timeline/view.ts';

/** One showing of the Song page: what is changed, heard and seen on it. */
export interface SongDesk {
  edits: SongEdits;
  player: SongPlayer;
  view: ViewStore;
  drags: TimelineDrags;
  /** Puts a file at a place of the list. */
  put(index: number, path: string): void;
  /** Asks for that file. */
  browse(index: number): Promise<void>;
  open(): () => void;
}

export const createSongDesk = ({ film, music, cutMap }: Flow): SongDesk => {
  const edits = createSongEdits(film, music, cutMap);
  const learn = (path: string, duration: number): void => {
    const { songs } = film.getState();
    const known = withDuration(songs, path, duration);
    if (known !== songs) music.changeSongs(known);
  };
  const player = createSongPlayer(learn);
  const follow = () => {
    player.take(film.getState().songs);
    return film.subscribe(({ songs }) => player.take(songs));
  };
  const view = createTimelineView(film);
  const drags = createTimelineDrags({ film, edits, player, view });

  let isOpen = false;

  const put = (index: number, path: string): void =>
    edits.change((songs) => withSongAt(songs, index, path));

  return {
    edits,
    player,
    view,
    drags,
    put,
    browse: async (index) => {
      const path = await desktopBridge()?.selectFile();
      if (!path) return;
      put(index, path);
      if (isOpen) return;
      // The dialog outlived the page: no player opens the song to learn its length.
      const probed = await desktopBridge()?.probeDurations([path]);
      learn(path, probed?.durationsByPath[path] ?? 0);
    },
    open: () => {
      isOpen = true;
      const stops = [
        edits.follow(),
        followSongs(view, film),
        follow(),
        player.open(),
        () => drags.stop(),
      ];
      return () => {
        isOpen = false;
        for (const stop of stops) stop();
      };
    },
  };
};

export const DeskContext = createContext<SongDesk | null>(null);

export const useDesk = (): SongDesk => {
  const desk = useContext(DeskContext);
  if (!desk) throw new Error('A part of the Song page stands outside it.');
  return desk;
};

export const useView = <Part>(part: (view: TimelineView) => Part): Part =>
  useStore(useDesk().view, part);

export const usePlayer = <Part>(part: (state: PlayerState) => Part): Part =>
  useStore(useDesk().player.state, part);

/** Its length is not known yet, and nothing stands in the way of knowing it. */
export const useIsBeingRead = ({ duration }: Song): boolean =>
  usePlayer(({ trouble }) => trouble === '') && duration === 0;

/** The songs as a drag under way would leave them. */
export const useShownSongs = (): Song[] => {
  const songs = useFilm((film) => film.songs);
  return useView((view) => view.dragged?.songs) ?? songs;
};
