/*
 * Turns a job's uploads into a ceremony film and the two documents that describe its cut. The wish
 * is read from the settings, the files are laid on the clock of the main sound, the cut is
 * planned, and only then are its sound pieces worked out and everything rendered. Two time scales
 * meet here: offsets count from the beginning of the main sound, while sound pieces and review
 * ranges count from the beginning of the film, which is t0 on that clock.
 */
import type { SoundPiece } from '../../../backend/tools/sound-track.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import {
  type MulticamCutList,
  type MulticamSegment,
  type MulticamSyncMap,
  type ReviewRange,
  ROOM_TONE_GAIN,
} from '../../../common/films/multicam-cut.ts';
import { ENVELOPE_RATE } from '../../../common/sound/envelope.ts';
import { heardFirst } from '../../../common/sound/heard-first.ts';
import { resultKey, uploadKey } from '../../jobs/job.ts';
import type { MakeJob } from '../../jobs/jobs.ts';
import { finite, recordOf } from '../../requests/fields.ts';
import { refuse } from '../../requests/refusal.ts';
import type { Files } from '../../storage/files.ts';
import type { FilmKind } from '../film-kind.ts';
import { type CeremonyWish, type PlacedCameras, placeCameras, readWish } from './place-cameras.ts';
import { type CeremonyCut, planCut } from './plan-cut.ts';
import { renderCut } from './render-cut.ts';

/** Recordings where they lie under the cut, each where none of those before it ran. */
const piecesOf = (
  recordings: string[],
  { map }: PlacedCameras,
  { t0, segments }: CeremonyCut,
  pathOf: (file: string) => string,
): SoundPiece[] => {
  const seconds = segments.reduce((sum, { dur }) => sum + dur, 0);
  // A recording without an offset was not matched, or not listened to, and is passed over in
  // silence.
  const running = recordings.flatMap((file) => {
    const offset = map.offsets[file];
    if (offset === undefined) return [];
    // Seconds of the file in one second of the clock. With a drift of 0.001, a file of 1000
    // seconds fills 1001 on the clock.
    const speed = 1 / (1 + (map.drift[file] ?? 0));
    // Negative for a recording that ran before the film begins.
    const start = offset - t0;
    return { file, speed, start, end: start + (map.durations[file] ?? 0) / speed };
  });
  return heardFirst({ start: 0, end: seconds }, running).map(({ source, start, end }) => {
    const { file, speed } = source;
    // A recorder that started 5 seconds before the film has its start at -5, so the piece at 0 is
    // taken from its fifth second.
    return { file: pathOf(file), start, end, srcIn: (start - source.start) * speed, speed };
  });
};

/**
 * The recorder all along, or the camera that stands in for it and another one while that stood still;
 * below it the tone of the room.
 */
const soundOf = (
  { recorder, cameraAudio, cameras, ambience }: CeremonyWish,
  placed: PlacedCameras,
  cut: CeremonyCut,
  pathOf: (file: string) => string,
): SoundPiece[][] => {
  // The set keeps its order and drops repeats: cameras chosen for their sound come first, and the
  // others fill in only where those did not run.
  const ofCameras = new Set([...cameraAudio, ...cameras.flatMap(({ files }) => files)]);
  // With a recorder no camera steps in, not even where the recorder did not run.
  const voices = piecesOf(recorder ? [recorder] : [...ofCameras], placed, cut, pathOf);
  const room = piecesOf(ambience, placed, cut, pathOf);
  return [voices, room.map((piece) => ({ ...piece, gain: ROOM_TONE_GAIN }))];
};

/** Footage without a place in time is missed in the film: its beginning tells why. */
const leftOut = (
  { cameras }: CeremonyWish,
  { map }: PlacedCameras,
  { segments }: CeremonyCut,
): ReviewRange[] => {
  // A camera is named once, however many of its files were rejected, and even if others of them
  // are in the film.
  const names = cameras.flatMap(({ name, files }) =>
    files.some((file) => map.syncRejected[file]) ? name : [],
  );
  if (names.length === 0) return [];
  const reason = `Footage of ${names.join(' and ')} is left out: its sound could not be matched`;
  return [{ start: 0, end: segments[0]?.dur ?? 0, reason, severity: 'warning' }];
};

/** Seconds. */
const MISSED = 10;

/**
 * Takes whole seconds that are not negative: 75 becomes 1:15 and 5 becomes 0:05. Minutes run on
 * past the hour, so 3700 is 61:40.
 */
const clockOf = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;

