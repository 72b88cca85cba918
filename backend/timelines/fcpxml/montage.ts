/*
 * Turns clips and optional songs into slices and lanes, adds how each clip's own sound is to be
 * treated, and passes them on to be written at the film's fixed frame rate.
 */
import type { EditorClip, EditorSongLane } from '../../../common/films/editor-clips.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import { underSongs } from '../slices/editor-cuts.ts';
import { montageSlices } from '../slices/montage-slices.ts';
import { buildFcpxmlPro } from './slices.ts';

/** A film's cuts with its songs, for Final Cut Pro. */
export const buildMontageFcpxml = (
  clips: EditorClip[],
  songs?: EditorSongLane[],
): Promise<string> => {
  const { video, audio } = montageSlices({ clips, songs });
  const heard = underSongs(clips, songs);
  // Slices, clips and muting are matched by index, so their order must stay the same.
  const videoSlices = video.map((slice, index) => ({
    ...slice,
    sourceAudioMuted: heard[index]?.sourceAudioMuted === true,
    includeSourceAudio: clips[index]?.includeSourceAudio,
  }));
  return buildFcpxmlPro({ videoSlices, audioLanes: audio, fps: FILM_FPS });
};
