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
  /** Of these, what it is not about. */
  but: Word[][];
  /** The part of the day that is to come in their place. */
  by?: Word;
};

const SHOT = '[hgk]';
/** Ways to name shots: "the last party shot", "the kiss at 0:12", "shots 3 to 5", "the whole party". */
const NAMED = [
  `o(?:jo)*(?!jo)(?:s${SHOT}|${SHOT}?(?:i{1,2}s${SHOT}?)?)`,
  `[?B]{1,3}${SHOT}?i{0,2}t`,
  `B${SHOT}?n`,
  `s?${SHOT}?i{0,2}t(?:i{1,2}s${SHOT}?)?`,
  `p?${SHOT}?i{0,2}n(?:i{1,2}s${SHOT}?)?`,
].join('|');
const OTHERS = `${NAMED}|i{0,2}e?${SHOT}?i{0,2}[sw]${SHOT}?|e${SHOT}?|r|f|z`;
const ONE = `(?:${OTHERS}|p${SHOT}?)`;
const MANY = `${ONE}(?:j+(?:${OTHERS}))*`;
const THESE = `(?<about>${MANY})(?:E(?<but>${MANY}))?`;
const OTHER_PART = '(?<by>[sw]|o?y)';

type Rule = [says: Says, pattern: string];

/** A clause is understood where one of these reads all of it. */
const RULES: Rule[] = [
  // "Keep shot 3", "leave the party as it is".
  ['keep', `(?:K+|V)${THESE}[QK]*`],
  ['keep', `${THESE}K+Q*`],
  // "Don't change anything in the party", "no need to leave out shot 3".
  ['keep', `[Nq](?:[RXTZLHS]|VU)+[iW]{0,3}${THESE}Q*`],
  ['keep', `N[Vu]${THESE}U`],
  ['keep', `${THESE}N[RXTZU]+`],
  ['keep', `I[RX]${THESE}`],
  // "I'd hate to lose shot 3", "we don't hate it".
  ['keep', `AW?X${THESE}`],
  ['keep', `NA${THESE}`],
  // "Great job on the party", "all is fine except shot 3".
  ['keep', `G+[iW]{0,3}${THESE}Q*`],
  ['keep', `${THESE}G+(?:jG+)*${SHOT}?Q*`],
  ['keep', `(?<about>${MANY})G+E(?<but>${MANY})`],
  ['keep', `${THESE}NB(?:jB)*`],
  // "No changes", "change nothing else", "perfect", "the music is great".
  ['keep', '[Nq][RX]+|[RX]?O[RX]?|G+(?:jG+)*'],
  ['keep', 'm(?:jm)*G+(?:jG+)*|G+[iW]{0,3}m(?:jm)*'],

  // "Replace shot 3", "I don't like it", "no dark party shots", "shot 3 is blurry".
  ['another', `(?:[RA]|NG|NK|qB)${THESE}`],
  ['another', `${THESE}(?:R|NG|NK|B(?:j?B)*)`],
  // "Replace shot 3 with something better", "with one from the party".
  ['another', `[RXZ]${THESE}[WI]B?a${SHOT}?`],
  ['another', `[RZ]${THESE}W${SHOT}?i{0,2}${OTHER_PART}${SHOT}?`],
  // "Use a party shot at 0:12", "another shot for shot 3", "shot 3: another take", "swap shot 3".
  ['another', `u?a?${OTHER_PART}[hg][iWI]{0,3}(?<about>${NAMED})`],
  ['another', `u?a${SHOT}?[iWI]{0,3}${THESE}`],
  ['another', `${THESE}u?a${SHOT}?`],
  ['another', `Z${THESE}`],

  // "Remove shot 3", "no party", "don't show it", "not C0001", "take shot 3 out", "the party should go".
  ['gone', `(?:X+|q|Nu)${THESE}`],
  ['gone', 'N(?<about>f(?:jf)*)'],
  ['gone', `[VuX]${THESE}U`],
  ['gone', `${THESE}(?:X|U)`],

  // "Turn shot 3 to the left", "shots 3 and 4 are sideways".
  ['turn', `T${THESE}[DS]*`],
  ['turn', `${THESE}j?(?:T[DS]*|S)`],

  // "Longer shots in the party", "shot 3 is too short", "less of the party".
  ['longer', `L(?:${THESE}|g)`],
  ['longer', `(?<about>${MANY})L`],
  ['shorter', `H(?:${THESE}|g)`],
  ['shorter', `(?<about>${MANY})H`],
  ['more', `u?M${SHOT}?(?<about>${ONE})`],
  ['less', `u?F${SHOT}?(?<about>${ONE})`],
];

