import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Section } from '../../../../common/films/sections.ts';
import type { BeatMap, Song } from '../../../../common/films/songs.ts';
import { audibleRange, songEnergy, usedPoints } from '../../../film/model/song-energy.ts';
import { musicTransitions, type Transition } from '../../../film/model/transitions.ts';
import { isSameFile } from '../../../media/playing/model/song-file.ts';
import type { SongPeaks } from '../../../media/playing/song-peaks.ts';
import { memoLast } from '../../../shared/memo-last.ts';
import type { SectionsEditorProps } from './given.ts';
import { type Timeline, timelineOf, trimmedSong } from './timeline.ts';

/** How a whole song looks; only the song when nothing could be drawn of it. */
export interface Waveform {
  song: Song;
  pairs?: SongPeaks;
  /** One level for each stretch, where the waveform could not be drawn. */
  levels?: number[];
}

/** The used part of the trimmed song and its fades, in its own seconds. */
export interface SongCut {
  start: number;
  end: number;
  fadeIn: number;
  fadeOut: number;
}

/** What a drag under way would leave behind. */
export type Drag =
  /** A boundary went from `was` to `time`. */
  | { kind: 'boundary'; sections: Section[]; was: number; time: number }
  /** A section is `shift` seconds away from its place. */
  | { kind: 'order'; sections: Section[]; index: number; shift: number }
  | { kind: 'cut'; sections: Section[]; cut: SongCut };

export interface EditorState {
  given: SectionsEditorProps;
  /** Of the ruler, in pixels. */
  width: number;
  waveform: Waveform | null;
  drag: Drag | null;
}

/** The editor's state, and what follows from it: the same objects until something changed. */
export interface EditorView {
  state: StoreApi<EditorState>;
  timeline(): Timeline;
  secondsPerPixel(): number;
  transitions(): Transition[];
  /** Null unless the song is trimmed here. */
  cut(): SongCut | null;
  /** From the trimmed song's first sound to its last one. */
  audible(): number[];
}

/** The song that is drawn. */
export const drawnSong = (given: SectionsEditorProps): Song | undefined =>
  trimmedSong(given) ?? (given.waveformSong?.path ? given.waveformSong : given.songs[0]);

/** The one on screen stays there until the next one can be drawn. */
export const songOnScreen = ({ given, waveform }: EditorState): Song | undefined => {
  const next = drawnSong(given);
  return waveform && !isSameFile(waveform.song, next) ? waveform.song : next;
};

const energyOf = (song: Song | undefined, waveform: Waveform | null): number[] => {
  const { pairs, levels } = waveform ?? {};
  if (song && pairs) return songEnergy(pairs, usedPoints(song, pairs.length / 2));
  if (!song || !levels) return [];
  const { from, to } = usedPoints(song, levels.length);
  return levels.slice(from, to);
};

const transitionsOf = (
  segments: BeatMap['segments'] | undefined,
  song: Song | undefined,
  waveform: Waveform | null,
  length: number,
): Transition[] =>
  musicTransitions(segments, segments?.length ? [] : energyOf(song, waveform), length);

export const createEditorView = (given: SectionsEditorProps): EditorView => {
  const state = createStore<EditorState>(() => ({ given, width: 0, waveform: null, drag: null }));
  const asTimeline = memoLast(
    (length: number, span: number, offset: number): Timeline => ({ length, span, offset }),
  );
  const transitions = memoLast(transitionsOf);
  const asCut = memoLast((start: number, end: number, fadeIn: number, fadeOut: number): SongCut => {
    const within = (fade: number) => Math.min(end - start, Math.max(0, fade));
    return { start, end, fadeIn: within(fadeIn), fadeOut: within(fadeOut) };
  });
  const audible = memoLast((pairs: SongPeaks | undefined, duration: number): number[] => {
    const range = audibleRange(pairs ?? null, duration);
    return range ? [range.start, range.end] : [];
  });

  const timeline = (): Timeline => {
    const { length, span, offset } = timelineOf(state.getState().given);
    return asTimeline(length, span, offset);
  };

  return {
    state,
    timeline,
    secondsPerPixel: () => timeline().span / Math.max(1, state.getState().width),
    transitions: () => {
      const { given, waveform } = state.getState();
      const { segments } = given.analysis ?? {};
      const song = songOnScreen(state.getState());
      return transitions(segments, song, waveform, timeline().length);
    },
    cut: () => {
      const { given, drag } = state.getState();
      const song = trimmedSong(given);
      if (!song) return null;
      if (drag?.kind === 'cut') return drag.cut;
      const { offset, length } = timeline();
      return asCut(offset, offset + length, song.fadeIn ?? 0, song.fadeOut ?? 0);
    },
    audible: () => {
      const { given, waveform } = state.getState();
      const song = trimmedSong(given);
      return song ? audible(waveform?.pairs, song.duration) : [];
    },
  };
};
