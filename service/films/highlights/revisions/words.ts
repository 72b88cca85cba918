/*
 * Cuts a text into words and gives each the letter of what it does in a wish, so that "Replace
 * shot 3, please" becomes R, n and j. readWords walks the text from left to right. At each
 * position it first tries the patterns, among them the names of the round's own clips and
 * sections, and then the longest phrase of the word list, with small slips of typing forgiven.
 * Words with an empty letter are read but left out. The letters are shared with the code that
 * reads the result, so a letter can't change its meaning here alone.
 */
import { clipPattern, FILE_NAME } from './clip-names.ts';
import type { SectionName } from './round.ts';
import { sectionPattern, USUAL_SECTIONS } from './section-names.ts';

/**
 * What a word does in a wish, one letter for each: a text becomes a short string, which the patterns
 * of `clauses.ts` read. A word that is in no list is a `?`, and what it stands in is not understood:
 * so a word may only be added where it means the same in every wish.
 */
const WORDS: Record<string, string> = {
  // What is to be done.
  R: 'touch, replace, replaced, replacing, replacement, change, changed, changing, changes, redo, substitute, swap out, switch out',
  X: 'remove, removed, removing, delete, deleted, drop, lose, losing, loose, cut out, get rid of, take out, taken out, leave out, leaving out, left out, exclude, skip, avoid, throw out, ditch, omit, forget, should go, has to go, have to go, must go, needs to go, can go',
  V: 'leave, leaving',
  U: 'out, away, gone',
  u: 'use, see, find, want, show, give, take, try, put, insert',
  K: "keep, keeping, stay, stays, remain, remains, protect, preserve, hold on to, can't do without, can't live without, can't imagine the film without, must be in, has to be in",
  Z: 'exchange, exchanged, swap, swapped, switch, trade, flip, reverse, interchange, exchange places, change places, trade places, switch places, swap places, order, move, moved, before, after, earlier, later, start, begin, end, beginning, to the front',
  T: 'turn, turned, turning, rotate, rotated, rotation',
  S: 'upside down, upside-down, sideways, on its side, on their side, on its head',
  D: 'left, right, to the left, to the right, back, upright, clockwise, counterclockwise, counter-clockwise, anticlockwise, anti-clockwise, half a turn, a quarter, as filmed, as it was filmed',
  L: 'longer, lengthen, extend, extended, too short',
  H: 'shorter, shorten, too long',
  M: 'more, not enough, too little, too few',
  F: 'less, fewer, no more, too much, too many, not so much, not as much, not so many, not as many, not too much, not too many',
  // What is thought of it.
  G: 'most important, love, loves, loved, like, likes, liked, adore, great, perfect, beautiful, lovely, wonderful, fine, good, nice, amazing, gorgeous, favourite, favorite, fantastic, awesome, brilliant, excellent, ok, okay, happy with, great job, good job, well done, stunning, spot on, works, work',
  B: 'bad, ugly, boring, shaky, blurry, blurred, out of focus, dark, too bright, overexposed, awful, terrible, horrible, weak, weird, wobbly, dull',
  A: "hate, hates, hated, dislike, dislikes, can't stand, cannot stand, cant stand",
  N: "not, not to, never, do not, don't, dont, doesn't, isn't, isnt, aren't, arent, wasn't, weren't, won't, wouldn't, shouldn't, can't, cannot, mustn't, nobody, nothing, none, no need, neither, nor, hardly",
  q: 'no, without',
  // Which shots.
  h: 'shot, cut, clip, scene, one',
  g: 'shots, cuts, cutting, clips, takes, scenes, footage, ones',
  k: 'part, section, sequence',
  e: 'film, movie, video, version, edit, all, every, everything, everywhere, anything, whole, entire, each',
  p: "it, it's, them, they, they're, this, that, that's, these, those, here, there, this picture, these pictures, the picture, the pictures, this screenshot, the screenshot, attached",
  r: 'the rest, the others, everything else, anything else, all the others, the other shots, all other shots',
  O: 'nothing else',
  a: 'another, other, different, new, better, something else, something better, something different, something new, another take, other takes, a different take, a better take, a new take',
  i: 'in, of, at, from, during, on',
  m: 'music, song, songs, sound, colours, colors, colour, color, grading, pace, rhythm, titles, transitions, effort',
  // What holds a sentence together.
  W: 'with, by, for, to, into',
  I: 'instead of, in place of, rather than',
  E: 'except, except for, apart from, other than, besides, but not, all but, with the exception of',
  Q: 'alone, as is, as it is, as they are, like that, like this, the way it is, the way they are, for the world',
  C: 'can be, may be, if, unless, when, until, whether, otherwise, wish, imagine, suppose',
  Y: 'because, since, due to, thanks for, thank you for, so that',
  j: 'and, but, then, also, plus',
  // Politeness and small words, which change no wish.
  '': "a, an, the, please, pls, kindly, could, can, would, you, we, i, i'd, i'm, i'll, we'd, i would like, we would like, i'd like, we'd like, i'd love, would love, i'd prefer, want to, need to, would like to, i'd like to, should, must, have, has to, have to, asked us to, asks us to, asked for, wants us to, lasts, need, needs, there is, there are, there's, be, is, are, was, were, been, 's, looks, look, feels, feel, a bit, a little, slightly, really, very, so, just, too, quite, absolutely, simply, definitely, any, some, my, our, your, me, us, maybe, perhaps, both, both shots, only, instead, thank you, thanks, thanks a lot, thank you so much, many thanks, hi, hello, hey, if possible, if you can, if you don't mind, ever, under any circumstances, make, do, get, i think, we think, two things, one thing, at all, of course",
};

