/*
 * Turns a ceremony's cut into editor timelines that point to the original files, either as files
 * of its own or as a chapter of a whole film. Both ways go through openCut, which reads the cut,
 * finds its files, slices pictures and sound, and sets the lanes to the film's loudness. The
 * chapter is handed on as data, while the ceremony's own timeline then gets its rounds set apart
 * and is written for Premiere and for Final Cut. Failures on either way come back as an answer
 * with ok false, not as a rejection.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Failure } from '../../common/bridge/failure.ts';
import type {
  CeremonyCutRequest,
  CeremonyTimeline,
  CeremonyTimelineRequest,
} from '../../common/bridge/full-movie.ts';
import type { ReviewRange } from '../../common/films/multicam-cut.ts';
import type { AudioLane } from '../../common/films/timeline-slices.ts';
import type { Feature } from '../channels.ts';
import { availableDelivery, deliveryBase } from '../deliveries/free-names.ts';
import { publishFile } from '../files/publish.ts';
import { buildEditorTimeline } from '../timelines/editor-timeline.ts';
import { roleOf } from '../timelines/fcpxml/sounds.ts';
import type { LiveTimeline } from '../timelines/full-movie/full-movie-timeline.ts';
import { envelopeBetween, mergeGainEnvelopes } from '../timelines/slices/gain-envelope.ts';
import { convertAudioForEditor } from '../timelines/sources/editor-audio.ts';
import { copySongsBeside } from '../timelines/sources/songs-beside.ts';
import { failureText } from '../tools/failure-text.ts';
import { ceremonyLiftForEditors, type LevelWork, recordsIn } from './ceremony-levels.ts';
import { type CeremonySlices, ceremonySlices } from './ceremony-slices.ts';
import { type CeremonySound, soundLayers } from './ceremony-sound.ts';
import { findCutFiles } from './cut-files.ts';
import { readCut } from './read-cut.ts';
import { withRoundsApart } from './rounds-apart.ts';
import { buildTimeline, cancelTimeline } from './timeline-work.ts';

/**
 * Taken only where the cut gives no frame rate.
 */
const USUAL_FPS = 50;
const MARKER = 'Tovix found possible issue - review';
const REASON = 'No clean camera angle was found';

/**
 * The ranges are of unknown shape, so anything but a list gives no reviews.
 */
const reviewsOf = (ranges: unknown): ReviewRange[] =>
  (Array.isArray(ranges) ? ranges : []).flatMap((range) => {
    // What is not a number becomes 0, and so does what is negative: -1 to 2 becomes 0 to 2. A
    // range without an end takes its start for it and is dropped below, as is an empty or reversed
    // one.
    const start = Math.max(0, Number(range?.start) || 0);
    const end = Math.max(0, Number(range?.end ?? start) || 0);
    return end > start ? [{ start, end, reason: String(range.reason || REASON) }] : [];
  });

/** The lanes as loud as the film makes them, which brings near and far speakers to one loudness. */
const asLoudAsInFilm = async (
  { audioLanes, total }: CeremonySlices,
  heard: CeremonySound,
  work: LevelWork,
): Promise<AudioLane[]> => {
  // The lift is worked out once over the whole film, then cut to each lane's own stretch. It is
  // laid over the lane's envelope and does not replace it, so fades that are already there remain.
  const lift = await ceremonyLiftForEditors(soundLayers(heard, total), total, work);
  return audioLanes.map((lane) => ({
    ...lane,
    gainEnvelope: mergeGainEnvelopes(
      lane.gainEnvelope,
      envelopeBetween(lift, lane.tlStart, lane.tlEnd),
    ),
  }));
};

/** A ceremony's cut on the original files; rejects when it cannot be read. */
const openCut = async (request: CeremonyCutRequest, work: LevelWork) => {
  // The cut and its files are checked before the sound is measured, so a bad cut or a missing
  // drive is told before the long work begins.
  const cut = readCut(request);
  const { edl: segments, sync } = cut;
  const { fps = USUAL_FPS } = sync;
  const { fileOf } = findCutFiles(cut, request);
  const reviews = reviewsOf(sync.reviewRanges);
  const sound = { segments, sync, fileOf };
  const slices = ceremonySlices(sound, reviews, fps);
  const { videoSlices } = slices;
  // Has to come before any space is put between rounds, since the lift goes by the film's times.
  const audioLanes = await asLoudAsInFilm(slices, sound, work);
  const film = { videoSlices, audioLanes, reviews };
  return { film, segments, fps, isParty: sync.kind === 'party' };
};

