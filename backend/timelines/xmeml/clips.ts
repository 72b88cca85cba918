/*
 * Lays clips end to end and writes them as one sequence with a picture track, a track for the
 * cameras' sound and one more for each song or live piece. The two asynchronous builders gather
 * what is known of the source files and hand it to buildXmeml, which does the writing. layOut
 * settles the place and numbers of each cut once, and ids, links and clip items all derive from
 * them. The order of sound tracks is live, cameras, music; the track index in the links and the
 * counts given to musicTracksXmeml rely on it.
 */
import { basename } from 'node:path';
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import { cutLength, cutStart, underSongs } from '../slices/editor-cuts.ts';
import { pictureTurn } from '../slices/picture-turn.ts';
import { placeInSource, preparePremiereTiming } from '../sources/premiere-timing.ts';
import { withSourceFormats } from '../sources/source-formats.ts';
import { withinSource } from '../sources/within-source.ts';
import { framesAt } from '../timeline-frames.ts';
import { escXml } from '../timeline-text.ts';
import { speedFilter, turnFilter } from './effects.ts';
import { createFiles } from './files.ts';
import { musicTracksXmeml, type PreparedSong } from './music.ts';
import {
  type ClipPlace,
  linkXml,
  placeXml,
  sequenceRateXml,
  soundFormatXml,
  sourceTrackXml,
  tag,
} from './parts.ts';

/** A highlight film as XMEML of version 5: its cuts end to end, its songs below them. */

export type PreparedClip = EditorClip & {
  /** Absent where nobody has read the file. */
  exportMedia?: ExportMedia;
};

/** One cut with its place in the film and in its source. */
interface Cut extends ClipPlace {
  clip: PreparedClip;
  /** Counted from 1. */
  number: number;
  /** Among the cuts that are heard, counted from 1; null where the camera's sound is left out. */
  soundNumber: number | null;
  /**
   * Comes back from placeInSource rather than from the row, where it may be absent.
   */
  speed: number;
}

/**
 * Works in three passes: measure each clip, drop those without a frame, then number the rest. At
 * 25 frames, clips of 2 and 1.5 seconds lie at 0-50 and 50-88.
 */
const layOut = (clips: PreparedClip[], fps: number): Cut[] => {
  let next = 0;
  let sounds = 0;
  return clips
    .map((clip) => {
      const start = next;
      // Moves on by the length that was asked for, even if withinSource then shortens the cut.
      // Later cuts so keep their places, and a short source leaves a gap. Adding whole frames also
      // keeps rounding errors from piling up.
      next += framesAt(fps)(cutLength(clip));
      const wanted = { tlStart: start / fps, tlEnd: next / fps, srcIn: cutStart(clip) };
      const place = withinSource({ ...wanted, speed: clip.speed }, clip.exportMedia, fps);
      return { ...place, clip, start, end: Math.round(place.tlEnd * fps) };
    })
    .filter(({ start, end }) => end > start)
    .map(({ clip, start, end, srcIn, speed }, index) => {
      const { exportMedia, includeSourceAudio } = clip;
      // Only an explicit false leaves the sound out, so a file that nobody has read is taken to
      // have some.
      const hasSound = includeSourceAudio !== false && exportMedia?.hasAudio !== false;
      return {
        ...{ clip, start, end, number: index + 1 },
        soundNumber: hasSound ? ++sounds : null,
        ...placeInSource(exportMedia, { srcIn, frames: end - start, speed }, fps),
      };
    });
};

const pictureId = ({ number }: Cut): string => `clipitem-v-${number}`;
const soundId = ({ number }: Cut): string => `clipitem-a-${number}`;

/** Ties a cut's picture to its sound, in both of them. */
const linksOf = (cut: Cut, soundTrack: number): string => {
  const { number, soundNumber } = cut;
  // There is a single picture track, and numbers were given after empty cuts were dropped, so the
  // number is also the clip's position on it.
  const picture = { id: pictureId(cut), kind: 'video', trackIndex: 1, clipIndex: number } as const;
  if (soundNumber === null) return linkXml(picture);
  const sound = { id: soundId(cut), kind: 'audio', trackIndex: soundTrack } as const;
  // The sound track skips cuts without sound, so its positions differ from the picture's: if the
  // first cut is left out, the second has picture 2 but sound 1.
  return linkXml(picture) + linkXml({ ...sound, clipIndex: soundNumber });
};

