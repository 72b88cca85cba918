/*
 * Tests the choice of words and pictures for a documentary, first by calling the choosing
 * functions directly, then through the routes of a running test house. The speeches at the top are
 * shared by several tests, which rely on their wording and on the place of each line. The last two
 * tests share one house, so each signs in with accounts of its own.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { resolveBroll } from '../../../backend/documentary/broll-selection.ts';
import { openTestHouse, type TestHouse } from '../../test-client.ts';
import { chooseBroll, readBrollRequest } from './broll.ts';
import { chooseExcerpts, type SpeechChoice } from './excerpts.ts';
import type { Run, Utterance } from './sentences.ts';

/** Each line is spoken for three seconds, with a pause of a second after it. */
const spoken = (...lines: string[]): Utterance[] =>
  lines.map((text, place) => ({ start: 4 * place, end: 4 * place + 3, text }));

/**
 * The first line is talk about the camera and the fifth a stammer. The third and fourth are one
 * sentence, broken by the pause between them.
 */
const VOWS = spoken(
  'is it running now',
  'I take you to be my husband',
  'I promise to make you laugh every day for the rest of',
  'our lives together',
  'the the ah',
  'and I will always save you the last piece of cake',
);
/**
 * The word "seven" occurs once, and a later test replaces it to imitate a second recording.
 */
const TOAST = spoken(
  'Ladies and gentlemen, good evening.',
  'I have known the groom since we were seven years old.',
  'He danced on the table at my birthday.',
  'So please raise your glasses to the happy couple.',
);
const INTERVIEW = spoken(
  'So we met on a train in the rain',
  'he asked me for the time and I was so nervous',
  'what i love about him is that he never gives up',
);
/**
 * The place in this list is the source number that a run refers to.
 */
const SOURCES = [VOWS, TOAST, INTERVIEW];

/**
 * The last line of a run belongs to it, so a run from 1 to 3 gives three lines. Works just for
 * runs that were chosen out of SOURCES.
 */
const textsOf = (runs: Run[]): string[] =>
  runs.map(({ source, first, last }) =>
    (SOURCES[source] as Utterance[])
      .slice(first, last + 1)
      .map(({ text }) => text)
      .join(' '),
  );

test('whole sentences that fit the type are proposed, and all of its speech can be chosen', () => {
  const chosen = (type: 'Vows' | 'Speeches' | 'Interviews') => {
    const { excerpts, eligible } = chooseExcerpts({ type, sources: SOURCES });
    return { proposed: textsOf(excerpts).join(' | '), eligible: textsOf(eligible).join(' | ') };
  };
  const vows = chosen('Vows');
  // The broken sentence is put together again, and the stammer after it parts the two excerpts,
  // which the bar shows.
  expect(vows.proposed).toMatch(/^I take you.*for the rest of our lives together \| and I will/);
  // What can be chosen is wider than what is proposed: the camera talk is in it, but neither the
  // stammer nor the speech of the other sources.
  expect(vows.eligible).toContain('is it running');
  expect(vows.eligible).not.toMatch(/the the ah|gentlemen|train/);
  expect(chosen('Speeches').proposed).toMatch(/raise your glasses to the happy couple\.$/);
  // An exact match without a bar: the interview is one unbroken run, and no other source adds to
  // it.
  expect(chosen('Interviews').eligible).toBe(INTERVIEW.map(({ text }) => text).join(' '));
});

test('a toast that begins like an interview can be chosen among speeches', () => {
  const sister = spoken('I am so happy to be here', 'we shared a room for sixteen years');
  const { eligible } = chooseExcerpts({ type: 'Speeches', sources: [TOAST, sister] });
  // One run from each source, so the sister is neither left out nor split.
  expect(eligible.map(({ source }) => source)).toEqual([0, 1]);
});

test('where nobody speaks as asked for, nothing is proposed, and all speech can be chosen', () => {
  const { excerpts, eligible } = chooseExcerpts({ type: 'Vows', sources: [TOAST] });
  // With no vow to be found, the whole toast is offered as a single run, from its first line to
  // its last.
  expect([excerpts, eligible]).toEqual([[], [{ source: 0, first: 0, last: TOAST.length - 1 }]]);
});

