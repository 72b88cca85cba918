import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Song } from '../../../../common/films/songs.ts';
import type { DraggedSongs } from '../../../film/model/song-drag.ts';
import type { FilmStore } from '../../../film/saving.ts';
import { haveSameFiles } from '../../../media/playing/model/song-file.ts';
import {
  MUSIC_TIMELINE_MAX_SECONDS,
  musicLength,
  songFilmEnd,
} from '../../../media/playing/model/song-lengths.ts';

/** In pixels of the timeline's content. */
export interface Band {
  left: number;
  top: number;
  width: number;
  height: number;
}

export interface TimelineView {
  /** The song whose head and volume are shown. */
  selected: number;
  /** Songs that a rubber band or a move took together. */
  chosen: number[];
  /** There is room for a second song though there is none. */
  isSecondOpen: boolean;
  /** The film's time at the right end. */
  end: number;
  zoom: number;
  /** Of what is seen at once, in pixels. */
  width: number;
  scrollLeft: number;
  /** What a drag under way would leave behind. */
  dragged: DraggedSongs | null;
  band: Band | null;
}

export type ViewStore = StoreApi<TimelineView>;

export const MUSIC_MAX_ZOOM = 256;
/** The ruler of a film without songs. */
const EMPTY_SECONDS = 180;
const SHORTEST_SECONDS = 0.5;

/** Of the music's length, behind a song that goes on: at the window's edge nobody could draw it longer. */
const ROOM = 0.25;

const endOf = (songs: Song[]): number => {
  if (songs.length === 0) return EMPTY_SECONDS;
  const length = musicLength(songs);
  const last = songs.filter((song) => songFilmEnd(song) === length);
  const whole = musicLength(last.map((song) => ({ ...song, trimEnd: 0 })));
  const end = Math.min(whole, (1 + ROOM) * length);
  return Math.min(MUSIC_TIMELINE_MAX_SECONDS, Math.max(SHORTEST_SECONDS, end));
};

export const createTimelineView = (film: FilmStore): ViewStore =>
  createStore<TimelineView>(() => ({
    selected: 0,
    chosen: [],
    isSecondOpen: false,
    end: endOf(film.getState().songs),
    zoom: 1,
    width: 1,
    scrollLeft: 0,
    dragged: null,
    band: null,
  }));

export const contentWidth = ({ width, zoom }: TimelineView): number =>
  Math.max(width, Math.round(width * zoom));

export const xOf = (view: TimelineView, time: number): number =>
  (time / view.end) * contentWidth(view);

/** Other songs are laid out anew; the same ones never make the timeline shorter under the pointer. */
export const followSongs = (view: ViewStore, film: FilmStore): (() => void) =>
  film.subscribe(({ songs }, before) => {
    if (songs === before.songs) return;
    if (haveSameFiles(songs, before.songs)) {
      view.setState(({ end }) => ({ end: Math.max(end, endOf(songs)) }));
      return;
    }
    view.setState(({ selected, chosen }) => ({
      selected: Math.max(0, Math.min(selected, songs.length - 1)),
      chosen: chosen.filter((index) => index < songs.length),
      end: endOf(songs),
      zoom: 1,
      scrollLeft: 0,
    }));
  });

/** The playhead keeps its place on screen, or the middle of what is seen when it is elsewhere. */
export const zoomTo = (store: ViewStore, wanted: number, playhead: number): void => {
  const view = store.getState();
  const zoom = Math.min(MUSIC_MAX_ZOOM, Math.max(1, wanted || 1));
  if (zoom === view.zoom) return;
  const x = xOf(view, playhead) - view.scrollLeft;
  const isSeen = x >= 0 && x <= view.width;
  const anchor = isSeen ? x : view.width / 2;
  const share = (view.scrollLeft + anchor) / contentWidth(view);
  const scrollLeft = Math.max(0, share * contentWidth({ ...view, zoom }) - anchor);
  store.setState({ zoom, scrollLeft });
};
