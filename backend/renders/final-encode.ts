/*
 * Builds the last FFmpeg run of a film: picture sections joined, music and live sound mixed
 * beneath, an optional ending in black and an optional documentary in front. Small helpers write
 * the filter chains as text, and encodeFilm numbers the inputs, joins the chains and starts the
 * run. The chains refer to inputs by number, so the order is fixed: joined picture, song, live
 * pieces, documentary.
 */
import type { BuiltDocumentary } from '../../common/films/documentary.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { prepareDocumentaryJoin } from '../documentary/documentary-join-plan.ts';
import { fadeUnderBlack, IN_STEREO, LIMITER } from '../tools/sound-filters.ts';
import { withJoinedFilms } from './joining.ts';
import { type LivePiece, liveInput, placeLiveSound } from './live-sound.ts';
import { runOnOriginals } from './run-on-originals.ts';
import type { PlannedEnding } from './song-end-policy.ts';

export interface FilmParts {
  /** The picture. */
  sections: string[];
  /** Seconds that the sections fill. */
  cutsEnd: number;
  songPath: string;
  live: LivePiece[];
  /**
   * Null ends both picture and music at cutsEnd.
   */
  ending: PlannedEnding | null;
  /** Goes before all that. */
  documentary: BuiltDocumentary | null;
}

/** Seconds of the film behind its documentary. */
const highlightLength = ({ ending, cutsEnd }: FilmParts): number => ending?.outputEnd ?? cutsEnd;

/** Seconds of the whole film. */
export const filmLength = (film: FilmParts): number =>
  (film.documentary?.duration ?? 0) + highlightLength(film);

const pictureChain = ({ ending, cutsEnd }: FilmParts): string => {
  // Cuts that end at 60 with an ending at 63.5 give 3.5 seconds of black. Without an ending this
  // is below zero, and nothing is added.
  const black = (ending?.outputEnd ?? 0) - cutsEnd;
  const end = `,tpad=stop_mode=add:stop_duration=${black.toFixed(3)}:color=black`;
  return `[0:v]setpts=PTS-STARTPTS${ending?.blackFilter ?? ''}${black > 0 ? end : ''}[picture]`;
};

const soundChains = (film: FilmParts, songEnd: number): string[] => {
  const { live, cutsEnd } = film;
  // The song is padded with endless silence by apad, so this cut is what ends the sound.
  const end = `atrim=0:${highlightLength(film).toFixed(3)}[sound]`;
  const music = `atrim=0:${songEnd.toFixed(3)},asetpts=PTS-STARTPTS,${IN_STEREO}`;
  const song = `[1:a:0]${music}${fadeUnderBlack(cutsEnd, songEnd)},apad`;
  if (live.length === 0) return [`${song},${end}`];
  const labels = live.map((_, index) => `[live${index}]`);
  // Inputs 0 and 1 are the picture and the song, so the first live piece is input 2.
  const pieces = live.map(
    (piece, index) => `[${index + 2}:a:0]${placeLiveSound(piece)}${labels[index]}`,
  );
  // One more input than live pieces, for the song. With normalize=0 amix does not turn its inputs
  // down as their number grows.
  const mix = `amix=inputs=${live.length + 1}:duration=longest:normalize=0,${LIMITER}`;
  return [`${song}[song]`, ...pieces, `[song]${labels.join('')}${mix},${end}`];
};

/**
 * Lays the music under the joined picture and encodes both as one film. The picture is never only
 * copied: a page's decoder may show black where one copied cut meets the next.
 */
export const encodeFilm = async (
  film: FilmParts,
  target: string,
  onProgress: (fraction: number) => void,
): Promise<void> => {
  const { sections, songPath, live, ending, cutsEnd, documentary } = film;
  const seconds = filmLength(film);
  const songEnd = ending?.audioEnd ?? cutsEnd;
  const sounds = [
    { options: ['-ss', '0', '-t', String(songEnd)], file: songPath },
    ...live.map(liveInput),
  ];
  const highlights = { video: 'picture', audio: 'sound', duration: highlightLength(film) };
  // With two live pieces the sounds are inputs 1 to 3, so the documentary's own begin at 4.
  const place = { fps: FILM_FPS, firstInput: 1 + sounds.length };
  const opening = documentary && (await prepareDocumentaryJoin(documentary, highlights, place));
  const graph = [
    ...[pictureChain(film), ...soundChains(film, songEnd)],
    ...(opening?.filters ?? []),
  ].join(';');
  // The documentary's filters take [picture] and [sound] in and must end in [v] and [a].
  const [picture, sound] = opening ? ['[v]', '[a]'] : ['[picture]', '[sound]'];
  // With nothing to mix, pad or put in front, the streams are mapped without a graph. The song's
  // length is then held by its own -t, which is cutsEnd here.
  const isPlain = !ending && live.length === 0 && !opening;
  const streams = isPlain
    ? ['-map', '0:v', '-map', '1:a:0']
    : ['-filter_complex', graph, '-map', picture, '-map', sound, '-t', String(seconds)];
  // The joined input exists as an argument of this callback alone, so the encode has to run inside
  // it.
  await withJoinedFilms(sections, target, (joined) =>
    runOnOriginals({
      inputs: [joined, ...sounds, ...(opening?.inputs ?? [])],
      output: [
        ...[...streams, '-c:v', 'libx264', '-preset', 'veryfast', '-crf', '18'],
        ...['-pix_fmt', 'yuv420p', '-c:a', 'aac', ...(opening ? ['-b:a', '192k'] : [])],
        ...['-shortest', '-movflags', '+faststart', target],
      ],
      seconds,
      onProgress,
    }),
  );
};
