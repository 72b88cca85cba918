import type {
  BrollPreparation,
  BrollSelection,
  SoundType,
} from '../../../common/films/documentary.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import { type Fields, finite, listField, listOf, recordOf } from '../../requests/fields.ts';
import { type BrollWish, readBrollWishes, reportWish } from './broll-wishes.ts';
import { mentionsIn } from './day-parts.ts';
import { SOUND_TYPES } from './sound-types.ts';

export type BrollRequest = Omit<BrollPreparation, 'images'> & { wishes: string };

const numberOf = (value: unknown): number => finite(value) ?? 0;

export const readBrollRequest = (body: Fields): BrollRequest => {
  const { text } = recordOf(body.preferences);
  return {
    types: SOUND_TYPES.filter((type) => listOf(body.types).includes(type)),
    clips: listField(body, 'clips').map((clip) => {
      const from = recordOf(clip);
      return {
        source: numberOf(from.source),
        sourceRanges: listOf(from.sourceRanges).map((range) => {
          const { start, end } = recordOf(range);
          return { start: numberOf(start), end: numberOf(end) };
        }),
        text: typeof from.text === 'string' ? from.text : '',
        duration: numberOf(from.duration),
      };
    }),
    candidates: listField(body, 'candidates').map((candidate) => {
      const { duration, section } = recordOf(candidate);
      return { duration: numberOf(duration), section: normalizeSectionId(section) };
    }),
    wishes: typeof text === 'string' ? text : '',
  };
};

/** Where such speech is usually heard: shown while nothing else is spoken of. */
const AT_HOME: Record<SoundType, string> = {
  Vows: 'ceremony',
  Speeches: 'reception',
  Interviews: 'preparation',
};

/** Speech that goes on for so long is given a rest. */
const REST_AFTER = 12;
const [FEWEST_SHOTS, MOST_SHOTS] = [3, 5];
const LONGEST_SHOT = 2.4;
/** In less time the music does not come up between two speeches. */
const REST_SECONDS = 6;

/** Of a speech that is covered the speaker is seen first, between and last. */
const [SEEN_FIRST, SEEN_BETWEEN, SEEN_LAST] = [2.5, 4, 1];
const SHORTEST_COVER = 0.8;
/** A cut within a speech is hidden from a moment before. */
const BEFORE_CUT = 0.4;

type SpokenClip = BrollRequest['clips'][number];
type Breath = BrollSelection['breaths'][number];
type Overlay = BrollSelection['overlays'][number];
type Shot = BrollRequest['candidates'][number] & { candidate: number };

/** The clips after which the speech rests: half-way where all of it is short. */
const restsIn = (clips: SpokenClip[]): number[] => {
  const rests: number[] = [];
  let spoken = 0;
  for (const [at, { duration }] of clips.slice(0, -1).entries()) {
    spoken += duration;
    if (spoken < REST_AFTER) continue;
    rests.push(at);
    spoken = 0;
  }
  if (rests.length > 0 || clips.length < 2) return rests;
  return [Math.floor((clips.length - 2) / 2)];
};

/** The shots that are left, each given away once. */
const openPool = ({ types, clips, candidates, wishes }: BrollRequest) => {
  const asked = readBrollWishes(
    wishes,
    candidates.map(({ section }) => section),
  );
  const partsOf = (kind: BrollWish['kind']) =>
    new Set(asked.filter((wish) => wish.kind === kind).flatMap(({ parts }) => parts));
  const [wanted, unwanted] = [partsOf('include'), partsOf('exclude')];
  const atHome = new Set(types.map((type) => AT_HOME[type]));
  const shown = new Set<string>();
  const rests = restsIn(clips);
  const left = candidates
    .map((shot, candidate): Shot => ({ ...shot, candidate }))
    .filter(({ section, duration }) => !unwanted.has(section) && duration > 0)
    .reverse();

  const worth = ({ section }: Shot, spokenOf: string[]): number =>
    4 * Number(wanted.has(section) && !shown.has(section)) +
    2 * Number(spokenOf.includes(section)) +
    Number(wanted.has(section)) +
    Number(atHome.has(section)) / 2;

  return {
    rests,
    size: () => left.length,
    /** There is more than the rests need. */
    isAmple: () => left.length > FEWEST_SHOTS * rests.length,
    /** The shot that shows best what is spoken of; of equals the last, as the film begins right after. */
    take: (spokenOf: string[], fits: (shot: Shot) => boolean = () => true): Shot | undefined => {
      const [best] = left.filter(fits).toSorted((a, b) => worth(b, spokenOf) - worth(a, spokenOf));
      if (!best) return undefined;
      left.splice(left.indexOf(best), 1);
      shown.add(best.section);
      return best;
    },
    reports: () => asked.map((wish) => reportWish(wish, shown)),
  };
};

