/*
 * Drives the whole service over HTTP, from a song and three clips to the plan of a film. Media is
 * generated once for all the tests; the first then feeds each answer into the next request, so
 * song analysis, cut map, footage scan and job have to run in that order. Uploads go to addresses
 * the service hands out, and background work is awaited by polling its status. The other two tests
 * cover a song that fails and a cut map rebuilt with new sections.
 */
import { mkdtemp, readdir, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { makeMedia } from '../tests/support/media.ts';
import { crowding } from '../tests/support/patience.ts';
import { removeFolder } from '../tests/support/remove-folder.ts';
import { openTestHouse, type Reply, type TestHouse } from './test-client.ts';

/**
 * A beat lasts 60 / 126 ≈ 0.476 s and a bar of four about 1.905 s, so 20 seconds hold 42 beats, or
 * ten and a half bars.
 */
const TEMPO = 126;
const SONG_SECONDS = 20;

// Three scenes that show different things, the last one black for its first five seconds.
const CLIPS = {
  'A001.mp4': { scene: 'testsrc2=s=640x360:r=25', section: 'preparation' },
  'B001.mp4': { scene: 'mandelbrot=s=160x90:r=25,scale=640:360', section: 'outdoor' },
  'C001.mp4': {
    scene: "smptehdbars=s=640x360:r=25,drawbox=c=black:t=fill:enable='lt(t,5)'",
    section: 'party',
  },
} as const;
/**
 * Seconds. Each clip has to last beyond second 6, where the contact sheet takes its frame; the
 * black opening of C001 is over by then.
 */
const LENGTHS = { 'A001.mp4': 9, 'B001.mp4': 8, 'C001.mp4': 34 };
type Clip = keyof typeof CLIPS;
/**
 * This order decides the rows of the sheet, the candidate ids, the order of the uploads and the
 * expected order of the sources.
 */
const NAMES = Object.keys(CLIPS) as Clip[];

let house: TestHouse;
let folder: string;

beforeAll(async () => {
  house = await openTestHouse();
  folder = await mkdtemp(join(tmpdir(), 'tovix-footage-'));
  // A drum on every beat, a stronger one on every bar, under a chord that moves with the bars.
  const beat = 60 / TEMPO;
  // The 60 Hz drum starts afresh whenever mod(t, beat) returns to 0 and fades quickly; in the
  // first beat of a bar it is 1.6 times as loud. The chord steps through 220, 275, 330 and 385 Hz,
  // one a bar. The peaks stay below 0.8 + 0.1 = 0.9, so nothing clips.
  const song = [
    `0.5*sin(2*PI*60*t)*exp(-18*mod(t,${beat}))*(1+0.6*lt(mod(t,${4 * beat}),${beat}))`,
    `0.1*sin(2*PI*t*220*(1+0.25*mod(floor(t/${4 * beat}),4)))`,
  ].join('+');
  const scenes = NAMES.map((name) =>
    makeMedia(
      folder,
      name,
      ...['-f', 'lavfi', '-i', CLIPS[name].scene, '-t', String(LENGTHS[name])],
      ...['-c:v', 'libx264', '-preset', 'ultrafast'],
    ),
  );
  // A bare comma would end the filter in an ffmpeg graph, so those inside the expression are
  // escaped.
  const source = `aevalsrc=${song.replaceAll(',', '\\,')}:s=44100:d=${SONG_SECONDS}`;
  await Promise.all([...scenes, makeMedia(folder, 'song.mp3', '-f', 'lavfi', '-i', source)]);
  // Reads the finished clips, so it has to wait for them. Each frame is scaled to 640x400 and
  // repeated three times in a row; three rows make a sheet of 1920x1200.
  await makeMedia(
    folder,
    'sheet.jpg',
    ...NAMES.flatMap((name) => ['-ss', '6', '-i', join(folder, name)]),
    '-filter_complex',
    `${NAMES.map((_, n) => `[${n}]scale=640:400,split=3[a${n}][b${n}][c${n}];[a${n}][b${n}][c${n}]hstack=3[r${n}]`).join(';')};[r0][r1][r2]vstack=3`,
    ...['-frames:v', '1'],
  );
});

afterAll(async () => {
  await house.end();
  removeFolder(folder);
});

/**
 * Sends no token: the address handed out by the service is enough for an upload.
 */
const put = async (url: string, name: string): Promise<void> => {
  const reply = await house.call('PUT', url, await readFile(join(folder, name)));
  expect(reply.status).toBe(200);
};

/**
 * A status that is neither the wanted one nor one of waiting fails at once, so an unexpected error
 * does not poll on. There is no limit here; the time limit of the test ends an endless wait.
 */
const until = async (ask: () => Promise<Reply>, status: string) => {
  for (;;) {
    const { data } = await ask();
    if (data.status === status) return data;
    expect(['pending', 'queued', 'processing']).toContain(data.status);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
};

test('a whole film is proposed from three clips and a song, with a restart on the way', async () => {
  const token = await house.signIn('ada@example.com');
  const call = (method: string, path: string, body?: unknown) =>
    house.call(method, path, body, token);

  // The song.
  const session = (await call('POST', '/veloran/song-analysis', { filename: 'song.mp3' })).data;
  await put(session.upload.url, 'song.mp3');
  await call('POST', `/veloran/song-analysis/${session.analysisId}/start`);
  // The analysis has only just been started, so it has to outlast the restart or be taken up
  // again, and the token from before has to stay valid.
  await house.restart();
  const song = (
    await until(() => call('GET', `/veloran/song-analysis/${session.analysisId}`), 'done')
  ).result;
  expect(Math.abs(song.bpm / TEMPO - 1)).toBeLessThan(0.02);
  // Distance from the nearest true beat, in beats: one found at 0.5 s lies at 1.05 and is off by
  // 0.05. The limit of 0.1 is about 48 ms.
  const offBeat = song.beats.map((beat: number) => {
    const beats = (beat * TEMPO) / 60;
    return Math.abs(beats - Math.round(beats));
  });
  expect(Math.max(...offBeat)).toBeLessThan(0.1);
  expect(song.downbeats[0]).toBeCloseTo(0, 1);

  // The cut map.
  const sections = [
    { id: 'preparation', label: 'Preparation', start: 0, end: 4 },
    { id: 'outdoor', label: 'Outdoor', start: 4, end: 8 },
    { id: 'party', label: 'Party', start: 8, end: SONG_SECONDS },
  ];
  const wanted = { ...song, song: 'song.mp3', duration: SONG_SECONDS, segments: [], sections };
  const contract = (await call('POST', '/veloran/contract-from-analysis', wanted)).data;

  // The footage scan.
  const scan = (
    await call('POST', '/veloran/dup-scan', {
      sheet_count: 1,
      project_id: 'p1',
      layout: 'triplet_9_v1',
      quality_review: true,
      sections,
      candidates: NAMES.map((_, index) => ({ id: index + 1, max_moments: 1 })),
    })
  ).data;
  await put(scan.uploads[0].url, 'sheet.jpg');
  expect((await call('POST', `/veloran/dup-scan/${scan.scanId}/submit`)).data).toEqual({
    ok: true,
  });
  const scanned = await until(() => call('GET', `/veloran/dup-scan/${scan.scanId}`), 'done');
  expect(scanned.groups).toEqual([]);
  // Shots count from one because the candidates were given index + 1 as their ids.
  expect(scanned.quality).toMatchObject([1, 2, 3].map((shot) => ({ shot, potential: 1 })));

  // The job.
  const files = [...NAMES, 'song.mp3'].map((filename) => ({ filename, size: 5_000_000_000 }));
  const settings = {
    mode: 'veloran',
    songFilename: 'song.mp3',
    approvedSongContract: contract,
    sourceTags: Object.fromEntries(NAMES.map((name) => [name, CLIPS[name].section])),
    sourceMedia: Object.fromEntries(
      NAMES.map((name) => [name, { source_fps: 25, in_camera_slow: false }]),
    ),
  };
  const job = (await call('POST', '/jobs', { name: 'Wedding', files, settings })).data;
  expect(job.uploads.map((upload: { filename: string }) => upload.filename)).toEqual(
    files.map(({ filename }) => filename),
  );
  for (const { filename } of files) {
    const slot = (await call('POST', `/jobs/${job.jobId}/upload-slot`, { filename })).data;
    expect(slot.uploaded).toBe(false);
    await put(slot.url, filename);
    // The last clip and the song are then asked for and sent to a service that knows the job from
    // its disk alone.
    if (filename === 'B001.mp4') await house.restart();
  }
  expect((await call('POST', `/jobs/${job.jobId}/submit`)).status).toBe(200);

  // While it works everyone else is answered at once.
  const waits: number[] = [];
  // Each poll first times a heartbeat, a cheap call that would be slow if the work kept the
  // process busy.
  const done = await until(async () => {
    const before = performance.now();
    await call('POST', `/jobs/${job.jobId}/upload-heartbeat`);
    waits.push(performance.now() - before);
    return call('GET', `/jobs/${job.jobId}`);
  }, 'done');
  // The middle one: the machine itself may pause any single answer.
  expect(waits.sort((a, b) => a - b)[Math.floor(waits.length / 2)]).toBeLessThan(100 * crowding());

  const review = (await call('GET', done.selectedClipsUrl)).data;
  // biome-ignore lint/suspicious/noExplicitAny: a document of the service
  const rows = new Map<number, any>(review.selections.map((row: any) => [row.section_rank, row]));
  // Equal sizes prove that no two rows share a rank; a repeated one would have overwritten its row
  // in the map.
  expect(rows.size).toBe(review.selections.length);
  const film = review.tovix_edit.order.map((rank: number) => rows.get(rank));
  expect(film).toHaveLength(contract.slots.length);
  // The film has one row for each slot, in the same order. A row has to come from a clip tagged
  // with the section of its slot, last at least as long as the slot, give or take 2 ms of
  // rounding, and lie within its clip, after the black part of C001.
  for (const [index, slot] of contract.slots.entries()) {
    const row = film[index];
    const length = slot.end - slot.start;
    expect(row.section_id).toBe(slot.section);
    expect(CLIPS[row.file as Clip].section).toBe(slot.section);
    expect(row.end - row.start).toBeGreaterThanOrEqual(length - 0.002);
    expect(row.start).toBeGreaterThanOrEqual(row.file === 'C001.mp4' ? 5 : 0);
    expect(row.end).toBeLessThanOrEqual(LENGTHS[row.file as Clip] + 0.001);
  }
  expect(review.sources.map((source: { file: string }) => source.file)).toEqual(NAMES);
  for (const ranks of Object.values<number[]>(review.tovix_edit.replacements))
    for (const rank of ranks) expect(rows.has(rank)).toBe(true);
});

test('a song that cannot be analysed does not stay on the disk', async () => {
  const token = await house.signIn('ada@example.com');
  const session = (await house.call('POST', '/veloran/song-analysis', {}, token)).data;
  await house.call('PUT', session.upload.url, 'no song');
  const address = `/veloran/song-analysis/${session.analysisId}`;
  await house.call('POST', `${address}/start`, {}, token);
  await until(() => house.call('GET', address, undefined, token), 'error');
  // The record of the analysis may stay as JSON; the uploaded sound may not.
  const songs = async () =>
    (await readdir(join(house.dataFolder, 'songs'))).filter((name) => !name.endsWith('.json'));
  // Polled, since the error can be reported before the removal is through.
  await expect.poll(songs).toEqual([]);
});

// The beats fall every half second from 0 to 60 and the downbeats every two seconds. Second 21 is
// beat 42, the middle of a bar, so a cut there has to come from the segment and not from the bars.
// The silence from 39.5 to 40.5 surrounds the border of the two music regions.
test('other sections leave the cuts where the music turns and one song gives way to the next', async () => {
  const token = await house.signIn('ben@example.com');
  const beats = Array.from({ length: 121 }, (_, beat) => beat / 2);
  const song = {
    ...{ duration: 60, bpm: 120, beats, downbeats: beats.filter((_, beat) => beat % 4 === 0) },
    ...{ segments: [21], silenceRanges: [{ start: 39.5, end: 40.5 }] },
    musicRegions: [
      { start: 0, end: 40 },
      { start: 40, end: 60 },
    ],
    sections: [{ id: 'party', start: 0, end: 60 }],
  };
  const ask = async (path: string, body: unknown) =>
    (await house.call('POST', `/veloran/${path}`, body, token)).data;
  const first = await ask('contract-from-analysis', song);
  const sections = [
    { id: 'outdoor', start: 0, end: 8 },
    { id: 'dancing', start: 8, end: 60 },
  ];
  const contract = { ...first, silence_ranges: song.silenceRanges };
  // The same must hold for the first map, with one section, and for the one rebuilt with a border
  // at 8.
  for (const map of [first, await ask('recontract', { contract, sections })]) {
    expect(map.slots.map((slot: { start: number }) => slot.start)).toContain(21);
    expect(map.song_ending.join_blackouts).toEqual(song.silenceRanges);
  }
});