/** The film has pictures only while its sound ran: whoever misses some reads why. */
const missedPictures = (
  { isCeremony, recorder }: CeremonyWish,
  { cameras, loudness }: PlacedCameras,
  { segments }: CeremonyCut,
): ReviewRange[] => {
  // If no file of a main camera has a place, the minimum and maximum below are infinite in the
  // directions that give no warning.
  const mains = cameras.flatMap(({ isMain, files }) => (isMain ? files : []));
  // The clock begins with the main sound, so a main camera that starts at -12 filmed 12 seconds
  // that are not in the film.
  const before = Math.round(-Math.min(...mains.map(({ start }) => start)));
  const soundEnd = loudness.length / ENVELOPE_RATE;
  const after = Math.round(Math.max(...mains.map(({ end }) => end)) - soundEnd);
  const total = segments.reduce((sum, { dur }) => sum + dur, 0);
  const ranges: ReviewRange[] = [];
  const add = (start: number, end: number, reason: string) =>
    ranges.push({ start, end, reason, severity: 'warning' });
  if (before >= MISSED) {
    const reason = `The sound began ${clockOf(before)} after the main camera, and the film begins with it`;
    add(0, segments[0]?.dur ?? 0, reason);
  }
  // Of a ceremony's recorder the application itself says so.
  if (after >= MISSED && !(isCeremony && recorder)) {
    const reason = `The sound ended ${clockOf(after)} before the main camera, and the film ends with it`;
    // What is missing lies beyond the film, so the warning is put on the last shot, the nearest
    // one that can be looked at.
    add(total - (segments.at(-1)?.dur ?? 0), total, reason);
  }
  return ranges;
};

/** Cuts a ceremony from several cameras, on the sound of its recorder. */
const makeCeremony =
  (files: Files): MakeJob =>
  async (job, report, signal) => {
    const wish = readWish(job);
    // Uploads are stored by their position in the job, not by name. A name that did not arrive
    // would give the position -1, so only names that the wish has kept may come here.
    const pathOf = (file: string) =>
      files.path(
        uploadKey(
          job.id,
          job.uploads.findIndex(({ filename }) => filename === file),
        ),
      );
    // Listening moves the progress from 2 to 45 and rendering from 47 to 99.
    const listening = (share: number) => report(2 + share * 43, 'Listening to the cameras');
    const placed = await placeCameras(wish, pathOf, listening, signal);
    // One camera that fits is enough to go on; footage that was rejected is then told of in the
    // review ranges.
    if (placed.cameras.every((camera) => camera.files.length === 0))
      refuse(
        422,
        'No camera could be matched with the sound. Check that they filmed the same hour.',
      );

    report(46, 'Choosing the cameras');
    const cut = planCut({ ...placed, fps: FILM_FPS });
    const reviewRanges = [
      ...missedPictures(wish, placed, cut),
      ...leftOut(wish, placed, cut),
      ...cut.reviewRanges,
    ];
    const turns = recordOf(job.settings.rotTags);
    let position = cut.t0;
    const segments = cut.segments.map((segment): MulticamSegment => {
      // The position has to be read before the segment's own length is added. With t0 at 5 and
      // shots of 8 and 6 seconds, they lie at 5 and 13 on the clock. It is handed on only when
      // there is no recorder.
      const recIn = position;
      position += segment.dur;
      const straighten = finite(turns[segment.src]) ?? 0;
      return { ...segment, straighten, ...(!wish.recorder && { recIn }) };
    });
    const sound = soundOf(wish, placed, cut, pathOf);
    const rendering = (share: number) => report(47 + share * 52, 'Rendering');
    const film = { segments, sound, pathOf, fps: FILM_FPS };
    await renderCut(film, files.path(resultKey(job.id, 'resultUrl')), rendering, signal);

    // These come from the wish, so they also name files that were not matched; syncRejected tells
    // those apart.
    const namesOf = (isMain: boolean) =>
      wish.cameras.flatMap((camera) => (camera.isMain === isMain ? camera.files : []));
    // The angles are already on the segments, so straighten is left empty here.
    const sync: MulticamSyncMap = {
      ...{ fps: FILM_FPS, kind: wish.isParty ? 'party' : 'ceremony', t0: cut.t0, lipAdvanceMs: 0 },
      ...(wish.recorder && {
        ...{ recorder: wish.recorder, recDuration: placed.map.durations[wish.recorder] ?? 0 },
      }),
      cameraAudio: wish.recorder ? [] : wish.cameraAudio,
      ...(!wish.recorder && { cameraAudioStarts: placed.map.offsets }),
      ...{ ...placed.map, mains: namesOf(true), backups: namesOf(false) },
      ...{ ambience: wish.ambience, straighten: {}, reviewRanges },
    };
    const write = (name: 'edlUrl' | 'syncUrl', document: MulticamCutList | MulticamSyncMap) =>
      files.write(resultKey(job.id, name), JSON.stringify(document));
    await write('edlUrl', segments);
    await write('syncUrl', sync);
    // Each name returned here has to be one under which a result was written above.
    return { results: ['resultUrl', 'edlUrl', 'syncUrl'], reviewRanges };
  };

export const ceremony: FilmKind = { jobs: { mode: 'zaze', make: makeCeremony } };
