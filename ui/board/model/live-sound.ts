/*
 * Turns the cuts of a film into overlays that play a clip's own sound around its marked moment.
 * liveAudioOverlays walks the cuts in order and adds up where each one starts; soundOf then makes
 * one overlay for a cut or returns null. The stretch is worked out in film seconds, clipped to the
 * film and to the safe span of the source, and then mapped back to source seconds.
 */
import type { DraftLiveSound } from '../../../common/bridge/renders.ts';
import type { LiveMoment } from '../../../common/films/review.ts';
import type { RoundPick } from '../../../common/films/rounds.ts';

/** The day's own sound over the music, around a moment that is heard. */

/** Heard before the moment and after it. */
const AROUND_SECONDS = 5;
const SHORTEST_FADE = 0.08;

const isNumber = (value: unknown): value is number => Number.isFinite(value);

/** The part of the source that may be heard; null without one. */
const safeSpan = (moment: LiveMoment): [start: number, end: number] | null => {
  // A duration of 0 counts as unknown; source_in and source_out then stand in for missing safe
  // bounds.
  const length = (moment.source_duration ?? 0) > 0 ? moment.source_duration : undefined;
  const start = moment.safe_start ?? (length ? 0 : moment.source_in);
  const end = moment.safe_end ?? length ?? moment.source_out;
  return isNumber(start) && isNumber(end) && end > start ? [start, end] : null;
};

const fade = (seconds: number, dur: number, length: number): number => {
  // With no room between the moment and the edge of the sound, a quarter of the cut is taken: 0.5
  // for a cut of 2 seconds.
  const wanted = seconds > 0 ? seconds : dur / 4;
  // The cap of half the length comes last, so the two fades never overlap, even if that goes below
  // SHORTEST_FADE.
  return Math.min(Math.max(SHORTEST_FADE, Math.min(AROUND_SECONDS, wanted)), length / 2);
};

const soundOf = (pick: RoundPick, cutStart: number, filmLength: number): DraftLiveSound | null => {
  const { liveAudio, file, dur, start, slotKind } = pick;
  const event = liveAudio?.event_at;
  if (!liveAudio || !file || !isNumber(event) || !(dur > 0)) return null;
  if (slotKind !== 'half' && slotKind !== 'bar') return null;
  const safe = safeSpan(liveAudio);
  if (!safe) return null;
  const speed = Number(pick.speed) > 0 ? Number(pick.speed) : 1;
  // A cut covers dur * speed seconds of its source: 2 seconds at half speed show only 1.
  const isInCut = event >= start && event <= start + dur * speed;
  // Sound is never slowed down: it is in step with the picture at the moment itself.
  const soundAtCut = isInCut ? event - (event - start) / speed : start;
  const onFilm = (sourceTime: number) => cutStart + sourceTime - soundAtCut;
  const end = liveAudio.event_end;
  // Without an end, the whole cut counts as the moment.
  const [eventStart, eventEnd] = isNumber(end)
    ? [onFilm(event), onFilm(end)]
    : [cutStart, cutStart + dur];
  const from = Math.max(0, onFilm(safe[0]), eventStart - AROUND_SECONDS);
  const to = Math.min(filmLength, onFilm(safe[1]), eventEnd + AROUND_SECONDS);
  const length = to - from;
  // Written as a negation so that NaN is refused along with an empty or negative stretch.
  if (!(length > 0)) return null;
  const inSec = soundAtCut + from - cutStart;
  return {
    path: file,
    name: `Live · ${liveAudio.label || 'moment'}`,
    inSec,
    outSec: inSec + length,
    tlStartSec: from,
    fadeInSec: fade(eventStart - from, dur, length),
    fadeOutSec: fade(to - eventEnd, dur, length),
    kind: 'live',
  };
};

export const liveAudioOverlays = (picks: RoundPick[], filmLength?: number): DraftLiveSound[] => {
  const total = filmLength ?? picks.reduce((sum, { dur }) => sum + dur, 0);
  let start = 0;
  return picks.flatMap((pick) => {
    const cutStart = start;
    // Silent cuts count as well, or the sounds after them would come too early.
    start += pick.dur;
    return soundOf(pick, cutStart, total) ?? [];
  });
};