export const buildXmeml = (
  clips: PreparedClip[],
  fps: number,
  songs: PreparedSong[] = [],
): string => {
  const rate = sequenceRateXml(fps);
  const cuts = layOut(clips, fps);
  // Stays 0 without cuts, which makes musicTracksXmeml fall back to its usual song length.
  const end = cuts.at(-1)?.end ?? 0;
  const liveSounds = songs.filter(({ path, kind }) => path && kind === 'live');
  const music = songs.filter(({ path, kind }) => path && kind !== 'live');
  // Live tracks are written first, so with two of them the cameras' sound is track 3.
  const soundTrack = liveSounds.length + 1;

  // Remembers which files it has described, so one document needs exactly one of these, shared by
  // pictures and sounds.
  const fileXml = createFiles(rate);
  const nameXml = ({ clip }: Cut): string => tag('name', escXml(basename(clip.file)));
  // The pictures come first, and with them the files' descriptions.
  const pictures = cuts.map((cut) =>
    tag(
      `clipitem id="${pictureId(cut)}"`,
      nameXml(cut),
      placeXml(cut, rate),
      cut.clip.flagged ? tag('labels', tag('label2', 'Rose')) : '',
      fileXml(cut.clip.file, cut.clip.exportMedia),
      sourceTrackXml('video'),
      turnFilter(pictureTurn(cut.clip.rotation, cut.clip.exportMedia)),
      speedFilter(cut.speed, false),
      linksOf(cut, soundTrack),
    ),
  );
  const heard = cuts.filter(({ soundNumber }) => soundNumber !== null);
  const sounds = heard.map((cut) =>
    tag(
      `clipitem id="${soundId(cut)}"`,
      cut.clip.sourceAudioMuted ? tag('enabled', 'FALSE') : '',
      nameXml(cut),
      placeXml(cut, rate),
      fileXml(cut.clip.file, cut.clip.exportMedia),
      sourceTrackXml('audio'),
      speedFilter(cut.speed, true),
      linksOf(cut, soundTrack),
    ),
  );
  // The length is checked because every() is true of an empty list, which would switch off the
  // track of a film without camera sound.
  const isSilent = heard.length > 0 && heard.every(({ clip }) => clip.sourceAudioMuted);

  // Seconds 12 to 20 of a song placed at 0 end at frame 200. An end that does not lie after the
  // start adds no length here.
  const songEnds = songs.map(({ tlStartSec = 0, inSec = 0, outSec = 0 }) =>
    Math.round((tlStartSec + Math.max(0, outSec - inSec)) * fps),
  );
  const pictureFormat = tag(
    'samplecharacteristics',
    rate,
    tag('width', 1920),
    tag('height', 1080),
    tag('anamorphic', 'FALSE'),
    tag('pixelaspectratio', 'square'),
    tag('fielddominance', 'none'),
    tag('colordepth', 24),
  );
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE xmeml>',
    '<xmeml version="5"><sequence id="sequence-1">',
    tag('name', 'Tovix Highlight'),
    tag('duration', Math.max(end, ...songEnds)),
    rate,
    '<media><video>',
    tag('format', pictureFormat),
    '<track>',
    ...pictures,
    '</track>',
    '</video><audio>',
    tag('numOutputChannels', 2),
    tag('format', soundFormatXml()),
    ...musicTracksXmeml(liveSounds, { fps, filmSeconds: end / fps, before: 0 }),
    '<track>',
    isSilent ? tag('enabled', 'FALSE') : '',
    ...sounds,
    '</track>',
    ...musicTracksXmeml(music, { fps, filmSeconds: end / fps, before: liveSounds.length }),
    '</audio></media>',
    tag(
      'timecode',
      rate,
      tag('string', '00:00:00:00'),
      tag('frame', 0),
      tag('displayformat', 'NDF'),
    ),
    '</sequence></xmeml>',
  ];
  // The switch for a silent track is an empty string when unused; filtering keeps it from leaving
  // a blank line.
  return `${lines.filter(Boolean).join('\n')}\n`;
};

/** For Premiere Pro, which needs to know each file; rejects with the name of one that is gone. */
export const buildPremiereXmeml = async (
  clips: EditorClip[],
  fps: number,
  songs: EditorSongLane[] = [],
): Promise<string> => buildXmeml(await preparePremiereTiming(underSongs(clips, songs)), fps, songs);

/** For DaVinci Resolve, which finds a file by the timecode that its camera stamped. */
export const buildResolveXmeml = async (
  clips: EditorClip[],
  fps: number,
  songs: EditorSongLane[] = [],
): Promise<string> => {
  // Live sound lies in the cameras' files as well.
  const heard = songs.map((song) => ({ ...song, file: song.path }));
  // The songs go through withSourceFormats too, because musicTracksXmeml writes the start timecode
  // from their exportMedia.
  return buildXmeml(
    await withSourceFormats(underSongs(clips, songs), 'resolve'),
    fps,
    await withSourceFormats(heard, 'resolve'),
  );
};
