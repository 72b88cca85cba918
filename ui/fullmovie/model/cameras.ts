import type { CameraRole, MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import { mapSame, withChanges } from '../../shared/keep-identity.ts';

export const CAMERA_ROLE_LABELS: Record<CameraRole, string> = {
  primary: 'Main',
  angle: 'Angle',
  wide: 'Safety',
};

/** Sound recorder files of one cut. */
export const MAX_RECORDER_FILES = 5;
export const CAMERA_AUDIO_PATTERN = /\.(wav|mp3|aac|m4a|aiff|flac)$/i;

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';

const isShared = ({ id }: MulticamCamera): boolean => id.startsWith('shared_');

const roleAt = (index: number, role: CameraRole | undefined): CameraRole => {
  if (index === 0) return 'primary';
  if (role === 'angle' || role === 'wide') return role;
  return index === 1 ? 'wide' : 'angle';
};

/** The same list back when every camera has the role of its place. */
export const withRoles = (cameras: MulticamCamera[]): MulticamCamera[] =>
  mapSame(cameras, (camera) =>
    withChanges(camera, { role: roleAt(cameras.indexOf(camera), camera.role) }),
  );

/** The first camera is the main one, and a cut has two at least. */
export const normalizeCameras = (cameras?: MulticamCamera[] | null): MulticamCamera[] => {
  const list = [...(cameras ?? [])];
  if (list.length === 1 && list.every(isShared))
    list.push({ id: 'b', name: 'Camera B', role: 'wide', files: [] });
  return withRoles(
    list.map((camera, index) => ({
      ...camera,
      name: isShared(camera) ? `Camera ${LETTERS[index]}` : camera.name,
    })),
  );
};

export const nextCameraName = (cameras: MulticamCamera[]): string => {
  const used = new Set(cameras.map(({ name }) => name));
  const free = Array.from(LETTERS, (letter) => `Camera ${letter}`).find((name) => !used.has(name));
  return free ?? `Camera ${cameras.length + 1}`;
};
