/*
 * Applies edits to a stocked board one after another and checks which clips then lie in which
 * place. The film has the sections preparation, outdoor and party with four shots each, so indexes
 * 0 to 3, 4 to 7 and 8 to 11 belong to them in that order. Clips are told apart by the name of
 * their file and their start in it. Where an edit must be refused, the tests ask for the same
 * object back and not for an equal one.
 */
import { expect, test } from 'vitest';
import type { BoardEdits } from '../../../common/films/board-edits.ts';
import { clipsOnBoard, slotsOf, stockedBoard } from '../../../tests/support/stocked-board.ts';
import { readPieces } from '../model/board-pieces.ts';
import type { BoardFile } from '../model/board-source.ts';
import { filmEntries } from '../model/film-entries.ts';
import { nextReplacementCandidate } from '../model/replacement-cycle.ts';
import { buildGenerateClipList } from '../model/round-picks.ts';
import { beginRoundResize } from '../model/round-sections.ts';
import { fillsCut } from '../model/shot-timing.ts';
import { storageClipId } from '../model/storage/clip.ts';
import { addToFilm } from './add-to-film.ts';
import { cycleReplacement } from './cycle-replacement.ts';
import { fitResizedFilm } from './fit-resized-film.ts';
import { isChanged, resetBoard } from './reset-board.ts';
import { sendToStorage } from './send-to-storage.ts';
import { dedupeBrollClips } from './tidy-clips.ts';
import { transferClips } from './transfer-clips.ts';

/**
 * Shared by the tests, so an edit that changed these objects in place would spoil the tests after
 * it.
 */
const { board, edits: stocked } = stockedBoard();

/** The starts of a place's clips, as "outdoor 4". */
const clipsIn = (edits: BoardEdits, list: string, section?: string): string[] =>
  (readPieces(board, edits).get(list) ?? [])
    .filter(({ sectionId }) => !section || sectionId === section)
    .map(({ clip }) => `${clip?.name.split('.')[0]} ${clip?.start_in_file}`);
const storageId = (name: string, start: number) =>
  storageClipId({ file: `/day/${name}.mp4`, start_in_file: start });
/**
 * The id is made from path and start without looking at the board, so it can also name a clip that
 * does not exist, such as party 99.
 */
const stored = (name: string, start: number) => ({
  kind: 'storage' as const,
  id: storageId(name, start),
});
const inFilm = (id: string) => ({ kind: 'film' as const, id });

test('the cycle keeps its order while candidates come and go', () => {
  const [a, b, c] = ['a', 'b', 'c'].map((id) => ({ id })) as [
    { id: string },
    { id: string },
    { id: string },
  ];
  const previous = { order: ['a', 'b', 'c'], shelfIds: [] };
  const step = (direction: number) =>
    nextReplacementCandidate({ currentId: 'b', reserves: [c, a], previous, direction }).candidate;
  // From b, one step forward is c and one back is a, though the candidates arrive as c, a. Three
  // steps lead round to b itself, which is no replacement, and NaN counts as one step forward.
  expect([step(1), step(-1), step(3), step(Number.NaN)]).toEqual([c, a, null, c]);
  // The current clip alone leaves nothing to change to.
  expect(nextReplacementCandidate({ currentId: 'b', reserves: [b] }).candidate).toBeNull();
  // The earlier order knows only c, which came from the shelf. The current clip and the reserve
  // still go before it, so the shelf stays last.
  const withShelf = { currentId: 'b', reserves: [a], shelf: [c] };
  expect(
    nextReplacementCandidate({ ...withShelf, previous: { order: ['c'], shelfIds: ['c'] } }).cycle,
  ).toEqual({ order: ['b', 'a', 'c'], shelfIds: ['c'] });
});

