/*
 * Builds checks for stored projects out of small shapes and picks one by the project's type.
 * Shared parts such as cameras, results and run states are declared once and nested into chapters,
 * movies and whole projects. These constants are evaluated in order while the module loads, so a
 * part has to stand above whatever uses it. The two exported checks take unknown data: one for
 * projects with a file of their own, one for records of the highlights store.
 */
import { flowShape, footage, sections, sources, texts } from '../films/flow-shape.ts';
import type { MadeFilm, MadeSong } from '../films/made-film.ts';
import type { SourceFile } from '../media/source.ts';
import { either, flag, listOf, mapOf, number, recordOf, type Shape, text } from '../shape.ts';
import type {
  ChapterResult,
  CutInputs,
  FullMovieProject,
  FullMovieState,
  LivePart,
  MulticamCamera,
  MulticamPart,
  StoredRunState,
} from './full-movie-project.ts';
import type { ProjectRecord } from './highlights-project.ts';
import type { MediaPoolClip, MediaPoolProject, PoolSection } from './media-pool-project.ts';
import type { ProjectFile } from './project-file.ts';
import type { ReelPickerClip, ReelProject, ReelSnapshot } from './reel-project.ts';
import type { StoredChapter, StoredMovie } from './stored-movie.ts';

/** What the screens take a stored project for: one that is anything else is not given to them. */

const time = either(number, text);
/**
 * Names no members: used where only the outer value matters here, as for songs, review ranges and
 * section metadata.
 */
const anyRecord = recordOf();

/**
 * Spread into all three project shapes below. The mapped type keeps the members optional, so the
 * compiler refuses a name that ProjectFile lacks but does not ask for one left out, such as
 * `isDamaged`.
 */
const file: { [Name in keyof ProjectFile]: Shape } = {
  id: text,
  ownerId: text,
  name: text,
  status: text,
  createdAt: time,
  savedAt: time,
  outputPath: text,
  xmlPath: text,
  cloudJobId: text,
  weddingDate: text,
  flow: flowShape,
};

/**
 * Also used for the cameras in `madeFrom`, whose type carries no name, so the closing list holds
 * only members that both kinds have.
 */
const cameras = listOf(
  recordOf<MulticamCamera>({ id: text, name: text, role: text, files: texts, footage, sections }, [
    'id',
    'files',
  ]),
);

const cutSources = listOf(recordOf<SourceFile>({ path: text, bytes: number }, ['path']));
const madeFrom = recordOf<CutInputs>({ cameras, recorderFiles: texts, sources: cutSources }, [
  'cameras',
]);

const runState = recordOf<StoredRunState>({
  status: text,
  pct: number,
  stage: text,
  error: text,
  madeFrom,
});

/**
 * The members of a review range, its start and end among them, are not looked at here.
 */
const result = recordOf<ChapterResult>({
  jobId: text,
  video: text,
  xml: text,
  duration: number,
  reviewRanges: listOf(anyRecord),
  madeFrom,
});

/**
 * Two levels: the outer keys are cloud jobs, the inner ones file names in the cloud.
 */
const uploadedFiles = mapOf(mapOf(text));

const multicam = recordOf<MulticamPart>({
  cameras,
  sharedOfferedPaths: texts,
  result,
  hdOutPath: text,
  cloudId: text,
  cloudJobId: text,
  projectId: text,
  runState,
  audioFile: text,
  recorderFiles: texts,
  ambienceCam: text,
  uploadedFiles,
  weddingDate: text,
});

const live = recordOf<LivePart>({
  files: texts,
  footage,
  submittedFiles: footage,
  sections,
  excludedFiles: texts,
  recorders: texts,
  recorder: text,
  sharedOfferedPaths: texts,
  result: anyRecord,
});

/**
 * Stored keys differ from the names used in code: `uncut` is checked as a LivePart, while `live`
 * and the older `party` are checked as a MulticamPart. Swapping them to match the constants' names
 * would test each part against the wrong shape.
 */
