import { clamp } from '../../ui/shared/clamp.ts';
import { locateFilmTime, newIds, type StudioClip, type StudioEdit, sourceTime } from './edit.ts';

/** What a user does to the film; the same edit comes back when that changes nothing. */
export type EditChange = (edit: StudioEdit) => StudioEdit;

/** No clip becomes shorter, and no split leaves less. */
export const MIN_CLIP_SECONDS = 0.25;
const SLOWEST = 0.1;
const FASTEST = 4;
const APPENDED_SECONDS = 3;

/** What becomes a clip: a shot of the project. */
export interface ClipSource {
  path: string;
  name: string;
  /** Seconds; 0 where nobody knows. */
  duration: number;
  /** By which its file is known. */
  bytes?: number;
}

const changeClip =
  (id: string, change: (clip: StudioClip) => Partial<StudioClip>): EditChange =>
  (edit) => {
    const index = edit.clips.findIndex((clip) => clip.id === id);
    const clip = edit.clips[index];
    if (!clip) return edit;
    const changed = { ...clip, ...change(clip) };
    const isSame = (Object.keys(changed) as (keyof StudioClip)[]).every(
      (key) => changed[key] === clip[key],
    );
    return isSame ? edit : { ...edit, clips: edit.clips.with(index, changed) };
  };

/** The same stretch of the source, slower or faster. */
export const setClipSpeed = (id: string, speed: number): EditChange =>
  changeClip(id, (clip) => {
    const wanted = clamp(speed, SLOWEST, FASTEST);
    if (wanted === clip.speed) return {};
    return { speed: wanted, dur: Math.max(MIN_CLIP_SECONDS, (clip.dur * clip.speed) / wanted) };
  });

export const setClipStabilize = (id: string, stabilize: boolean): EditChange =>
  changeClip(id, () => ({ stabilize }));

/** Moves the clip's beginning by seconds of the film; it stays where it starts in the film. */
export const trimClipStart = (id: string, delta: number): EditChange =>
  changeClip(id, ({ in: begin, dur, speed, srcDur }) => {
    const latest = begin + (dur - MIN_CLIP_SECONDS) * speed;
    const moved = Math.max(0, Math.min(begin + delta * speed, latest));
    const shift = moved - begin;
    return { in: moved, dur: dur - shift / speed, srcDur: srcDur - shift };
  });

export const trimClipEnd = (id: string, delta: number): EditChange =>
  changeClip(id, ({ dur, speed, srcDur }) => ({
    dur: clamp(dur + delta, MIN_CLIP_SECONDS, srcDur / speed),
  }));

/** The first part keeps its name, and with it all that is known of the clip. */
export const splitClipAt =
  (time: number): EditChange =>
  (edit) => {
    const place = locateFilmTime(edit, time);
    if (!place) return edit;
    const { clip, index, offset } = place;
    const rest = clip.dur - offset;
    if (offset < MIN_CLIP_SECONDS || rest < MIN_CLIP_SECONDS) return edit;
    const second = {
      ...clip,
      id: newIds(edit)(),
      in: sourceTime(clip, offset),
      dur: rest,
      srcDur: clip.srcDur - offset * clip.speed,
    };
    return { ...edit, clips: edit.clips.toSpliced(index, 1, { ...clip, dur: offset }, second) };
  };

export const removeClip =
  (id: string): EditChange =>
  (edit) => {
    const clips = edit.clips.filter((clip) => clip.id !== id);
    return clips.length === edit.clips.length ? edit : { ...edit, clips };
  };

/** `index` is where the clip stands afterwards. */
export const moveClip =
  (id: string, index: number): EditChange =>
  (edit) => {
    const from = edit.clips.findIndex((clip) => clip.id === id);
    const clip = edit.clips[from];
    if (!clip) return edit;
    const to = clamp(index, 0, edit.clips.length - 1);
    return to === from
      ? edit
      : { ...edit, clips: edit.clips.toSpliced(from, 1).toSpliced(to, 0, clip) };
  };

/** Where a stretch lies that is taken from the middle of a shot. */
const middleOf = (duration: number, used: number): number => Math.max(0, (duration - used) / 2);

/** Another shot fills the clip's moment, as far as it is long enough. */
export const replaceClipSource = (id: string, shot: ClipSource): EditChange =>
  changeClip(id, ({ dur, speed }) => {
    const { path: file, name, duration } = shot;
    if (!(duration > 0)) return { file, name, in: 0, srcDur: Number.POSITIVE_INFINITY };
    const begin = middleOf(duration, dur * speed);
    return {
      file,
      name,
      in: begin,
      dur: Math.max(MIN_CLIP_SECONDS, Math.min(dur, duration / speed)),
      srcDur: duration - begin,
    };
  });

export const appendClip =
  ({ path: file, name, duration }: ClipSource): EditChange =>
  (edit) => {
    const isKnown = duration > 0;
    const dur = isKnown
      ? Math.min(APPENDED_SECONDS, Math.max(MIN_CLIP_SECONDS, duration))
      : APPENDED_SECONDS;
    const begin = isKnown ? middleOf(duration, dur) : 0;
    const clip: StudioClip = {
      ...{ id: newIds(edit)(), file, name, in: begin, dur },
      srcDur: isKnown ? duration - begin : Number.POSITIVE_INFINITY,
      ...{ speed: 1, section: null, stabilize: false },
    };
    return { ...edit, clips: [...edit.clips, clip] };
  };
