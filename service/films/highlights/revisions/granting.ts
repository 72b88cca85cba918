/*
 * Carries out one wish on the round and answers how much of it was met. `grant` picks the way by
 * the wish's kind, and all wishes work on the same round, so a later one meets the cuts that
 * earlier ones left. `revise` has to fill `kept`, `unwanted`, `sentAway` and `upright` before the
 * first call.
 */
import { exchangeAll } from './exchanging.ts';
import { cutAt, type Grant, type Round, setCut } from './round.ts';
import { leaveOutSection, moveBorder } from './section-border.ts';
import { lengthen, shorten } from './shot-lengths.ts';
import type { Wish } from './wishes.ts';

/** With a wish for a whole section or film, shots that speak are not meant. */
const withoutSpeech = (round: Round, places: number[]): number[] =>
  places.filter((place) => !cutAt(round, place).liveAudio);

const leaveOut = (round: Round, files: string[]): Grant => {
  // Searches the cuts as they are now, so a clip that an earlier wish brought in is found as well.
  const places = [...round.cuts.keys()].filter((at) => files.includes(cutAt(round, at).file));
  if (places.length > 0) return exchangeAll(round, places);
  return {
    done: 0,
    reason: `${files.join(' and ')} ${files.length > 1 ? 'are' : 'is'} not in this round.`,
  };
};

const turn = (round: Round, places: number[], degrees: number | null | undefined): Grant => {
  let done = 0;
  for (const place of places) {
    // `undefined` means that no direction was given and takes what `revise` stored for the place;
    // `null` is a value and is set as it is.
    const rotation = degrees === undefined ? round.upright.get(place) : degrees;
    if (rotation === undefined || round.kept.has(place)) continue;
    setCut(round, place, { rotation });
    done += 1;
  }
  const reason = 'Nobody is seen who would tell which way is up. Say: left, right or upside down.';
  return { done, reason: done < places.length ? reason : '' };
};

export const grant = (round: Round, wish: Wish): Grant => {
  switch (wish.kind) {
    case 'refused':
      return { done: 0, reason: wish.reason };
    case 'keep':
      return { done: wish.places.length, reason: '' };
    case 'without':
      return leaveOut(round, wish.files);
    case 'another':
      // If every shot of an unnamed wish speaks, `exchangeAll` gets an empty list and answers with
      // its reason about speech.
      return exchangeAll(
        round,
        wish.isNamed ? wish.places : withoutSpeech(round, wish.places),
        wish.section,
      );
    case 'longer':
      return lengthen(round, wish.places, wish.isNamed);
    case 'shorter':
      return shorten(round, wish.places);
    case 'turn':
      return turn(round, wish.places, wish.degrees);
    case 'none':
      return leaveOutSection(round, wish);
    case 'more':
    case 'less':
      return moveBorder(round, wish);
  }
};
