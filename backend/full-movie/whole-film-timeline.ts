/*
 * Serves the request that puts the chapters of a film on one timeline and opens it in Final Cut,
 * Resolve or Premiere. Each chapter is first prepared according to its kind, then all are laid out
 * together as slices of picture and sound. The sounds are copied beside the timeline before its
 * text is written, and the delivered file goes to the chosen editor. A failure on the way becomes
 * a reply with `ok: false`, not a rejection.
 */
import { join } from 'node:path';
import type { FullMovieEditorRequest, TimelineChapter } from '../../common/bridge/full-movie.ts';
import type { EditorOpenResult } from '../../common/bridge/timelines.ts';
import { TIMELINE_KIND } from '../../common/films/chapter-kinds.ts';
import { FILM_FPS } from '../../common/films/frame-rate.ts';
import { createWorkProgress } from '../../common/progress/work-progress.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { availableDelivery, deliveryBase } from '../deliveries/free-names.ts';
import { buildEditorTimeline, endingFor } from '../timelines/editor-timeline.ts';
import {
  findPremiereApp,
  openInFinalCut,
  openOrReveal,
} from '../timelines/editors/editor-applications.ts';
import { runResolveImport } from '../timelines/editors/resolve-import.ts';
import { fullMovieSlices } from '../timelines/full-movie/full-movie-timeline.ts';
import { convertAudioForEditor } from '../timelines/sources/editor-audio.ts';
import { prepareJoinSilenceClips } from '../timelines/sources/join-silence-export.ts';
import { requireOriginals } from '../timelines/sources/require-originals.ts';
import { copySongsBeside, type SoundRange } from '../timelines/sources/songs-beside.ts';
import { deliverTimeline, nameInResolve } from '../timelines/timeline-file.ts';
import { failureText } from '../tools/failure-text.ts';
import { createSlots } from '../tools/slots.ts';
import { type LevelWork, recordsIn } from './ceremony-levels.ts';
import { ceremonyChapter } from './ceremony-timeline.ts';
import { liveChapterForEditor } from './live-export.ts';
import { buildTimeline } from './timeline-work.ts';

/** All finished chapters on one editor timeline of their original files. */

const forEditor = async (
  chapter: TimelineChapter,
  blackFolder: string,
): Promise<TimelineChapter> => {
  if (chapter.kind === TIMELINE_KIND.live) {
    // The cameras would be heard in place of a recorder that is away.
    await requireOriginals(chapter.sync.flatMap(({ recorder }) => recorder ?? []));
    return liveChapterForEditor(chapter);
  }
  // Passed on as the same object: `placeOf` finds a ceremony in `chapters` by identity, and a copy
  // would get the place -1. Its own timeline is built later, in `buildLive`.
  if (chapter.kind === TIMELINE_KIND.multicam) return chapter;
  const { clips, songEnding } = chapter;
  return { ...chapter, clips: await prepareJoinSilenceClips(clips, songEnding, blackFolder) };
};

type CeremonyChapter = Extract<TimelineChapter, { kind: typeof TIMELINE_KIND.multicam }>;

/** Two exports of one film would find the same names free. */
const oneByOne = createSlots(1);

const isCeremony = (chapter: TimelineChapter): chapter is CeremonyChapter =>
  chapter.kind === TIMELINE_KIND.multicam;

/**
 * A length that is missing or no number counts as 0, so durations of 2, '3' and undefined give 5.
 * An `edl` that is no list gives 0.
 */
const secondsOf = ({ edl }: CeremonyChapter): number =>
  Array.isArray(edl) ? edl.reduce((sum, segment) => sum + (Number(segment?.dur) || 0), 0) : 0;

/** Of the work; the rest copies the sounds. */
const LISTENING = 0.9;

const openWholeFilm = async (
  app: Application,
  { editor, chapters, suggestedName }: FullMovieEditorRequest,
  { signal, onProgress }: Required<Omit<LevelWork, 'records'>>,
): Promise<EditorOpenResult> => {
  const { userData } = app.folders;
  // The place in the list is the key, since two chapters may have the same name.
  const placeOf = (chapter: CeremonyChapter) => String(chapters.indexOf(chapter));
  const ceremonies = chapters.filter(isCeremony).map((one) => [placeOf(one), secondsOf(one)]);
  // Each ceremony counts by its seconds. When half of the listening is done, `onProgress` gets
  // 0.45.
  const heard = createWorkProgress(Object.fromEntries(ceremonies), ({ fraction }) =>
    onProgress(LISTENING * fraction),
  );
  const exports = join(userData, 'exports');
  // The chapters are prepared side by side but keep their order; the first that fails ends the
  // whole export.
  const prepared = await Promise.all(
    chapters.map((chapter) => forEditor(chapter, join(userData, 'join-black'))),
  );
  const film = await fullMovieSlices<CeremonyChapter>(prepared, {
    buildLive: (chapter) =>
      ceremonyChapter(chapter, {
        ...{ signal, records: recordsIn(userData) },
        onProgress: (share) => heard(placeOf(chapter), share),
      }),
  });
  if (film.video.length === 0) throw new Error('Finish at least one chapter first');
  // Checked before the sounds are copied, so a missing original is reported before that work
  // begins.
  await requireOriginals([...film.video, ...film.audio].map(({ file }) => file));

  const [first, ...others] = chapters;
  const title = await deliveryBase({
    projectName: suggestedName,
    paths: film.video.map(({ file }) => file),
    label: others.length === 0 ? first?.name : 'Full movie',
  });
  // The slot is held from the choice of the music folder's name until the timeline is delivered
  // under the title that goes with it.
  const file = await oneByOne(async () => {
    const music = availableDelivery(exports, `${title} - Music`, 'media');
    const convert = (source: string, target: string, range: SoundRange) =>
      convertAudioForEditor(source, target, { ...range, signal });
    const text = await buildEditorTimeline(editor, {
      videoSlices: film.video,
      audioLanes: await copySongsBeside(film.audio, music, { convert }),
      fps: FILM_FPS,
      name: others.length === 0 ? title : undefined,
    });
    // The last look at the signal: an export cancelled while its sounds were copied delivers no
    // timeline.
    signal.throwIfAborted();
    return deliverTimeline(exports, title, endingFor(editor), text);
  });

  if (editor === 'fcp') return openInFinalCut(app, file);
  if (editor === 'resolve')
    return runResolveImport(app, {
      ...{ xmlPath: file, timelineName: nameInResolve(file), clipColors: film.resolveColors },
    });
  // Without Premiere the reply is still `ok`, as the timeline has been written; `manual` says that
  // it was not opened.
  return (await openOrReveal(app, file, findPremiereApp))
    ? { ok: true, opened: true, file }
    : { ok: true, opened: false, manual: true, file, reason: 'premiere-not-found' };
};

export const wholeFilmTimelineChannels: Feature = (app) => ({
  'full-movie-open-in-editor': async ({ page }, request) => {
    try {
      return await buildTimeline(page, request, (work) => openWholeFilm(app, request, work));
    } catch (error) {
      return { ok: false, error: failureText(error, 'The timeline could not be written.') };
    }
  },
});
