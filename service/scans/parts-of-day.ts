import { mean } from '../work/numbers.ts';

export type Section = { id: string; label: string };

export type Mood = { light: number; green: number; warmth: number };

/** What a range of the day's footage looks like. */
export type Glimpse = {
  /** From the first filmed to the last. */
  id: number;
  mood: Mood;
  /** The same recording as the range before it. */
  goesOn: boolean;
  /** Seconds of the day, where the client knows them. */
  filmed?: number;
};

/** The parts of a wedding day as they follow each other, and what they usually look like. */
const MOODS = new Map<string, Mood>([
  ['preparation', { light: 0.75, green: 0, warmth: 0.07 }],
  ['outdoor', { light: 0.65, green: 0.07, warmth: 0.2 }],
  ['couple', { light: 0.5, green: 0.05, warmth: 0.25 }],
  ['reception', { light: 0.4, green: -0.02, warmth: 0.18 }],
  ['ceremony', { light: 0.55, green: 0, warmth: 0.15 }],
  ['party', { light: 0.25, green: -0.08, warmth: 0 }],
]);
const DAY = [...MOODS.keys()];
/** The couple's pictures are taken before the ceremony or after it, and so are the guests received. */
const USUAL_DAYS = [
  DAY,
  ['preparation', 'outdoor', 'ceremony', 'couple', 'reception', 'party'],
  ['preparation', 'ceremony', 'outdoor', 'couple', 'reception', 'party'],
];

/** Colour casts are small numbers that say as much as large changes of light. */
const WEIGHTS: Mood = { light: 1, green: 3, warmth: 2 };
const FEATURES = ['light', 'green', 'warmth'] as const;

/** The least that each part has of the footage, for an even share of 1. */
const LEAST_SHARE = 0.6;
/** The same where pauses tell the parts apart: a few pictures outdoors may be all there are. */
const LEAST_AFTER_PAUSES = 0.3;
/** The most that the look of one recording says against a part. */
const MOST_LOOK = 0.1;
/** So much the look must speak for another part before a recording leaves its time of the day. */
const CLOCK_IS_WRONG = 0.08;
/** What a recording costs that lies a whole day away from its usual time. */
const FAR_AWAY = 0.04;
/** What each recording gains when a part begins after one of the cameras' longest pauses. */
const AFTER_PAUSE = 0.03;

/** Where the parts differ less than this share of the usual, a wrong clock has mixed them up. */
const LEAST_CONTRAST = 0.6;

/** A camera that runs for three minutes, in ranges of ten seconds, films what nobody may interrupt. */
const LONG_TAKE = 18;
/** Parts of the day where hardly anybody films for so long, and what it costs each recording there. */
const SHORT_TAKES = ['preparation', 'outdoor', 'couple'];
const UNUSUAL_TAKE = 0.01;

/** What it costs each recording when a part lies elsewhere than in a usual day. */
const UNUSUAL_ORDER = 0.006;
/** The same where pauses tell the parts apart, so that their looks are those of whole parts. */
const UNUSUAL_AFTER_PAUSES = 0.001;
/** More parts have too many orders to try them all. */
const MOST_ORDERED = 6;

const meanMood = (moods: Mood[]): Mood => ({
  light: mean(moods.map(({ light }) => light)),
  green: mean(moods.map(({ green }) => green)),
  warmth: mean(moods.map(({ warmth }) => warmth)),
});

/** A section of the editor's own stays behind the one that it follows in the film. */
const inOrderOfDay = (sections: Section[]): string[] => {
  // Without labels of their own they are no film's yet, and a film begins without the couple's.
  const isFilm = sections.some(({ id, label }) => label !== id);
  let place = 0;
  return sections
    .filter(({ id }) => isFilm || id !== 'couple')
    .map(({ id }) => {
      const known = DAY.indexOf(id.toLowerCase());
      if (known >= 0) place = known;
      return { id, place };
    })
    .sort((a, b) => a.place - b.place)
    .map(({ id }) => id);
};

const usualMood = (part = ''): Mood | undefined => MOODS.get(part.toLowerCase());

