/*
 * Writes a highlight film as one XMEML sequence. buildPremiereXmeml first adds to the clips what
 * their files tell about rates and turns, then hands them to buildXmeml, which can also be called
 * with clips that nobody has read. There layOut gives each cut its frames and numbers, and the
 * pictures, sounds and links are written from these. The order matters: a file is described where
 * it is first written and just named by its id after that, so pictures must be built, and stand in
 * the text, before the sounds.
 */
import { basename } from 'node:path';
import type { EditorClip, EditorSongLane } from '../../common/films/editor-clips.ts';
import type { ExportMedia } from '../../common/films/export-media.ts';
import { cutLength, cutStart } from './editor-cuts.ts';
import { preparePremiereRotations } from './premiere-rotation.ts';
import { clipTiming, preparePremiereTiming, rateXml, speedFilter } from './premiere-timing.ts';
import { escXml } from './timeline-text.ts';
import { musicTracksXmeml } from './xmeml-music.ts';
import { fileDescription, rotationFilter, tag } from './xmeml-parts.ts';

/** A highlight film as XMEML of version 5: its cuts end to end, its songs below them. */

export type PreparedClip = EditorClip & {
  /** Absent where nobody has read the file. */
  exportMedia?: ExportMedia;
};

/** One cut with its place in the film and in its source, in frames of the sequence. */
interface Cut {
  clip: PreparedClip;
  /** Counted from 1. */
  number: number;
  /** Among the cuts that are heard, counted from 1; null where the camera's sound is left out. */
  soundNumber: number | null;
  /**
   * start and end are places in the film, input and output are places in the source. Each pair is
   * a half-open range, so one cut's end is the next one's start.
   */
  start: number;
  end: number;
  input: number;
  output: number;
  duration: number;
  speed: number;
}

/**
 * Each length is rounded by itself and added to the last end, so cuts meet without gaps or
 * overlaps. Three cuts of 1.03 seconds at 25 frames are 25.75 frames each, rounded to 26, and end
 * at 26, 52 and 78, though 3.09 seconds alone would round to 77.
 */
const layOut = (clips: PreparedClip[], fps: number): Cut[] => {
  const frames = (seconds: number): number => Math.max(0, Math.round(seconds * fps));
  let end = 0;
  let sounds = 0;
  return clips.map((clip, index) => {
    const { exportMedia, includeSourceAudio, speed } = clip;
    const start = end;
    end += frames(cutLength(clip));
    const length = end - start;
    const input = frames(cutStart(clip));
    // A cut counts as heard unless something says otherwise, so a file that nobody has read gets a
    // sound. A muted camera is no exception: its sound is written but switched off, and keeps its
    // number.
    const hasSound = includeSourceAudio !== false && exportMedia?.hasAudio !== false;
    return {
      clip,
      number: index + 1,
      soundNumber: hasSound ? ++sounds : null,
      start,
      end,
      ...(exportMedia
        ? clipTiming({ ...exportMedia, fps }, cutStart(clip), length / fps, speed)
        : { input, output: input + length, duration: length, speed: 1 }),
    };
  });
};

/** Ties a cut's picture to its sound, in both of them. */
const linksOf = ({ number, soundNumber }: Cut, soundTrack: number): string => {
  // A link finds its partner by track and by place in that track, so the numbers must match the
  // order of writing. If the second of three cuts has no sound, the third is place 3 among the
  // pictures but place 2 among the sounds.
  const link = (item: string, kind: string, track: number, place: number, ...more: string[]) =>
    tag(
      'link',
      tag('linkclipref', `${item}${number}`),
      tag('mediatype', kind),
      tag('trackindex', track),
      tag('clipindex', place),
      ...more,
    );
  const picture = link('clipitem-v-', 'video', 1, number);
  if (soundNumber === null) return picture;
  return picture + link('clipitem-a-', 'audio', soundTrack, soundNumber, tag('groupindex', 1));
};

const sourceTrack = (kind: 'video' | 'audio'): string =>
  tag('sourcetrack', tag('mediatype', kind), tag('trackindex', 1));

/** Counts in whole frames a second, whatever the rates of its sources. */
export const buildXmeml = (
  clips: PreparedClip[],
  fps: number,
  songs: EditorSongLane[] = [],
): string => {
  const rate = rateXml({ timebase: fps, ntsc: false });
  const cuts = layOut(clips, fps);
  const end = cuts.at(-1)?.end ?? 0;
  const liveSounds = songs.filter(({ path, kind }) => path && kind === 'live');
  const music = songs.filter(({ path, kind }) => path && kind !== 'live');
  // The live sounds are written ahead of the cameras' track, one track for each, and push it down.
  // With two of them the cameras' sounds are on track 3, and the links must say so.
  const soundTrack = liveSounds.length + 1;

  const fileIds = new Map<string, string>();
  // Has a side effect: the first call for a path describes the file and later ones refer to it. A
  // call whose result is not written would leave the others pointing at nothing.
  const fileXml = ({ file, exportMedia }: PreparedClip): string => {
    const known = fileIds.get(file);
    if (known) return `<file id="${known}"/>`;
    const id = `file-${fileIds.size + 1}`;
    fileIds.set(file, id);
    return tag(`file id="${id}"`, fileDescription(file, exportMedia, rate));
  };

  const timing = ({ clip, start, end, input, output, duration }: Cut): string =>
    [
      tag('name', escXml(basename(clip.file))),
      tag('duration', duration),
      rate,
      tag('start', start),
      tag('end', end),
      tag('in', input),
      tag('out', output),
    ].join('');

  // The pictures come first, and with them the files' descriptions.
  const pictures = cuts.map((cut) =>
    tag(
      `clipitem id="clipitem-v-${cut.number}"`,
      timing(cut),
      cut.clip.flagged ? tag('labels', tag('label2', 'Rose')) : '',
      fileXml(cut.clip),
      sourceTrack('video'),
      rotationFilter(cut.clip.rotation),
      speedFilter(cut.speed, false),
      linksOf(cut, soundTrack),
    ),
  );
  const heard = cuts.filter(({ soundNumber }) => soundNumber !== null);
  const sounds = heard.map((cut) =>
    tag(
      `clipitem id="clipitem-a-${cut.number}"`,
      cut.clip.sourceAudioMuted ? tag('enabled', 'FALSE') : '',
      timing(cut),
      fileXml(cut.clip),
      sourceTrack('audio'),
      speedFilter(cut.speed, true),
      linksOf(cut, soundTrack),
    ),
  );
  // The length is checked because every is true for an empty list, and a track without sounds is
  // not to be switched off.
  const isSilent = heard.length > 0 && heard.every(({ clip }) => clip.sourceAudioMuted);

  // A song may outlast the pictures, and the sequence must be long enough for both. One that
  // starts at 1 second and plays from 10 to 14 ends at frame 125 at 25 frames a second. Without an
  // outSec it adds nothing beyond its start.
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
  const soundFormat = tag('samplecharacteristics', tag('depth', 16), tag('samplerate', 48_000));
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
    tag('format', soundFormat),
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
  // Empty entries, such as the one for a track that is not silent, are dropped so that they leave
  // no blank lines.
  return `${lines.filter(Boolean).join('\n')}\n`;
};

/** As Premiere Pro shows it right: with its sources' own rates, speeds and turns. */
export const buildPremiereXmeml = async (
  clips: EditorClip[],
  fps: number,
  songs: EditorSongLane[] = [],
): Promise<string> => {
  const prepared = await preparePremiereTiming(clips);
  return buildXmeml(await preparePremiereRotations(prepared), fps, songs);
};
