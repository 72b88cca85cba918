import {
  type Meaning,
  namesShot,
  sectionMeant,
  shotsMeant,
  usualSectionMeant,
} from './shots-meant.ts';
import { isAboutAll, isAboutShots, isAgainst } from './vocabulary.ts';

/** What is to come in a shot's place, where that is another part of the day. */
export type Replacement = {
  /** The text without it: this tells which shots are to go. */
  rest: string;
  section: string;
  /** The film has footage of that part. */
  isInFilm: boolean;
};

/** What follows tells of the shot that goes again. */
const END = String.raw`(?=\s+(?:(?:at|around|near)\s+\d+|for|instead|in place|here|there)\b|[,;!?]|$)`;
/** What is pointed at is in the film already. */
const NOT_KNOWN = String.raw`(?!(?:the|this|that|these|those|it|them)\b)`;

/** Tried in this order; each finds what comes in. */
const WAYS = [
  // "Replace the shot at 0:12 with the party".
  String.raw`\b(?:replace|exchange|swap|change)\b.*\bwith\s+(.+?)${END}`,
  String.raw`\b(?:replace|exchange|swap|change)\b.*\b(?:to|into|for|by)\s+((?:an?|one|another|some)\b.+?)${END}`,
  // "Use a party shot at 0:12"; but "other shots in the party" are those that go.
  String.raw`(?<!n[’']t |not |never )\b(?:with|use|put|insert|show|take)\s+${NOT_KNOWN}((?:(?!\bin\b).)+?)${END}`,
  // "A party shot instead of shot 2".
  String.raw`^\s*((?:an?|another)\s+(?:[\w-]+\s+){1,3}(?:shot|clip|one))(?=\s+(?:(?:at|around|near)\s+\d+|for|instead of)\b)`,
].map((way) => new RegExp(way, 'i'));

/** "With a party hat" describes a shot and asks for none. */
const phraseIn = (text: string): string | undefined =>
  WAYS.map((way) => way.exec(text)?.[1]).find(
    (phrase, way) => phrase && (way < 1 || isAboutShots(phrase)),
  );

type BroughtIn = { phrase: string; section: string; isInFilm: boolean };

const broughtInBy = (text: string, { round }: Meaning): BroughtIn | undefined => {
  const phrase = phraseIn(text);
  // "Swap shot 2 with the last party shot" is about their order.
  if (!phrase || namesShot(phrase, round)) return undefined;
  const own = sectionMeant(phrase, round.sections);
  const section = own ?? usualSectionMeant(phrase);
  return section && { phrase, section: section.id, isInFilm: own !== undefined };
};

export const bringsInSection = (text: string, meaning: Meaning): boolean =>
  broughtInBy(text, meaning) !== undefined;

const OTHERS = /^(?:other|different|new|better)\b/i;

export const replacementIn = (text: string, meaning: Meaning): Replacement | undefined => {
  const found = broughtInBy(text, meaning);
  if (!found) return undefined;
  const { phrase, section, isInFilm } = found;
  const at = text.lastIndexOf(phrase);
  const rest = `${text.slice(0, at)} ${text.slice(at + phrase.length)}`;
  // "Use other party shots" tells of those that go as well.
  const isAlone = !isAgainst(rest) && !isAboutAll(rest) && !shotsMeant(rest, meaning);
  return isAlone && OTHERS.test(phrase) ? undefined : { rest, section, isInFilm };
};