/** From `b` to `a`, as far as it tells parts of the day apart. */
const change = (a: Mood, b: Mood): number[] =>
  FEATURES.map((name) => WEIGHTS[name] * (a[name] - b[name]));
const product = (a: number[], b: number[]): number =>
  a.reduce((sum, value, at) => sum + value * (b[at] ?? 0), 0);

/** How a day looked, where its parts are known: its cameras may see all of it darker and more alike. */
type DayLight = { seen: Mood; usual: Mood; contrast: number };

/** `parts` has the part of each recording. */
const lightOfDay = (recordings: Mood[], parts: (string | undefined)[]): DayLight => {
  const known = recordings.flatMap((mood, at) => {
    const usual = usualMood(parts[at]);
    return usual ? [{ mood, usual }] : [];
  });
  const seen = meanMood(known.map(({ mood }) => mood));
  const usual = meanMood(known.map((one) => one.usual));
  let [met, expected] = [0, 0];
  for (const one of known) {
    const differs = change(one.usual, usual);
    met += product(differs, change(one.mood, seen));
    expected += product(differs, differs);
  }
  return { seen, usual, contrast: expected > 0 ? Math.min(1, Math.max(0, met / expected)) : 0 };
};

/** How much more the look of each recording speaks for each part than for the others. */
const looksOf = (recordings: Mood[], parts: string[], light?: DayLight): number[][] => {
  const all = meanMood(parts.flatMap((part) => usualMood(part) ?? []));
  const { seen, usual, contrast } = light ?? {
    ...{ seen: meanMood(recordings), usual: all, contrast: 1 },
  };
  return parts.map((part) => {
    const differs = change(usualMood(part) ?? usual, usual).map((value) => value * contrast);
    // A part that usually looks like no other needs recordings that do so, too.
    const needed = light ? product(differs, differs) / 2 : 0;
    return recordings.map((mood) => product(differs, change(mood, seen)) - needed);
  });
};

/** How much the pause before each recording stands out among those of the day, 0 to 1. */
const pausesOf = (recordings: Glimpse[][], parts: number): number[] => {
  let last: number | undefined;
  const pauses = recordings.map((ranges) => {
    const [begun = last, ended = last] = [ranges[0]?.filmed, ranges.at(-1)?.filmed];
    const pause = Math.max(0, (begun ?? 0) - (last ?? begun ?? 0));
    last = Math.max(ended ?? 0, last ?? 0);
    return pause;
  });
  const long = pauses.toSorted((a, b) => b - a)[parts - 2] ?? 0;
  return pauses.map((pause) => (long > 0 ? Math.min(1, pause / long) : 0));
};

/** In how many places the order of the parts is none of a usual day; the film's own comes first. */
const strangenessOf = (parts: string[]): number => {
  const known = parts.map((part) => part.toLowerCase()).filter((part) => DAY.includes(part));
  return Math.min(
    ...USUAL_DAYS.map((day, place) => {
      const usual = day.filter((part) => known.includes(part));
      return known.filter((part, at) => part !== usual[at]).length + Math.sign(place);
    }),
  );
};

/**
 * Where each part of the day ends among the recordings: parts follow each other, none is shorter than
 * `least`, and all together cost as little as possible.
 */
const divide = (costs: number[][], pauses: number[], least: number) => {
  const count = pauses.length;
  let best = Array.from({ length: count + 1 }, (_, end) => (end === 0 ? 0 : Infinity));
  const begins = costs.map((cost) => {
    const sums = [0];
    for (const value of cost) sums.push((sums.at(-1) ?? 0) + value);
    const before = best;
    let from = 0;
    let lowest = Infinity;
    const begin: number[] = [];
    best = sums.map((sum, end) => {
      const start = end - least;
      const gain = AFTER_PAUSE * count * (pauses[start] ?? 0);
      const open = start < 0 ? Infinity : (before[start] ?? Infinity) - (sums[start] ?? 0) - gain;
      if (open < lowest) [lowest, from] = [open, start];
      begin.push(from);
      return lowest + sum;
    });
    return begin;
  });
  const ends: number[] = [];
  let end = count;
  for (const begin of begins.toReversed()) {
    ends.unshift(end);
    end = begin[end] ?? 0;
  }
  return { ends, cost: best[count] ?? Infinity };
};

