/*
 * Lays one music file as often as needed beneath a documentary and on for joinFade seconds past
 * its end. Each copy gets an envelope sampled from one product of gains: crossing, first rise,
 * final fall, lift and ducking.
 */
import type { TimeSpan } from '../../../common/films/documentary.ts';
import type { AudioLane, GainEnvelope } from '../../../common/films/timeline-slices.ts';
import { duckGain } from '../../documentary/documentary-ducking.ts';
import { SAME_TIME } from '../../documentary/documentary-layout.ts';
import { gainAt, linearRise, sampleGainEnvelope, sineRise } from '../slices/gain-envelope.ts';

export interface DocumentaryMusic {
  file: string;
  duration: number;
  /** By how much the film raises it, from moment to moment. */
  lift: GainEnvelope;
  speech: TimeSpan[];
  /** Seconds of the documentary. */
  end: number;
  joinFade: number;
}

/** The music begins again before it ends, makes way for speech, and goes as the songs come. */
export const musicLanes = (music: DocumentaryMusic): AudioLane[] => {
  const { file, duration, lift, speech, end, joinFade } = music;
  // Written as a negation so that NaN is refused too.
  if (!(duration > 0.1)) throw new Error('Documentary music is unavailable');
  const loopFade = Math.min(1.5, duration / 4);
  const needed = end + joinFade;
  const lanes: AudioLane[] = [];
  for (let start = 0; start < needed; start += duration - loopFade) {
    const length = Math.min(duration, needed - start);
    // Ends the loop once the music is covered. Without it, a piece of 30 seconds for 29.5 would
    // get a needless second copy at 28.5.
    const isLast = start + duration >= needed - SAME_TIME;
    const gainOf = (time: number): number => {
      const at = start + time;
      // Sine rises keep the summed power of two crossing copies level, as sin² + cos² = 1.
      return (
        (start > 0 ? sineRise(time, loopFade) : 1) *
        (isLast ? 1 : sineRise(length - time, loopFade)) *
        linearRise(at, Math.min(0.4, end / 4)) *
        (joinFade > 0 ? linearRise(needed - at, joinFade) : 1) *
        gainAt(lift, at) *
        duckGain(at, speech)
      );
    };
    lanes.push({
      ...{ file, tlStart: start, tlEnd: start + length, srcIn: 0, speed: 1 },
      ...{ trackRole: 'music', gainEnvelope: sampleGainEnvelope(length, gainOf) },
    });
    if (isLast) break;
  }
  return lanes;
};
