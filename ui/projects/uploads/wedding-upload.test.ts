/*
 * Runs the wedding and reel uploads as a whole and checks which files were put, which requests
 * went out and how a failure is told. A test that runs a flow first opens a page with
 * `openCloudPage`, whose options answer the calls to the desktop bridge, and then hands the flow's
 * promise to `settle`. Time is faked in each test, so the pauses between rounds cost nothing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProxyResult } from '../../../common/bridge/uploads.ts';
import { openCloudPage } from '../../../tests/support/cloud-page.ts';
import { reelClipOf } from './reel-clips.ts';
import { uniqueReelNames, uploadAndQueueReel } from './reel-upload.ts';
import type { UploadProgress } from './upload-progress.ts';
import { uploadAndQueueWedding, type WeddingClip } from './wedding-upload.ts';

beforeEach(() => {
  vi.useFakeTimers();
  // The flow logs each clip that fails, which many of these tests bring about on purpose.
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

const clip = (name: string, path = `/cards/${name}`): WeddingClip => ({ name, path, size: 1000 });
const song: WeddingClip = { ...clip('song.mp3'), role: 'song1' };

/** Runs the flow with its pauses skipped. */
const settle = async <Result>(run: Promise<Result>) => {
  // The outcome becomes a plain value before the clock moves: a rejection during the advance would
  // otherwise have no handler yet and be reported as unhandled.
  const settled = run.then(
    (id) => ({ id, error: undefined }),
    (error) => ({ id: undefined, error }),
  );
  // Far more than the wedding flow's own pauses need: four rounds with 3 seconds after each make
  // 12 seconds.
  await vi.advanceTimersByTimeAsync(300_000);
  return settled;
};

test('a clip without a small copy goes up as it is, sound always does', async () => {
  const page = openCloudPage({
    // The code `proxy_failed` is not a fatal one, so the clip's own file is sent instead. The song
    // has a role and is never given to `makeProxy`.
    makeProxy: async (path): Promise<ProxyResult> =>
      path.includes('odd')
        ? { ok: false, error: 'codec', code: 'proxy_failed' }
        : { ok: true, proxyPath: `${path}.proxy` },
  });
  const seen: UploadProgress[] = [];
  const { id } = await settle(
    uploadAndQueueWedding({
      name: 'Film',
      clips: [clip('a.mp4'), clip('odd.mp4'), song],
      onProgress: (progress) => seen.push(progress),
    }),
  );
  expect(id).toBe('job_1');
  // Clips are handled side by side, so the order of the puts is not part of the promise and is
  // sorted away.
  expect(page.puts.sort()).toEqual(['/cards/a.mp4.proxy', '/cards/odd.mp4', '/cards/song.mp3']);
  expect(page.calls.at(-1)?.path).toBe('/jobs/job_1/submit');
  const uploads = seen.filter(({ phase }) => phase === 'upload').map(({ pct }) => Math.round(pct));
  // Each of the three clips weighs the same, so every finished one adds a third.
  expect(uploads).toEqual([33, 67, 100]);
  expect(seen.at(-1)).toEqual({ phase: 'queued', fileIndex: 3, filesTotal: 3, pct: 100 });
});

test('only the camera that turned its picture is said to be turned', async () => {
  const page = openCloudPage({
    probeDurations: async () => ({ ok: true, durationsByPath: {} }),
    // The back-end keeps the first tag also under the bare file name.
    probeRotations: async () => ({ ok: true, rotTags: { '/A/C1.MP4': 90, 'C1.MP4': 90 } }),
  });
  // Both files are called C1.MP4 on their cards, so the tag under the bare name would fit the
  // second camera too. Only the one under the full path may count, and it is sent under the clip's
  // name in the job.
  const clips = [clip('cam1_C1.MP4', '/A/C1.MP4'), clip('cam2_C1.MP4', '/B/C1.MP4')];
  await settle(uploadAndQueueWedding({ name: 'Vows', clips, settings: { mode: 'zaze' } }));
  expect(page.bodies('/jobs')[0].settings).toEqual({
    mode: 'zaze',
    rotTags: { 'cam1_C1.MP4': 90 },
  });
});

