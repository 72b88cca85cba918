import { isDeepStrictEqual } from 'node:util';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { readColourShots } from '../../scripts/sample/colour-clips.ts';
import { MadeWrong } from './engine.ts';
import { readMarksInTurn } from './marked-songs.ts';

/** Each half second of a finished film: the colour that is seen, and the songs that are heard. */
export type SeenFilm = { clip: number; songs: number[] }[];

export const seeFilm = async (film: string): Promise<SeenFilm> => {
  const [shots, songs] = await Promise.all([readColourShots(film), readMarksInTurn(film)]);
  const clipAt = (frame: number) =>
    shots.find(({ from, to }) => from <= frame && frame < to)?.clip ?? -1;
  return songs.map((songs, moment) => {
    return { clip: clipAt(Math.floor(((moment + 0.5) * FILM_FPS) / 2)), songs };
  });
};

/** “7 (song 1) to 3.5 s, 8 (silence) to 5 s” */
const tell = (film: SeenFilm): string =>
  film
    .flatMap((moment, place) => {
      if (isDeepStrictEqual(moment, film[place + 1])) return [];
      const { clip, songs } = moment;
      const heard = songs.length > 0 ? `song ${songs.join(' and ')}` : 'silence';
      return `${clip} (${heard}) to ${(place + 1) / 2} s`;
    })
    .join(', ');

/** Where a film fades out, what is seen and heard last may be told either way. */
const MOST_OTHERS = 2;

export const expectSameFilm = (seen: SeenFilm, made: SeenFilm, what: string): void => {
  const longer = seen.length > made.length ? seen : made;
  const others = longer.filter((_, moment) => !isDeepStrictEqual(seen[moment], made[moment]));
  if (others.length <= MOST_OTHERS) return;
  throw new MadeWrong(`${what}\nIt was made of ${tell(made)}.\nIt has ${tell(seen)}.`);
};
