/*
 * Puts the state from which the walks begin on the drive and into the application's storage: two
 * couples with a movie each, and a third with highlights only. `saveCouples` gives each couple its
 * own range of clip numbers and saves all three at the same time. `saveMovie` fills a folder, has
 * the service cut the ceremony from it and stores the project through the desktop bridge. The
 * `Movie` records that come back describe what was saved, and actions change them along with the
 * application. As clip numbers do not overlap, a colour in a picture can be traced to its couple.
 */
import { copyFileSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import type { StoredChapter, StoredMovie } from '../../../common/projects/stored-movie.ts';
import { makeColourClips } from '../../../scripts/sample/colour-clips.ts';
import { beatTimes } from '../../../scripts/sample/song.ts';
import { generateFilm, type TestHouse } from '../../../service/test-client.ts';
import { multicamJob } from '../../../ui/fullmovie/multicam/cloud-job.ts';
import type {} from '../../../ui/projects/storage/tovix-project-storage.ts';
import { scanOf } from '../../support/film.ts';
import type { Desk } from '../desk.ts';
import type { World as WorldOf } from '../engine.ts';
import { fillFolder } from '../footage.ts';
import type { SeenFilm } from '../seen-film.ts';
import {
  CLIP_SECONDS,
  CLIPS,
  CLIPS_OF_COUPLE,
  clipsFor,
  fileOfClip,
  makeFootage,
  RUNS_ON,
  SONG,
  SONGS,
} from './recordings.ts';

export interface Movie {
  /**
   * Names the stored project. The folder starts out with the same name but can be renamed later,
   * so paths are built from `folder`.
   */
  id: string;
  name: string;
  /**
   * The lowest of the `CLIPS_OF_COUPLE` consecutive clip numbers that belong to this couple.
   */
  firstClip: number;
  /** On the drive. */
  folder: string;
  /** What its screen showed last, chapter by chapter. */
  chapters: ShownChapter[];
  /** All chapters were made when it was seen last. */
  isDone: boolean;
  /** Clips that no chapter has yet. */
  spare: number[];
  /** The chapter whose cut is under way at the service. */
  cutting?: string;
  /** Its outro is made once more, and something that this needs may have been away meanwhile. */
  remaking?: 'alone' | 'cut off';
  /** Films of its outro that others have followed, or may have. */
  earlier: EarlierOutro[];
  /** By the names of chapters, the colours that may be in their films. */
  colours: Record<string, number[]>;
}

export interface EarlierOutro {
  /** At the service. */
  job: string;
  /** As it was exported. */
  seen: SeenFilm;
}

/**
 * Both are texts of the screen: the ceremony is stored as “Ceremony” but listed as “Ceremony
 * Multicam”, and its contents read “2 files”.
 */
interface ShownChapter {
  name: string;
  contents: string;
}

/**
 * What the walk expects of the application. Actions have to alter it in step with what they do on
 * the screen and on the drive, because conditions and assertions of other actions read it.
 */
export interface Known {
  movies: Movie[];
  open: string;
  /** Where finished films were taken away to. */
  delivered: number;
  /** Names that are taken. */
  named: number;
  /** Films that are exported while their user goes on; those may fail for which something was away. */
  exports: { film: string; id: string; chapters: number[]; begun: number; mayFail?: boolean }[];
}
export type World = WorldOf<Known>;

/** Another couple, of whom there are highlights only. */
export const THIRD = 'Eva & Ron';

/**
 * Builds an outro whose footage is tagged and whose song is analysed already. The single section
 * spans the whole song and has the same id as the tag of the files. Every fourth beat is a
 * downbeat, beginning with the first: indices 0, 4, 8 and so on.
 */
const outroOf = (files: string[], song: string): StoredFlow => {
  const beats = beatTimes(SONG);
  const footage = files.map((path) => ({
    ...{ path, name: path.slice(path.lastIndexOf('/') + 1), duration: CLIP_SECONDS },
    ...{ tag: 'outdoor', tagTouched: true },
  }));
  return {
    songs: [{ path: song, name: 'Last dance', duration: SONG.seconds, trimEnd: SONG.seconds }],
    songAnalyses: {
      [song]: {
        bpm: SONG.bpm,
        beats,
        downbeats: beats.filter((_b, i) => i % 4 === 0),
        segments: [],
      },
    },
    sections: [{ id: 'outdoor', label: 'Outdoor', start: 0, end: SONG.seconds }],
    dupScan: scanOf(footage),
    files: footage,
  };
};

/** The service cuts a short ceremony, as the application would send a long one. */
const cutCeremony = async (
  { stage, page }: Desk,
  {
    projectId,
    cameras,
    recorder,
  }: { projectId: string; cameras: MulticamCamera[]; recorder: string },
): Promise<StoredMovie> => {
  const job = multicamJob({
    ...{ cameras, audioFile: recorder, cameraAudioCamId: null, ambienceCam: null },
    ...{ kind: 'ceremony', label: null },
    fullMovieChapter: { id: 'ceremony', name: 'Ceremony', parentProjectId: projectId },
  });
  if (!job) throw new Error('No ceremony can be cut of this');
  const folder = join(stage.folder, 'up', projectId);
  mkdirSync(folder, { recursive: true });
  // The service gets copies under the names that the job gives the clips; the files in the
  // couple's folder stay as they are. Each project has its own upload folder, because the
  // ceremonies of both couples are prepared at the same time and equal names would overwrite each
  // other.
  const uploads = job.clips.map(({ name, path }) => {
    copyFileSync(path, join(folder, name));
    return join(folder, name);
  });
  // The token comes from the sign-in that the application has stored, so the film is asked for as
  // the same user.
  const saved = await page.evaluate(() => window.desktopBridge?.authSecureLoad());
  // Takes a full address as well as a path at the service. A Buffer is sent as it is and other
  // bodies as JSON. The reply is parsed only if it starts with a brace, so other text is handed on
  // as a string.
  const call: TestHouse['call'] = async (method, path, body, token) => {
    const reply = await fetch(path.startsWith('http') ? path : stage.service.address + path, {
      method,
      headers: { 'Content-Type': 'application/json', Authorization: `Bearer ${token}` },
      ...(body !== undefined && { body: body instanceof Buffer ? body : JSON.stringify(body) }),
    });
    const text = await reply.text();
    return { status: reply.status, data: text.startsWith('{') ? JSON.parse(text) : text };
  };
  const token = saved?.tokens?.access_token ?? '';
  const { jobId, resultUrl } = await generateFilm(
    { call } as TestHouse,
    token,
    uploads,
    job.settings,
  );
  // The inputs of the cut, without the cameras' names. The result and the run state below hold
  // this same object, so they agree about what the film was made from.
  const madeFrom = {
    ...{ cameras: cameras.map(({ id, role, files }) => ({ id, role, files })) },
    ...{ recorderFiles: [recorder], cameraAudioCamId: null, ambienceCam: null },
  };
  return {
    ...{ cameras, recorderFiles: [recorder], audioFile: recorder, cloudJobId: jobId },
    uploadedFiles: { [jobId]: job.files },
    result: { cloud: true, jobId, video: resultUrl, reviewRanges: [], madeFrom },
    runState: { status: 'done', madeFrom },
  };
};

const saveMovie = async (desk: Desk, { id, name, firstClip }: Movie): Promise<void> => {
  const folder = join(desk.drive, id);
  await fillFolder(folder, { CLIPS, CLIP_SECONDS, RUNS_ON, SONG, SONGS, firstClip }, (into) =>
    makeFootage(into, firstClip),
  );
  const filesFor = (purpose: keyof typeof CLIPS) =>
    clipsFor(purpose, firstClip).map((clip) => join(folder, fileOfClip(clip)));
  // Ids count from 1, and only the first file becomes the primary camera: two files give Camera 1
  // as primary and Camera 2 as wide.
  const cameras = filesFor('ceremony').map(
    (file, index): MulticamCamera => ({
      ...{
        id: `${index + 1}`,
        name: `Camera ${index + 1}`,
        role: index === 0 ? 'primary' : 'wide',
      },
      files: [file],
    }),
  );
  const recorder = join(folder, 'REC.wav');
  const ceremony = await cutCeremony(desk, { projectId: id, cameras, recorder });
  const evening = { files: filesFor('evening') };
  // Each chapter keeps its material in another place. The ceremony has only its entry here, as its
  // cameras and film lie in the movie record itself; the evening has its files under `uncut`, and
  // the outro has a whole flow and no engine yet.
  const chapters: StoredChapter[] = [
    { id: 'ceremony', name: 'Ceremony', engine: 'zaze' },
    { id: 'ch_evening', name: `Evening of ${name}`, engine: 'uncut', uncut: evening },
    {
      id: 'closing',
      name: 'Outro',
      engine: null,
      flow: outroOf(filesFor('outro'), join(folder, 'Last dance.wav')),
    },
  ];
  await desk.page.evaluate(
    ([id, name, zaze]) =>
      window.desktopBridge?.saveProject(id, { type: 'zaze', name, savedAt: Date.now(), zaze }),
    [id, name, { ...ceremony, chapters }] as const,
  );
};

const saveThird = async ({ drive, page }: Desk): Promise<void> => {
  const folder = join(drive, 'proj_eva');
  // The two couples use the clip numbers below this one. Starting after them keeps a picture of
  // the third couple from being taken for one of theirs.
  const after = 2 * CLIPS_OF_COUPLE;
  await fillFolder(folder, { CLIPS, CLIP_SECONDS, after }, (into) =>
    makeColourClips(into, CLIPS.spare, { seconds: CLIP_SECONDS, after }),
  );
  const files = readdirSync(folder).map((name) => ({
    ...{ path: join(folder, name), name, duration: CLIP_SECONDS },
    ...{ tag: 'outdoor', tagTouched: true },
  }));
  // The flow is stored with its files tagged and scanned, but without a song or a finished film.
  const flow = {
    ...{ projectId: 'proj_eva', stepIndex: 1, stepOrderVersion: 1, files, dupScan: scanOf(files) },
    sections: [{ id: 'outdoor', label: 'Outdoor', start: 0, end: 1 }],
  };
  await page.evaluate(
    ([name, flow]) =>
      window.tovixProjectStorage.saveProjects([{ id: 'proj_eva', name, renamed: true, flow }]),
    [THIRD, flow] as const,
  );
};

/** Two couples with a movie each, as they were saved, and a third one. */
export const saveCouples = async (desk: Desk): Promise<Movie[]> => {
  // The first couple's clips start at 0 and the second's at `CLIPS_OF_COUPLE`; the ids become
  // zaze_0 and zaze_1.
  const movies = ['Ana & Tom', 'Lia & Noa'].map((name, index): Movie => {
    const firstClip = index * CLIPS_OF_COUPLE;
    const id = `zaze_${index}`;
    // This has to agree with what `saveMovie` stores. The keys of `colours` are the same texts as
    // the chapters' names, because colours are looked up by the name that the screen shows.
    return {
      ...{ id, name, firstClip, folder: id, isDone: false, earlier: [] },
      spare: clipsFor('spare', firstClip),
      chapters: [
        { name: 'Ceremony Multicam', contents: '2 files' },
        { name: `Evening of ${name}`, contents: `${CLIPS.evening} files` },
        { name: 'Outro', contents: `${CLIPS.outro} files` },
      ],
      colours: {
        'Ceremony Multicam': clipsFor('ceremony', firstClip),
        [`Evening of ${name}`]: clipsFor('evening', firstClip),
        Outro: clipsFor('outro', firstClip),
      },
    };
  });
  await Promise.all([...movies.map((movie) => saveMovie(desk, movie)), saveThird(desk)]);
  return movies;
};
