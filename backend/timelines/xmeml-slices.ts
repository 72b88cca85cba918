/*
 * Turns a film's slices and audio lanes into one XMEML sequence. layOutTracks decides tracks,
 * numbers and frames; the rest is written from that layout. Clips are written once, in the order
 * of their numbers, and kept in a map, from which the tracks then take them in their own order.
 * Both this map and the links are looked up by the clip object itself, so the layout's objects
 * must be passed on and not copied.
 */
import { basename } from 'node:path';
import type { ExportMedia } from '../../common/films/export-media.ts';
import type { AudioLane, VideoSlice } from '../../common/films/timeline-slices.ts';
import { framesAt, type ToFrames } from './audio-tracks.ts';
import { clipTiming, rateXml, speedFilter } from './premiere-timing.ts';
import { escXml } from './timeline-text.ts';
import {
  type AnyClip,
  layOutTracks,
  linkedClips,
  type SoundClip,
  type SoundTrack,
} from './track-layout.ts';
import { effect, fileDescription, parameter, rotationFilter, tag } from './xmeml-parts.ts';

/** A film's pieces as XMEML of version 4, which Premiere Pro and DaVinci Resolve read. */

const LOUDEST = 3.98108;

const levelFilter = (
  { gainDb = 0, gainEnvelope = [] }: AudioLane,
  input: number,
  frames: ToFrames,
): string => {
  if (gainDb === 0 && gainEnvelope.length === 0) return '';
  // Decibels become a factor: 6 dB is 10 to the power of 0.3, about 1.995. The envelope's gains
  // are multiplied by it, so a gain of 0.5 then gives about 0.998. A lane without either gets no
  // filter.
  const level = 10 ** (gainDb / 20);
  let last = Number.NEGATIVE_INFINITY;
  // Keyframes count from the source's start, so the clip's input is added. With an input of 100,
  // two times that both fall on frame 10 become 110 and 111, and one on frame 11 after them moves
  // to 112, which keeps the places rising.
  const keyframes = gainEnvelope.map(({ time, gain }) => {
    // Of two keyframes in one frame an editor keeps one: a jump would become a long fade.
    last = Math.max(last + 1, input + frames(time));
    const value = (level * gain).toFixed(8);
    return tag('keyframe', tag('when', last), tag('value', value), tag('interp', 'linear'));
  });
  return effect(
    ...(['Audio Levels', 'audiolevels', 'audiolevels'] as const),
    tag('mediatype', 'audio'),
    parameter('level', 'Level', [0, LOUDEST], tag('value', level.toFixed(5)), ...keyframes),
  );
};

const linkXml = ({ kind, number, trackIndex, clipIndex }: AnyClip): string =>
  tag(
    'link',
    tag('linkclipref', `c${number}`),
    tag('mediatype', kind),
    tag('trackindex', trackIndex),
    tag('clipindex', clipIndex),
    kind === 'audio' ? tag('groupindex', 1) : '',
  );

const soundTrackXml = (track: SoundTrack, clipXml: (clip: SoundClip) => string): string => {
  // The outputs alternate with the channel: 0 goes to output 1, 1 to output 2 and 2 to output 1
  // again. Just the tracks of a stereo pair carry the attributes that let Premiere Pro join them.
  const { isMuted, name, clips, channel, channels } = track;
  const pair = ` currentExplodedTrackIndex="${channel}" totalExplodedTrackCount="2" premiereTrackType="Stereo"`;
  return tag(
    channels === 2 ? `track${pair}` : 'track',
    isMuted ? tag('enabled', 'FALSE') : '',
    name ? tag('name', escXml(name)) : '',
    ...clips.map(clipXml),
    tag('outputchannelindex', (channel % 2) + 1),
  );
};

export interface SlicesTimeline {
  videoSlices: VideoSlice[];
  audioLanes?: AudioLane[];
  fps?: number;
  name?: string;
}

