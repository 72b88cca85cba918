import type { BuiltDocumentary } from '../../common/films/documentary.ts';
import type { GainEnvelope } from '../../common/films/timeline-slices.ts';
import { ENVELOPE_RATE } from '../../common/sound/envelope.ts';
import { soundEnvelope } from '../tools/sound-envelope.ts';
import { layDocumentary } from './documentary-layout.ts';

/** Brings the clips of a film of speeches to one loudness, however far from its microphone each was spoken. */

/** What who speaks is raised or lowered to, in an envelope's units. */
const SPOKEN = 2000;
/** Whoever needs more is not heard over the noise of the room. */
const MOST = 30;

/** Neither pauses nor a clap tell how loud somebody speaks. */
const loudnessOf = (heard: Float64Array): number => {
  const levels = heard.toSorted();
  const loud = levels[Math.floor(levels.length * 0.98)] ?? 0;
  const voices = levels.filter((level) => level > loud / 10);
  return voices[voices.length >> 1] ?? 0;
};

const gainFor = (loudness: number): number => (loudness * MOST > SPOKEN ? SPOKEN / loudness : 1);

/** The gain of each clip, all along; it jumps where the next one begins. */
export const clipLevels = async (
  { path = '', plan, breaths = [] }: BuiltDocumentary,
  fps = 25,
): Promise<GainEnvelope> => {
  const { speech } = layDocumentary(plan?.clips ?? [], breaths, fps);
  if (speech.length === 0) return [];
  const heard = await soundEnvelope(path);
  return [...new Set(speech.map(({ clipIndex }) => clipIndex))].flatMap((clip) => {
    const ranges = speech.filter(({ clipIndex }) => clipIndex === clip);
    const [start = 0, end = 0] = [ranges[0]?.at.tlStart, ranges.at(-1)?.at.tlEnd];
    const gain = gainFor(loudnessOf(heard.slice(start * ENVELOPE_RATE, end * ENVELOPE_RATE)));
    return [
      { time: start, gain },
      { time: end, gain },
    ];
  });
};
