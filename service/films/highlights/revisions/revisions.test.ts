/*
 * Sends wishes through the routes of a test service and checks which shots change. `beforeAll`
 * opens the service, renders short clips with ffmpeg and finishes one job that several tests
 * share; `revise` posts a wish, waits in `resultOf` and applies the changes to the round. What a
 * revision sends away still counts for later revisions of the same job, so a test that depends on
 * exact leftovers finishes a job of its own.
 */
import { mkdtemp, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { makeMedia } from '../../../../tests/support/media.ts';
import { FACE, HEIGHT, paint, WIDTH } from '../../../../tests/support/painted-face.ts';
import { removeFolder } from '../../../../tests/support/remove-folder.ts';
import { openTestHouse, type TestHouse } from '../../../test-client.ts';
import type { Change, WishResult } from './revise.ts';

// Too short for a second moment beside the one in the round.
const SECONDS = 3;
// Scenes that nobody would take for one another.
const SCENES: Record<string, string> = {
  'O1.mp4': 'testsrc2=s=320x180:r=25',
  'O2.mp4': 'testsrc2=s=320x180:r=25,vflip',
  'O3.mp4': 'smptehdbars=s=320x180:r=25,rotate=1.2',
  'O4.mp4': 'testsrc=s=320x180:r=25',
  'P1.mp4': 'smptebars=s=320x180:r=25',
  'P2.mp4': 'smptebars=s=320x180:r=25,vflip',
  'P3.mp4': 'rgbtestsrc=s=320x180:r=25',
  'P4.mp4': 'testsrc=s=320x180:r=25,hflip,negate',
};
const NAMES = Object.keys(SCENES);
/**
 * The first letter of a clip's name decides its section: O for outdoor, P for party. The table of
 * wishes relies on this when it accepts another clip of the same section.
 */
const SOURCE_TAGS = Object.fromEntries(
  NAMES.map((name) => [name, name.startsWith('O') ? 'outdoor' : 'party']),
);
/**
 * O4 and P4 are left out, so each section has exactly one clip that the round does not show yet.
 * That makes the replacement predictable in many of the tests below.
 */
const ROUND = ['O1.mp4', 'O2.mp4', 'O3.mp4', 'P1.mp4', 'P2.mp4', 'P3.mp4'];

let house: TestHouse;
let folder: string;
let ada: string;
let jobId: string;

beforeAll(async () => {
  // A revision that fails is logged with console.error; the mock keeps that out of the test
  // output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  house = await openTestHouse();
  folder = await mkdtemp(join(tmpdir(), 'tovix-revisions-'));
  ada = await house.signIn('ada@example.com');
  const veloranSections = [
    { id: 'outdoor', label: 'By the lake' },
    { id: 'party', label: 'Party' },
  ];
  await Promise.all(
    Object.entries(SCENES).map(([name, scene]) => {
      const args = ['-f', 'lavfi', '-i', scene, '-t', String(SECONDS)];
      return makeMedia(folder, name, ...args, '-preset', 'ultrafast');
    }),
  );
  // Has to come after the clips are rendered, because `finishJob` reads them from the folder to
  // upload them.
  jobId = await finishJob(NAMES, { sourceTags: SOURCE_TAGS, veloranSections });
});
afterAll(async () => {
  await house.end();
  removeFolder(folder);
});

const call = async (method: string, path: string, body?: unknown) =>
  (await house.call(method, path, body, ada)).data;

/** A film whose clips are at the service. */
const finishJob = async (names: string[], settings: object): Promise<string> => {
  // The size given here is a mere 1, whatever the clip weighs; the real bytes follow in the upload
  // below.
  const files = names.map((filename) => ({ filename, size: 1 }));
  const job = await call('POST', '/jobs', { files, settings: { mode: 'veloran', ...settings } });
  for (const filename of names) {
    const { url } = await call('POST', `/jobs/${job.jobId}/upload-slot`, { filename });
    await call('PUT', url, await readFile(join(folder, filename)));
  }
  // A revision of a job that is not done is refused with 409, so the job is set to done by hand
  // once its clips are uploaded.
  await call('POST', `/control/jobs/${job.jobId}`, { status: 'done' });
  return job.jobId;
};

/**
 * Six shots of 1.2 seconds follow one another, so shot 3 runs from 2.4 to 3.6 seconds and is the
 * one meant by "0:03". Starting at 1, a shot ends at 2.2 and stays inside its clip of 3 seconds.
 */
const baseline = ROUND.map((file) => ({
  ...{ file, start: 1, dur: 1.2, speed: 1, liveAudio: false },
  sectionId: file.startsWith('O') ? 'outdoor' : 'party',
}));

/**
 * Asks again every 30 ms until the revision is done or failed. There is no limit here, so one that
 * stays in processing ends with the timeout of the test. A failure is thrown with the message of
 * the service.
 */
const resultOf = async (id: string): Promise<{ changes: Change[]; results: WishResult[] }> => {
  for (;;) {
    const { status, result, message } = await call('GET', `/veloran/revisions/${id}`);
    if (status === 'done') return result;
    if (status === 'failed') throw new Error(message);
    await new Promise((resolve) => setTimeout(resolve, 30));
  }
};

const revise = async (notes: string, images: string[] = [], cuts = baseline) => {
  const body = { jobId, baseline: cuts, notes, images };
  const { id } = await call('POST', '/veloran/revisions', body);
  const { changes, results } = await resultOf(id);
  // Starts from `ROUND` even when other cuts were passed, so `files` describes the new round only
  // for cuts that show these same clips in this order.
  const files = [...ROUND];
  for (const { slot, file } of changes) files[slot] = file;
  return { changes, files, statuses: results.map(({ status }) => status), results };
};

/** The second that a picture of a clip shows, as a page attaches it. */
const pictureOf = async (file: string): Promise<string> => {
  const clip = join(folder, file);
  // Takes one frame at 1.5 seconds, which lies inside the part from 1 to 2.2 that the shots of
  // `baseline` show.
  const path = await makeMedia(folder, `${file}.png`, '-ss', '1.5', '-i', clip, '-frames:v', '1');
  return `data:image/png;base64,${(await readFile(path)).toString('base64')}`;
};

// A row holds the wish, the clips expected at the six places and the status of each result. For
// "More of the party" the three party shots grow by a third, which is one: O3 stands beside them
// and gives way to P4. For "Shots 1 and 2 longer" shot 1 has no free neighbour, as shot 2 is named
// too, while shot 2 goes on through place 3.
test.each<[string, (string | undefined)[], string[]]>([
  // What each place shows then; undefined for something new of the same section.
  ['Another shot at 0:03', ['O1', 'O2', undefined, 'P1', 'P2', 'P3'], ['applied']],
  ['Replace the shot at 0:03 with a party shot', ['O1', 'O2', 'P4', 'P1', 'P2', 'P3'], ['applied']],
  ['Without O1 and p2.MP4!', [undefined, 'O2', 'O3', 'P1', undefined, 'P3'], ['applied']],
  ['Longer shots by the lake', ['O1', 'O1', 'O3', 'P1', 'P2', 'P3'], ['applied']],
  ['The third shot longer', ['O1', 'O3', 'O3', 'P1', 'P2', 'P3'], ['applied']],
  ['Shots 1 and 2 longer', ['O1', 'O2', 'O2', 'P1', 'P2', 'P3'], ['applied', 'not_applied']],
  ['Shorter shots', ['O1', 'O2', 'O3', 'P1', 'P2', 'P3'], ['not_applied']],
  ['More of the party', ['O1', 'O2', 'P4', 'P1', 'P2', 'P3'], ['applied']],
  ['Less party', ['O1', 'O2', 'O3', 'O4', 'P2', 'P3'], ['applied']],
  [
    'No more party and shot 9 is bad',
    ['O1', 'O2', 'O3', 'O4', 'P2', 'P3'],
    ['applied', 'not_applied'],
  ],
  ['Remove the party shots', ['O1', 'O2', 'O3', 'O4', 'P2', 'P3'], ['applied', 'not_applied']],
  ['Other shots in the party', ['O1', 'O2', 'O3', 'P4', 'P2', 'P3'], ['applied', 'not_applied']],
  ['Keep shot 1. Not O1 and O2', ['O1', undefined, 'O3', 'P1', 'P2', 'P3'], ['applied', 'applied']],
  ['Use O4.mp4 in place of O1.mp4', ['O1', 'O2', 'O3', 'P1', 'P2', 'P3'], ['not_applied']],
  ["Don't keep shot 2, it is shaky", ['O1', undefined, 'O3', 'P1', 'P2', 'P3'], ['applied']],
  ['Make it magical', ['O1', 'O2', 'O3', 'P1', 'P2', 'P3'], ['not_applied']],
])('%s', async (notes, expected, statuses) => {
  const revised = await revise(notes);
  expect(revised.results).toMatchObject(statuses.map((status) => ({ status })));
  // Where a clip is named, the place must show exactly that one. Where it is undefined, the first
  // letter must stay the same and the clip must differ from the old one.
  for (const [place, file] of revised.files.entries()) {
    const old = ROUND[place] as string;
    if (expected[place]) expect(file).toBe(`${expected[place]}.mp4`);
    else expect([file[0], file]).toEqual([old[0], expect.not.stringContaining(old)]);
  }
  // A result carries a reason exactly when it was not applied; the reason is also passed as the
  // message shown if this fails.
  for (const { reason, status } of revised.results)
    expect(reason !== '', reason).toBe(status === 'not_applied');
});

test('what one revision sent away comes back in none that follows', async () => {
  // A job of its own, so that nothing sent away by the wishes above has already used up the clips
  // this test counts on.
  const own = await finishJob(NAMES, { sourceTags: SOURCE_TAGS });
  const ask = async (notes: string, cuts: object[]) =>
    resultOf((await call('POST', '/veloran/revisions', { jobId: own, baseline: cuts, notes })).id);
  // The three party shots alone, now at slots 0 to 2. The first runs from 0 to 1.2 seconds, so
  // "0:01" means P1.
  const party = baseline.slice(3);
  const notes = 'Remove the bars at 0:01 and use another party shot';
  const first = await ask(notes, party);
  expect(first.changes).toMatchObject([{ slot: 0, file: 'P4.mp4' }]);
  const revised = party.map((cut, slot) => (slot === 0 ? { ...cut, file: 'P4.mp4' } : cut));
  // P2, P3 and P4 are in the round and P1 was sent away by the first revision. No party clip is
  // left, so the wish must fail rather than bring P1 back.
  const second = await ask('Another shot for shot 2', revised);
  expect(second.changes).toEqual([]);
  expect(second.results).toMatchObject([{ status: 'not_applied' }]);
});

test('a shot that goes on through a cut is shortened, one that speaks is left alone', async () => {
  // Starting at 0 leaves room for two shots in a row from one clip: 0 to 1.2 and 1.2 to 2.4, of 3
  // seconds.
  const [first, second, ...others] = baseline.map((cut) => ({ ...cut, start: 0 }));
  if (!first || !second) throw new Error('The round has no shots.');
  // The second shot starts where the first ends in the same clip, so both are seen as one long
  // shot. Shortening it means showing something else at slot 1. O2 has dropped out of this round,
  // so it may be chosen as well as O4.
  const long = [first, { ...first, start: first.dur }, ...others];
  const shortened = await revise('The first shot is too long', [], long);
  expect(shortened.changes).toMatchObject([{ slot: 1, file: expect.stringMatching(/O[24]/) }]);

  // Shot 4, at place 3, carries its own sound. A wish for the whole party passes over it, and the
  // one unused clip, P4, goes to slot 4 instead.
  const speaking = baseline.map((cut, place) => ({ ...cut, liveAudio: place === 3 }));
  const { changes } = await revise('Another shot everywhere in the party', [], speaking);
  expect(changes.map(({ slot }) => slot)).toEqual([4]);
  // Naming the shot itself is what allows it to be exchanged despite its sound.
  const named = await revise('Another shot for shot 4', [], speaking);
  expect(named.changes.map(({ slot }) => slot)).toEqual([3]);
});

test('a picture that lies on its side is turned until its people stand', async () => {
  const picture = join(folder, 'face.pgm');
  // The header of a binary PGM picture: width, height and the highest grey value, followed by one
  // byte for each pixel.
  const head = Buffer.from(`P5 ${WIDTH} ${HEIGHT} 255\n`);
  await writeFile(picture, Buffer.concat([head, paint(FACE, 34)]));
  // The still picture is repeated for 3 seconds, and transpose=2 turns it 90 degrees
  // anticlockwise. Turning it 90 degrees clockwise makes the face stand again, which is the
  // rotation expected below.
  const lying = ['-loop', '1', '-i', picture, '-t', '3', '-vf', 'transpose=2'];
  await makeMedia(folder, 'face.mp4', ...lying, '-pix_fmt', 'yuv420p');
  const cuts = ['face.mp4', 'O1.mp4'].map((file) => ({ ...baseline[0], file }));
  const body = { jobId: await finishJob(['face.mp4', 'O1.mp4'], {}), baseline: cuts };
  const notes = 'Both shots, shot 1 and shot 2, are sideways';
  const { id } = await call('POST', '/veloran/revisions', { ...body, notes });
  const { changes, results } = await resultOf(id);
  expect(changes).toMatchObject([{ slot: 0, rotation: 90 }]);
  // O1 is a test pattern without people, so nothing tells which way is up and the wish for shot 2
  // is not met.
  expect(results).toMatchObject([{ status: 'applied' }, { status: 'not_applied' }]);
});

test('a picture that was turned is shown as its camera held it again', async () => {
  const { changes } = await revise('Turn the second shot back');
  // Null has to be sent explicitly: it says that the shot is shown as filmed, whereas a missing
  // rotation would say nothing.
  expect(changes).toEqual([{ slot: 1, file: 'O2.mp4', start: 1, rotation: null }]);
});

test('a picture tells which shot is meant; six of 8 MB fit', async () => {
  const shown = await pictureOf('P2.mp4');
  // Exactly at the limit of 8 MB. These are zero bytes under a picture's type, so they test the
  // weight alone and point to no shot.
  const heavy = `data:image/png;base64,${Buffer.alloc(8 * 1024 * 1024).toString('base64')}`;
  const { changes, results } = await revise('Another shot for this one', [
    shown,
    ...Array.from({ length: 5 }, () => heavy),
  ]);
  expect(results).toMatchObject([{ status: 'applied' }]);
  // The picture comes from P2, which is shot 5, so slot 4 changes, and P4 is the party clip not
  // yet shown.
  expect(changes).toMatchObject([{ slot: 4, file: 'P4.mp4' }]);

  // O4 belongs to the job but not to the round, so its picture matches no shot.
  const elsewhere = await revise('Replace this shot', [await pictureOf('O4.mp4')]);
  expect(elsewhere.results[0]?.reason).toContain('shows none of the shots');
  // A picture without notes gets past the check for an empty request, which needs both to be
  // missing. It still ends as not applied, since no wish was written.
  expect((await revise('', [shown])).results).toMatchObject([{ status: 'not_applied' }]);
});

test('one request is one revision, also when the service was ended in the middle of it', async () => {
  const body = { jobId, baseline, notes: 'Turn shot 2 upside down and shot 4 to the left' };
  const ask = async (other = {}) =>
    (await call('POST', '/veloran/revisions', { ...body, ...other })).id;
  // Holding the work keeps the revision waiting, so the next lines can see it in processing and
  // send the same request again before it has run.
  await call('POST', '/control/hold', { work: 'revisions' });
  const id = await ask();
  expect(await call('GET', `/veloran/revisions/${id}`)).toEqual({ status: 'processing' });
  expect(await ask()).toBe(id);
  // The revision is still waiting in storage when the service ends. It has to be taken up again
  // after the restart without a new request.
  await house.restart();
  expect((await resultOf(id)).changes).toEqual([
    { slot: 1, file: 'O2.mp4', start: 1, rotation: 180 },
    { slot: 3, file: 'P1.mp4', start: 1, rotation: 270 },
  ]);
  expect(await ask()).toBe(id);
  // The notes are part of the hash, so another wish for the same round gets an id of its own.
  expect(await ask({ notes: 'Turn shot 2 upside down' })).not.toBe(id);
});

test('what cannot be a revision is refused in plain words', async () => {
  const bea = await house.signIn('bea@example.com');
  // Goes to `house.call` directly because `call` keeps just the data, and the status is needed
  // here.
  const send = (change: object, token = ada) => {
    const body = { jobId, baseline, notes: 'Shorter shots', images: [], ...change };
    return house.call('POST', '/veloran/revisions', body, token);
  };
  const { id } = (await send({})).data;
  const foreign = await house.call('GET', `/veloran/revisions/${id}`, undefined, bea);
  // One byte more than a picture may have.
  const tooHeavy = Buffer.alloc(8 * 1024 * 1024 + 1).toString('base64');
  const unfinished = (await call('POST', '/jobs', { files: [] })).jobId;
  const replies = [
    foreign,
    await send({}, bea),
    await send({ jobId: unfinished }),
    await send({ notes: ' ' }),
    await send({ baseline: [] }),
    await send({ baseline: [{ ...baseline[0], start: -1 }] }),
    await send({ images: ['data:text/html;base64,AAAA'] }),
    await send({ images: [`data:image/png;base64,${tooHeavy}`] }),
  ];
  // In the order of `replies`. What belongs to somebody else is answered with 404, as if it did
  // not exist, so that Bea does not learn of it.
  expect(replies.map(({ status, data }) => `${status} ${data.detail}`)).toEqual([
    '404 This revision does not exist.',
    '404 This job does not exist.',
    '409 This film is not finished yet.',
    '422 Write what is to change in this round.',
    '422 This round has no shots.',
    '422 A shot of this round has no place in its clip.',
    '422 One of the attached files is no picture.',
    '413 A picture may have 8 MB at most.',
  ]);
});
