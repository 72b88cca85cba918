/*
 * Runs whole film jobs against a test service, from generated songs and clips to the finished
 * review, and checks the review as the board and the renderer would use it. The first test makes a
 * film, then a second one from the same clips with wishes and a mark, so its later half depends on
 * the result of the first. The other test sends clips that cannot fill the cut map and reads the
 * error. All of them share one service, one folder and one signed-in user.
 */
import { mkdtemp, readFile, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { resolvePlannedEnding } from '../../../backend/renders/song-end-policy.ts';
import { detectSongEnding } from '../../../backend/renders/song-ending-analysis.ts';
import type { ContractSlot } from '../../../common/films/song-contract.ts';
import { makeColourClips } from '../../../scripts/sample/colour-clips.ts';
import { makeSong } from '../../../scripts/sample/song.ts';
import { makeMedia } from '../../../tests/support/media.ts';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { buildBeatMap } from '../../../ui/film/model/beat-map.ts';
import { contractRequestOf } from '../../../ui/film/model/contract-request.ts';
import { analyseSong, type SongAnalysis } from '../../songs/songs.ts';
import { openTestHouse, type TestHouse } from '../../test-client.ts';

const CLIP_SECONDS = 4.6;
/** Digital silence between the songs. */
const PAUSE = 0.6;
/**
 * Two songs and the pause make 32.6 seconds of music.
 */
const SONG_SECONDS = 16;

let house: TestHouse;
let folder: string;
let token: string;

beforeAll(async () => {
  house = await openTestHouse();
  folder = await mkdtemp(join(tmpdir(), 'tovix-proposal-'));
  token = await house.signIn('ada@example.com');
});
afterAll(async () => {
  // The service is ended before the folder with the media is removed.
  await house.end();
  removeFolder(folder);
});

const call = async (method: string, path: string, body?: unknown) =>
  (await house.call(method, path, body, token)).data;

/** Two songs of different pace, mixed into one file as the application does. */
const makeMusic = async () => {
  const paths = await Promise.all([
    makeSong(folder, 'first.wav', { bpm: 124, seconds: SONG_SECONDS }),
    makeSong(folder, 'second.wav', { bpm: 142, seconds: SONG_SECONDS, key: 5 }),
  ]);
  // Pairs of path and analysis, so that the beat map can look up each song by its path.
  const analyses = await Promise.all(
    paths.map(async (path): Promise<[string, SongAnalysis]> => [path, await analyseSong(path)]),
  );
  // The start times have to agree with the mix below: the second song begins at 16.6, after 16
  // seconds of music and 0.6 of silence.
  const songs = paths.map((path, place) => ({
    ...{ path, name: basename(path), duration: SONG_SECONDS, trimStart: 0, trimEnd: 0 },
    ...{ startTime: place * (SONG_SECONDS + PAUSE), fadeIn: 0, fadeOut: 0 },
  }));
  // The first song is padded with the pause before both are joined, which puts real silence into
  // the file for the ending to be detected from.
  const mixed = await makeMedia(
    folder,
    'music.wav',
    ...paths.flatMap((path) => ['-i', path]),
    ...['-filter_complex', `[0]apad=pad_dur=${PAUSE}[first];[first][1]concat=n=2:v=0:a=1`],
  );
  const map = buildBeatMap(songs, Object.fromEntries(analyses));
  if (!map) throw new Error('The songs have no beats.');
  return { mixed, map, duration: 2 * SONG_SECONDS + PAUSE };
};

type JobFile = { path: string; section?: string };

interface Order {
  /** The film that has the files already. */
  earlier?: string;
  preferencesId?: string;
  momentPicks?: Record<string, number[]>;
}

/**
 * Sends a job the way the application does: create it, upload each file, submit, then wait. Files
 * are known by base name alone, so two files of one order must not share a name.
 */
const generate = async (contract: unknown, files: JobFile[], order: Order = {}) => {
  const { earlier, ...wishes } = order;
  const nameOf = ({ path }: JobFile) => basename(path);
  const job = await call('POST', '/jobs', {
    files: files.map((file) => ({ filename: nameOf(file), size: 1 })),
    settings: {
      ...{ mode: 'veloran', songFilename: 'music.wav', approvedSongContract: contract },
      ...wishes,
      sourceTags: Object.fromEntries(
        files.flatMap((file) => (file.section ? [[nameOf(file), file.section]] : [])),
      ),
    },
  });
  for (const file of files) {
    const filename = nameOf(file);
    const reuse = earlier && { reuse_job_id: earlier, reuse_filename: filename };
    const slot = await call('POST', `/jobs/${job.jobId}/upload-slot`, { filename, ...reuse });
    // A file taken over from the earlier job is marked as uploaded already and is not sent again.
    if (!slot.uploaded) await call('PUT', slot.url, await readFile(file.path));
  }
  await call('POST', `/jobs/${job.jobId}/submit`);
  // There is no limit of its own here; a job that never ends is stopped by the time limit of the
  // test. An error is returned like a success, so callers can read its message.
  for (;;) {
    const state = await call('GET', `/jobs/${job.jobId}`);
    if (state.status === 'done' || state.status === 'error') return state;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
};

test('two songs and small clips become a film that can be rendered as it is proposed', async () => {
  const [{ mixed, map, duration }, clips] = await Promise.all([
    makeMusic(),
    makeColourClips(folder, 14, { seconds: CLIP_SECONDS }),
  ]);
  // The party runs across the pause between the songs, from 13 to 32.6, so the silence lies inside
  // a section and not at its edge.
  const sections = [
    { id: 'outdoor', label: 'Outdoor', start: 0, end: 13 },
    { id: 'party', label: 'Party', start: 13, end: duration },
  ];
  const contract = await call('POST', '/veloran/contract-from-analysis', {
    ...contractRequestOf(map, duration),
    ...{
      song: 'music.wav',
      segments: map.segments,
      transitionAnchors: [],
      slotKinds: {},
      sections,
    },
    ...(await detectSongEnding(mixed, duration)),
  });
  // Six clips are outdoor and eight are party. The song comes last, which makes upload-0 a clip.
  const files: JobFile[] = [
    ...clips.map((path, place) => ({ path, section: place < 6 ? 'outdoor' : 'party' })),
    { path: mixed },
  ];
  const done = await generate(contract, files);
  const review = await call('GET', done.selectedClipsUrl);

  // The cuts fill the planned length, summed up in frames as the renderer does.
  const { slots, song_ending } = review.song_contract;
  const frame = (time: number) => Math.round(time * 25);
  // Both ends are rounded, not the length, so errors do not add up. Cuts ending at 1.03 and 2.05
  // end at frames 26 and 51 and last 1.04 and 1 second; rounding the lengths would give 52 frames.
  const cuts = slots.map(({ start, end }: ContractSlot) => ({
    dur: (frame(end) - frame(start)) / 25,
  }));
  expect(slots[0].start).toBe(0);
  // The index counts from the second slot, so slots[index] is the one before.
  for (const [index, slot] of slots.slice(1).entries()) expect(slot.start).toBe(slots[index].end);
  const [pause] = resolvePlannedEnding(song_ending, cuts)?.pauses ?? [];
  // The start is in frames: 400 to 424 fall in second 16, where the first song ends. Without a
  // pause the value is 0 and the check fails.
  expect(Math.floor((pause?.start ?? 0) / 25)).toBe(16);

  // Every slot has a row of its section; every row is a moment of its own inside its file.
  // biome-ignore lint/suspicious/noExplicitAny: a document of the service
  const rows = new Map<number, any>(review.selections.map((row: any) => [row.section_rank, row]));
  // A rank used twice would overwrite a row and make the map smaller than the list.
  expect(rows.size).toBe(review.selections.length);
  const film = review.tovix_edit.order.map((rank: number) => rows.get(rank));
  expect(film.map((row: { section_id: string }) => row.section_id)).toEqual(
    slots.map(({ section }: ContractSlot) => section),
  );
  const sectionOf = new Map(files.map(({ path, section }) => [basename(path), section]));
  for (const row of rows.values()) {
    expect(sectionOf.get(row.file)).toBe(row.section_id);
    expect(row.start).toBeGreaterThanOrEqual(0);
    expect(row.end).toBeLessThanOrEqual(CLIP_SECONDS);
  }
  // A row must hold enough footage to play its cut at normal speed; the millisecond allows for
  // rounded times.
  for (const [index, row] of film.entries())
    expect(row.end - row.start).toBeGreaterThanOrEqual(cuts[index].dur - 0.001);
  // No clip is shown twice, which also keeps the unwanted and the marked file apart further down.
  expect(new Set(film.map(({ file }: { file: string }) => file)).size).toBe(film.length);

  // Each shot can be exchanged for another moment of its section that is not in the film.
  for (const [index, row] of film.entries()) {
    const others = review.tovix_edit.replacements[row.section_rank];
    expect(others.length).toBeGreaterThan(0);
    for (const rank of others) {
      const other = rows.get(rank);
      // Both rows come from the same map, so comparing them as objects is enough.
      expect(film).not.toContain(other);
      expect(other.section_id).toBe(row.section_id);
      expect(other.end - other.start).toBeGreaterThanOrEqual(cuts[index].dur - 0.001);
    }
  }

  // The board's Storage is filled only when all that it names is known.
  const names = clips.map((path) => basename(path));
  // The song is not among the sources, and the clips keep the order in which they were sent.
  expect(review.sources.map(({ file }: { file: string }) => file)).toEqual(names);
  expect(Object.keys(review.score_curves)).toEqual(names);
  for (const { file, end } of review.storage_candidates) {
    expect(names).toContain(file);
    expect(end).toBeLessThanOrEqual(CLIP_SECONDS);
  }

  // Another film of the same clips takes over what was measured of them, and follows its wishes:
  // a second that was marked is seen.
  const unwanted = film[0].file;
  const text = `Without ${unwanted}. No drone shots.`;
  // One empty record is enough, as pictures are only counted.
  const { id } = await call('POST', '/documentary/preferences', { text, images: [{}] });
  const { file: marked, start } = film[1];
  // The mark is put away from the start of the moment shown before: a start of 1.5 gives 0.5,
  // which that moment did not contain, and a start of 0.2 gives 4.1.
  const second = start > 1 ? 0.5 : CLIP_SECONDS - 0.5;
  const again = await generate(contract, files, {
    ...{ earlier: done.jobId, preferencesId: id, momentPicks: { [marked]: [second] } },
  });
  expect(again.status).toBe('done');
  const measures = (jobId: string) =>
    stat(join(house.dataFolder, 'jobs', jobId, 'upload-0.measures'));
  // The same inode means that both jobs hold one file, so the clip was not measured a second time.
  expect((await measures(again.jobId)).ino).toBe((await measures(done.jobId)).ino);
  const { tovix_edit, selections } = await call('GET', again.selectedClipsUrl);
  // The selections also hold the spares, which may still come from the unwanted clip; only ranks
  // in the order are in the film.
  const shown = selections.filter(({ section_rank }: { section_rank: number }) =>
    tovix_edit.order.includes(section_rank),
  );
  expect(shown.map(({ file }: { file: string }) => file)).not.toContain(unwanted);
  const withMark = shown.find(({ file }: { file: string }) => file === marked);
  expect(withMark.start).toBeLessThanOrEqual(second);
  expect(withMark.end).toBeGreaterThanOrEqual(second);
  // The reports follow the order of the text, with the pictures last, and form one list inside
  // another.
  expect(tovix_edit.preference_reports).toMatchObject([
    [
      { request: `Without ${unwanted}.`, status: 'applied' },
      { request: 'No drone shots.', status: 'unavailable' },
      { request: 'Attached pictures', status: 'unavailable' },
    ],
  ]);
});

test('a film that cannot be made says what is wrong with its clips', async () => {
  const slot = {
    start: 0,
    end: 2,
    kind: 'bar',
    section: 'party',
    section_label: 'Party',
    beats: 4,
  };
  const contract = { slots: [slot], content_sections: [{ id: 'party' }] };
  // Half a second cannot fill the slot of 2 seconds, which takes a full second even at half speed.
  const short = await makeMedia(folder, 'short.mp4', '-f', 'lavfi', '-i', 'testsrc2=d=0.5:s=64x36');
  // This source text is sent as a clip, since it exists and is no video.
  const damaged = join(import.meta.dirname, 'proposal.test.ts');
  const messageFor = async (files: JobFile[]) => (await generate(contract, files)).errorMessage;
  expect(await messageFor([{ path: short, section: 'party' }])).toContain('long enough');
  expect(await messageFor([{ path: damaged, section: 'party' }])).toContain('could not be read');
  // The only section of the contract is left without a clip, and the message names it by its
  // label.
  expect(await messageFor([{ path: short, section: 'outdoor' }])).toContain(
    'No clip is tagged Party',
  );
});