test('a speech that three cameras heard is proposed once', () => {
  // One word differs, so comparing the texts for equality would not reveal the copies.
  const heardWorse = TOAST.map((line) => ({ ...line, text: line.text.replace('seven', 'heaven') }));
  const sources = [TOAST, heardWorse, heardWorse];
  const { excerpts } = chooseExcerpts({ type: 'Speeches', sources });
  // The lines are looked up in the first recording whatever the source, as the three have the same
  // places. A passage proposed from two cameras thus appears here as a repeated line.
  const lines = excerpts.flatMap(({ first, last }) =>
    TOAST.slice(first, last + 1).map(({ text }) => text),
  );
  expect(new Set(lines).size).toBe(lines.length);
  expect(excerpts[0]?.source).toBe(0);
});

test('a vow is proposed once, however differently its second camera understood it', () => {
  const near = spoken(
    'I promise to carry your heavy suitcase through every airport',
    'I promise to water the flowers when you forget them again',
    'my wife you are the sunshine above our little garden',
  );
  // Switched on later.
  const far = [
    'I promise to marry your whole sweet case too very airport',
    'I promise to order flowers then until fort Venice game',
    'my wife you four sunshine enough hour little carton',
  ].map((text, place) => ({ start: 4 * place - 1.4, end: 4 * place + 1.6, text }));
  const { excerpts } = chooseExcerpts({ type: 'Vows', sources: [near, far] });
  // Which camera is taken is left open. The size of one also proves that something was proposed.
  expect(new Set(excerpts.map(({ source }) => source)).size).toBe(1);
});

/**
 * Five shots of each section in turn: candidates 0 to 4 show the preparation, 5 to 9 the ceremony,
 * 10 to 14 the reception and 15 to 19 the party. The first clip lasts 14 seconds, more than the 12
 * after which speech gets a rest.
 */
const film = (wishes = '') => ({
  types: ['Speeches'],
  clips: [
    {
      text: 'We danced all night and nobody wanted to go home when the music was over, not even her father',
      sourceRanges: [],
      duration: 14,
    },
    // Put together of two parts.
    {
      text: 'Thank you for coming',
      sourceRanges: [
        { start: 1, end: 6 },
        { start: 9, end: 14 },
      ],
      duration: 10,
    },
    { text: 'She came down the aisle', sourceRanges: [], duration: 6 },
  ],
  candidates: ['preparation', 'ceremony', 'reception', 'party']
    .flatMap((section) => Array.from({ length: 5 }, () => section))
    .map((section) => ({ section, duration: 1.8 })),
  preferences: { text: wishes, images: [] },
});
const sectionOf = (candidate: number) => film().candidates[candidate]?.section;

test('pictures between and over speeches show what is spoken of, each of them once', () => {
  const { clips, candidates } = film();
  // Each file is named after the number of its candidate, which is how a resolved shot is traced
  // back to its section below.
  const cuts = candidates.map(({ duration }, at) => ({
    file: `/${at}`,
    start: 0,
    dur: duration,
    speed: 1,
  }));
  const plan = {
    types: ['Speeches' as const],
    clips: clips.map(({ text }) => ({ path: '/a', text, ranges: [] })),
  };
  const { breaths, overlays } = resolveBroll(chooseBroll(readBrollRequest(film())), cuts, {
    plan,
    fps: 25,
  });
  const partOf = ({ file }: { file: string }) => sectionOf(Number(file.slice(1)));
  const [breath] = breaths;
  // The first clip passes 12 seconds by itself and the count starts again; the 10 seconds of the
  // second do not reach it.
  expect(breath?.afterClip).toBe(0);
  // Three shots of 1.8 seconds make 5.4, still under 6, so a fourth is taken and the rest lasts
  // 7.2.
  expect(breath?.shots.reduce((sum, { dur }) => sum + dur, 0)).toBeGreaterThan(6);
  // "Music" is word 12 of 19, about 8.8 seconds into the first clip, and brings a party picture;
  // "danced" comes too early and "father" too late. The second clip names no part, but its join
  // after 5 seconds is hidden from 4.6 on, by a picture of the reception, where speeches are at
  // home. "Aisle" leaves too little of the third clip to cover.
  expect(overlays.map((shot) => [shot.speechIndex, partOf(shot)])).toEqual([
    [0, 'party'],
    [1, 'reception'],
  ]);
  const interview = { ...film(), types: ['Interviews'] };
  // The same clips and pictures, so the type alone makes the difference.
  expect(chooseBroll(readBrollRequest(interview)).overlays).toEqual([]);
});

