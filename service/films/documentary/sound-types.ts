/*
 * Scores how much a text sounds like vows, speeches or interviews, by counting telltale phrases
 * and adding up their weights. PHRASES is compiled once into PATTERNS, and `soundsLike` runs all
 * of them over a text. The phrases are lowercase with straight apostrophes and single spaces, so a
 * text must come in that form, as the joined results of `wordsOf` do.
 */
import type { SoundType } from '../../../common/films/documentary.ts';

/**
 * The order decides when a request names several types: readSpeechRequest takes the first of this
 * list, so Interviews and Vows together give Vows.
 */
export const SOUND_TYPES: SoundType[] = ['Vows', 'Speeches', 'Interviews'];

/**
 * Bare alternatives: a pattern must put them in a group, or "he" alone would already match.
 */
const PEOPLE =
  'he|she|him|her|my (?:brother|sister|son|daughter|husband|wife|best friend|mother|father|mum|mom|dad)';

/** What is said in one of them and seldom in the others, and how much it tells. */
const PHRASES: Record<SoundType, [weight: number, phrases: string[]][]> = {
  Vows: [
    [
      4,
      [
        'take you (?:\\w+ ){0,3}(?:to be|as|for|my)',
        'to have and to hold',
        'for better',
        'in sickness',
        'till death',
        'as long as we (?:both )?(?:shall )?live',
        'with this ring',
      ],
    ],
    [2, ['i (?:promise|vow|swear)', 'promise (?:to|you)', 'my (?:vows?|promise)']],
    [
      1,
      [
        'husband',
        'wife',
        'i will(?: always| never)?',
        "i'll (?:always|never)",
        'love you',
        'rest of (?:my|our) (?:life|lives|days)',
        'beside you',
        'your hand',
      ],
    ],
    [0.5, ['always', 'forever', 'every day', 'i do']],
  ],
  Speeches: [
    [
      4,
      [
        'ladies and gentlemen',
        '(?:raise|lift) (?:your|a|the|our) glass(?:es)?',
        'on behalf of',
        'best man',
        'maid of hono(?:u)?r',
      ],
    ],
    [2, ['toast', 'cheers', 'congratulations', '(?:happy|lovely|new|beautiful) couple']],
    [
      1,
      [
        'thanks?',
        'bride',
        'groom',
        'welcome',
        'speech',
        'tonight',
        'everyone',
        'everybody',
        'all of you',
        '(?:the )?two of you',
        'you (?:two|both)',
        'known (?:him|her|each other|you)',
      ],
    ],
    [0.5, ['my (?:brother|sister|son|daughter|best friend)', 'friends', 'family']],
  ],
  Interviews: [
    [3, ['what i love about', "(?:can't|cannot) wait", 'how we met', 'our story', 'love at first']],
    [
      2,
      [
        'we (?:first )?met',
        'proposed',
        'asked me',
        "(?:i'm|i am|i was|i feel) (?:so |very |really |a (?:little|bit) )?(?:excited|nervous|happy|ready)",
      ],
    ],
    [
      1,
      [
        'first (?:date|time)',
        'i (?:knew|thought|felt|remember|saw)',
        `(?:${PEOPLE}) (?:is|was|makes|said|told|asked|looked|always)`,
        'we (?:were|went|had|have|started|moved|talked)',
      ],
    ],
    [0.5, ['because', 'today', 'when i', 'feels?']],
  ],
};

/**
 * One pattern for each weight. Within a pattern matches don't overlap, but different weights count
 * the same words independently. "i promise to love you" gives Vows 2 for "i promise" ("promise to"
 * is used up by then) and 1 for "love you", 3 in all. `matchAll` throws without the `g` flag.
 */
const PATTERNS = SOUND_TYPES.map((type) => ({
  type,
  signs: PHRASES[type].map(([weight, phrases]) => ({
    weight,
    pattern: new RegExp(`\\b(?:${phrases.join('|')})\\b`, 'g'),
  })),
}));

/** How much a text sounds like each of the types; 0: not at all. */
export const soundsLike = (text: string): Record<SoundType, number> =>
  Object.fromEntries(
    PATTERNS.map(({ type, signs }) => [
      type,
      signs.reduce(
        (sum, { weight, pattern }) => sum + weight * [...text.matchAll(pattern)].length,
        0,
      ),
    ]),
  ) as Record<SoundType, number>;