/**
 * The list turned round, from phrase to letter. Phrases are split at a comma and a space, so none
 * can contain these. They must be in small letters with straight apostrophes, as the text is by
 * the time it is looked up. A phrase listed under two letters keeps the later one.
 */
const PHRASES = new Map(
  Object.entries(WORDS).flatMap(([letter, phrases]) =>
    phrases.split(', ').map((phrase): [string, string] => [phrase, letter]),
  ),
);
/**
 * Single words, also those that only occur inside a phrase, like "rid". The Set matters: a word
 * listed twice would count as two candidates in `spelled` and never be corrected to.
 */
const KNOWN = [...new Set([...PHRASES.keys()].flatMap((phrase) => phrase.split(' ')))];
const LONGEST = Math.max(...[...PHRASES.keys()].map((phrase) => phrase.split(' ').length));

/** "Repalce", "replce", "replacce"; another letter is another word: "cake" is no "take". */
const isSlipOf = (typed: string, word: string): boolean => {
  // The first letter must be right, and at most one letter may be missing or too many.
  if (typed[0] !== word[0] || word.length < 3 || Math.abs(typed.length - word.length) > 1)
    return false;
  let at = 0;
  while (at < typed.length && typed[at] === word[at]) at += 1;
  // One letter too many: "replacce" departs from "replace" at 6, and past the extra "c" both end
  // in "e".
  if (typed.length > word.length) return typed.slice(at + 1) === word.slice(at);
  // One letter missing: "replce" departs at 4, and both go on with "ce". Words of three or four
  // letters are left out, where a missing letter is too easily another word.
  if (typed.length < word.length) return word.length > 4 && typed.slice(at) === word.slice(at + 1);
  // Two neighbours swapped: "repalce" departs at 3, its "al" turned is "la", as in "replace", and
  // the rest agrees.
  const turned = `${typed[at + 1]}${typed[at]}`;
  return word.slice(at, at + 2) === turned && typed.slice(at + 2) === word.slice(at + 2);
};

/** The word that was meant; one that could be two stays as it was typed. */
const spelled = (typed: string): string => {
  if (KNOWN.includes(typed)) return typed;
  const meant = KNOWN.filter((word) => isSlipOf(typed, word));
  // "thse" could be "these" or "those", so it stays and ends up as a `?`.
  return meant.length === 1 ? (meant[0] as string) : typed;
};

