/*
 * Makes an upright film from a template, whose slots set the cuts and whose music is the sound.
 * The job first watches the clips and casts a moment for each slot, then finds the rotation and
 * crop of each shot, and last renders everything in one ffmpeg run. Shots carry their length as a
 * count of frames from framing to rendering, so that picture and music end together. Problems that
 * the user can solve, such as clips that are too short, end the job with a refusal in words.
 */
import { explicitRotationFilter, SIGNED } from '../../../backend/tools/filters.ts';
import { runFFmpeg } from '../../../backend/tools/run-ffmpeg.ts';
import { createSlots } from '../../../backend/tools/slots.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { Shot } from '../../cutting/casting.ts';
import { castDay } from '../../cutting/day.ts';
import { readFootage, watchFootage } from '../../footage/job-footage.ts';
import { type Job, resultKey, uploadKey } from '../../jobs/job.ts';
import type { MakeJob } from '../../jobs/jobs.ts';
import { finite, recordOf } from '../../requests/fields.ts';
import { refuse } from '../../requests/refusal.ts';
import { hearStrength } from '../../songs/strength.ts';
import type { Files } from '../../storage/files.ts';
import { publish } from '../../storage/records.ts';
import type { FilmKind } from '../film-kind.ts';
import { createFraming, type Framing } from './framing.ts';
import { readTemplate, type Template } from './template.ts';

/** Twice as large as what the small copies show of an upright part. */
const CANVAS = { width: 540, height: 960 };
const STALL_MS = 5 * 60_000;
const FADE_SECONDS = 0.5;
const FRAMED_AT_ONCE = 4;

const chooseShots = async (
  job: Job,
  files: Files,
  { music, slots }: Template,
  report: (share: number) => void,
  signal: AbortSignal,
): Promise<Shot[]> => {
  const sources = await watchFootage(job, readFootage(job, ['reel']), files, report, signal);
  if (sources.length === 0)
    refuse(422, 'The clips of this reel could not be read. Check whether they still play.');
  const shots = await castDay(slots, sources, await hearStrength(music, 0, signal));
  return shots ?? refuse(422, 'No clip is long enough for this template. Choose longer ones.');
};

type FramedShot = Framing & { path: string; start: number; frames: number };

/**
 * Slot edges are rounded, not slot lengths, so errors don't add up. At 25 frames a second, two
 * slots of 0.5 seconds have edges at 0, 13 and 25 and get 13 and 12 frames; rounding each length
 * would give 26.
 */
const frameOf = (time: number): number => Math.round(time * FILM_FPS);

/**
 * Builds the filters for one shot. Its input is place + 1 because input 0 is the music.
 */
const shotChain = ({ rotation, centre, frames }: FramedShot, place: number): string => {
  const { width, height } = CANVAS;
  // The largest part with the shape of the canvas: a 1920 by 1080 picture gives 607.5 by 1080. It
  // is centred on centre but held inside the picture, so a centre of 0.9 starts at 1312.5 instead
  // of 1424.25.
  const [across, down] = [`min(iw,ih*${width}/${height})`, `min(ih,iw*${height}/${width})`];
  // The turn must come before the crop, since centre was measured on the turned picture. The last
  // picture is repeated and then trimmed, so the shot has exactly its number of frames even when
  // the clip ends early. A plain join puts in the commas that ffmpeg expects between filters.
  return [
    `[${place + 1}:v:0]setpts=PTS-STARTPTS,fps=${FILM_FPS}`,
    `${explicitRotationFilter(rotation)}scale='trunc(iw*sar/2)*2':ih`,
    `crop='${across}':'${down}':'min(max(0,iw*${centre.toFixed(3)}-ow/2),iw-ow)'`,
    `scale=${width}:${height}:flags=lanczos:out_range=tv,setsar=1,format=yuv420p,${SIGNED}`,
    `tpad=stop_mode=clone:stop=${frames},trim=end_frame=${frames}[shot${place}]`,
  ].join();
};

const render = async (
  target: string,
  music: string,
  shots: FramedShot[],
  onProgress: (share: number) => void,
  signal: AbortSignal,
): Promise<void> => {
  // Counted from the frames, as this also sets the end of the music. Silence is added to music
  // that is shorter, and longer music is cut.
  const seconds = shots.reduce((sum, { frames }) => sum + frames, 0) / FILM_FPS;
  const fade = `afade=t=out:st=${seconds - FADE_SECONDS}:d=${FADE_SECONDS}`;
  const graph = [
    `[0:a:0]apad,atrim=end=${seconds},${fade}[music]`,
    ...shots.map(shotChain),
    `${shots.map((_, place) => `[shot${place}]`).join('')}concat=n=${shots.length}[reel]`,
  ];
  // Reads one second more than the shot needs, so the trim decides where it ends. Automatic
  // rotation is off because shotChain turns the picture itself; with both it would be turned
  // twice.
  const inputOf = ({ path, start, frames }: FramedShot) => ({
    file: path,
    options: [
      ...['-noautorotate', '-threads', '1', '-ss', start.toFixed(3)],
      ...['-t', (frames / FILM_FPS + 1).toFixed(2)],
    ],
  });
  await publish(target, async (work) => {
    await runFFmpeg({
      inputs: [{ file: music }, ...shots.map(inputOf)],
      output: [
        ...['-filter_complex', graph.join(';'), '-map', '[reel]', '-map', '[music]'],
        ...['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '21', '-c:a', 'aac'],
        ...['-movflags', '+faststart', '-f', 'mp4', work],
      ],
      ...{ seconds, onProgress, signal, stallMs: STALL_MS },
    });
  });
};

/** Makes an upright film after a template, of the best moments of the clips that were sent. */
const makeReel =
  (files: Files): MakeJob =>
  async (job, report, signal) => {
    // The template is read first, so an unknown one is refused before any footage is watched.
    const template = await readTemplate(job.settings.reelTemplateId);
    const watching = (share: number) => report(5 + share * 50, 'Watching the footage');
    const chosen = await chooseShots(job, files, template, watching, signal);
    const tags = recordOf(job.settings.rotTags);
    // One framing serves the whole reel, so the rotation found for a clip is remembered for its
    // other shots.
    const frame = createFraming(signal);
    const inTurn = createSlots(FRAMED_AT_ONCE);
    // Shots may finish in any order, so progress counts the finished ones: the second of ten
    // reports 58.
    let framed = 0;
    const shots = await Promise.all(
      chosen.map(({ slot, moment: { source, start, end } }) =>
        inTurn(async () => {
          // The storage key of a clip is made from its place among the uploads, not from its name.
          const place = job.uploads.findIndex(({ filename }) => filename === source.file);
          const path = files.path(uploadKey(job.id, place));
          const tag = finite(tags[source.file]) ?? 0;
          const framing = await frame({ path, from: start, to: end }, tag);
          report(55 + (++framed / chosen.length) * 15, 'Framing the shots');
          return { ...framing, path, start, frames: frameOf(slot.end) - frameOf(slot.start) };
        }),
      ),
    );
    const rendering = (share: number) => report(70 + share * 29, 'Rendering');
    const target = files.path(resultKey(job.id, 'resultUrl'));
    await render(target, template.music, shots, rendering, signal);
    return ['resultUrl'];
  };

export const reels: FilmKind = { jobs: { mode: 'reel', make: makeReel } };