/** The ceremony as a chapter of a whole film. */
export const ceremonyChapter = async (
  request: CeremonyCutRequest,
  work: LevelWork,
): Promise<LiveTimeline> => {
  // Rounds are not set apart here, so a party follows on as it does in the film.
  try {
    const { film } = await openCut(request, work);
    const { videoSlices, audioLanes } = film;
    // In a whole film tracks go by chapters, not by what is heard on them.
    const lanes = audioLanes.map(({ trackRole, ...lane }) => ({
      ...lane,
      audioRole: roleOf({ trackRole }),
    }));
    return { ok: true, videoSlices, audioLanes: lanes };
  } catch (error) {
    return { ok: false, error: failureText(error, 'The timeline could not be written.') };
  }
};

/** Writes a ceremony's cut as timelines of the original files, for all editors. */
export const buildZazeTimeline = async (
  request: CeremonyTimelineRequest,
  userData: string,
  work: Omit<LevelWork, 'records'>,
): Promise<CeremonyTimeline | Failure> => {
  try {
    const { localFiles, outputDir, title, label } = request;
    const { film, segments, fps, isParty } = await openCut(request, {
      ...work,
      records: recordsIn(userData),
    });
    // From here on times are those of the timeline, no longer of the film: a round that starts at
    // 2 may now start at 3. Pictures, lanes and reviews move together, so they still meet.
    const { videoSlices, audioLanes, reviews } = withRoundsApart(film, segments);

    const folder = outputDir || join(userData, 'projects/ceremony');
    const base = await deliveryBase({
      ...{ projectName: title, paths: localFiles },
      label: label || (isParty ? 'Party' : 'Ceremony'),
    });
    // The free name is looked for at each write and for each extension by itself. The text goes to
    // the path that publishFile hands over, not straight to the final one.
    const write = async (extension: string, text: string): Promise<string> => {
      await mkdir(folder, { recursive: true });
      const path = availableDelivery(folder, base, extension);
      await publishFile(path, (work) => writeFile(work, text));
      return path;
    };
    const markers = reviews.map((range) => ({ ...range, name: MARKER }));
    // The converted lanes go only into the written timelines; the answer below returns the lanes
    // as they were before.
    const timeline = {
      ...{ videoSlices, fps, markers },
      // Hours of sound stay where they are, unless they are too soft for an editor.
      audioLanes: await copySongsBeside(
        audioLanes,
        availableDelivery(folder, `${base} - Audio`, 'media'),
        { fps, convert: convertAudioForEditor, takes: () => false },
      ),
      name: label || (isParty ? 'Party Multicam' : 'Ceremony'),
    };
    const xmlPath = await write('xml', await buildEditorTimeline('premiere', timeline));
    // A failure here, in building or in writing, gives null and keeps the Premiere file, whereas a
    // failure of that one fails the whole call.
    const fcpXmlPath = await buildEditorTimeline('fcp', timeline)
      .then((text) => write('fcpxml', text))
      .catch(() => null);
    // An index of 0 is kept as well, since flatMap drops only the empty lists.
    return {
      ...{ ok: true, xmlPath, fcpXmlPath, videoSlices, audioLanes, fps },
      reviewedIndexes: videoSlices.flatMap(({ reviewed }, index) => (reviewed ? index : [])),
      reviewMarkers: reviews.map(({ start, reason }) => ({
        sec: start,
        name: MARKER,
        note: reason,
      })),
    };
  } catch (error) {
    return { ok: false, error: failureText(error, 'The timeline could not be written.') };
  }
};

/**
 * Building and cancelling both go by the page, so a page names its own work by key.
 */
export const ceremonyTimelineBuildChannels: Feature = ({ folders }) => ({
  'zaze-build-xml': ({ page }, request) =>
    buildTimeline(page, request, (work) => buildZazeTimeline(request, folders.userData, work)),
  'full-movie-timeline-cancel': ({ page }, key) => cancelTimeline(page, key),
});
