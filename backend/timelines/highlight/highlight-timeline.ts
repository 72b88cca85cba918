/*
 * Lays a documentary and the highlight film after it on one time axis, without touching a file.
 * The documentary's length is the origin for the cuts and songs that follow. Its music and the
 * songs share one joinFade, so that one gives way while the other comes in. What was measured
 * beforehand arrives through the options, and where it is absent defaults stand in.
 */
import type { BuiltDocumentary, TimeSpan } from '../../../common/films/documentary.ts';
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { AudioLane, GainEnvelope, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { sliceOf } from '../slices/editor-cuts.ts';
import { linearRise, sampleGainEnvelope, sineRise } from '../slices/gain-envelope.ts';
import { musicLanes } from './documentary-music.ts';
import { documentarySlices } from './documentary-slices.ts';
import type { DocumentaryOptions } from './speech-sound.ts';

/** A highlight film with its documentary before it, as one timeline of original files. */

export interface HighlightFilm {
  clips: EditorClip[];
  songs?: EditorSongLane[];
  documentary?: BuiltDocumentary | null;
}

/** What was measured of the documentary and its music. */
export interface MixEvidence {
  /** Where somebody is heard; else where the plan has speech. */
  speechWindows?: TimeSpan[];
  voiceLift?: GainEnvelope;
  /** Seconds. */
  musicDuration?: number;
  musicLift?: GainEnvelope;
}

export interface HighlightTimeline {
  video: VideoSlice[];
  audio: AudioLane[];
  /** The end of the last picture or song. */
  total: number;
  /** 0 without a documentary. */
  documentaryEnd: number;
}

/**
 * Seconds.
 */
const LONGEST_JOIN = 3;

/**
 * Each cut starts where the last one ended, so there are no gaps or overlaps. Ends are rounded to
 * whole frames, which keeps errors from adding up: from 5.36 a cut of 1.2 at 25 fps ends at frame
 * 134 + 30, which is 6.56.
 */
const clipSlices = (clips: EditorClip[], from: number, fps: number): VideoSlice[] => {
  let end = from;
  return clips.map((clip) => {
    const { duration = (clip.outSec ?? 0) - (clip.inSec ?? 0) } = clip;
    const frames = Math.round(duration * fps);
    // Written as a negation so that NaN is refused as well. A cut of 0.01 seconds rounds to 0
    // frames and is refused too.
    if (!(frames > 0)) throw new Error('Invalid film cut');
    const tlStart = end;
    end = Math.round(end * fps + frames) / fps;
    return { ...sliceOf(clip, tlStart, end), includeSourceAudio: clip.includeSourceAudio };
  });
};

const lengthOf = ({ inSec = 0, outSec = 0 }: EditorSongLane): number => outSec - inSec;

const songLane = (song: EditorSongLane, filmStart: number, joinFade: number): AudioLane => {
  const { path, name, kind, inSec = 0, tlStartSec = 0, gainDb = 0 } = song;
  const { fadeInSec = 0, fadeOutSec = 0 } = song;
  const length = lengthOf(song);
  // The three factors multiply, so overlapping fades deepen each other. The join is counted from
  // the start of the highlights, not of the song: a song that begins after joinFade is not held
  // down by it.
  const gainOf = (time: number): number =>
    linearRise(time, fadeInSec) *
    linearRise(length - time, fadeOutSec) *
    sineRise(tlStartSec + time, joinFade);
  return {
    file: path,
    tlStart: filmStart + tlStartSec,
    tlEnd: filmStart + tlStartSec + length,
    srcIn: inSec,
    speed: 1,
    trackRole: kind === 'live' ? 'live' : 'music',
    name,
    gainDb,
    gainEnvelope: sampleGainEnvelope(length, gainOf),
  };
};

/** The camera's own sound lies ready under each picture. */
const cameraSound = ({ file, tlStart, tlEnd, srcIn, speed }: VideoSlice): AudioLane => ({
  ...{ file, tlStart, tlEnd, srcIn, speed },
  trackRole: 'source',
  muted: true,
  audioRole: 'dialogue.original',
});

export const highlightTimeline = (
  { clips, songs = [], documentary }: HighlightFilm,
  options: DocumentaryOptions & MixEvidence = {},
): HighlightTimeline => {
  const { fps = 25, musicDuration = 0, musicLift = [] } = options;
  // A documentary whose plan has no clips counts as none, and the highlights then start at 0.
  const opening = documentary?.plan?.clips.length ? documentarySlices(documentary, options) : null;
  const documentaryEnd = opening?.total ?? 0;
  const film = clipSlices(clips, documentaryEnd, fps);
  const songEnds = songs.map((song) => documentaryEnd + (song.tlStartSec ?? 0) + lengthOf(song));
  const total = Math.max(film.at(-1)?.tlEnd ?? documentaryEnd, ...songEnds);

  const music = opening && documentary?.plan?.music;
  // At most half of either side may be spent on the join. A documentary of 10 seconds before
  // highlights of 4 gives min(3, 2, 5) = 2. Without music there is nothing to blend, so songs
  // start at their own level.
  const joinFade = music
    ? Math.min(LONGEST_JOIN, (total - documentaryEnd) / 2, documentaryEnd / 2)
    : 0;
  const video = [...(opening?.video ?? []), ...film];
  // Camera sound is derived from the joined list of pictures, so the documentary's pictures get it
  // too. Only an explicit false leaves it out; a slice that says nothing has its lane.
  return {
    video,
    audio: [
      ...(opening?.audio ?? []),
      ...songs
        .filter((song) => lengthOf(song) > 0)
        .map((song) => songLane(song, documentaryEnd, joinFade)),
      ...(music
        ? musicLanes({
            file: music,
            duration: musicDuration,
            lift: musicLift,
            speech: options.speechWindows ?? opening.speech,
            end: documentaryEnd,
            joinFade,
          })
        : []),
      ...video.filter(({ includeSourceAudio }) => includeSourceAudio !== false).map(cameraSound),
    ],
    total,
    documentaryEnd,
  };
};
