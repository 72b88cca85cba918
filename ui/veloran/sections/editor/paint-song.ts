/*
 * Paints the song in layers on one canvas: the wave, the bars along the bottom, the turns of the
 * music, and the ruler on top. Times become pixels through the timeline, so the layers agree on
 * where a second lies. The layers share one pen, so a step that moves it or changes its opacity
 * has to put that back before the next. Embedded, the wave starts below the ruler; otherwise the
 * ruler lies over it.
 */
import type { Song } from '../../../../common/films/songs.ts';
import { usedPoints } from '../../../film/model/song-energy.ts';
import type { Transition } from '../../../film/model/transitions.ts';
import { type CanvasArea, clearCanvas, waveShade, waveShape } from '../../../kit/wave.ts';
import { songUsedLength } from '../../../media/playing/model/song-lengths.ts';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import type { Waveform } from './state.ts';
import { placeOf, type Timeline } from './timeline.ts';

/** The song on its canvas: its loudness, its bars, where it turns, and the ruler above. */
export interface SongPicture {
  /** Only its used part is drawn. */
  song: Song | undefined;
  waveform: Waveform | null;
  timeline: Timeline;
  transitions: Transition[];
  downbeats: number[];
  /** The ruler has a strip of its own. */
  embedded: boolean;
}

/**
 * Height in pixels of the ruler's own strip.
 */
const RULER = 16;

const paintWave = (area: CanvasArea, picture: SongPicture, color: string) => {
  const { pen, width, height } = area;
  const { song, waveform, timeline } = picture;
  const { pairs, levels = [] } = waveform ?? {};
  const middle = height / 2;
  pen.fillStyle = waveShade(area, color);
  if (song) {
    // Alone it fills the ruler, but until two songs are mixed there is only the first.
    const left = (song.startTime / timeline.span) * width;
    // Width of the used part alone: 60 of 120 seconds on 800 pixels take 400.
    const own = (songUsedLength(song) / timeline.span) * width;
    pen.translate(left, 0);
    if (pairs) {
      // Two numbers make one point, hence half the length.
      const used = usedPoints(song, pairs.length / 2);
      pen.fill(waveShape(pairs, { ...used, width: own, height, reach: 0.88 }));
    }
    const { from, to } = usedPoints(song, levels.length);
    // One thin bar every two pixels. With 300 pixels for points 100 to 400, the bar at 150 shows
    // point 250.
    for (let x = 0; levels.length > 0 && x < own; x += 2) {
      const level = levels[from + Math.floor((x / own) * (to - from))] ?? 0;
      // Silence still shows as one pixel.
      const tall = Math.max(1, level * height * 0.86);
      pen.fillRect(x, middle - tall / 2, 1.25, tall);
    }
    pen.translate(-left, 0);
  }
  pen.globalAlpha = 0.5;
  pen.fillRect(0, middle - 0.5, width, 1);
  pen.globalAlpha = 1;
};

/** Bars closer than this would be a line. */
const CLOSEST_BARS = 6;

const paintBars = ({ pen, width, height }: CanvasArea, picture: SongPicture, color: string) => {
  const { downbeats, timeline } = picture;
  // The average bar: 60 downbeats in 120 seconds make 2 seconds. Without downbeats the divisor is
  // 1, and the loop below paints nothing.
  const bar = timeline.length / Math.max(1, downbeats.length);
  // Bars of 2 seconds in a span of 120 are 10 pixels apart on 600, and are drawn; on 300 they are
  // 5 apart, and are left out.
  if (width * (bar / timeline.span) < CLOSEST_BARS) return;
  pen.fillStyle = color;
  downbeats.forEach((time, index) => {
    // Every fourth mark is taller, counted from the first downbeat.
    const tall = index % 4 === 0 ? 6 : 3;
    pen.fillRect(Math.round(placeOf(timeline, time) * width), height - tall, 1, tall);
  });
};