test('a shot is clicked through the reserves, then through Storage from the nearest on, and is back', () => {
  const reserves = [stored('outdoor', 14), stored('outdoor', 2)];
  let edits = transferClips(board, reserves, { kind: 'reserves', sectionId: 'outdoor' })(stocked);
  const seen: string[] = [];
  // Each round notes the shot before it clicks, so the sixth entry shows the film after five
  // clicks, when the first shot is back.
  for (let click = 0; click < 6; click++) {
    // Read anew each time, since a replacement brings its own name; only the index stays the same.
    const name = edits.order?.[5] ?? '';
    seen.push(clipsIn(edits, 'film')[5] ?? '');
    edits = cycleReplacement(board, name)(edits);
    expect(clipsIn(edits, 'film', 'outdoor')).toHaveLength(4);
  }
  // After the reserves 2 and 14, Storage gives 6 before 10, because nearness is measured from the
  // first shot at 4. Measured again from 14, 10 would come first, so this also shows that the
  // order is kept.
  expect(seen).toEqual([
    'outdoor 4',
    'outdoor 2',
    'outdoor 14',
    'outdoor 6',
    'outdoor 10',
    'outdoor 4',
  ]);
});

test('clips trade places, with their sections, or nothing happens', () => {
  const film = (edits: BoardEdits) => clipsIn(edits, 'film');
  const shot = inFilm('party.mp4@4');
  const traded = transferClips(board, [stored('outdoor', 2)], shot)(stocked);
  expect(film(traded)[9]).toBe('outdoor 2');
  // The shot that leaves the film takes the section of the clip that came in, and its place in
  // Storage.
  expect(clipsIn(traded, 'storage', 'outdoor')[0]).toBe('party 4');
  const across = transferClips(board, [inFilm('preparation.mp4@0')], shot)(stocked);
  expect([film(across)[0], film(across)[9]]).toEqual(['party 4', 'preparation 0']);

  // Puts the first clip of the batch into `brollClips` too, so that it lies in two places at once.
  const twice = { ...stocked, brollClips: stocked.brollSession?.batch.slice(0, 1) };
  // In order: a clip that lies in two places, a shot dropped on itself, a clip that does not
  // exist, a section with no room for a fifth shot, a shot leaving the film with nothing in
  // return, and an excluded shot as the target.
  const refused: [
    BoardEdits,
    Parameters<typeof transferClips>[1],
    Parameters<typeof transferClips>[2],
  ][] = [
    [twice, [stored('preparation', 2)], shot],
    [stocked, [shot], shot],
    [stocked, [stored('party', 99)], shot],
    [stocked, [stored('party', 2)], { kind: 'film', sectionId: 'party' }],
    [stocked, [shot], { kind: 'storage', sectionId: 'party' }],
    [{ ...stocked, excluded: [shot.id] }, [stored('party', 2)], shot],
  ];
  // `toBe` compares identity, which is how code such as `cycleReplacement` notices that nothing
  // was done.
  for (const [edits, from, to] of refused)
    expect(transferClips(board, from, to)(edits)).toBe(edits);
});

test('shots of one file stay the shots that they are, though the review gives them no keys', () => {
  // Without keys, the four party shots have only their file in common to go by, which is where
  // they could be mixed up.
  const selections = board.review?.selections?.map(({ key: _key, ...row }) => row);
  const keyless = { ...board, review: { ...board.review, selections } };
  const starts = (edits: BoardEdits) =>
    filmEntries({ ...keyless, edits }).map(({ rawRow }) => rawRow.start);
  const traded = transferClips(keyless, [stored('outdoor', 2)], inFilm('party.mp4'))(stocked);
  // Only index 8, the first party shot, gets the new start 2; the other shots of the same file
  // keep theirs.
  expect(starts(traded)).toEqual(starts(stocked).with(8, 2));
});

test('reserves go back to Storage where they were filmed, and into a film that misses some', () => {
  const clips = [stored('party', 6), stored('party', 10), stored('outdoor', 2)];
  const shelved = transferClips(board, clips, { kind: 'reserves', sectionId: 'outdoor' })(stocked);
  const reserves = (readPieces(board, shelved).get('reserves outdoor') ?? []).map(
    ({ id, sectionId }) => ({ kind: 'reserves' as const, id, sectionId }),
  );
  expect(reserves).toHaveLength(3);
  // Sent back in reverse, so the order of Storage can only match if clips are sorted in and not
  // appended.
  const back = sendToStorage(board, reserves.toReversed())(shelved);
  expect(clipsIn(back, 'storage')).toEqual(clipsIn(stocked, 'storage'));
  expect(back.brollSession?.picked).toHaveLength(3);

  const [first] = reserves as [(typeof reserves)[0]];
  // Outdoor has four shots for four cuts, so there is no room yet.
  expect(addToFilm(board, first)(shelved)).toBe(shelved);
  // A fifth cut for outdoor makes room for exactly one reserve.
  const larger = { ...shelved, roundSlots: slotsOf([4, 5, 4]) };
  const added = addToFilm(board, first)(larger);
  // A party clip kept as a reserve of outdoor joins the outdoor shots, at their end, and leaves
  // two reserves behind.
  expect(clipsIn(added, 'film', 'outdoor').at(-1)).toBe('party 6');
  expect(clipsIn(added, 'reserves outdoor')).toHaveLength(2);
});

