import { wordsOf } from './sentences.ts';

/** What people speak of, by the part of the day that shows it. */
const SPOKEN_OF = {
  preparation:
    'morning ready nervous dress dressed suit tie shoes hair makeup mirror bridesmaid bridesmaids groomsmen',
  ceremony:
    'ceremony vow vows promise marry married marriage husband wife ring rings aisle altar church chapel kiss witness witnesses blessing',
  outdoor:
    'outside garden lake sea ocean beach river forest woods tree trees mountain mountains hill field sun sunshine rain weather walk walked travel journey road',
  couple: 'together hug hold smile eyes',
  reception:
    'reception glass glasses toast cheers dinner table tables speech speeches cake food eat cook wine champagne guests family father mother parents brother sister friends',
  party: 'party dance danced dancing dancer music song songs sing band tonight celebrate',
};

export const DAY_PARTS = Object.keys(SPOKEN_OF);

const PART_OF = new Map(
  Object.entries(SPOKEN_OF).flatMap(([part, words]) =>
    words.split(' ').map((word): [string, string] => [word, part]),
  ),
);

/** Where a speech speaks of a part of the day, as a share of its words. */
export type Mention = { part: string; at: number };

export const mentionsIn = (text: string): Mention[] => {
  const words = wordsOf(text);
  return words.flatMap((word, place) => {
    const part = PART_OF.get(word);
    return part ? [{ part, at: place / words.length }] : [];
  });
};