type Pool = ReturnType<typeof openPool>;

const partsIn = (text: string): string[] => mentionsIn(text).map(({ part }) => part);

const makeBreath = (spokenOf: string[], pool: Pool): Breath['shots'] => {
  const shots: Breath['shots'] = [];
  let length = 0;
  while (shots.length < FEWEST_SHOTS || (length < REST_SECONDS && shots.length < MOST_SHOTS)) {
    const shot = pool.take(spokenOf);
    if (!shot) break;
    const duration = Math.min(shot.duration, LONGEST_SHOT);
    shots.push({ candidate: shot.candidate, duration });
    length += duration;
  }
  return shots.toSorted((a, b) => a.candidate - b.candidate);
};

const makeBreaths = (clips: SpokenClip[], pool: Pool): Breath[] =>
  pool.rests.flatMap((afterClip) => {
    if (pool.size() < FEWEST_SHOTS) return [];
    const spokenOf = partsIn(`${clips[afterClip]?.text} ${clips[afterClip + 1]?.text}`);
    return [{ afterClip, shots: makeBreath(spokenOf, pool) }];
  });

/** Where a speech is better covered; with a part, by a picture of that alone. */
type Moment = { at: number; part?: string };

const momentsIn = ({ sourceRanges, text, duration }: SpokenClip): Moment[] => {
  let cut = 0;
  const cuts = sourceRanges.slice(0, -1).map(({ start, end }) => {
    cut += end - start;
    return { at: cut - BEFORE_CUT };
  });
  const mentions = mentionsIn(text).map(({ part, at }) => ({ part, at: at * duration }));
  return [...cuts, ...mentions.filter(({ at }) => at >= SEEN_FIRST)];
};

const coverClip = (clip: SpokenClip, place: number, pool: Pool): Overlay[] => {
  const covers: Overlay[] = [];
  for (const { at, part } of momentsIn(clip)) {
    const offset = Math.ceil(at * FILM_FPS) / FILM_FPS;
    const isSeen = covers.every(
      (other) =>
        offset >= other.offset + other.duration + SEEN_BETWEEN ||
        offset + LONGEST_SHOT + SEEN_BETWEEN <= other.offset,
    );
    const room = Math.min(LONGEST_SHOT, clip.duration - SEEN_LAST - offset);
    if (offset <= 0 || !isSeen || room < SHORTEST_COVER || !pool.isAmple()) continue;
    const shot = pool.take(
      partsIn(clip.text),
      ({ duration, section }) => duration >= SHORTEST_COVER && (!part || part === section),
    );
    if (!shot) continue;
    const duration = Math.floor(Math.min(room, shot.duration) * FILM_FPS) / FILM_FPS;
    covers.push({ clip: place, candidate: shot.candidate, offset, duration });
  }
  return covers;
};

/** Each shot is shown once; over an interview none is laid. */
export const chooseBroll = (request: BrollRequest): BrollSelection => {
  const { types, clips } = request;
  const pool = openPool(request);
  const isCovered = types.includes('Speeches') || types.includes('Vows');
  // Any picture is a rest from a speech, but only one of what is spoken of covers it.
  const overlays = isCovered ? clips.flatMap((clip, place) => coverClip(clip, place, pool)) : [];
  return { overlays, breaths: makeBreaths(clips, pool), preference_results: pool.reports() };
};