const FAILURES = [
  ['source_unreadable', 'Unable to read the source files'],
  ['disk_full', 'There is not enough free disk space to prepare the footage.'],
] as const;

// Two codes, each with and without the ceremony mode, make four cases. The mode matters because
// `uploadClips` then sends beside the preparation and waits for running uploads before it throws;
// without it, the fatal error is thrown at once.
test.each(
  FAILURES.flatMap(([code, message]) =>
    [{}, { mode: 'zaze' as const }].map((settings) => ({ code, message, settings })),
  ),
)(
  'a clip that no small copy can be made of ends the job in its first round: $code, $settings',
  async ({ code, message, settings }) => {
    let asked = 0;
    const page = openCloudPage({
      probeDurations: async () => ({ ok: true, durationsByPath: {} }),
      makeProxy: async (path): Promise<ProxyResult> => {
        asked += 1;
        return path.includes('gone')
          ? { ok: false, error: 'It failed', code }
          : { ok: true, proxyPath: `${path}.proxy` };
      },
    });
    const clips = [clip('a.mp4'), clip('gone.mp4')];
    const { error } = await settle(uploadAndQueueWedding({ name: 'Film', clips, settings }));
    expect(error).toMatchObject({
      ...{ message, code, jobId: 'job_1' },
    });
    expect(page.puts).not.toContain('/cards/gone.mp4');
    // Once for each clip: a second round would ask for the failed one again and make it three.
    expect(asked).toBe(2);
    // A job is either submitted or cancelled, never both; the next check tells which.
    expect(page.calls.filter(({ path }) => /submit|cancel/.test(path))).toHaveLength(1);
    expect(page.calls.at(-1)?.path).toBe('/jobs/job_1/cancel');
  },
);

// The file on disk has 2000 bytes where the clip was listed with 1000. Sizes are compared after
// the small copy has been asked for, so it is the copy that must not go up.
test('another clip that came to the place of one is not sent', async () => {
  const page = openCloudPage({
    getFileStats: async (path) => ({
      size: path === '/cards/next.mp4' ? 2000 : 1000,
      exists: true,
    }),
  });
  const clips = [clip('a.mp4'), clip('next.mp4')];
  const { error } = await settle(uploadAndQueueWedding({ name: 'Film', clips }));
  expect(error?.message).toBe('Unable to read the source files');
  expect(page.puts).not.toContain('/cards/next.mp4.proxy');
});

// The first character of a clip's name picks its message, so `0.mp4` gets the first. Files count
// as missing only if every clip still open after the last round says ENOENT, in capitals or not; a
// single other message makes the upload incomplete.
test.each([
  ['all are gone', ['ENOENT: no such file', 'enoent'], 'files_missing', 4],
  ['one is refused', ['ENOENT: no such file', 'refused'], 'upload_incomplete', 4],
])('files that fail in every round: %s', async (_case, messages, code, rounds) => {
  const page = openCloudPage();
  page.answers = ({ path, body }) =>
    path.endsWith('/upload-slot')
      ? new Response(JSON.stringify({ detail: messages[Number(body.filename[0])] }), {
          status: 500,
        })
      : undefined;
  const clips = [clip('0.mp4'), clip('1.mp4')];
  const { error } = await settle(uploadAndQueueWedding({ name: 'Film', clips }));
  expect(error.code).toBe(code);
  expect(error.message).toBe(
    code === 'files_missing'
      ? 'Unable to read the source files'
      : '2 files failed to upload after all retries.',
  );
  // One request per clip and round, 2 × 4 = 8: neither message is fatal, so no round is left out.
  expect(page.bodies('/jobs/job_1/upload-slot')).toHaveLength(2 * rounds);
});