export type Word = {
  letter: string;
  /** As it is spelled, in small letters. */
  says: string;
  /** Where it stands in the text. */
  from: number;
  /**
   * The position just after its last letter.
   */
  to: number;
};

/**
 * The `\d` in the lookahead stops the match from backing off: without it "12:30" would give the
 * number 1.
 */
const NUMBER = String.raw`\d+(?!\d|:\d)`;
/**
 * A joining word is taken only when another number follows, so "shot 2 and the last" leaves its
 * "and" to be read as a word of its own.
 */
const LIST = String.raw`${NUMBER}(?:\s*(?:,\s*and\b|,|and\b|&|to\b|through\b|until\b|till\b|-|–)\s*(?=${NUMBER}))?`;
const CLOCK = String.raw`\d{1,3}:\d{2}(?:[.,]\d+)?`;
const ORDINAL = String.raw`(?:first|second|third|fourth|fifth|sixth|seventh|eighth|ninth|tenth|last|\d+(?:st|nd|rd|th))\b`;
const COUNT = String.raw`(?:\d+|one|two|three|four|five|six|seven|eight|nine|ten)\b`;

/** What a list of words can't say; tried in this order. */
const SIGNS: [letter: string, pattern: RegExp][] = [
  ['.', /[.!?…]+(?=\s|$)|[;\r\n•]\s*/y],
  // Who asks changes no wish.
  [
    '',
    /(?:the|our)\s+(?:bride|groom|couple|clients?|newlyweds)(?=\s+(?:loves?d?|likes?d?|hates?d?|adores?|wants?|asked|asks)\b)/iy,
  ],
  ['', /(?:is it|would it be) possible to\b/iy],
  // "All shots but the first."
  [
    'E',
    /(?<=\b(?:all|every|everything|anything)(?:\s+(?:the|of|shots?|clips?|[a-z]+\s+shots))*\s+)but\b/iy,
  ],
  // A question is no order: "Is shot 5 too dark?"
  [
    'C',
    /(?<=^\s*|[.!?…;\n]\s*)(?:is|are|was|were|did|do|does|has|have|why|what|how|who)\b(?=[^.!?\n]*\?)/iy,
  ],
  ['', new RegExp(String.raw`${COUNT}(?=\s+(?:more|fewer|less)\b)`, 'iy')],
  ['D', /(?:by\s+)?(?:90|180|270)(?:\s*°|\s+degrees?\b|(?=\s*(?:[.,;!]|$)))/iy],
  [
    't',
    new RegExp(
      String.raw`(?:(?:at|around|near|from)\s+)?${CLOCK}(?:\s*(?:to|until|till|-|–)\s*${CLOCK})?`,
      'iy',
    ),
  ],
  ['t', /(?:at|around|near)\s+\d+(?:[.,]\d+)?\s*(?:s|secs?|seconds?)\b/iy],
  [
    'o',
    new RegExp(
      String.raw`(?:first|last)\s+${COUNT}(?=\s+(?:\p{L}+\s+)?(?:shots|cuts|clips|scenes)\b|\s*$)`,
      'iyu',
    ),
  ],
  ['o', new RegExp(ORDINAL, 'iy')],
  ['o', /(?:opening|closing|final)(?=\s+(?:shot|cut|clip)\b)/iy],
  [
    'n',
    new RegExp(
      String.raw`(?:(?:shots?|cuts?|scenes?)\s*(?:number|no\.?|nr\.?)?\s*|number\s+|#)(?:${LIST})+`,
      'iy',
    ),
  ],
  ['n', new RegExp(String.raw`(?:${LIST})+(?!\s*(?:%|x\b|s\b|sec|min|hour|frame|shots?\b))`, 'iy')],
  // At its end a wish doesn't say how much: "no C0001 any more".
  ['', /any\s?more(?=\s*(?:[.,;!]|$))/iy],
  ['L', /slower(?=\s+cut)/iy],
  ['H', /(?:faster|quicker)(?=\s+cut)/iy],
  ['X', /cut(?=\s+(?:the|this|that|shots?|all)\b)/iy],
  ['j', /,|\s[-–—]\s|&/y],
];

export type Names = { files: string[]; sections: SectionName[] };

