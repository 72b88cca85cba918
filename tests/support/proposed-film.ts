/*
 * Builds a stored film out of a song, its sections, footage and a review, with beats that are
 * computed from a tempo and a length instead of heard. The cut map is made from those beats and
 * the sections, and its slots decide how many selections there are. Each slot takes the next
 * unused clip of its section; the clips that are left become the storage candidates.
 */
import type { StoredFlow } from '../../common/films/flow.ts';
import type { BoardRow } from '../../common/films/review.ts';
import type { SongContract } from '../../common/films/song-contract.ts';
import type { Song } from '../../common/films/songs.ts';
import type { Fields } from '../../service/requests/fields.ts';
import { contractFromAnalysis } from '../../service/songs/contracts.ts';
import { withDuration, withSongAt } from '../../ui/film/model/song-list.ts';
import { defaultStory } from '../../ui/film/model/story-layout.ts';

/** Songs that nobody plays: only their beats count. */
const SONGS: Record<string, { bpm: number; seconds: number }> = {
  '/first.mp3': { bpm: 120, seconds: 40 },
  '/fast.mp3': { bpm: 150, seconds: 33 },
  '/slow.mp3': { bpm: 64, seconds: 47 },
};
export const SONG_PATHS = Object.keys(SONGS);

/** What the service hears in one of them. */
export const heardIn = (path: string) => {
  // A path that is not in the table has no length, and so no beats.
  const { bpm, seconds } = SONGS[path] ?? { bpm: 120, seconds: 0 };
  // 120 beats a minute over 40 seconds give 80 beats, at 0.2, 0.7, 1.2 and so on to 39.7. A last
  // beat that is not whole is dropped: 150 over 33 seconds give 82, not 82.5.
  const beats = Array.from(
    { length: Math.floor((seconds * bpm) / 60) },
    (_, beat) => 0.2 + (beat * 60) / bpm,
  );
  return { bpm, beats, downbeats: beats.filter((_, beat) => beat % 4 === 0), segments: [] };
};

export const withSong = (songs: Song[], index: number, path: string): Song[] =>
  withDuration(withSongAt(songs, index, path), path, SONGS[path]?.seconds ?? 0);

/** The service's own cut map. */
export const cutsFor = (asked: Fields) => contractFromAnalysis(asked) as unknown as SongContract;

/**
 * Long enough for the pieces taken below: a selection ends at 8.5, and the last candidate at 6.8 +
 * 2 = 8.8.
 */
export const CLIP_SECONDS = 9;
const CLIPS_EACH = 14;

/** A film that is to get its first round, with more footage than it needs. */
export const proposedFilm = (): StoredFlow => {
  const [path = ''] = SONG_PATHS;
  const songs = withSong([], 0, path);
  const duration = songs[0]?.duration ?? 0;
  const sections = defaultStory(duration);
  const song_contract = cutsFor({ ...heardIn(path), duration, sections });
  const files = sections.flatMap(({ id }) =>
    Array.from({ length: CLIPS_EACH }, (_, clip) => {
      const name = `${id}${clip}.mp4`;
      return { path: `/day/${name}`, name, cloudName: name, duration: CLIP_SECONDS, tag: id };
    }),
  );
  // One queue for each section. The selections shift clips off it, so the candidates must be read
  // from it afterwards; `files` stays whole, as `filter` makes new arrays.
  const unused = new Map(sections.map(({ id }) => [id, files.filter(({ tag }) => tag === id)]));
  const selections = song_contract.slots.map(({ section = '' }, index): BoardRow => {
    // A slot whose section is unknown or has run out of clips gets an empty file name, not an
    // error.
    const file = unused.get(section)?.shift()?.name ?? '';
    // Holds the same start as the row, with three decimals, so the two have to change together.
    const key = `${file}@6.500`;
    return { section_rank: index + 1, key, file, section_id: section, start: 6.5, end: 8.5 };
  });
  return {
    ...{ projectId: 'proj_1', cloudJobId: 'job_1', stepIndex: 4, stepOrderVersion: 1 },
    ...{ songs, sections, files, songAnalyses: { [path]: heardIn(path) } },
    review: {
      selections,
      song_contract,
      tovix_edit: { order: selections.map(({ section_rank }) => Number(section_rank)) },
      sources: files.map(({ name, tag }) => ({ file: name, section_id: tag })),
      storage_candidates: [...unused.values()]
        .flat()
        .flatMap(({ name, tag }) =>
          [0, 3, 6.8].map((start) => ({ file: name, section_id: tag, start, end: start + 2 })),
        ),
    },
  };
};
