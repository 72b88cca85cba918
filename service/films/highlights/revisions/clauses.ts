import { type Names, readWords, type Word } from './words.ts';

/** What a clause asks for; `gone` takes a whole section out of the film, `another` shows it otherwise. */
export type Says =
  'keep' | 'gone' | 'another' | 'turn' | 'longer' | 'shorter' | 'more' | 'less' | 'unclear';

export type Clause = {
  says: Says;
  /** In the editor's own words. */
  request: string;
  words: Word[];
  /** Each names some shots; without any, the clause is about all that nobody names. */
  about: Word[][];
  /** The part of the day that is to come in their place. */
  by?: Word;
};

const SHOT = '[hgk]';
/** Ways to name shots: "the last party shot", "the kiss at 0:12", "shots 3 to 5", "the whole party". */
const NAMED = [
  `o(?:jo)*(?:s${SHOT}|${SHOT}?(?:i+s${SHOT}?)?)`,
  `\\?{1,3}${SHOT}?i*t`,
  `s?${SHOT}?i*t(?:i+s${SHOT}?)?`,
  `p?${SHOT}?i*n(?:i+s${SHOT}?)?`,
].join('|');
const ONE = `(?:${NAMED}|i*e?${SHOT}?i*[sw]${SHOT}?|e${SHOT}?|p${SHOT}?|r|f|z)`;
const MANY = `${ONE}(?:j${ONE})*`;
const THESE = `(?<about>${MANY})(?:E(?<but>${MANY}))?`;
const OTHER_PART = '(?<by>[sw]|o?y)';

type Rule = [says: Says, pattern: string];

/** A clause is understood where one of these reads all of it. */
const RULES: Rule[] = [
  ['keep', `(?:K+|V)${THESE}[QK]*`],
  ['keep', `${THESE}K+Q*`],
  ['keep', `[Nq](?:[RXTZLHS]|VU)+[iW]*${THESE}Q*`],
  ['keep', `N[Vu]${THESE}U`],
  ['keep', `${THESE}N[RXTZU]+`],
  ['keep', `I[RX]${THESE}`],
  ['keep', `AW?X${THESE}`],
  ['keep', `NA${THESE}`],
  ['keep', `G+[iW]*${THESE}Q*`],
  ['keep', `${THESE}G+(?:jG+)*${SHOT}?Q*`],
  ['keep', `(?<about>${MANY})G+E(?<but>${MANY})`],
  ['keep', `${THESE}NB(?:jB)*`],
  ['keep', '[Nq][RX]+|[RX]?O[RX]?|G+(?:jG+)*'],
  // It is no shot that is praised.
  ['keep', 'm(?:jm)*G+(?:jG+)*|G+[iW]*m(?:jm)*'],

  ['another', `(?:[RA]|NG|NK|qB)${THESE}`],
  ['another', `${THESE}(?:R|NG|NK|B(?:j?B)*)`],
  ['another', `[RXZ]${THESE}[WI]B?a${SHOT}?`],
  ['another', `[RZ]${THESE}W${SHOT}?i*${OTHER_PART}${SHOT}?`],
  ['another', `u?a?${OTHER_PART}[hg][iWI]*(?<about>${NAMED})`],
  ['another', `u?a${SHOT}?[iWI]*${THESE}`],
  ['another', `${THESE}u?a${SHOT}?`],
  ['another', `Z${THESE}`],

  ['gone', `(?:X+|q|Nu)${THESE}`],
  ['gone', 'N(?<about>f(?:jf)*)'],
  ['gone', `[VuX]${THESE}U`],
  ['gone', `${THESE}(?:X|U)`],

  ['turn', `T${THESE}[DS]*`],
  ['turn', `${THESE}j?(?:T[DS]*|S)`],

  ['longer', `L(?:${THESE}|g)`],
  ['longer', `(?<about>${MANY})L`],
  ['shorter', `H(?:${THESE}|g)`],
  ['shorter', `(?<about>${MANY})H`],
  ['more', `M${SHOT}?(?<about>${ONE})`],
  ['less', `F${SHOT}?(?<about>${ONE})`],
];

/** What goes on with the clause before: "shot 3 is dark, use a party shot". */
const MORE_OF_IT: Rule[] = [
  ['another', `${THESE}W${SHOT}?i*${OTHER_PART}${SHOT}?`],
  ['another', `u?W?a?${OTHER_PART}[hg]`],
  ['another', `u?a${SHOT}?|R|X|U|B(?:jB)*`],
];
const AFTER: Partial<Record<Says, Rule[]>> = {
  another: MORE_OF_IT,
  gone: MORE_OF_IT,
  turn: [['turn', `${THESE}[DS]`]],
  // "Shot 4 is great, shot 5 isn't."
  keep: [['another', `${THESE}N`]],
};

const patterns = new Map<string, RegExp>();
const patternOf = (rule: string): RegExp => {
  const known = patterns.get(rule) ?? new RegExp(`(?:${rule})(?=[jY.]|$)`, 'dy');
  patterns.set(rule, known);
  return known;
};

