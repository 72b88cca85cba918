import type { CameraRole, MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import {
  cameraClipAlias,
  multicamAliasMap,
  recorderClipAlias,
} from '../../projects/jobs/clip-aliases.ts';
import type { WeddingClip } from '../../projects/uploads/wedding-upload.ts';
import type { ChapterOfMovie, JobSettings } from '../../service/job-settings.ts';

/** What the service is asked to cut. */
export interface CutRequest {
  /** Without the files that were left out. */
  cameras: Partial<MulticamCamera>[];
  /** The recorder's track, or empty. */
  audioFile: string;
  cameraAudioCamId: string | null;
  ambienceCam: string | null;
  kind: 'ceremony' | 'party';
  /** The chapter's name; the ceremony has none. */
  label: string | null;
  fullMovieChapter: ChapterOfMovie;
}

export interface MulticamJob {
  clips: Omit<WeddingClip, 'size'>[];
  /** The files behind the clips' names. */
  files: Record<string, string>;
  settings: JobSettings;
}

const roleAt = (place: number, role?: CameraRole): CameraRole => {
  if (place === 0) return 'primary';
  return role === 'angle' ? 'angle' : 'wide';
};

/** Null: a main camera, another one and a sound are the least that a cut is made of. */
export const multicamJob = (request: CutRequest): MulticamJob | null => {
  const { audioFile, kind, fullMovieChapter } = request;
  const sources = request.cameras.map(({ id, name, role, files = [] }, camera) => ({
    id: id || `cam_${camera}`,
    name: name || `Camera ${camera + 1}`,
    role: roleAt(camera, role),
    paths: files,
    files: files.map((path, file) => cameraClipAlias(camera, file, path)),
  }));
  const [main, ...others] = sources;
  const backup = others.flatMap(({ files }) => files);
  const sound = sources.find(({ id, files }) => id === request.cameraAudioCamId && files.length);
  if (!main?.files.length || backup.length === 0 || !(audioFile || sound)) return null;

  const recorder = sound ? null : audioFile;
  const clips = sources.flatMap(({ paths, files }) =>
    paths.map((path, file): Omit<WeddingClip, 'size'> => ({ name: files[file] as string, path })),
  );
  if (recorder) clips.push({ name: recorderClipAlias(recorder), path: recorder, role: 'recorder' });
  return {
    clips,
    files: multicamAliasMap(request.cameras, recorder),
    settings: {
      mode: 'zaze',
      zazeKind: kind,
      fullMovieChapter,
      zazeMain: main.files,
      zazeBackup: backup,
      zazeCameras: sources.map(({ paths, ...camera }) => camera),
      zazeAudio: recorder ? recorderClipAlias(recorder) : null,
      zazeCameraAudio: sound?.files ?? [],
      zazeCameraAudioId: sound?.id ?? null,
      zazeAmbience: sources.find(({ id }) => id === request.ambienceCam)?.files ?? [],
    },
  };
};