/** One dance of many is no name for the whole party. */
const ONE_DANCE = /dance\b(?!\s*floor)/iy;

/**
 * The first match wins, so the order carries meaning: `z` only gets file names that are none of
 * the round's, and `w` only usual sections that the round's own names didn't match.
 */
const signsOf = ({ files, sections }: Names): typeof SIGNS => [
  ...(sections.some(({ label }) => /\bdance\b/i.test(label))
    ? []
    : [['y', ONE_DANCE] as [string, RegExp]]),
  ...files.map((file): [string, RegExp] => ['f', clipPattern(file, 'iuy')]),
  ['z', new RegExp(FILE_NAME.source, 'iy')],
  ...sections.map((section): [string, RegExp] => ['s', sectionPattern(section, 'iuy')]),
  ...USUAL_SECTIONS.map((section): [string, RegExp] => ['w', sectionPattern(section, 'iuy')]),
];

/**
 * A word with its apostrophes and hyphens, a run of digits, or one other character. "Upside-down"
 * is thus one word, and "C12" is two.
 */
const TOKEN = /[\p{L}\p{M}'-]+|\d+|[^\s\p{L}\d]/uy;

/** The words of a text that say something, one after the other. */
export const readWords = (notes: string, names: Names): Word[] => {
  // One character for one, so `from` and `to` also fit the notes as they were written.
  const text = notes.replace(/’/g, "'");
  // The names go in after the first five signs and before those for numbers, so that "3.mp4" is
  // tried as a clip before its 3 is read as a number. An entry added to or taken from those five
  // needs the 5 changed here too.
  const signs = [...SIGNS.slice(0, 5), ...signsOf(names), ...SIGNS.slice(5)];
  const words: Word[] = [];
  // `says` may be corrected, but `to` counts the letters as typed, or the walk would lose its
  // place.
  const wordAt = (from: number): { says: string; to: number } | undefined => {
    TOKEN.lastIndex = from;
    const [typed] = TOKEN.exec(text) ?? [];
    return typed === undefined
      ? undefined
      : { says: spelled(typed.toLowerCase()), to: from + typed.length };
  };
  // Adds word after word and remembers the longest phrase that is in the list. "Get" alone has the
  // empty letter, "get rid" is unknown, and "get rid of" gives X. Words tried beyond the best
  // phrase are read again afterwards.
  const phraseAt = (from: number): Word => {
    let best: Word | undefined;
    let [says, to] = ['', from];
    for (let count = 0; count < LONGEST; count++) {
      const next = wordAt(to + (/^\s+/.exec(text.slice(to))?.[0].length ?? 0));
      if (!next) break;
      says = says ? `${says} ${next.says}` : next.says;
      to = next.to;
      const letter = PHRASES.get(says);
      // Compared with undefined because the empty letter is a find too.
      if (letter !== undefined) best = { letter, says, from, to };
      else if (count === 0) best = { letter: /[\p{L}\d]/u.test(says) ? '?' : '', says, from, to };
    }
    return best ?? { letter: '', says: '', from, to: from + 1 };
  };
  for (let at = 0; at < text.length; ) {
    // Line breaks are not skipped, since they end a sentence as a full stop does.
    if (/\s/.test(text[at] as string) && !/[\r\n]/.test(text[at] as string)) {
      at += 1;
      continue;
    }
    const sign = signs
      .map(([letter, pattern]): Word | undefined => {
        // These patterns match only at `lastIndex` and keep it between uses, so it has to be set
        // before each try.
        pattern.lastIndex = at;
        const [says] = pattern.exec(text) ?? [];
        // An empty match counts as none; it would leave `at` where it is and the loop would not
        // end.
        return says
          ? { letter, says: says.toLowerCase(), from: at, to: at + says.length }
          : undefined;
      })
      .find((found) => found !== undefined);
    // A sign goes before the word list: "cut" in "cut the party" is X, though the list has it as
    // `h`.
    const word = sign ?? phraseAt(at);
    if (word.letter !== '') words.push(word);
    at = word.to;
  }
  return words;
};