const EACH = new RegExp(`${ONE}(?=j|$)`, 'g');

/** A clause as the stretch of words that it takes up. */
type Piece = Pick<Clause, 'says' | 'about' | 'by'> & { from: number; to: number };
type Found = Piece & { but: Word[][] };

const lettersOf = (words: Word[]): string => words.map(({ letter }) => letter).join('');

const find = (rules: Rule[], words: Word[], from: number): Found | undefined => {
  const letters = lettersOf(words);
  for (const [says, rule] of rules) {
    const pattern = patternOf(rule);
    pattern.lastIndex = from;
    const match = pattern.exec(letters);
    if (!match) continue;
    const { about, but, by } = match.indices?.groups ?? {};
    const split = ([start, end] = [0, 0]): Word[][] =>
      [...letters.slice(start, end).matchAll(EACH)].map(({ 0: one, index }) =>
        words.slice(start + index, start + index + one.length),
      );
    const to = from + match[0].length;
    return { says, about: split(about), but: split(but), by: by && words[by[1] - 1], from, to };
  }
  return undefined;
};

const NAMES = new RegExp(`${NAMED}|s|f`, 'g');
const pointsBack = (one: Word[]): boolean => /^p[hgk]?$/.test(lettersOf(one));

/** What "it" and "them" are: what the clause before is about, or the one thing that it names. */
const meantBefore = (before: Piece | undefined, words: Word[], at: number): Word[][] => {
  if (before && before.says !== 'unclear') return before.about;
  const from = before?.from ?? at;
  const named = [...lettersOf(words.slice(from, at)).matchAll(NAMES)];
  return named.length === 1
    ? named.map(({ 0: one, index }) => words.slice(from + index, from + index + one.length))
    : [];
};

/** What is not understood and speaks of "not", "if", "except" or "keep" may turn the rest of its sentence round. */
const mayTurnRound = ({ says, from, to }: Piece, words: Word[]): boolean =>
  says === 'unclear' && /[NCEIK]/.test(lettersOf(words.slice(from, to)));

const OPPOSITE: Partial<Record<Says, Says>> = { keep: 'another', another: 'keep', gone: 'keep' };

/** The clauses of the words from `from` on, up to the end of their sentence. */
const readSentence = (words: Word[], from: number, earlier: Piece | undefined): Piece[] => {
  const pieces: Piece[] = [];
  let isReason = false;
  for (let at = from; at < words.length; ) {
    const last = pieces.at(-1);
    const { letter } = words[at] as Word;
    if (letter === 'j') {
      at += 1;
      continue;
    }
    const more = last && find(AFTER[last.says] ?? [], words, at);
    const found = more ?? find(RULES, words, at);
    if (!found) {
      const length = lettersOf(words.slice(at + 1)).search(/[jY]|$/) + 1;
      isReason ||= letter === 'Y';
      if (last && (isReason || last.says === 'unclear')) last.to = at + length;
      else if (!isReason) pieces.push({ says: 'unclear', about: [], from: at, to: at + length });
      at += length;
      continue;
    }
    isReason = false;
    at = found.to;
    const before = last ?? earlier;
    const isSame = found.about.length === 0 ? more !== undefined : found.about.every(pointsBack);
    if (isSame) {
      const meant = meantBefore(before, words, found.from);
      if (meant.length > 0) found.about = meant;
    }
    if (last && isSame && (more || found.says === last.says)) {
      last.to = found.to;
      last.by ??= found.by;
      continue;
    }
    const { but, ...piece } = found;
    pieces.push(piece);
    if (but.length > 0)
      pieces.push({ ...piece, says: OPPOSITE[piece.says] ?? 'unclear', about: but, by: undefined });
  }
  if (!pieces.some((piece) => mayTurnRound(piece, words))) return pieces;
  const kept = pieces.filter(({ says }) => says === 'keep');
  return [...kept, { says: 'unclear', about: [], from, to: words.length }];
};

/** What an editor wrote, clause by clause; what is not surely understood is unclear. */
export const readClauses = (notes: string, names: Names): Clause[] => {
  const words = readWords(notes, names);
  const pieces: Piece[] = [];
  for (let from = 0; from < words.length; ) {
    const length = lettersOf(words.slice(from)).search(/\.|$/);
    pieces.push(...readSentence(words.slice(0, from + length), from, pieces.at(-1)));
    from += length + 1;
  }
  const requestOf = ({ from, to }: Piece): string => {
    const end = words[to];
    const until = end?.letter === '.' ? end.to : (end?.from ?? notes.length);
    return notes.slice(words[from - 1]?.to ?? 0, until).replace(/^\s+|[\s;•]+$/g, '');
  };
  return pieces.map((piece) => ({
    ...{ says: piece.says, about: piece.about, by: piece.by },
    ...{ request: requestOf(piece), words: words.slice(piece.from, piece.to) },
  }));
};
