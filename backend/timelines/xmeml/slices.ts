/*
 * Writes video slices and audio lanes as one sequence, on the tracks that layOutTracks gives them.
 * buildXmemlFromSlices collects what is known of each file, lays out the clips, writes each clip's
 * text in order of its number, and only then sets the texts into their tracks. Writing and placing
 * are separate because the files' descriptions depend on the order of writing. Markers on clips
 * and level keyframes count from the same source entry as the clip, so they shift with it.
 */
import { basename } from 'node:path';
import type { ExportMedia } from '../../../common/films/export-media.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { keyframesOf } from '../slices/gain-envelope.ts';
import { pictureTurn } from '../slices/picture-turn.ts';
import type { TimelineMarker } from '../slices/timeline-markers.ts';
import {
  type AnyClip,
  layOutTracks,
  linkedClips,
  type SoundClip,
  type SoundTrack,
} from '../slices/track-layout.ts';
import { placeInSource } from '../sources/premiere-timing.ts';
import { framesAt, type ToFrames } from '../timeline-frames.ts';
import { escXml } from '../timeline-text.ts';
import { effectXml, LEVELS, parameterXml, rangeXml, speedFilter, turnFilter } from './effects.ts';
import { createFiles } from './files.ts';
import { createMarkers } from './markers.ts';
import {
  linkXml,
  placeXml,
  sequenceRateXml,
  soundFormatXml,
  sourceTrackXml,
  tag,
} from './parts.ts';

/** A film's pieces as XMEML of version 4, which Premiere Pro and DaVinci Resolve read. */

const levelFilter = (
  { gainDb = 0, gainEnvelope = [] }: AudioLane,
  input: number,
  frames: ToFrames,
): string => {
  // Without gain or envelope the sound plays as recorded and needs no filter.
  if (gainDb === 0 && gainEnvelope.length === 0) return '';
  // Decibels become a factor: 0 gives 1, -6 about 0.501, and 20 gives 10.
  const level = 10 ** (gainDb / 20);
  // Envelope times count from the clip's start but keyframes from the source's. With an entry at
  // frame 75, a point at 2 seconds lies at 125 in a film of 25 frames.
  const frameAt = (time: number): number => input + frames(time);
  const keyframes = keyframesOf(gainEnvelope, frameAt).map(({ frame, gain }) => {
    // The lane's gain is multiplied into each keyframe: at -6 decibels, an envelope gain of 0.5 is
    // written as 0.25059362.
    const value = (level * gain).toFixed(8);
    return tag('keyframe', tag('when', frame), tag('value', value), tag('interp', 'linear'));
  });
  const value = tag('value', level.toFixed(5));
  return effectXml(
    LEVELS,
    parameterXml('level', 'Level', rangeXml(0, 3.98108), value, ...keyframes),
  );
};

/**
 * Depends only on the layout's number, so a link can name a clip whose text is not written yet.
 */
const idOf = ({ number }: AnyClip): string => `c${number}`;

const soundTrackXml = (track: SoundTrack, clipXml: (clip: SoundClip) => string): string => {
  // The channel counts from 0 here, while outputs count from 1: the remainder sends channel 0 to
  // output 1 and channel 1 to output 2.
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
  markers?: TimelineMarker[];
}

export const buildXmemlFromSlices = ({
  videoSlices,
  audioLanes = [],
  fps = 25,
  name = 'Tovix Full Movie',
  markers = [],
}: SlicesTimeline): string => {
  const frames = framesAt(fps);
  const pieces = [...videoSlices, ...audioLanes];
  const media = new Map<string, ExportMedia>();
  // Keyed by file, so a piece without exportMedia still gets what another piece of the same file
  // knows. Where several have it, the last one counts.
  for (const { file, exportMedia } of pieces) if (exportMedia) media.set(file, exportMedia);
  const layout = layOutTracks({ videoSlices, audioLanes }, media, fps);
  const isEditable = audioLanes.some(({ trackRole }) => trackRole);
  // Clips are linked only if some lane has a track role; otherwise the empty map yields no links.
  const links = isEditable ? linkedClips(layout) : new Map<AnyClip, AnyClip[]>();

  const rate = sequenceRateXml(fps);
  const fileXml = createFiles(rate);
  const marked = createMarkers(markers, fps);
  const clipXml = (clip: AnyClip): string => {
    const { kind, piece, start, end } = clip;
    const { file, srcIn, speed, label } = piece;
    // The length is taken from the rounded film frames, not from the piece's seconds, so that the
    // source place is worked out for exactly the frames the clip fills.
    const timing = placeInSource(media.get(file), { srcIn, frames: end - start, speed }, fps);
    // Testing clip.kind rather than the unpacked kind is what narrows the type, so that isStereo
    // can be read.
    const isStereo = clip.kind === 'audio' && clip.isStereo;
    return `\n${tag(
      `clipitem id="${idOf(clip)}"${isStereo ? ' premiereChannelType="stereo"' : ''}`,
      tag('name', escXml(basename(file))),
      tag('enabled', 'TRUE'),
      placeXml({ start, end, ...timing }, rate),
      label ? tag('labels', tag('label2', escXml(label))) : '',
      fileXml(file, media.get(file)),
      sourceTrackXml(kind, clip.kind === 'audio' ? clip.channel : 1),
      clip.kind === 'video' ? marked.onClip(clip.piece, timing.input) : '',
      clip.kind === 'audio'
        ? levelFilter(clip.piece, timing.input, frames)
        : turnFilter(pictureTurn(clip.piece.rotation, media.get(file))),
      speedFilter(timing.speed, kind === 'audio'),
      ...(links.get(clip) ?? []).map((linked) => linkXml({ id: idOf(linked), ...linked })),
    )}`;
  };

  // A file is described in the clip that comes first by its number, whichever track is written first.
  const clips = [...layout.pictureTracks, ...layout.soundTracks.map((track) => track.clips)].flat();
  // flat() made a new array, so sorting in place leaves the layout's tracks as they were. Each
  // clip is written once, in this order; another order would move a file's description to a
  // different clip.
  const written = new Map(
    clips.sort((a, b) => a.number - b.number).map((clip) => [clip, clipXml(clip)]),
  );
  // Looks up by the clip object itself, so the tracks must hold the same objects that were
  // written, not copies.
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
  // Its duration is the latest end among pictures and sounds. The 0 covers a film without pieces,
  // where Math.max would give minus infinity.
  const sequence = tag(
    'sequence id="seq1"',
    tag('name', escXml(name)),
    tag('duration', Math.max(0, ...pieces.map(({ tlEnd }) => frames(tlEnd)))),
    rate,
    marked.onSequence(videoSlices),
    tag(
      'media',
      tag(
        'video',
        pictureFormat,
        ...layout.pictureTracks.map((track) => tag('track', ...track.map(writtenClip))),
      ),
      tag(
        'audio',
        tag('format', soundFormatXml()),
        ...layout.soundTracks.map((track) => soundTrackXml(track, writtenClip)),
      ),
    ),
  );
  // The empty last entry ends the document with a line break.
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE xmeml>',
    tag('xmeml version="4"', sequence),
    '',
  ].join('\n');
};
