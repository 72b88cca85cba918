/*
 * Sends small generated clips through the upload code and then asks the service what became of the
 * job. Master files are made once; each test gets its own folder of copies, its own signed-in page
 * and an empty record of the files put. Faults are arranged through the page's control calls or by
 * touching files on the disk. Most tests go through one helper that turns success and failure
 * alike into a job id and a sentence.
 */
import { execFile } from 'node:child_process';
import {
  copyFile,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rename,
  stat,
  truncate,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { FootageFile } from '../common/films/footage.ts';
import type { SoundMap } from '../common/films/sound-map.ts';
import {
  type HighlightsUpload,
  uploadAndQueueVeloran,
} from '../ui/projects/uploads/highlights-upload.ts';
import { describeUploadError } from '../ui/projects/uploads/upload-errors.ts';
import type { UploadProgress } from '../ui/projects/uploads/upload-progress.ts';
import { uploadAndQueueWedding } from '../ui/projects/uploads/wedding-upload.ts';
import { filmOf } from './support/film.ts';
import { makeMedia, tone } from './support/media.ts';
import { removeFolder } from './support/remove-folder.ts';
import { openSignedInPage, type SignedInPage } from './support/signed-in-page.ts';

/** Footage on its way from the disk through the real back-end to the real local service. */

// Only the waits between attempts are left out.
vi.mock('../ui/shared/pause.ts', () => ({ pause: async () => {} }));

const SECONDS = 2;
/**
 * The numbers expected in the first test are derived from these two.
 */
const [CLIPS, DAMAGED] = [20, 1];

let masters: string;
let day: string;
let song: { path: string; duration: number };
let page: SignedInPage;
let puts: string[];

beforeAll(async () => {
  masters = await mkdtemp(join(tmpdir(), 'tovix-masters-'));
  // Few frames, so that the small copies are made at once.
  const picture = ['-f', 'lavfi', '-i', `testsrc2=size=160x90:rate=2:duration=${SECONDS}`];
  await makeMedia(masters, 'clip.mp4', ...picture, ...tone(SECONDS), '-pix_fmt', 'yuv420p');
  await makeMedia(masters, 'song.mp3', ...tone(4));
  // Vitest runs a function returned from beforeAll once the file's tests are over.
  return () => removeFolder(masters);
});

beforeEach(async () => {
  puts = [];
  day = await mkdtemp(join(tmpdir(), 'tovix-day-'));
  song = { path: join(day, 'song.mp3'), duration: 4 };
  await copyFile(join(masters, 'song.mp3'), song.path);
  // The bridge's own upload still does the work. A path is noted before each call, so a call that
  // fails is counted too.
  page = await openSignedInPage((bridge) => ({
    uploadToPresignedUrl: (upload, onProgress) => {
      puts.push(upload.filePath);
      return bridge.uploadToPresignedUrl(upload, onProgress);
    },
  }));
  await page.control('hold', { work: 'jobs' });
});

afterEach(async () => {
  await page.end();
  removeFolder(day);
});

/**
 * Every clip has the same bytes, and the card's folder lets two clips share a name without
 * overwriting each other.
 */
const addClip = async (card: string, name: string): Promise<FootageFile> => {
  const path = join(day, card, name);
  await mkdir(join(day, card), { recursive: true });
  await copyFile(join(masters, 'clip.mp4'), path);
  return { path, name, duration: SECONDS, tag: 'party' };
};

const addClips = (count: number) =>
  Promise.all(Array.from({ length: count }, (_, index) => addClip('card', `C${index}.mp4`)));

/**
 * A rejected upload does not carry its job's id, so the id is caught when the job is created. The
 * film's own callback is still called, and a sentence of null means that the upload succeeded.
 */
const generate = (film: HighlightsUpload) => {
  let jobId = '';
  const onJobCreated = (id: string) => {
    jobId = id;
    film.onJobCreated?.(id);
  };
  return uploadAndQueueVeloran({ ...film, onJobCreated }).then(
    () => ({ jobId, sentence: null }),
    (error) => ({ jobId, sentence: describeUploadError(error) }),
  );
};

/** For what does not depend on the small copies: the clips go up without them. */
const sendOriginals = () => {
  // It answers that the copy was made without writing one. Call it before the upload begins.
  page.bridge.makeProxy = async (proxyPath) => ({ ok: true, proxyPath });
};

/** Work files that stay, in the back-end's folders or in the service's. */
const leftovers = async (): Promise<string[]> => {
  // The tests poll this, as the last work files may go only after the upload has settled.
  const folders = [page.app.folders.userData, page.serviceFolder];
  const found = await Promise.all(folders.map((folder) => readdir(folder, { recursive: true })));
  return found.flat().filter((name) => /\.part|\.tmp/.test(name));
};

test('a day with damaged clips and repeated names becomes a job, each file sent once', async () => {
  // C0 to C18 come first, then a second C1 from another card as the twentieth file.
  const clips = [...(await addClips(CLIPS - 1)), await addClip('other card', 'C1.mp4')];
  // Told apart by their length in the footage scan.
  const repeated = clips.at(-1) as FootageFile;
  repeated.duration = SECONDS + 0.5;
  // Only C2 is cut, to 5,000 bytes: the slice runs from 2 up to 3.
  for (const { path } of clips.slice(2, 2 + DAMAGED)) await truncate(path, 5_000);

  const audioMap: SoundMap = {
    schema: 'tovix_audio_map_v1',
    signature: 'wedding',
    files: [{ path: repeated.path, name: 'C1.mp4', fingerprint: 'first' }],
  };
  const { jobId, sentence } = await generate({ ...filmOf(clips, song), audioMap });
  expect(sentence).toBeNull();
  const job = await page.control(`jobs/${jobId}`);
  const names = job.uploads.map(({ filename }: { filename: string }) => filename);
  // The job still lists the damaged clip: 20 clips and three further files, the sound map among
  // them, make 23. Only 22 of them are put.
  expect(names).toHaveLength(CLIPS + 3);
  // The number is the clip's place counted from one, so the two C1 files are 2 and 20. A name that
  // occurs once stays as it is, like C0.mp4 below.
  expect(names).toEqual(expect.arrayContaining(['tovix-f0002-C1.mp4', 'tovix-f0020-C1.mp4']));
  expect(job).toMatchObject({
    status: 'queued',
    skipped: ['C2.mp4'],
    settings: { mode: 'veloran', songFilename: 'song.mp3', clientProjectId: 'proj_1' },
  });
  expect(puts).toHaveLength(CLIPS - DAMAGED + 3);
  // A set drops repeats, so equal sizes mean that no path was put twice.
  expect(new Set(puts).size).toBe(puts.length);
  expect(job.telemetry.at(-1)).toMatchObject({ phase: 'submitting', upload_done: puts.length });

  // The service numbers the files it received in the order of the job's list, so the place of a
  // name finds its file.
  const arrived = (name: string) =>
    join(page.serviceFolder, 'jobs', jobId, `upload-${names.indexOf(name)}`);
  // The path on the disk is gone from the map, and the name of the upload tells which of the two
  // C1 files is meant.
  expect(JSON.parse(await readFile(arrived('audio_map.json'), 'utf8')).files).toEqual([
    { name: 'C1.mp4', fingerprint: 'first', file: 'tovix-f0020-C1.mp4' },
  ]);
  const probe = ['-v', 'error', '-show_entries', 'stream=codec_type,height', '-of', 'csv=p=0'];
  // The master is 90 pixels high, so a height of 480 proves that the small copy was sent, with its
  // sound.
  const { stdout } = await promisify(execFile)('ffprobe', [...probe, arrived('C0.mp4')]);
  expect(stdout.trim().split('\n')).toEqual(['video,480', 'audio']);
  await expect.poll(leftovers).toEqual([]);
});

/**
 * So many times outlast every retry, which makes the fault a lasting one.
 */
const everyPut = { path: '/upload/*', method: 'PUT', times: 10_000 };

// Each row gives the end of the test's title, the answer the service is told to give, and the
// sentence a user should read.
test.each<[string, object, RegExp]>([
  [
    'is refused',
    { ...everyPut, status: 403 },
    /^Server rejected upload: S3 rejected upload \(HTTP 403\)/,
  ],
  [
    'always breaks',
    { ...everyPut, drop: true },
    /^Network dropped during upload\. Please try again\.$/,
  ],
  [
    'finds the service broken',
    { path: '/jobs/*/upload-slot', times: 10_000, status: 500, detail: 'Out of order' },
    /^Out of order$/,
  ],
  ['cannot be submitted', { path: '/jobs/*/submit', status: 500, detail: 'Full' }, /^Full$/],
])('a job whose upload %s is cancelled, and says why', async (_case, answer, expected) => {
  sendOriginals();
  await page.control('answers', answer);
  const { jobId, sentence } = await generate(filmOf(await addClips(2), song));
  expect(sentence).toMatch(expected);
  const job = await page.control(`jobs/${jobId}`);
  expect(job.status).toBe('cancelled');
  expect(job.telemetry.at(-1)).toMatchObject({ phase: 'failed' });
  await expect.poll(leftovers).toEqual([]);
});

test('a broken connection and an expired token are got over', async () => {
  sendOriginals();
  // Only four uploads are dropped, so later attempts get through.
  await page.control('answers', { ...everyPut, times: 4, drop: true });
  const film = filmOf(await addClips(2), song);
  // The tokens expire once the job exists, so it is the requests after its creation that have to
  // cope.
  const onJobCreated = () => void page.control('expire-tokens', {});
  expect((await generate({ ...film, onJobCreated })).sentence).toBeNull();
});

test('a drive that disappears ends the job, and once it is back only the rest is sent', async () => {
  const film = filmOf(await addClips(2), song);
  const away = join(day, 'away');
  const [last] = film.clips.slice(-1) as [FootageFile];
  // The clip is moved away only after the job was created, so the failure falls in the middle of
  // the work and there is a job to cancel.
  const onJobCreated = () => void rename(last.path, away);
  const failed = await generate({ ...film, onJobCreated });
  expect(failed.sentence).toBe('Could not prepare C1.mp4. Check the file and try again.');
  expect((await page.control(`jobs/${failed.jobId}`)).status).toBe('cancelled');

  await rename(away, last.path);
  puts = [];
  expect((await generate(film)).sentence).toBeNull();
  // C0 went up in the failed run and is not put again. The filter leaves out the files that are
  // not clips.
  expect(puts.filter((path) => path.endsWith('.mp4'))).toEqual([expect.stringContaining('C1.mp4')]);
});

test('cancelling stops the upload and leaves the job to who cancelled', async () => {
  sendOriginals();
  const cancel = new AbortController();
  const onProgress = ({ phase, fileIndex }: UploadProgress) => {
    // An index above zero means that the upload has got past its first file, so the abort comes
    // with work behind it and work still to do.
    if (phase === 'upload' && fileIndex > 0) cancel.abort();
  };
  const film = { ...filmOf(await addClips(9), song), signal: cancel.signal, onProgress };
  const { jobId, sentence } = await generate(film);
  expect(sentence).toBe('Upload cancelled');
  const job = await page.control(`jobs/${jobId}`);
  // Unlike after a failure, the job is not set to cancelled here.
  expect(job).toMatchObject({ status: 'awaiting_upload' });
  expect(job.telemetry.at(-1)).toMatchObject({ phase: 'aborted' });
  expect(puts.length).toBeLessThan(9);
});

test('a ceremony goes up with its recorder', async () => {
  const sized = async ({ path, name }: { path: string; name: string }) => ({
    ...{ path, name },
    size: (await stat(path)).size,
  });
  const clips = await Promise.all((await addClips(2)).map(sized));
  const recorder = await sized({ path: song.path, name: 'recorder.mp3' });
  const seen: number[] = [];
  const jobId = await uploadAndQueueWedding({
    name: 'Vows',
    clips: [...clips, { ...recorder, role: 'recorder' }],
    settings: { mode: 'zaze' },
    onProgress: ({ phase, pct }) => phase === 'proxy' && seen.push(pct),
  });
  expect((await page.control(`jobs/${jobId}`)).status).toBe('queued');
  expect(seen.at(-1)).toBe(100);
  // The sorted copy equals the original only if the percentage never went back.
  expect(seen).toEqual([...seen].sort((a, b) => a - b));
});