test('RESET loses no clip, also where only the cuts of the round are known', () => {
  // Without the review's candidates for Storage, the way back has to rely on the picks of the
  // round.
  const extracted = { ...board, review: { ...board.review, storage_candidates: undefined } };
  const source = { ...extracted, edits: stocked };
  const picks = buildGenerateClipList(source, filmEntries(source));
  const round = { ...{ round: 1, createdAt: '', total: 12 }, moviePath: '/1.mp4', picks };
  const traded = transferClips(board, [stored('party', 2)], inFilm('party.mp4@4'))(stocked);
  const back = resetBoard(extracted, round)(traded);
  const { review } = extracted;
  expect(isChanged({ boardEdits: traded, review }, round)).toBe(true);
  expect(isChanged({ boardEdits: back, review }, round)).toBe(false);
  // A film without speech may say so, or say nothing of it.
  const { documentaryEdit: _none, ...silent } = back;
  for (const boardEdits of [silent, { ...silent, documentaryEdit: null }])
    expect(isChanged({ boardEdits, review }, round)).toBe(false);
  expect(clipsIn(back, 'film')).toEqual(clipsIn(stocked, 'film'));
  // Sorted on both sides, because this asks which clips are on the board and not where they lie. A
  // lost clip or a leftover double would make the lists differ.
  expect(clipsOnBoard(board, dedupeBrollClips(board)(back)).sort()).toEqual(
    clipsOnBoard(board, stocked).sort(),
  );
});

test('a section that gets shorter and longer again has the same film', () => {
  // Details, live sound and a frame rate of 50 are added so that the comparison shows whether they
  // survive the way out of the film and back.
  const rows = board.review?.selections?.map((row) => ({
    ...row,
    is_detail: true,
    live_audio: { label: 'vows' },
  }));
  const detailed = {
    ...board,
    review: { ...board.review, selections: rows },
    rates: { ...board.rates, fpsByPath: { '/day/outdoor.mp4': 50 } },
  };
  // Keys and ranks are left out of the comparison, so a shot that returns under another name still
  // counts as the same cut.
  const cuts = (edits: BoardEdits) =>
    buildGenerateClipList({ ...detailed, edits }, filmEntries({ ...detailed, edits })).map(
      ({ boardKey: _key, selectionRank: _rank, primaryRank: _primary, ...cut }) => cut,
    );
  const resize = (edits: BoardEdits, counts: number[]) =>
    fitResizedFilm(detailed)(
      beginRoundResize(edits, { slots: slotsOf(counts), rounds: [], fallback: slotsOf([4, 4, 4]) }),
    );
  // The starting point goes through the same resize with unchanged counts, so that later
  // differences come from the changed counts alone.
  const start = resize(stocked, [4, 4, 4]);
  // The outdoor section loses a shot at its start, two at its end, and then one more.
  const [one, two] = [resize(start, [5, 1, 6]), resize(resize(start, [4, 2, 6]), [4, 1, 7])];
  // With 5, 1, 6 outdoor keeps only the sixth cut of the film, formerly its second, which starts
  // at 4. With 4, 1, 7 it keeps the fifth, formerly its first, which starts at 0.
  expect(clipsIn(one, 'film', 'outdoor')).toEqual(['outdoor 4']);
  expect(clipsIn(two, 'film', 'outdoor')).toEqual(['outdoor 0']);
  for (const shorter of [one, two]) expect(cuts(resize(shorter, [4, 4, 4]))).toEqual(cuts(start));
});