test('it is told truly which wishes for pictures were met', () => {
  // Five clauses, answered below in this order. The grandmother is no part of the day, no
  // candidate shows the outdoors, and the last clause does not speak of pictures.
  const wishes =
    'The preparation, but no dancing. Show my grandmother. Show the lake outside. Be kind';
  const { breaths, overlays, preference_results } = chooseBroll(readBrollRequest(film(wishes)));
  const shown = [...breaths.flatMap(({ shots }) => shots), ...overlays].map(({ candidate }) =>
    sectionOf(candidate),
  );
  expect(shown).toContain('preparation');
  // Without the wish, the first speech would bring a party picture, as in the test before.
  expect(shown).not.toContain('party');
  expect(preference_results?.map(({ kind, status }) => `${kind} ${status}`)).toEqual([
    'include applied',
    'exclude applied',
    'include unavailable',
    'include unavailable',
    'other not_applicable',
  ]);
});

let house: TestHouse;
beforeAll(async () => {
  house = await openTestHouse();
});
afterAll(() => house.end());

test('an answer is found again by its question, also after a restart, by its account alone', async () => {
  const [ada, bea] = [await house.signIn('ada@example.com'), await house.signIn('bea@example.com')];
  // The second source has no utterances, which must not keep the first from being answered.
  const body = { types: ['Vows'], sources: [{ utterances: VOWS }, {}] };
  const ask = async (token: string, retry = '') =>
    (await house.call('POST', `/documentary/speech${retry}`, body, token)).data.id;
  const answer = (id: string, token = ada) =>
    house.call('GET', `/documentary/result/${id}`, undefined, token);
  // Repeats the question until the expectation inside holds, then hands on the answer, be it done
  // or failed.
  const settled = (id: string) =>
    vi.waitFor(async () => {
      const { data } = await answer(id);
      expect(data.status).not.toBe('pending');
      return data;
    });

  // Set before the first question and spent on it: the retry that follows ends well.
  await house.call('POST', '/control/fail', { work: 'documentary' });
  const id = await ask(ada);
  expect((await settled(id)).status).toBe('failed');
  const retried = await ask(ada, '?retry=one');
  // Held back so that a pending choice exists when the house restarts; finishing it afterwards
  // shows that it was taken up from its record.
  await house.call('POST', '/control/hold', { work: 'documentary' });
  const waiting = await ask(ada, '?retry=two');
  expect((await answer(waiting)).data.status).toBe('pending');
  await house.restart();

  const { status, result } = await settled(waiting);
  expect(status).toBe('done');
  expect((result as SpeechChoice).excerpts.length).toBeGreaterThan(0);
  // A retry has another id but the same question, hence an equal result.
  expect((await settled(retried)).result).toEqual(result);
  // Both ids survive the restart, that of the failed choice included: asking again without a retry
  // still leads to the failure.
  expect([await ask(ada), await ask(ada, '?retry=two')]).toEqual([id, waiting]);
  expect(await ask(bea)).not.toBe(id);
  // To another account, the choice looks as if it did not exist.
  expect((await answer(retried, bea)).status).toBe(404);
});

test('a film is taken once for each revision, and the newest stays', async () => {
  const token = await house.signIn('cleo@example.com');
  const call = (path: string, body: unknown = {}) => house.call('POST', path, body, token);
  const { jobId } = (await call('/jobs', { name: 'Wedding', files: [], settings: {} })).data;
  // A revision is written as 64 characters, here one digit repeated.
  const address = (step: string, digit: string) =>
    `/documentary/films/${jobId}/${step}?revision=${digit.repeat(64)}`;
  // The whole path of one film: ask for an address, send the bytes there, then declare it
  // complete.
  const upload = async (digit: string) => {
    const { url } = (await call(address('upload', digit))).data;
    await house.call('PUT', url, Buffer.from('film'));
    return (await call(address('complete', digit))).status;
  };

  // Nothing has been uploaded yet, so there is nothing to complete.
  expect((await call(address('complete', 'a'))).status).toBe(409);
  expect([await upload('a'), await upload('b')]).toEqual([200, 200]);
  // The exact match also shows that no upload address is handed out for a film that is already
  // there.
  expect((await call(address('upload', 'b'))).data).toEqual({ complete: true });
  // The second film took the place of the first, which would have to be sent again.
  expect((await call(address('upload', 'a'))).data.complete).toBe(false);
  // Slashes and dots do not make a revision, so the request is refused as malformed.
  expect((await call(address('upload', '/../x'))).status).toBe(400);
});