const chapters = listOf(
  recordOf<StoredChapter>(
    {
      id: text,
      name: text,
      engine: text,
      flow: flowShape,
      intro: flowShape,
      uncut: live,
      live: multicam,
      party: multicam,
      sharedOfferedPaths: texts,
    },
    ['id'],
  ),
);

const movie = recordOf<StoredMovie>({
  sources,
  chapters,
  projectLibrary: recordOf<NonNullable<FullMovieState['projectLibrary']>>(
    { files: footage, sections },
    ['files', 'sections'],
  ),
  cameras,
  mainFiles: texts,
  backupFiles: texts,
  recorderFiles: texts,
  cameraAudioCamId: text,
  ambienceCam: text,
  uploadedFiles,
  hdOutPath: text,
  sharedHighlightsId: text,
  cloudJobId: text,
  result,
  runState,
  files: footage,
  songs: listOf(anyRecord),
  audioFile: text,
  viewedChapterId: text,
});

const movieProject = recordOf<FullMovieProject>({ ...file, zaze: movie }, ['zaze']);

/**
 * `reel` is optional in its type and so is not listed as `zaze` is for a movie; a snapshot that is
 * there lists its clips and picks.
 */
const reelProject = recordOf<ReelProject>({
  ...file,
  reel: recordOf<ReelSnapshot>(
    {
      clips: listOf(
        recordOf<ReelPickerClip>(
          { id: text, path: text, name: text, duration: number, bytes: number },
          ['id', 'path', 'name'],
        ),
      ),
      picked: texts,
      length: number,
      songPath: text,
      songStart: number,
    },
    ['clips', 'picked'],
  ),
});

/**
 * Stored clips are sure to have only a name and a path, hence the short list. `mpSections` comes
 * in two forms: a list of sections, or path lists by section, as a project restored from a cloud
 * job has them.
 */
const poolProject = recordOf<MediaPoolProject>({
  ...file,
  mpClips: listOf(
    recordOf<MediaPoolClip>(
      { name: text, path: text, duration: number, tag: text, moments: listOf(number) },
      ['name', 'path'],
    ),
  ),
  mpSections: either(
    listOf(
      recordOf<PoolSection>({ id: text, name: text, color: text, pct: number }, ['id', 'color']),
    ),
    mapOf((paths) => texts(paths)),
  ),
  sections: mapOf(texts),
  sectionOrder: texts,
  sectionMeta: anyRecord,
  songPath: text,
  song2Path: text,
  song1Enabled: flag,
  song2Enabled: flag,
  songTrimStart: number,
  songTrimEnd: number,
  song1Duration: number,
  song1StartTime: number,
  song1FadeIn: number,
  song1FadeOut: number,
  song2TrimStart: number,
  song2TrimEnd: number,
  song2Duration: number,
  song2StartTime: number,
  song2FadeIn: number,
  song2FadeOut: number,
  crossfadeDuration: number,
  madeFilms: mapOf(
    recordOf<MadeFilm>(
      {
        clips: mapOf(text),
        songs: listOf(recordOf<MadeSong>({ path: text, name: text }, ['path'])),
        sources,
      },
      ['clips', 'songs'],
    ),
  ),
});

/**
 * Keyed by the stored `type`; media-pool projects have none and so no entry.
 */
const SHAPES: Record<string, Shape> = { zaze: movieProject, reel: reelProject };

/** A file of a full movie, a reel or a media-pool film. */
export const isSoundProject = (project: unknown): boolean => {
  // Null and undefined become an empty object, since destructuring them would throw.
  const { type } = (project ?? {}) as { type?: unknown };
  // A `type` of "reel" leads to `reelProject`; without a type, `poolProject` decides. The shape
  // gets the original value, not the empty object standing in for null.
  return ((typeof type === 'string' && SHAPES[type]) || poolProject)(project);
};

/** A file of the highlights store. */
export const isSoundFilm: Shape = recordOf<ProjectRecord>(
  {
    id: text,
    name: text,
    savedAt: number,
    createdAt: number,
    filesCount: number,
    flow: flowShape,
    poolSections: sections,
    ownerId: text,
    weddingId: text,
  },
  ['id', 'flow'],
);