const paintTransitions = (
  { pen, width, height }: CanvasArea,
  { transitions, timeline, embedded }: SongPicture,
  color: string,
) => {
  const top = embedded ? RULER : 0;
  const fading = pen.createLinearGradient(0, top, 0, height);
  fading.addColorStop(0, color);
  fading.addColorStop(0.85, `color-mix(in srgb, ${color} 0%, transparent)`);
  pen.globalAlpha = 0.7;
  for (const { time } of transitions) {
    const x = Math.round(placeOf(timeline, time) * width);
    pen.fillStyle = fading;
    pen.fillRect(x, top, 1, height - top);
    pen.fillStyle = color;
    // A fresh path for each diamond; otherwise each fill would paint the earlier ones again,
    // darker at this opacity. The first `lineTo` of an empty path only sets its start.
    pen.beginPath();
    for (const [right, down] of [
      [0, 4],
      [4.5, 9],
      [0, 14],
      [-4.5, 9],
    ] as const)
      pen.lineTo(x + 0.5 + right, top + down);
    pen.fill();
  }
  pen.globalAlpha = 1;
};

const STEPS = [10, 15, 30, 60, 120, 300];
/** Pixels from one label to the next. */
const ROOMY = 48;
const CROWDED = 32;

const rulerStep = ({ span }: Timeline, width: number, embedded: boolean): number => {
  // The shortest step that leaves room: at 300 pixels for 180 seconds, 10 and 15 give 17 and 25
  // pixels, 30 gives 50, so 30 it is.
  const roomy = STEPS.find((step) => (step / span) * width >= ROOMY) ?? 300;
  const usual = span > 240 ? 30 : 10;
  // The labels of a very long film would cover each other.
  return embedded || (usual / span) * width < CROWDED ? roomy : usual;
};

const paintRuler = ({ pen, width }: CanvasArea, picture: SongPicture, color: string) => {
  const { timeline, transitions, embedded } = picture;
  const { span } = timeline;
  pen.fillStyle = color;
  pen.font = '9px monospace';
  pen.textBaseline = 'top';
  const total = embedded ? formatMinutesSeconds(span) : '';
  // Measured with the font set above; the total ends 8 pixels from the right edge.
  const totalLeft = width - 8 - pen.measureText(total).width;
  if (total) pen.fillText(total, totalLeft, 3);
  // Embedded, the diamonds begin below the ruler and cannot meet its labels.
  const diamonds = embedded ? [] : transitions.map(({ time }) => placeOf(timeline, time) * width);
  const step = rulerStep(timeline, width, embedded);
  for (let seconds = 0; seconds <= span; seconds += step) {
    const x = (seconds / span) * width;
    const label = formatMinutesSeconds(seconds);
    // The first one stays clear of the playhead at the start.
    const left = Math.max(8, x + 3);
    const right = left + pen.measureText(label).width;
    // Too near the total, both tick and label are left out; the label at 0 stays.
    if (total && seconds > 0 && right > totalLeft - 10) continue;
    pen.fillRect(Math.round(x), 0, 1, 6);
    // Here only the label gives way, to a diamond or to the edge: its tick is already drawn.
    if (diamonds.some((place) => place > left - 6 && place < right + 6) || right > width) continue;
    pen.fillText(label, left, 3);
  }
};

export const paintSong = (canvas: HTMLCanvasElement, picture: SongPicture): void => {
  const area = clearCanvas(canvas);
  // Every place is divided by the span, so an empty or unknown one draws nothing.
  if (!area || !(picture.timeline.span > 0)) return;
  const style = getComputedStyle(canvas);
  const color = (name: string) => style.getPropertyValue(name);
  const below = picture.embedded ? RULER : 0;
  area.pen.translate(0, below);
  // The wave gets a lower area, so its middle is that of the space below the ruler.
  paintWave({ ...area, height: area.height - below }, picture, color('--sections-wave-color'));
  area.pen.translate(0, -below);
  paintBars(area, picture, color('--text-2'));
  paintTransitions(area, picture, color('--sections-marker-color'));
  paintRuler(area, picture, color('--text-2'));
};
