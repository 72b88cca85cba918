import type { FlowState } from '../../../common/films/flow.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { Song } from '../../../common/films/songs.ts';
import { haveSameFiles } from '../../media/playing/model/song-file.ts';
import { musicLength, songFilmEnd } from '../../media/playing/model/song-lengths.ts';
import { fitSectionsToLength, normalizeSectionSpans, sectionsTimelineLength } from './sections.ts';
import { slotSection } from './song-contract.ts';
import { defaultStory, evenStory } from './story-layout.ts';

/** Where the sections of a film lie once its songs are others. */

const SAME_LENGTH = 0.001;

const isUnread = ({ duration }: Song): boolean => duration === 0;

/** When each song begins and the music ends; null when a song has no time of its own. */
const turnsOf = (songs: Song[], end: number): number[] | null => {
  const turns = [0, ...songs.slice(1).map(({ startTime }) => startTime), end];
  return turns.every((time, at) => at === 0 || time > Number(turns[at - 1])) ? turns : null;
};

/** When the film really comes to each section: on a beat near the time that was asked for. */
const cutsOf = (review: FlowState['review'], sections: Section[]): (number | undefined)[] => {
  const slots = review?.song_contract?.slots ?? [];
  return sections.map(
    ({ id }) => slots.find((slot) => slotSection(slot) === normalizeSectionId(id))?.start,
  );
};

interface Move {
  /** When each song began and the music ended, and when they do now. */
  from: number[];
  to: number[];
  cuts?: (number | undefined)[];
}

/** Sections stay with the song that they lie under; those under a new one share its time as before. */
const followSongs = (sections: Section[], { from, to, cuts = [] }: Move): Section[] => {
  const move = (time = 0, cut = time): number => {
    const song = from.slice(1, -1).filter((turn) => time >= turn).length;
    const [oldStart = 0, oldEnd = 0] = from.slice(song);
    const [start = 0, end = 0] = to.slice(song);
    const isSame = Math.abs(oldEnd - oldStart - (end - start)) < SAME_LENGTH;
    if (isSame && start === oldStart) return time;
    return isSame
      ? cut + (start - oldStart)
      : start + ((time - oldStart) * (end - start)) / (oldEnd - oldStart);
  };
  const moved = sections.map((section, at) => ({
    ...section,
    start: move(section.start, cuts[at]),
    end: move(section.end, cuts[at + 1]),
  }));
  return normalizeSectionSpans(moved, to.at(-1) ?? 0);
};

/**
 * Before its first film, sections that nobody shaped are laid out for music that is new. All wait
 * until the length of every song is known.
 */
export const sectionsForSongs = (
  songs: Song[],
  before: Pick<FlowState, 'songs' | 'sections' | 'sectionsProposed' | 'review'>,
): Section[] => {
  const { sections, sectionsProposed, review } = before;
  const length = musicLength(songs);
  if (length === 0 || songs.some(isUnread)) return sections;
  const wasUnread = before.songs.some(isUnread);
  const isNew = wasUnread || !haveSameFiles(songs, before.songs);
  if (isNew && sectionsProposed && !review)
    return sections.length > 0 ? evenStory(sections, length) : defaultStory(length);

  const oldLength =
    (!wasUnread && musicLength(before.songs)) || sectionsTimelineLength(null, sections);
  const whole = { from: [0, oldLength], to: [0, length] };
  if (!review || !isNew || oldLength === 0) {
    const fitted = fitSectionsToLength(sections, oldLength, length);
    if (review || fitted.length === sections.length) return fitted;
    // Shorter music still tells the whole day; only shaped sections go with what is cut off their song.
    if (sectionsProposed) return evenStory(sections, length);
    return isNew ? followSongs(sections, whole) : fitted;
  }
  const hadAll =
    songs.length === before.songs.length &&
    before.songs.slice(0, -1).every((song) => songFilmEnd(song) < oldLength);
  const [from, to] = [turnsOf(before.songs, oldLength), turnsOf(songs, length)];
  if (hadAll && from && to)
    return followSongs(sections, { from, to, cuts: cutsOf(review, sections) });
  // No section lay under a song that was only added, and all are still told without one.
  return followSongs(sections, whole);
};
