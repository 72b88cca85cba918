/*
 * Finds out which recordings a job asks for and when each of them ran. The settings become a wish
 * that names only files which arrived; these are then listened to one after another, and a common
 * clock is looked for among their sounds. The main sound goes first in that list, and clocks,
 * edges and the clock's beginning all depend on the positions in it, so its order must not change
 * on the way. Out come the times of each file, the loudness of the main sound and the cameras with
 * the files that found a place.
 */
import { findCommonClock, type Recording } from '../../../backend/tools/common-clock.ts';
import { probeMedia } from '../../../backend/tools/probe-media.ts';
import { soundEnvelope } from '../../../backend/tools/sound-envelope.ts';
import type { MulticamSyncMap } from '../../../common/films/multicam-cut.ts';
import { ENVELOPE_RATE } from '../../../common/sound/envelope.ts';
import type { Job } from '../../jobs/job.ts';
import { listOf, optionalText, recordOf } from '../../requests/fields.ts';
import { refuse } from '../../requests/refusal.ts';
import type { PlacedCamera, PlacedFile } from './plan-cut.ts';

/** What a client asks for, by the names of its uploads. */
export type CeremonyWish = {
  /**
   * Once read, each camera here has at least one file.
   */
  cameras: { name: string; isMain: boolean; files: string[] }[];
  /** Null: a camera is heard in its place. */
  recorder: string | null;
  /**
   * Used as the main sound only when there is no recorder.
   */
  cameraAudio: string[];
  ambience: string[];
  isParty: boolean;
  /** A movie's own ceremony, not one of its other chapters. */
  isCeremony: boolean;
};

const texts = (value: unknown): string[] => listOf(value).filter((one) => typeof one === 'string');

export const readWish = ({ settings, uploads, skipped }: Job): CeremonyWish => {
  // An upload that the job has skipped counts as not there.
  const isHere = (name: string) =>
    uploads.some(({ filename }) => filename === name) && !skipped.includes(name);
  const cameras = listOf(settings.zazeCameras).map((value) => {
    const camera = recordOf(value);
    return {
      name: optionalText(camera, 'name') || 'a camera',
      isMain: camera.role === 'primary',
      files: texts(camera.files).filter(isHere),
    };
  });
  const recorder = typeof settings.zazeAudio === 'string' && settings.zazeAudio;
  const isParty = settings.zazeKind === 'party';
  // Without a chapter the film counts as the ceremony itself.
  const { id: chapter = 'ceremony' } = recordOf(settings.fullMovieChapter);
  const wish = {
    cameras: cameras.filter(({ files }) => files.length > 0),
    recorder: recorder && isHere(recorder) ? recorder : null,
    cameraAudio: texts(settings.zazeCameraAudio).filter(isHere),
    ambience: texts(settings.zazeAmbience).filter(isHere),
    isParty,
    isCeremony: !isParty && chapter === 'ceremony',
  };
  if (wish.cameras.length === 0) refuse(422, 'The cameras of this cut did not arrive.');
  // A recorder that did not arrive is no reason to refuse as long as a camera can be heard
  // instead.
  if (!wish.recorder && wish.cameraAudio.length === 0)
    refuse(422, 'The sound of this cut did not arrive.');
  return wish;
};

export type PlacedCameras = {
  /**
   * In the order of the wish. A camera whose files were all rejected stays, with an empty list.
   */
  cameras: PlacedCamera[];
  /** Of the main sound, from the clock's beginning on. */
  loudness: Float64Array;
  /**
   * Rejected files have a duration, but neither an offset nor a drift.
   */
  map: Required<Pick<MulticamSyncMap, 'offsets' | 'durations' | 'drift' | 'syncRejected'>>;
};

type Heard = Recording & { file: string };

const UNSURE = 0.35;

const lengthOf = async (path: string, signal: AbortSignal): Promise<number> => {
  const { format } = await probeMedia(path, ['-show_format'], { signal });
  // A missing or unreadable duration counts as 0, so such a file ends where it starts.
  return Number(format.duration) || 0;
};

