/*
 * Pins down how multicamJob turns a request into clips, a map from names to paths, and settings.
 * Each test changes a few fields of one valid request, so its result can be traced to them; the
 * last table holds requests that must give null.
 */
import { expect, test } from 'vitest';
import type { MulticamCamera } from '../../../common/projects/full-movie-project.ts';
import { type CutRequest, multicamJob } from './cloud-job.ts';

const camera = (id: string, files: string[], more: Partial<MulticamCamera> = {}) =>
  ({ id, name: id, role: 'angle', files, ...more }) as MulticamCamera;

/**
 * A stands first with the role angle and B second with primary. Roles go by place, so the job has
 * to list them as primary and wide.
 */
const A = camera('a', ['/1/C0001.MP4', '/1/C0002 (copy).MP4']);
const B = camera('b', ['/2/C0001.MP4'], { role: 'primary' });
const EMPTY = camera('c', []);

const request = (changes: Partial<CutRequest> = {}): CutRequest => ({
  cameras: [A, B],
  audioFile: '/REC.WAV',
  cameraAudioCamId: null,
  ambienceCam: 'b',
  kind: 'ceremony',
  label: null,
  fullMovieChapter: { id: 'ceremony', name: 'Ceremony', parentProjectId: 'zaze_1' },
  ...changes,
});

/**
 * Camera and file are counted from 1 in these names. The space and bracket before "copy" become
 * one underscore, the closing bracket another.
 */
const A_FILES = ['zaze-c1-f1-C0001.MP4', 'zaze-c1-f2-C0002_copy_.MP4'];
const B_FILES = ['zaze-c2-f1-C0001.MP4'];

test('equal file names on two cards stay apart, and the recorder goes up last', () => {
  const job = multicamJob(request());
  expect(job?.files).toEqual({
    'zaze-c1-f1-C0001.MP4': '/1/C0001.MP4',
    'zaze-c1-f2-C0002_copy_.MP4': '/1/C0002 (copy).MP4',
    'zaze-c2-f1-C0001.MP4': '/2/C0001.MP4',
    'zaze-recorder-REC.WAV': '/REC.WAV',
  });
  expect(job?.clips.at(-1)).toEqual({
    name: 'zaze-recorder-REC.WAV',
    path: '/REC.WAV',
    role: 'recorder',
  });
  expect(job?.settings).toMatchObject({
    zazeMain: A_FILES,
    zazeBackup: B_FILES,
    zazeCameras: [{ role: 'primary' }, { role: 'wide' }],
    zazeAudio: 'zaze-recorder-REC.WAV',
    zazeCameraAudio: [],
    zazeAmbience: B_FILES,
  });
});

test('a camera that gives the sound leaves the recorder at home', () => {
  const job = multicamJob(request({ cameraAudioCamId: 'a' }));
  // Two clips of A and one of B: the request still names a recorder file, but it is not sent.
  expect(job?.clips).toHaveLength(3);
  expect(job?.settings).toMatchObject({ zazeAudio: null, zazeCameraAudio: A_FILES });
});

// An empty first camera is not replaced by the next one with files, and a chosen sound camera
// without files counts as no sound.
test.each<[string, Partial<CutRequest>]>([
  ['one camera', { cameras: [A, EMPTY] }],
  ['an empty main camera', { cameras: [EMPTY, A, B] }],
  ['no sound', { audioFile: '' }],
  [
    'the sound of an empty camera',
    {
      cameras: [A, B, EMPTY],
      audioFile: '',
      cameraAudioCamId: 'c',
    },
  ],
])('nothing is cut from %s', (_case, changes) => {
  expect(multicamJob(request(changes))).toBeNull();
});
