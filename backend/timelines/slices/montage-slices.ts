/*
 * Lays a chapter out as seconds on a timeline: clips follow one another without gaps, while each
 * song keeps its own start. Picture places come from one running frame count, and its final value
 * also gives the length of a song that has no usable end. Fades become gain points on the song's
 * lane.
 */
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { AudioLane, GainEnvelope, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { framesOf } from '../../renders/cut-plan.ts';
import { cutLength, sliceOf } from './editor-cuts.ts';

const SHORTEST = 0.05;

const fadesOf = (
  { fadeInSec = 0, fadeOutSec = 0 }: EditorSongLane,
  length: number,
): GainEnvelope | undefined => {
  if (!fadeInSec && !fadeOutSec) return undefined;
  // Each fade gets at most half of the length, so the points stay in order: over 10 seconds, a
  // fade-in of 8 is cut to 5 and a fade-out of 2 begins at 8.
  return [
    { time: 0, gain: 0 },
    { time: Math.min(fadeInSec, length / 2), gain: 1 },
    { time: Math.max(0, length - Math.min(fadeOutSec, length / 2)), gain: 1 },
    { time: length, gain: 0 },
  ];
};

/** A chapter cut to songs: its clips end to end, its songs where they play. */
export const montageSlices = ({
  clips,
  songs = [],
}: {
  clips: EditorClip[];
  songs?: EditorSongLane[];
}): { video: VideoSlice[]; audio: AudioLane[] } => {
  let frames = 0;
  const video = clips.map((clip): VideoSlice => {
    const tlStart = frames / FILM_FPS;
    frames += framesOf(cutLength(clip));
    return sliceOf(clip, tlStart, frames / FILM_FPS);
  });
  const end = frames / FILM_FPS;
  const audio = songs.map((song): AudioLane => {
    const { path, name, kind, inSec = 0, outSec = 0, tlStartSec = 0, gainDb } = song;
    const length = Math.max(SHORTEST, outSec > inSec ? outSec - inSec : end);
    return {
      file: path,
      tlStart: tlStartSec,
      tlEnd: tlStartSec + length,
      srcIn: inSec,
      gainDb: Number(gainDb) || 0,
      gainEnvelope: fadesOf(song, length),
      name,
      kind,
    };
  });
  return { video, audio };
};
