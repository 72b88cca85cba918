import { createContext, use } from 'react';
import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { MediaPoolFilm } from '../../../common/projects/media-pool-project.ts';
import { findReplaced } from '../../media/offline-files.ts';
import type { PlayerState } from '../../media/playing/song-player.ts';
import { createUndoHistory } from '../../shared/undo-history.ts';
import { learnSongLength, learnSongLengths } from '../editing.ts';
import {
  musicInSight,
  type SongClips,
  type SongTimelineClip,
  timelineSpan,
} from '../model/song-clip.ts';
import { contentWidth, fittingZoom } from '../model/timeline-scale.ts';
import { changeFilm, useMediaPool } from '../project.ts';
import { areSongsLaid, songMembers, TRACKS, type Track, timelineClips } from '../songs.ts';
import { createTimelinePlayer, type TimelinePlayer } from './playing.ts';

/** In pixels of the timeline's content, from its upper left corner. */
export interface Band {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface MusicView {
  /** The songs as a drag under way would leave them. */
  dragged: SongClips | null;
  /** Null: so many seconds are seen at once. */
  zoom: number | null;
  fitted: number;
  /** Of what is seen at once, in pixels. */
  width: number;
  scrollLeft: number;
  /** Of each track. */
  heights: [number, number];
  selected: ReadonlySet<Track>;
  band: Band | null;
  /** The track that files are held above. */
  dropTrack: Track | null;
}

/** One showing of the music timeline. */
export interface MusicDesk {
  view: StoreApi<MusicView>;
  player: TimelinePlayer;
  /** The songs as they are shown. */
  clips(): SongClips;
  /** Shows the music whole. */
  fit(): void;
  /** Keeps what a drag has changed of the songs, as one step that can be taken back. */
  place(clips: SongClips, before: SongClips): void;
  step(direction: 'undo' | 'redo'): void;
  open(): () => void;
}

export const SONG_TRACK_HEIGHT = 72;
const TIMELINE_UNDO_DEPTH = 50;

const placed = (): SongClips => timelineClips(useMediaPool.getState().film);

/** The rest may have been learnt since, as the length of a song that was just chosen. */
const keepChanges = (clips: SongClips, before: SongClips): void => {
  const members = TRACKS.map((track, index) => {
    const was = before[index];
    const changes = Object.entries(clips[index] ?? {}).filter(
      ([name, value]) => value !== was?.[name as keyof SongTimelineClip],
    );
    return songMembers(track, Object.fromEntries(changes));
  });
  const change: Partial<MediaPoolFilm> = Object.assign({}, ...members);
  const { film } = useMediaPool.getState();
  // A song whose beginning is trimmed was not moved.
  const isMoved = clips.some((clip, index) => {
    const was = before[index];
    return clip && was && clip.startTime !== was.startTime && clip.trimStart === was.trimStart;
  });
  const songsPlaced = isMoved ? areSongsLaid({ ...film, ...change }) : film.songsPlaced;
  changeFilm({ ...change, songsPlaced });
};

export const filesOf = (clips: SongClips): string =>
  JSON.stringify(clips.map((clip) => [clip?.path, clip?.duration]));

export const createMusicDesk = (): MusicDesk => {
  const view = createStore<MusicView>(() => ({
    ...{ dragged: null, zoom: null, fitted: musicInSight(placed()), width: 0, scrollLeft: 0 },
    heights: [SONG_TRACK_HEIGHT, SONG_TRACK_HEIGHT],
    ...{ selected: new Set(), band: null, dropTrack: null },
  }));
  const player = createTimelinePlayer(learnSongLength);
  const history = createUndoHistory<SongClips>(TIMELINE_UNDO_DEPTH);

  const clips = () => view.getState().dragged ?? placed();

  /** Songs are heard as the film will have them. */
  const takeRewritten = async (): Promise<void> => {
    if (!(await player.renew())) return;
    // Beside another wedding's clips lies its song, perhaps under the same name.
    const replaced = await findReplaced(useMediaPool.getState().film.mpClips);
    if (replaced.size === 0) await learnSongLengths();
  };

  return {
    view,
    player,
    clips,
    fit: () => view.setState({ zoom: null, fitted: musicInSight(clips()) }),
    place: (clips, before) => {
      view.setState({ dragged: null });
      if (JSON.stringify(clips) === JSON.stringify(before)) return;
      history.record(placed());
      keepChanges(clips, before);
    },
    step: (direction) => {
      const now = placed();
      const clips = history[direction](now);
      // Another song must not get the places of the one before it, nor a length that was a guess.
      if (clips && filesOf(clips) !== filesOf(now)) history.clear();
      else if (clips) keepChanges(clips, now);
    },
    open: () => {
      player.take(placed());
      const stop = useMediaPool.subscribe(() => player.take(placed()));
      const close = player.open();
      window.addEventListener('focus', takeRewritten);
      return () => {
        window.removeEventListener('focus', takeRewritten);
        stop();
        close();
      };
    },
  };
};

export const DeskContext = createContext<MusicDesk | null>(null);

export const useDesk = (): MusicDesk => {
  const desk = use(DeskContext);
  if (!desk) throw new Error('A part of the music timeline stands outside it.');
  return desk;
};

export const useView = <Part>(part: (view: MusicView) => Part): Part =>
  useStore(useDesk().view, part);

export const usePlaying = <Part>(part: (playing: PlayerState) => Part): Part =>
  useStore(useDesk().player.state, part);

export const useSongClips = (): SongClips => {
  const own = useMediaPool(({ film }) => timelineClips(film));
  return useView(({ dragged }) => dragged) ?? own;
};

export const zoomOf = ({ zoom, fitted, width }: MusicView): number =>
  zoom ?? fittingZoom(fitted, width);

/** Seconds and pixels of the whole timeline. */
export const useScale = (): { span: number; width: number } => {
  const span = timelineSpan(useSongClips());
  const width = useView((view) => contentWidth(span, zoomOf(view)));
  return { span, width };
};

export const scaleOf = ({ view, clips }: MusicDesk): { span: number; width: number } => {
  const span = timelineSpan(clips());
  return { span, width: contentWidth(span, zoomOf(view.getState())) };
};