/** Preparation and party stay at their ends of the day; what lies between comes in any order. */
const ordersOf = (parts: string[]): string[][] => {
  if (parts.length > MOST_ORDERED) return [parts];
  const orders = (open: string[]): string[][] =>
    open.length < 2
      ? [open]
      : open.flatMap((first) =>
          orders(open.filter((part) => part !== first)).map((rest) => [first, ...rest]),
        );
  const isEnd = (part: string) => part === 'preparation' || part === 'party';
  const middle = parts.filter((part) => !isEnd(part));
  return orders(middle).map((order) => {
    const next = [...order];
    return parts.map((part) => (isEnd(part) ? part : (next.shift() ?? part)));
  });
};

/**
 * Guesses the section of every range: a wedding day runs from preparation to party, and light and
 * colour say where one part ends. People correct it.
 */
export const findPartsOfDay = (glimpses: Glimpse[], sections: Section[]): Map<number, string> => {
  const usual = inOrderOfDay(sections);
  if (usual.length === 0) return new Map();
  const recordings: Glimpse[][] = [];
  for (const glimpse of glimpses.toSorted((a, b) => a.id - b.id)) {
    if (glimpse.goesOn) recordings.at(-1)?.push(glimpse);
    if (!glimpse.goesOn || recordings.length === 0) recordings.push([glimpse]);
  }
  const count = recordings.length;
  const moods = recordings.map((ranges) => meanMood(ranges.map(({ mood }) => mood)));
  const pauses = pausesOf(recordings, usual.length);
  const hasPauses = pauses.some((pause) => pause > 0);
  const share = hasPauses ? LEAST_AFTER_PAUSES : LEAST_SHARE;
  const least = Math.floor((share * count) / usual.length) || (count < usual.length ? 0 : 1);
  const unusual = hasPauses ? UNUSUAL_AFTER_PAUSES : UNUSUAL_ORDER;

  const divideInto = (parts: string[], light?: DayLight) => {
    const looks = looksOf(moods, parts, light);
    const nearest = moods.map((_, at) => Math.max(...looks.map((look) => look[at] ?? 0)));
    const costs = looks.map((look, part) => {
      const hasShortTakes = SHORT_TAKES.includes((parts[part] ?? '').toLowerCase());
      return look.map((speaksFor, at) => {
        const time = ((at + 0.5) / count) * parts.length - part;
        const away = Math.max(0, -time, time - 1) / parts.length;
        const isOdd = hasShortTakes && (recordings[at]?.length ?? 0) >= LONG_TAKE;
        const look = Math.min(MOST_LOOK, (nearest[at] ?? 0) - speaksFor);
        return FAR_AWAY * away + look + (isOdd ? UNUSUAL_TAKE * count : 0);
      });
    });
    const { ends, cost } = divide(costs, pauses, least);
    return { parts, looks, ends, cost: cost / count + unusual * strangenessOf(parts) };
  };
  const tried = ordersOf(usual).map((parts) => {
    const found = divideInto(parts);
    if (!hasPauses) return found;
    const partOf = (at: number) => parts[found.ends.findIndex((end) => at < end)];
    const light = lightOfDay(
      moods,
      moods.map((_, at) => partOf(at)),
    );
    if (light.contrast < LEAST_CONTRAST) return found;
    return divideInto(parts, light);
  });
  const { parts, looks, ends } = tried.reduce((best, one) => (one.cost < best.cost ? one : best));
  const left = ends.map((end, part) => end - (ends[part - 1] ?? 0));
  return new Map(
    recordings.flatMap((ranges, at) => {
      let part = ends.findIndex((end) => at < end);
      const like = looks.map((look) => look[at] ?? 0);
      const nearest = like.indexOf(Math.max(...like));
      const isElsewhere = (like[nearest] ?? 0) - (like[part] ?? 0) > CLOCK_IS_WRONG;
      if (isElsewhere && (left[part] ?? 0) > Math.max(1, least)) {
        left[part] = (left[part] ?? 0) - 1;
        part = nearest;
      }
      return ranges.map(({ id }): [number, string] => [id, parts[part] ?? '']);
    }),
  );
};