test('reel names are unique whatever their letters', () => {
  const files = ['clip.mp4', 'CLIP.mp4', 'clip.mp4', '.mp4', '.mp4'];
  const names = uniqueReelNames(files.map((name) => ({ name, path: name })));
  // The number counts on across spellings, so `CLIP` takes 2 and the next `clip` takes 3. It goes
  // before the extension, or at the end of a name that has nothing before its dot.
  expect(names.map(({ name }) => name)).toEqual([
    'clip.mp4',
    'CLIP_2.mp4',
    'clip_3.mp4',
    '.mp4',
    '.mp4_2',
  ]);
});

/**
 * A folder that is not listed here holds one clip, `d.mp4`; that is how `/reel/more` gets its
 * content. `/empty` has to be listed to be empty.
 */
const folders: Record<string, string[]> = { '/reel': ['/reel/c.mp4', '/reel/more'], '/empty': [] };
const listDirectory = async (folder: string) =>
  (folders[folder] ?? [`${folder}/d.mp4`]).map((path) => ({
    path,
    name: path.split('/').at(-1) as string,
    isDirectory: !path.endsWith('.mp4'),
  }));
const reel = (dirs: string[]) => ({
  templateId: 't1',
  projectName: 'Reel',
  selection: { files: ['/a.mp4', '/b.mp4'], dirs },
});

test('a reel takes files and whole folders, in the order of the day', async () => {
  // The times put the folder's clips before the two chosen files, the reverse of the selection.
  // The puts are compared unsorted, since a reel's order matters.
  const times = { '/a.mp4': 3, '/b.mp4': 4, '/reel/c.mp4': 1, '/reel/more/d.mp4': 2 };
  const page = openCloudPage({ listDirectory, getCaptureTimes: async () => times });
  const phases: unknown[] = [];
  const onPhase = (phase: string, { done }: { done?: number }) => phases.push([phase, done]);
  expect((await settle(uploadAndQueueReel({ ...reel(['/reel']), onPhase }))).id).toBe('job_1');
  expect(page.puts).toEqual(
    ['/reel/c.mp4', '/reel/more/d.mp4', '/a.mp4', '/b.mp4'].map((path) => `${path}.proxy`),
  );
  expect(phases).toEqual([
    ['creating', undefined],
    ...[1, 2, 3, 4].map((done) => ['uploading', done]),
    ['submitting', undefined],
  ]);
  // Its picture in Projects.
  expect(reelClipOf('job_1')?.path).toBe('/reel/c.mp4');
});

test('a reel without enough footage or with a clip that fails is not submitted', async () => {
  // `makeProxy` reads this variable when it is called, so the last run meets another failure on
  // the same page.
  let failure: ProxyResult = { ok: false, error: 'broken', code: 'proxy_failed' };
  const page = openCloudPage({
    listDirectory,
    makeProxy: async (path) => (path === '/b.mp4' ? failure : { ok: true, proxyPath: path }),
  });
  // The two chosen files and an empty folder make two clips, which is refused before any request
  // is made.
  const few = await settle(uploadAndQueueReel(reel(['/empty'])));
  expect(few.error.message).toBe('The selected footage has too few video files for a reel');
  expect(page.calls).toEqual([]);
  const broken = await settle(uploadAndQueueReel(reel(['/reel'])));
  expect(broken.error.message).toBe('Proxy failed for b.mp4: broken');
  // With this code the raw text, which holds a path, gives way to the sentence for users; the
  // failure before it kept its own text.
  failure = { ok: false, error: 'ENOENT: no such file, stat /b.mp4', code: 'source_unreadable' };
  const away = await settle(uploadAndQueueReel(reel(['/reel'])));
  expect(away.error.message).toBe('Proxy failed for b.mp4: Unable to read the source files');
  expect(page.bodies('/jobs/job_1/submit')).toEqual([]);
});
