/** What a wish asks for, apart from which shots it is about. */
export type Asked = 'keep' | 'turn' | 'longer' | 'shorter' | 'more' | 'less' | 'another';

const words = (...lists: string[]): RegExp =>
  new RegExp(String.raw`(?<![\w-])(?:${lists.join('|')})(?![\w-])`, 'i');

const AGAINST =
  "without|no|not|don[’']?t|never|remove|delete|drop|exclude|avoid|skip|leave out|take out|get rid of|instead of|replace|exchange|swap|hate|dislike";

const KEEP = words(
  "(?<!not |n[’']t |never )keep",
  "(?:do not|don[’']?t|never) (?:change|replace|touch|exchange|swap|turn|rotate)",
  'leave (?!out)',
);
const TURN = words(
  'turn(?:ed|ing)?|rotat(?:e|ed|ing|ion)|upside[- ]down|sideways|upright',
  'on (?:its|their) (?:side|head)',
  'to the (?:left|right)',
);
const LONGER = words('longer|lengthen|extend(?:ed)?|too short|slower (?:cuts?|cutting)');
const SHORTER = words('shorter|shorten|too long|(?:faster|quicker) (?:cuts?|cutting)');
const MORE = words('more|longer|extend|too short|too little|too few|not enough');
const LESS = words(
  'less|fewer|no more|shorter|shorten|too long|too much|too many|not (?:so|as) (?:much|many)',
);
const AMOUNT = words('more|less|fewer');
const SHOTS = words('shots?|cuts?|clips?|takes?|scenes?|footage|something|it|them|ones?');
const ANOTHER = words(
  'another|other|different|change|new|better|instead|bad|ugly|boring|shaky|blurry|blurred|dark',
  AGAINST,
);
const AGAINST_IT = words(AGAINST);
const AGAINST_ALL = new RegExp(
  String.raw`^(?:\W|(?:${AGAINST}|any|all|of|the|at|do|show|want|use|see|i|we|please|shots|clips|scenes|footage|pictures|section|part)(?![\w-]))+$`,
  'i',
);
const FOR_IT = words('use|with|by|put|add|insert|show|include');
const ORDER = words('swap|switch|exchange|change places');
const ALL = words('all|every|everything|everywhere');
const AS_FILMED = words('as (?:it was )?filmed|back');
const HALF = words('upside[- ]down|180|half a turn|on (?:its|their) head');
const LEFT = words('left|(?:counter|anti)-?clockwise|270');
const RIGHT = words('right|clockwise|90|quarter');
const A_LITTLE = words('a (?:bit|little)|slightly');

/** "Not enough" asks for more; any other "not longer" could mean anything. */
const isPlain = (text: string): boolean => !AGAINST_IT.test(text.replace(/not enough/gi, ''));

type Named = {
  namesSection: boolean;
  /** "Use a party shot at 0:12" asks for another one without the word. */
  namesReplacement: boolean;
};

export const askedIn = (
  text: string,
  { namesSection, namesReplacement }: Named,
): Asked | undefined => {
  if (KEEP.test(text)) return 'keep';
  if (TURN.test(text)) return 'turn';
  // "Longer shots in the party" is about shots, "a longer party" about the party.
  const areShotsMeant = !namesSection || (SHOTS.test(text) && !AMOUNT.test(text));
  if (areShotsMeant && LONGER.test(text)) return isPlain(text) ? 'longer' : undefined;
  if (areShotsMeant && SHORTER.test(text)) return isPlain(text) ? 'shorter' : undefined;
  if (!namesSection && ANOTHER.test(text)) return 'another';
  if (LESS.test(text)) return 'less';
  if (MORE.test(text)) return isPlain(text) ? 'more' : undefined;
  return namesReplacement || ANOTHER.test(text) ? 'another' : undefined;
};

const ONE_SHOT = /\b(?:another|an?|one)\s+(?:[\p{L}-]+\s+){0,3}(?:shot|clip|take|scene|one)\b/iu;

/** "Another party shot" is one, whichever. */
export const isAboutOne = (text: string): boolean => ONE_SHOT.test(text);

export const isAboutShots = (text: string): boolean => SHOTS.test(text);

/** "Swap shot 2 with shot 5" keeps both; "swap shot 2" does not. */
export const isAboutOrder = (text: string): boolean => ORDER.test(text);
export const isAgainst = (text: string): boolean => AGAINST_IT.test(text);
/** "No party shots, please", without the section's name; "no dark party shots" is about some of them. */
export const isAgainstAll = (text: string): boolean => isAgainst(text) && AGAINST_ALL.test(text);
export const isFor = (text: string): boolean => FOR_IT.test(text);
export const isAboutAll = (text: string): boolean => ALL.test(text);

/** How far a picture is to be turned, clockwise; null as it was filmed. "Sideways" does not tell. */
export const degreesIn = (text: string): number | null | undefined => {
  if (HALF.test(text)) return 180;
  if (LEFT.test(text)) return 270;
  if (RIGHT.test(text)) return 90;
  return AS_FILMED.test(text) ? null : undefined;
};

const COUNTS = ['one', 'two', 'three', 'four', 'five'];
const COUNTED = new RegExp(String.raw`\b(\d+|${COUNTS.join('|')})\s+(?:more|fewer|less)\b`, 'i');

/** "Two more shots of the party", "a bit less". */
export const countIn = (text: string): number | undefined => {
  const [, count = ''] = COUNTED.exec(text) ?? [];
  if (count === '') return A_LITTLE.test(text) ? 1 : undefined;
  return Number(count) || COUNTS.indexOf(count.toLowerCase()) + 1;
};