/** Listens to the main sound first, then to every camera. */
const listen = async (
  names: { file: string; isRecorder: boolean }[],
  pathOf: (file: string) => string,
  report: (share: number) => void,
  signal: AbortSignal,
): Promise<Heard[]> => {
  const heard: Heard[] = [];
  for (const [index, { file, isRecorder }] of names.entries()) {
    const path = pathOf(file);
    const duration = await lengthOf(path, signal);
    // A camera without sound has no place; all others still do.
    const envelope = await soundEnvelope(path, { signal }).catch(() => new Float64Array());
    // The catch above also swallows the error of a cancelled job, which would otherwise go on as a
    // file without sound.
    signal.throwIfAborted();
    heard.push({ file, isRecorder, duration, envelope });
    report((index + 1) / names.length);
  }
  return heard;
};

/** Lays all files on the clock of the main sound. */
export const placeCameras = async (
  { cameras, recorder, cameraAudio }: CeremonyWish,
  pathOf: (file: string) => string,
  report: (share: number) => void,
  signal: AbortSignal,
): Promise<PlacedCameras> => {
  const main = recorder ? [recorder] : cameraAudio;
  // A camera's file that is also the main sound must not be listened to twice.
  const others = cameras.flatMap(({ files }) => files).filter((file) => !main.includes(file));
  const names = [
    ...main.map((file) => ({ file, isRecorder: true })),
    ...others.map((file) => ({ file, isRecorder: false })),
  ];
  // Listening takes the first 80 percent of the progress; the search for the clock has the rest.
  const heard = await listen(names, pathOf, (share) => report(0.8 * share), signal);
  // A single silent file among the main sound is enough to refuse, unlike one of the other
  // cameras.
  if (heard.some(({ isRecorder, envelope }) => isRecorder && envelope.length === 0))
    refuse(422, 'The sound of this cut could not be read. Choose another recording.');
  const { clocks, edges } = await findCommonClock(heard, signal);
  // The camera that is heard may have files from before the first one of its list.
  const beginning = Math.min(...clocks.slice(0, main.length).map((clock) => clock?.start ?? 0));
  report(1);

  const map: PlacedCameras['map'] = { offsets: {}, durations: {}, drift: {}, syncRejected: {} };
  const placed = new Map<string, PlacedFile>();
  for (const [index, { file, duration }] of heard.entries()) {
    map.durations[file] = duration;
    const clock = clocks[index];
    if (!clock) {
      map.syncRejected[file] = true;
      continue;
    }
    const { scale } = clock;
    // If the first file listed is at 0 and another one of the main sound at -30, the beginning is
    // -30 and they move to 30 and 0. Other cameras may still start below 0.
    const start = clock.start - beginning;
    map.offsets[file] = start;
    map.drift[file] = scale - 1;
    const scores = edges.flatMap(({ a, b, score = 1 }) =>
      a === index || b === index ? score : [],
    );
    // One good match is enough, so the best score counts. A file with no match at all is unsure
    // too, as the maximum of nothing is -Infinity; the first file is exempt.
    const isUnsure = index > 0 && Math.max(...scores) < UNSURE;
    placed.set(file, { file, start, end: start + scale * duration, scale, isUnsure });
  }
  // Reaches to the end of the last main file; gaps between files stay at 0, which reads as
  // silence.
  const loudness = new Float64Array(
    Math.ceil(ENVELOPE_RATE * Math.max(...main.map((file) => placed.get(file)?.end ?? 0))),
  );
  for (const { file, envelope, isRecorder } of heard) {
    const start = Math.round(ENVELOPE_RATE * (placed.get(file)?.start ?? 0));
    // Writing before the start or past the end of the array would throw, and rounding can make an
    // envelope slightly too long, hence the cut.
    if (isRecorder && placed.has(file) && start >= 0)
      loudness.set(envelope.subarray(0, loudness.length - start), start);
  }
  return {
    map,
    loudness,
    cameras: cameras.map(({ isMain, files }) => ({
      ...{ isMain, files: files.flatMap((file) => placed.get(file) ?? []) },
    })),
  };
};
