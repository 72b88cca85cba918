import type { BuiltDocumentary, TimeSpan } from '../../../common/films/documentary.ts';
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { duckGain } from '../../documentary/documentary-ducking.ts';
import { cutStart } from '../slices/editor-cuts.ts';
import { sampleGainEnvelope } from '../slices/gain-envelope.ts';
import { type DocumentaryOptions, documentarySlices, SAME_TIME } from './documentary-slices.ts';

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
  voiceGainDb?: number;
  /** Seconds. */
  musicDuration?: number;
  musicGainDb?: number;
}

export interface HighlightTimeline {
  video: VideoSlice[];
  audio: AudioLane[];
  /** The end of the last picture or song. */
  total: number;
  /** 0 without a documentary. */
  documentaryEnd: number;
}

const LONGEST_JOIN = 3;

const share = (part: number, whole: number): number =>
  whole > 0 ? Math.min(1, Math.max(0, part / whole)) : 1;
const sineRise = (part: number, whole: number): number =>
  Math.sin((share(part, whole) * Math.PI) / 2);

const clipSlices = (clips: EditorClip[], from: number, fps: number): VideoSlice[] => {
  let end = from;
  return clips.map((clip) => {
    const { duration = (clip.outSec ?? 0) - (clip.inSec ?? 0) } = clip;
    const frames = Math.round(duration * fps);
    if (!(frames > 0)) throw new Error('Invalid film cut');
    const tlStart = end;
    end = Math.round(end * fps + frames) / fps;
    return {
      file: clip.file,
      tlStart,
      tlEnd: end,
      srcIn: cutStart(clip),
      speed: clip.speed ?? 1,
      rotation: clip.rotation,
      flagged: clip.flagged,
      includeSourceAudio: clip.includeSourceAudio,
    };
  });
};

const lengthOf = ({ inSec = 0, outSec = 0 }: EditorSongLane): number => outSec - inSec;

const songLane = (song: EditorSongLane, filmStart: number, joinFade: number): AudioLane => {
  const { path, name, kind, inSec = 0, tlStartSec = 0, gainDb = 0 } = song;
  const { fadeInSec = 0, fadeOutSec = 0 } = song;
  const length = lengthOf(song);
  const gainOf = (time: number): number =>
    share(time, fadeInSec) *
    share(length - time, fadeOutSec) *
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

interface DocumentaryMusic {
  file: string;
  duration: number;
  gainDb: number;
  speech: TimeSpan[];
  /** Seconds of the documentary. */
  end: number;
  joinFade: number;
}

/** The music begins again before it ends, makes way for speech, and goes as the songs come. */
const musicLanes = (music: DocumentaryMusic): AudioLane[] => {
  const { file, duration, gainDb, speech, end, joinFade } = music;
  if (!(duration > 0.1)) throw new Error('Documentary music is unavailable');
  const loopFade = Math.min(1.5, duration / 4);
  const needed = end + joinFade;
  const lanes: AudioLane[] = [];
  for (let start = 0; start < needed; start += duration - loopFade) {
    const length = Math.min(duration, needed - start);
    const isLast = start + duration >= needed - SAME_TIME;
    const gainOf = (time: number): number => {
      const at = start + time;
      return (
        (start > 0 ? sineRise(time, loopFade) : 1) *
        (isLast ? 1 : sineRise(length - time, loopFade)) *
        share(at, Math.min(0.4, end / 4)) *
        (joinFade > 0 ? share(needed - at, joinFade) : 1) *
        duckGain(at, speech)
      );
    };
    lanes.push({
      ...{ file, tlStart: start, tlEnd: start + length, srcIn: 0, speed: 1 },
      ...{ trackRole: 'music', gainDb, gainEnvelope: sampleGainEnvelope(length, gainOf) },
    });
    if (isLast) break;
  }
  return lanes;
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
  const { fps = 25, musicDuration = 0, musicGainDb = 0 } = options;
  const opening = documentary?.plan?.clips.length ? documentarySlices(documentary, options) : null;
  const documentaryEnd = opening?.total ?? 0;
  const film = clipSlices(clips, documentaryEnd, fps);
  const songEnds = songs.map((song) => documentaryEnd + (song.tlStartSec ?? 0) + lengthOf(song));
  const total = Math.max(film.at(-1)?.tlEnd ?? documentaryEnd, ...songEnds);

  const music = opening && documentary?.plan?.music;
  const joinFade = music
    ? Math.min(LONGEST_JOIN, (total - documentaryEnd) / 2, documentaryEnd / 2)
    : 0;
  const video = [...(opening?.video ?? []), ...film];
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
            gainDb: musicGainDb,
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