/** What goes on with the clause before: "shot 3 is dark, use a party shot". */
const MORE_OF_IT: Rule[] = [
  ['another', `${THESE}W${SHOT}?i{0,2}${OTHER_PART}${SHOT}?`],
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
type Piece = Pick<Clause, 'says' | 'about' | 'but' | 'by'> & { from: number; to: number };

const lettersOf = (words: Word[]): string => words.map(({ letter }) => letter).join('');

const find = (rules: Rule[], words: Word[], from: number): Piece | undefined => {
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

/** What "it" and "them" are: what was spoken of last, unless that could be several things. */
const meantBefore = (pieces: Piece[], words: Word[], at: number): Word[][] => {
  const last = pieces.at(-1);
  if (last?.says !== 'unclear') return last?.about ?? [];
  const named = [...lettersOf(words.slice(last.from, at)).matchAll(NAMES)];
  if (named.length === 0) return meantBefore(pieces.slice(0, -1), words, last.from);
  const [{ 0: one, index }] = named as [RegExpExecArray];
  return named.length === 1 ? [words.slice(last.from + index, last.from + index + one.length)] : [];
};

/** What is not understood and speaks of "not", "if", "except" or "keep" may turn the rest of its sentence round. */
const mayTurnRound = ({ says, from, to }: Piece, words: Word[]): boolean =>
  says === 'unclear' && /[NCEIK]/.test(lettersOf(words.slice(from, to)));

const OPPOSITE: Partial<Record<Says, Says>> = { keep: 'another', another: 'keep', gone: 'keep' };

/** "Don't replace shot 3 and remove shot 4" may speak against both. */
const isStillAgainst = (last: Piece | undefined, next: Piece, words: Word[]): boolean => {
  const joint = words.slice(last?.to, next.from).map(({ says }) => says);
  const isOrder = /[RXZTLHu]/.test(words[next.from]?.letter ?? '');
  return last?.says === 'keep' && words[last.from]?.letter === 'N' && isOrder && joint[0] === 'and';
};

/** After "shots 3 and 5 are alike" the second one is shot 5, and not the film's second. */
const isOfSeveral = ({ about }: Piece, before: Word[]): boolean => {
  const named = before.filter(({ letter }) => letter === 'n' || letter === 't');
  const areSeveral =
    named.length > 1 || /\d\D+\d/.test(named[0]?.letter === 'n' ? named[0].says : '');
  return areSeveral && about.some((one) => one[0]?.letter === 'o' && one.at(-1)?.says === 'one');
};

/** "Replace shot 3? Never!" */
const isRefusal = ([first, ...others]: Piece[], words: Word[]): boolean =>
  first !== undefined &&
  [first, ...others].every(({ says }) => says === 'unclear') &&
  /[Nq]/.test(words[first.from]?.letter ?? '');

/** The clauses of the words from `from` on, up to the end of their sentence. */
const readSentence = (words: Word[], from: number, earlier: Piece[]): Piece[] => {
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
      else if (!isReason)
        pieces.push({ says: 'unclear', about: [], but: [], from: at, to: at + length });
      at += length;
      continue;
    }
    isReason = false;
    at = found.to;
    const isSame = found.about.length === 0 ? more !== undefined : found.about.every(pointsBack);
    if (isSame) {
      const meant = meantBefore([...earlier, ...pieces], words, found.from);
      if (meant.length > 0) found.about = meant;
    }
    if (last && isSame && (more || found.says === last.says)) {
      last.to = found.to;
      last.by ??= found.by;
      continue;
    }
    if (isStillAgainst(last, found, words) || isOfSeveral(found, words.slice(from, found.from)))
      found.says = 'unclear';
    pieces.push(found);
    if (found.but.length > 0) {
      const says = OPPOSITE[found.says] ?? 'unclear';
      pieces.push({ ...found, says, about: found.but, but: [], by: undefined });
    }
  }
  if (!pieces.some((piece) => mayTurnRound(piece, words))) return pieces;
  const kept = pieces.filter(({ says }) => says === 'keep');
  return [...kept, { says: 'unclear', about: [], but: [], from, to: words.length }];
};

/** What an editor wrote, clause by clause; what is not surely understood is unclear. */
export const readClauses = (notes: string, names: Names): Clause[] => {
  const words = readWords(notes, names);
  const pieces: Piece[] = [];
  let asked = 0;
  for (let from = 0; from < words.length; ) {
    const length = lettersOf(words.slice(from)).search(/\.|$/);
    const sentence = readSentence(words.slice(0, from + length), from, pieces);
    if (words[from - 1]?.says.includes('?') && isRefusal(sentence, words))
      for (const piece of pieces.slice(asked)) piece.says = 'unclear';
    asked = pieces.length;
    pieces.push(...sentence);
    from += length + 1;
  }
  const requestOf = ({ from, to }: Piece): string => {
    const end = words[to];
    const until = end?.letter === '.' ? end.to : (end?.from ?? notes.length);
    return notes.slice(words[from - 1]?.to ?? 0, until).replace(/^\s+|[\s;•]+$/g, '');
  };
  return pieces.map((piece) => ({
    ...{ says: piece.says, about: piece.about, but: piece.but, by: piece.by },
    ...{ request: requestOf(piece), words: words.slice(piece.from, piece.to) },
  }));
};
