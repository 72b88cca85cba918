/*
 * Turns the song settings of a job into one timeline of music for the film. Each enabled song that
 * was uploaded is listened to by itself, with its beats, turns and strength counted from the start
 * of its trimmed part. The songs are then laid after each other or where the settings put them,
 * and only then are those times moved to film time. The result answers later questions about
 * strength by finding the song that sounds at that moment.
 */
import { type Job, uploadKey } from '../../jobs/job.ts';
import { type Fields, finite } from '../../requests/fields.ts';
import { refuse } from '../../requests/refusal.ts';
import { listen } from '../../songs/listening.ts';
import { findRhythm, type Rhythm } from '../../songs/rhythm.ts';
import { hearStrength, type Strength } from '../../songs/strength.ts';
import { findSegments } from '../../songs/structure.ts';
import type { Files } from '../../storage/files.ts';

/** A song as the film plays it; all times in seconds. */
export type PlacedSong = {
  type: 'song' | 'song2';
  file: string;
  /** What is played of the file. */
  from: number;
  to: number;
  /** Where in the film it begins. */
  at: number;
  fadeIn: number;
  fadeOut: number;
};

export type Soundtrack = {
  songs: PlacedSong[];
  duration: number;
  rhythm: Rhythm;
  /** Where the music turns. */
  turns: number[];
  /** Where a song gives way to the next. */
  joins: number[];
  strength: Strength;
};

/** Where the settings of a job tell of each song. */
const MEMBERS = [
  {
    type: 'song',
    file: 'songFilename',
    enabled: 'song1Enabled',
    from: 'songTrimStart',
    to: 'songTrimEnd',
    at: 'song1StartTime',
    fadeIn: 'song1FadeIn',
    fadeOut: 'song1FadeOut',
  },
  {
    type: 'song2',
    file: 'song2Filename',
    enabled: 'song2Enabled',
    from: 'song2TrimStart',
    to: 'song2TrimEnd',
    at: 'song2StartTime',
    fadeIn: 'song2FadeIn',
    fadeOut: 'song2FadeOut',
  },
] as const;

const SHORTEST_SONG = 0.5;
const LONGEST_FILM = 20 * 60;
/** Music without a beat, such as a choir's, is cut at this pace. */
const USUAL_BPM = 120;

type HeardSong = PlacedSong & { rhythm: Rhythm; turns: number[]; strength: Strength };

/**
 * Gives undefined for a song that is switched off or not among the uploads, so the film can go on
 * with the other one. A song that is there but cannot be used refuses the whole job instead.
 */
const hearSong = async (
  job: Job,
  files: Files,
  members: (typeof MEMBERS)[number],
  signal: AbortSignal,
): Promise<HeardSong | undefined> => {
  const { settings, uploads } = job;
  if (settings[members.enabled] === false) return undefined;
  const file = settings[members.file];
  const place = uploads.findIndex(({ filename }) => filename === file);
  if (place < 0) return undefined;
  const path = files.path(uploadKey(job.id, place));
  const sound = await listen(path, signal).catch(() => {
    // A cancelled job must end as cancelled, not as a refusal that blames the song file.
    signal.throwIfAborted();
    return refuse(422, `${file} could not be read. Check whether it still plays.`);
  });
  // Missing, unreadable and negative settings all count as 0.
  const number = (name: keyof typeof settings) => Math.max(0, finite(settings[name]) ?? 0);
  const from = number(members.from);
  const end = number(members.to);
  // An end at or before the start means the song plays to the end of its file: from 10 with an end
  // of 0 plays from 10 onwards. A later end is held to the real length of the sound.
  const to = end > from ? Math.min(end, sound.duration) : sound.duration;
  if (to - from < SHORTEST_SONG) refuse(422, `Too little of ${file} is used for a film.`);

  const rhythm = findRhythm(sound) ?? { bpm: USUAL_BPM, beats: [], downbeats: [] };
  // Keeps the times inside the trimmed part and counts them from its start: with from at 10, a
  // beat at 12.5 becomes 2.5.
  const heard = (times: number[]) =>
    times.filter((time) => time >= from && time < to).map((time) => time - from);
  return {
    ...{ type: members.type, file: String(file), from, to, at: number(members.at) },
    fadeIn: Math.min(number(members.fadeIn), to - from),
    fadeOut: Math.min(number(members.fadeOut), to - from),
    rhythm: {
      bpm: rhythm.bpm,
      beats: heard(rhythm.beats),
      downbeats: heard(rhythm.downbeats),
    },
    turns: heard(findSegments(sound, rhythm.downbeats).map(({ start }) => start)),
    strength: await hearStrength(path, from, signal),
  };
};

export const endOf = ({ at, from, to }: PlacedSong): number => at + to - from;

/** The second song follows the first, unless the user laid them or one has a time of its own. */
const follow = (
  first: HeardSong,
  second: HeardSong,
  { songsPlaced, ...told }: Fields,
): HeardSong[] => {
  if (songsPlaced || first.at > 0 || second.at > 0)
    return [first, second].sort((one, other) => one.at - other.at);
  const crossfade = Math.max(0, finite(told.crossfadeDuration) ?? 0);
  // The overlap can't be longer than either song. Songs of 6 and 4 seconds with a crossfade of 2
  // put the second at 4, and both fades last at least those 2 seconds.
  const overlap = Math.min(crossfade, first.to - first.from, second.to - second.from);
  return [
    { ...first, fadeOut: Math.max(first.fadeOut, overlap) },
    { ...second, at: endOf(first) - overlap, fadeIn: Math.max(second.fadeIn, overlap) },
  ];
};

/** Hears the film's one or two songs, and lays them on its time. */
export const readSoundtrack = async (
  job: Job,
  files: Files,
  signal: AbortSignal,
): Promise<Soundtrack> => {
  const heard = await Promise.all(MEMBERS.map((members) => hearSong(job, files, members, signal)));
  // When the first song is off, the second one moves up and takes the role of first, including its
  // tempo for the film.
  const [first, second] = heard.filter((song) => song !== undefined);
  if (!first) return refuse(422, 'This film has no song. Choose one and generate again.');
  const songs = second ? follow(first, second, job.settings) : [first];

  // The latest end counts, since a song that starts earlier may outlast the other when the user
  // laid them.
  const duration = Math.max(...songs.map(endOf));
  if (duration > LONGEST_FILM) refuse(422, 'The music of a film may last 20 minutes at most.');

  const inFilm = (timesOf: (song: HeardSong) => number[]) =>
    songs.flatMap((song, place) => {
      // While two songs sound, the cuts follow the later one.
      const next = songs[place + 1]?.at ?? Number.POSITIVE_INFINITY;
      // The move to film time must come before the comparison, because next is a film time. If the
      // next song begins at 4, a beat of the earlier one at 4.5 is dropped.
      return timesOf(song)
        .map((time) => time + song.at)
        .filter((time) => time < next);
    });
  return {
    songs,
    duration,
    rhythm: {
      bpm: first.rhythm.bpm,
      beats: inFilm(({ rhythm }) => rhythm.beats),
      downbeats: inFilm(({ rhythm }) => rhythm.downbeats),
    },
    turns: inFilm(({ turns }) => turns),
    joins: songs.slice(1).map(({ at }) => at),
    // Takes film times and asks the last song that has begun by start, in that song's own time.
    // Before any music begins it falls back to first, and the negative times become 0.
    strength: (start, end) => {
      const song = songs.findLast(({ at }) => at <= start) ?? first;
      return song.strength(Math.max(0, start - song.at), Math.max(0, end - song.at));
    },
  };
};
