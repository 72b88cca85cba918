/*
 * Writes each lane as a track of its own with a single clip item, its file and its fades. Seconds
 * become whole sequence frames first, and ends and fades are then worked out in frames so that
 * they agree. The caller passes how many such tracks exist already, which keeps names and ids
 * distinct across several calls.
 */
import type { EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import { framesAt } from '../timeline-frames.ts';
import { escXml, fileUrl } from '../timeline-text.ts';
import { effectXml, LEVELS, parameterXml, rangeXml } from './effects.ts';
import { timecodeXml } from './files.ts';
import { placeXml, sequenceRateXml, soundFormatXml, sourceTrackXml, tag } from './parts.ts';

/** Where no film tells how long a song without an end plays. */
const USUAL_SONG_SECONDS = 180;

export interface MusicPlace {
  fps: number;
  filmSeconds: number;
  /** How many such tracks are written already. */
  before: number;
}

/** Keyframes count from the source's start, as the clip's own points do. */
const fadeFilter = (input: number, length: number, fadeIn: number, fadeOut: number): string => {
  if (fadeIn === 0 && fadeOut === 0) return '';
  // For a song entered at frame 1500, a fade-in of 50 frames puts 0 at 1500 and 1 at 1550.
  const keyframe = (frame: number, value: number) =>
    tag('keyframe', tag('when', input + frame), tag('value', value));
  return effectXml(
    { ...LEVELS, type: 'audio' },
    parameterXml(
      'level',
      'Level',
      rangeXml(0, 3.98109),
      tag('value', 1),
      fadeIn ? keyframe(0, 0) + keyframe(fadeIn, 1) : '',
      fadeOut ? keyframe(length - fadeOut, 1) + keyframe(length, 0) : '',
    ),
  );
};

export type PreparedSong = EditorSongLane & {
  /** Absent where nobody has read the file. */
  exportMedia?: ExportMedia;
};

/** One track for each song or piece of live sound. */
export const musicTracksXmeml = (
  lanes: PreparedSong[],
  { fps, filmSeconds, before }: MusicPlace,
): string[] => {
  const rate = sequenceRateXml(fps);
  const frames = framesAt(fps);
  return lanes.map((lane, index) => {
    const { path, inSec = 0, outSec = 0, tlStartSec = 0, fadeInSec = 0, fadeOutSec = 0 } = lane;
    const number = before + index + 1;
    const name = tag('name', escXml(lane.name || `Song ${number}`));
    // A point in the source, not a length: entered at second 12 under a film of 40 seconds, the
    // song ends at 52. A film shorter than a second still gives one second.
    const untrimmed = inSec + (filmSeconds > 0 ? Math.max(1, filmSeconds) : USUAL_SONG_SECONDS);
    const input = frames(inSec);
    // An end at or before the start counts as absent, and at least one frame is kept so that the
    // clip is never empty.
    const output = Math.max(input + 1, frames(outSec > inSec ? outSec : untrimmed));
    const length = output - input;
    const start = frames(tlStartSec);
    const [fadeIn, fadeOut] = [frames(fadeInSec), frames(fadeOutSec)];
    // Two fades that would overlap share the song.
    const shrink = Math.min(1, length / (fadeIn + fadeOut || 1));
    // Two fades of 200 frames in a song of 200 shrink by half, to 100 each.
    const risen = Math.round(fadeIn * shrink);
    // Both fades may round up: in 5 frames, two fades of 5 become 2.5 and so 3 each. The limit
    // leaves 2 for the second, so the keyframes stay in order.
    const fading = Math.min(length - risen, Math.round(fadeOut * shrink));
    const clip = tag(
      `clipitem id="music-${number}"`,
      name,
      tag('enabled', 'TRUE'),
      placeXml({ start, end: start + length, input, output, duration: length }, rate),
      tag(
        `file id="music-file-${number}"`,
        name,
        tag('pathurl', escXml(fileUrl(path))),
        rate,
        timecodeXml(lane.exportMedia),
        tag('media', tag('audio', soundFormatXml(), tag('channelcount', 2))),
      ),
      sourceTrackXml('audio'),
      fadeFilter(input, length, risen, fading),
    );
    return tag('track', clip);
  });
};