test('all that a section had lies in Storage once the section is gone', () => {
  const reserve = [stored('outdoor', 2)];
  const shelved = transferClips(board, reserve, { kind: 'reserves', sectionId: 'outdoor' })(
    stocked,
  );
  const slots = slotsOf([6, 0, 6]);
  const fitted = fitResizedFilm(board)(
    beginRoundResize(shelved, { slots, rounds: [], fallback: slotsOf([4, 4, 4]) }),
  );
  // Four former shots, three clips that lay in Storage and the one reserve make eight.
  expect(clipsIn(fitted, 'storage', 'outdoor')).toHaveLength(8);
});

test('a shot whose source the project lacks does not keep others in a film that got shorter', () => {
  // The preparation shots stay in the film's order while their file is gone from the project.
  const files = new Map([...board.files].filter(([name]) => name !== 'preparation.mp4'));
  const resized = beginRoundResize(stocked, {
    ...{ slots: slotsOf([2, 3, 4]), rounds: [] },
    fallback: slotsOf([4, 4, 4]),
  });
  const fitted = fitResizedFilm({ ...board, files })(resized);
  // Outdoor has three cuts and must fill them all, whatever becomes of the preparation shots
  // without a source.
  expect(clipsIn(fitted, 'film', 'outdoor')).toHaveLength(3);
});

test('a clip shorter than the cut is not offered for it, and is known when it was dragged there', () => {
  const toOutdoor = { kind: 'storage' as const, sectionId: 'outdoor' };
  const files = new Map(board.files);
  files.set('party.mp4', { ...files.get('party.mp4'), duration: 0.6 } as BoardFile);
  const short = { ...board, files };
  // Puts the short clip into outdoor's part of Storage, where only its length can keep it from
  // being offered.
  let edits = transferClips(short, [stored('party', 2)], toOutdoor)(stocked);
  // Outdoor has five clips that fit here, the shot and four in Storage, so six clicks go more than
  // once round.
  for (let click = 0; click < 6; click++) {
    // The name of the first outdoor shot stands in while the edits hold no order of their own.
    edits = cycleReplacement(short, edits.order?.[4] ?? 'outdoor.mp4@0')(edits);
    expect(clipsIn(edits, 'film', 'outdoor')[0]).toMatch(/^outdoor/);
  }
  // Dragging is not refused for length, unlike the offer by clicks; the clip is only reported as
  // too short.
  const dragged = transferClips(short, [stored('party', 2)], inFilm(edits.order?.[4] ?? ''))(edits);
  const source = { ...short, edits: dragged };
  const fitting = filmEntries(source).map((entry) => fillsCut(source, entry));
  expect(fitting.slice(4, 8)).toEqual([false, true, true, true]);
});

test('shots whose source was removed give way to others, which are clicked through without them', () => {
  const toOutdoor = { kind: 'storage' as const, sectionId: 'outdoor' };
  const moved = transferClips(board, [stored('party', 2)], toOutdoor)(stocked);
  const files = new Map([...board.files].filter(([name]) => name !== 'party.mp4'));
  const left = { ...board, files };
  let edits = moved;
  const seen = new Set<string>();
  for (let click = 0; click < 5; click++) {
    edits = cycleReplacement(left, edits.order?.[4] ?? 'outdoor.mp4@0')(edits);
    seen.add(clipsIn(edits, 'film', 'outdoor')[0] ?? '');
  }
  // The default sort compares text, so 10 and 14 come before 2. Five clicks show the four clips
  // from Storage and then the first shot again, without the party clip.
  expect([...seen].sort()).toEqual([0, 10, 14, 2, 6].map((start) => `outdoor ${start}`));

  const sources = (changed: BoardEdits) =>
    readPieces(left, changed)
      .get('film')
      ?.map(({ clip }) => clip?.name ?? 'gone')
      .slice(8);
  // A shot without a source can still be replaced, and its party neighbours, whose file is gone as
  // well, keep their places.
  const dropped = transferClips(left, [stored('outdoor', 2)], inFilm('party.mp4@0'))(stocked);
  expect(sources(dropped)).toEqual(['outdoor.mp4', 'gone', 'gone', 'gone']);
  const reserve = transferClips(left, [stored('outdoor', 6)], {
    kind: 'reserves',
    sectionId: 'party',
  });
  // The reserve is added after the drop, and the click then puts it in the place of the second
  // party shot only.
  const clicked = cycleReplacement(left, 'party.mp4@4')(reserve(dropped));
  expect(sources(clicked)).toEqual(['outdoor.mp4', 'outdoor.mp4', 'gone', 'gone']);
});