export const buildXmemlFromSlices = ({
  videoSlices,
  audioLanes = [],
  fps = 25,
  name = 'Tovix Full Movie',
}: SlicesTimeline): string => {
  const frames = framesAt(fps);
  const pieces = [...videoSlices, ...audioLanes];
  const media = new Map<string, ExportMedia>();
  // What is known of a file from one piece serves all pieces of that file, even those that come
  // without it. If several bring it, the last one counts, and lanes come after slices.
  for (const { file, exportMedia } of pieces) if (exportMedia) media.set(file, exportMedia);
  const layout = layOutTracks({ videoSlices, audioLanes }, media, fps);
  const isEditable = audioLanes.some(({ trackRole }) => trackRole);
  // Clips are tied together only if some lane has a role. Otherwise the map is empty and clipXml
  // writes no links.
  const links = isEditable ? linkedClips(layout) : new Map<AnyClip, AnyClip[]>();

  const rate = rateXml({ timebase: fps, ntsc: false });
  const fileIds = new Map<string, number>();
  // The first call for a file describes it and later ones name its id, so the result depends on
  // the order of calls. This is why clipXml may run just once for a clip.
  const fileXml = (file: string): string => {
    const known = fileIds.get(file);
    if (known) return `<file id="file-${known}"/>`;
    fileIds.set(file, fileIds.size + 1);
    return tag(`file id="file-${fileIds.size}"`, fileDescription(file, media.get(file), rate));
  };

  // The length comes from the layout's frames and not from the piece's seconds, so that source and
  // film ranges agree. Without facts about the file, the source is counted in the sequence's
  // frames at speed 1.
  const timingOf = ({ piece, start, end }: AnyClip) => {
    const facts = media.get(piece.file);
    const length = end - start;
    if (facts) return clipTiming({ ...facts, fps }, piece.srcIn, length / fps, piece.speed);
    const input = frames(piece.srcIn);
    return { input, output: input + length, duration: length, speed: 1 };
  };

  const clipXml = (clip: AnyClip): string => {
    const { kind, piece, number, start, end } = clip;
    const { input, output, duration, speed } = timingOf(clip);
    const isStereo = clip.kind === 'audio' && clip.isStereo;
    return `\n${tag(
      `clipitem id="c${number}"${isStereo ? ' premiereChannelType="stereo"' : ''}`,
      tag('name', escXml(basename(piece.file))),
      tag('enabled', 'TRUE'),
      tag('duration', duration),
      rate,
      tag('start', start),
      tag('end', end),
      tag('in', input),
      tag('out', output),
      piece.label ? tag('labels', tag('label2', escXml(piece.label))) : '',
      fileXml(piece.file),
      tag(
        'sourcetrack',
        tag('mediatype', kind),
        tag('trackindex', clip.kind === 'audio' ? clip.channel : 1),
      ),
      clip.kind === 'audio'
        ? levelFilter(clip.piece, input, frames)
        : rotationFilter(clip.piece.rotation),
      speedFilter(speed, kind === 'audio'),
      ...(links.get(clip) ?? []).map(linkXml),
    )}`;
  };

  // A file is described in the clip that comes first by its number, whichever track is written first.
  const clips = [...layout.pictureTracks, ...layout.soundTracks.map((track) => track.clips)].flat();
  // Sorting changes just the new array that flat has made, so the tracks of the layout keep their
  // order.
  const written = new Map(
    clips.sort((a, b) => a.number - b.number).map((clip) => [clip, clipXml(clip)]),
  );
  const writtenClip = (clip: AnyClip): string => written.get(clip) ?? '';

  const pictureFormat = tag(
    'format',
    tag(
      'samplecharacteristics',
      tag('width', 1920),
      tag('height', 1080),
      tag('pixelaspectratio', 'square'),
    ),
  );
  const soundFormat = tag(
    'format',
    tag('samplecharacteristics', tag('depth', 16), tag('samplerate', 48_000)),
  );
  // The sequence lasts until the end of its last piece, be it picture or sound. The 0 keeps a film
  // without pieces from getting a duration of -Infinity.
  const sequence = tag(
    'sequence id="seq1"',
    tag('name', escXml(name)),
    tag('duration', Math.max(0, ...pieces.map(({ tlEnd }) => frames(tlEnd)))),
    rate,
    tag(
      'media',
      tag(
        'video',
        pictureFormat,
        ...layout.pictureTracks.map((track) => tag('track', ...track.map(writtenClip))),
      ),
      tag(
        'audio',
        soundFormat,
        ...layout.soundTracks.map((track) => soundTrackXml(track, writtenClip)),
      ),
    ),
  );
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE xmeml>',
    tag('xmeml version="4"', sequence),
    '',
  ].join('\n');
};
