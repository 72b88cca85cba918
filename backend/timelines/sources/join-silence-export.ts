/*
 * Replaces the parts of clips that lie under a song's pauses with pieces of a black clip, keeping
 * the film's length in frames. The planned ending is first resolved against the clips' lengths,
 * then one black file is made and the clips are split at the pauses' edges. Without blackouts or
 * pauses the given array is returned untouched and no file is made.
 */
import { join } from 'node:path';
import type { EditorClip } from '../../../common/films/editor-clips.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { SongEnding } from '../../../common/films/song-contract.ts';
import { type FrameRange, resolvePlannedEnding } from '../../renders/song-end-policy.ts';
import { makeOnce } from '../../renders/timeline-cache.ts';
import { runFFmpeg } from '../../tools/run-ffmpeg.ts';
import { cutStart } from '../slices/editor-cuts.ts';

/** Where a song pauses, the film is black; an editor has a black clip there. */

const toFrames = (seconds: number): number => Math.round(seconds * FILM_FPS);

const lengthOf = ({ duration, inSec = 0, outSec = 0 }: EditorClip): number =>
  duration ?? outSec - inSec;

const blackPiece = (file: string, duration: number): EditorClip => ({
  ...{ file, inSec: 0, start_in_file: 0, outSec: duration, duration },
  ...{ speed: 1, rotation: 0, includeSourceAudio: false, sourceAudioMuted: true },
});

export const splitForSilence = (
  clips: EditorClip[],
  pauses: FrameRange[],
  blackClip: string,
): EditorClip[] => {
  // Both ends of a pause become cuts, so a piece lies either wholly inside a pause or wholly
  // outside.
  const edges = pauses.flatMap(({ start, end }) => [start, end]);
  let clipEnd = 0;
  return clips.flatMap((clip) => {
    const clipStart = clipEnd;
    // Each length is rounded by itself before it is added, which keeps every boundary on a whole
    // frame.
    clipEnd += toFrames(lengthOf(clip));
    const { speed = 1 } = clip;
    // Edges that fall on a clip's own boundary cut nothing. A clip that rounds to no frames leaves
    // a single cut and thus no piece.
    const inside = edges.filter((edge) => edge > clipStart && edge < clipEnd);
    const cuts = [...new Set([clipStart, ...inside, clipEnd])].sort((a, b) => a - b);
    return cuts.slice(1).map((end, index): EditorClip => {
      const start = cuts[index] ?? clipStart;
      const duration = (end - start) / FILM_FPS;
      if (pauses.some((pause) => start >= pause.start && end <= pause.end))
        return blackPiece(blackClip, duration);
      // The source runs on unseen during a pause: 70 frames at half speed move it by 1.4 s at 25
      // frames a second.
      const inSec = cutStart(clip) + ((start - clipStart) / FILM_FPS) * speed;
      return { ...clip, inSec, start_in_file: inSec, outSec: inSec + duration * speed, duration };
    });
  });
};

const makeBlackClip = async (folder: string, frames: number): Promise<string> => {
  // The length is part of the name, so black clips of different lengths do not replace each other
  // in the folder.
  const path = join(folder, `join-black-${frames}.mp4`);
  const lavfi = `color=c=black:s=1920x1080:r=${FILM_FPS}:d=${frames / FILM_FPS}`;
  const encoding = ['-an', '-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p'];
  await makeOnce(path, (work) => runFFmpeg({ inputs: [{ lavfi }], output: [...encoding, work] }));
  return path;
};

/** The clips with black ones where the song pauses; these are kept in the folder. */
export const prepareJoinSilenceClips = async (
  clips: EditorClip[],
  ending: SongEnding | null | undefined,
  folder: string,
): Promise<EditorClip[]> => {
  if (!ending?.join_blackouts?.length) return clips;
  const plan = resolvePlannedEnding(
    ending,
    clips.map((clip) => ({ dur: lengthOf(clip) })),
  );
  const { pauses = [] } = plan ?? {};
  if (pauses.length === 0) return clips;
  // One file serves all pauses: each black piece plays from its beginning and is no longer than
  // the longest pause.
  const longest = Math.max(...pauses.map(({ start, end }) => end - start));
  return splitForSilence(clips, pauses, await makeBlackClip(folder, longest));
};
