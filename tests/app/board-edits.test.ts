/*
 * Drives the launched app with mouse and keys through the edits of a film's board, and reads the
 * outcome from its tiles. One stage, one page and ten clips serve all the tests, while a newly
 * made film is opened before each. Clips go by their index: `shown` turns the titles of tiles into
 * digits, so '2103' means that clip 2 lies first, and `becomes` waits for such a string. Expected
 * strings build on the steps before them, so the order within a test matters.
 */
import { basename } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { StoredFlow } from '../../common/films/flow.ts';
import type { BoardRow } from '../../common/films/review.ts';
import { makeColourClips } from '../../scripts/sample/colour-clips.ts';
import { openFilm, savedFilm } from '../support/open-film.ts';
import { bundleForPage } from '../support/page-bundle.ts';
import type {} from '../support/two-films-page.tsx';
import { type Stage, setStage, signIn } from './harness.ts';

let stage: Stage;
let page: Page;
/**
 * Ten at most: with an eleventh, an index would take two digits and the strings could be read in
 * two ways.
 */
let clips: string[];

beforeAll(async () => {
  stage = await setStage();
  // Neither needs the other, so the app starts while the clips are made.
  const [app, made] = await Promise.all([
    stage.launch(),
    makeColourClips(stage.folder, 10, { seconds: 5 }),
  ]);
  clips = made;
  page = app.page;
  await page.setViewportSize({ width: 1440, height: 900 });
  // Tiles are where they belong at once.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await signIn(stage, page, 'editor@example.com');
});
afterAll(() => stage.remove());

/**
 * Clip 3 gets rank 4. The file goes by its base name, which `shown` also looks for in the titles.
 */
const rowOf = (clip: number, section_id: string): BoardRow => {
  const file = basename(clips[clip] ?? '');
  return { section_rank: clip + 1, key: `${file}@0`, file, section_id, start: 0, end: 2 };
};

/** Outdoor with its four shots; party with three of four, and three reserves. */
const makeFilm = (): StoredFlow => {
  // Four seconds each: outdoor from 0 to 4, party from 4 to 8.
  const sections = ['outdoor', 'party'].map((id, place) => ({
    ...{ id, label: id, start: place * 4, end: place * 4 + 4 },
  }));
  // One slot a second, eight in all, for seven selections: party's last slot stays empty.
  const slots = sections.flatMap(({ id: section, start }) =>
    [0, 1, 2, 3].map((cut) => ({
      ...{ section, start: start + cut, end: start + cut + 1, kind: 'half' as const },
    })),
  );
  // Clips 0 to 3 are outdoor's and 4 to 6 party's; 7 to 9 are left for the reserves.
  const selections = [0, 1, 2, 3, 4, 5, 6].map((clip) =>
    rowOf(clip, clip < 4 ? 'outdoor' : 'party'),
  );
  // The draft and the active round must name the same path, and a clip made for the test serves as
  // the film.
  const moviePath = clips[0] ?? '';
  return {
    projectId: 'proj_edits',
    cloudJobId: `job_${Math.random()}`,
    stepIndex: 4,
    stepOrderVersion: 1,
    songs: [{ path: '/song.mp3', name: 'song', duration: 9, trimEnd: 9 }],
    files: clips.map((path) => ({
      ...{ path, name: basename(path), cloudName: basename(path), duration: 5 },
    })),
    sections,
    review: { selections, tovix_edit: {}, song_contract: { slots, content_sections: sections } },
    drafts: [{ round: 1, moviePath, picks: [], total: 8, createdAt: '' }],
    boardEdits: {
      roundSlots: slots,
      activeRoundPath: moviePath,
      reserveShelves: {
        party: [7, 8, 9].map((clip) => ({ row: rowOf(clip, 'party'), forPrimary: null })),
      },
    },
  };
};

beforeEach(async () => {
  await openFilm(page, makeFilm());
  // Either button tells that the board is there.
  await button('GENERATE').or(button('ADJUST SHOTS')).waitFor();
});

/**
 * Exact, since names are otherwise matched by a part of them: 'Interview' would also find 'Open
 * Interviews'.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const section = (id: string) => page.locator(`[data-section-id=${id}]`);
const film = (id: string) => section(id).locator('.vel-clustergrid > .vel-boardtile');
const reserves = (id: string) => section(id).locator('.vel-reservesgrid > .vel-boardtile');

/** Which clips lie there. */
const shown = async (tiles: Locator): Promise<string> => {
  const names = await tiles.evaluateAll((all) => all.map((tile) => tile.getAttribute('title')));
  // A title that belongs to no clip gives -1, which spoils the string and fails the comparison.
  return names.map((name) => clips.findIndex((path) => basename(path) === name)).join('');
};
/**
 * Polled, because the board may need a moment after the pointer is let go.
 */
const becomes = (tiles: Locator, wanted: string) => expect.poll(() => shown(tiles)).toBe(wanted);

/**
 * `across` is a share of the target's width: 0.5 is its middle, where shots trade places, and 1.3
 * lies beyond its right edge, which puts the shot after it.
 */
type Spot = [place: Locator, across?: number];

/** The pointer is held over the last place. */
const carry = async (from: Locator, [place, across = 0.5]: Spot): Promise<void> => {
  const [start, end] = [await from.boundingBox(), await place.boundingBox()];
  // A tile that is not on the page has no box; this fails at once instead of dragging from
  // nowhere.
  if (!start || !end) throw new Error('Nothing to drag there');
  await page.mouse.move(start.x + start.width / 2, start.y + start.height / 2);
  await page.mouse.down();
  // In steps, so that the page gets moves on the way and not one jump.
  await page.mouse.move(end.x + end.width * across, end.y + end.height / 2, { steps: 4 });
};
const drag = async (from: Locator, to: Spot): Promise<void> => {
  await carry(from, to);
  await page.mouse.up();
};

test('shots trade places, across sections too, and are put in order within one', async () => {
  await button('ALL').click();
  await drag(film('outdoor').nth(0), [film('outdoor').nth(2)]);
  await becomes(film('outdoor'), '2103');
  // Clip 2 goes behind clip 3 and the others close up: 2103 becomes 1032.
  await drag(film('outdoor').nth(0), [film('outdoor').nth(3), 1.3]);
  await becomes(film('outdoor'), '1032');
  // Clips 2 and 5 trade places, so both sections keep their count.
  await drag(film('outdoor').nth(3), [film('party').nth(1)]);
  await becomes(film('outdoor'), '1035');
  await becomes(film('party'), '426');

  // Each section keeps its number of shots.
  await drag(film('outdoor').nth(0), [film('party').nth(2), 1.3]);
  // The pointer went away, or the shot was let go of.
  await carry(film('outdoor').nth(0), [film('outdoor').nth(1)]);
  // Escape ends the drag while the button is still down; letting go afterwards must drop nothing.
  await page.keyboard.press('Escape');
  await page.mouse.up();
  await carry(film('outdoor').nth(0), [film('outdoor').nth(1)]);
  // Left of the page, where there is nothing to drop on.
  await page.mouse.move(-50, 300);
  await page.mouse.up();
  // Covers the three drags above at once: none may have changed a section.
  expect([await shown(film('outdoor')), await shown(film('party'))]).toEqual(['1035', '426']);
  const marks = page.locator('.vel-dragghost, .is-dragsource, .is-storage-swap-target');
  expect(await marks.count()).toBe(0);
  // A film that arrives meanwhile may take the shot out of the page.
  await carry(film('outdoor').nth(0), [film('outdoor').nth(1)]);
  // Puts the tile back where it was. The order stays, but the dragged element has left the page
  // for a moment, and that must end the drag before the button is let go.
  await film('outdoor')
    .nth(0)
    .evaluate((tile) => tile.parentElement?.insertBefore(tile, tile.nextSibling));
  await expect.poll(() => marks.count()).toBe(0);
  await page.mouse.up();

  // Takes back the trade of 2 and 5. The drags that came to nothing must not have left a step to
  // undo.
  await page.keyboard.press('Control+z');
  await becomes(film('party'), '456');
});

test('reserves are dragged into the film where it has room, and to other sections', async () => {
  await button('Open Party').click();
  await page.getByTitle('Reserves for this section').click();
  // Dropped on a shot, the reserve trades with it: 7 goes into the film, and 4 takes its place
  // among the reserves.
  await drag(reserves('party').nth(0), [film('party').nth(0)]);
  await becomes(film('party'), '756');
  await becomes(reserves('party'), '489');

  // What a lasso touches is selected, until Escape.
  const selected = page.locator('.is-transfer-selected');
  const box = await section('party').locator('.vel-reservesgrid').boundingBox();
  if (!box) throw new Error('No reserves');
  // Pressed near the grid's corner and drawn to half its width, which touches two of the three
  // reserves.
  await page.mouse.move(box.x + 4, box.y + 10);
  await page.mouse.down();
  await page.mouse.move(box.x + box.width / 2, box.y + 20, { steps: 3 });
  await page.mouse.up();
  expect(await selected.count()).toBe(2);
  await page.keyboard.press('Escape');
  expect(await selected.count()).toBe(0);

  // Two are too many for one free place.
  await reserves('party')
    .nth(0)
    .click({ modifiers: ['Shift'] });
  await reserves('party')
    .nth(1)
    .click({ modifiers: ['Shift'] });
  // Clips 4 and 8 are both selected and go together, but party has three of four shots, so the
  // film stays as it was.
  await drag(reserves('party').nth(1), [film('party').nth(2), 1.3]);
  expect(await shown(film('party'))).toBe('756');
  // Dropped on another section's button, the same two become reserves there, and party keeps only
  // 9.
  await drag(reserves('party').nth(1), [button('Open outdoor')]);
  await becomes(reserves('outdoor'), '48');

  await button('Open Party').click();
  await page.getByTitle('Reserves for this section').click();
  // Just past the right edge of the first shot: with a place free, 9 is put in behind 7 and
  // nothing is traded.
  await drag(reserves('party').nth(0), [film('party').nth(0), 1.02]);
  await becomes(film('party'), '7956');
  await page.keyboard.press('Control+z');
  // On the empty place itself the reserve becomes the last shot.
  await drag(reserves('party').nth(0), [section('party').locator('.vel-missingshot')]);
  await becomes(film('party'), '7569');
});

test('a click shows the next shot; reserves are added and sent to Storage by one', async () => {
  await button('Open Party').click();
  await page.getByTitle('Reserves for this section').click();
  // Clip 5 gives way to 7, the first reserve, and takes its place there: 789 becomes 589.
  await film('party').nth(1).click();
  await becomes(film('party'), '476');
  await becomes(reserves('party'), '589');
  // A click on a reserve puts it into the free place at the film's end.
  await reserves('party').nth(2).click();
  await becomes(film('party'), '4769');
  await reserves('party').nth(0).getByTitle('Move to Storage').click();
  await becomes(reserves('party'), '8');
  // Storage shows it. Closed again, the shot comes after the reserves.
  await button('Storage').and(page.locator('[aria-expanded=true]')).click();
  // Two clicks go through what is left: first 8, the one reserve, then 5 from Storage.
  await film('party').nth(0).click();
  await film('party').nth(0).click();
  await becomes(film('party'), '5769');
});

test('a film that cannot be made for want of shots says where, and leads to its sections', async () => {
  // Party has three shots for four slots.
  await page.getByText('Party needs 1 more shot.').waitFor();
  await button('shorten this section').click();
  await button('Add section').waitFor();

  // No other section can take time from the only one.
  const { sections, ...rest } = makeFilm();
  // Only party is left, so the way out leads to the music instead of another section.
  await openFilm(page, { ...rest, sections: sections?.slice(1) });
  await button('shorten the music').click();
  await button('Replace').waitFor();
});

test('speeches are shortened by their words; the shots between them open as they were', async () => {
  // Each word begins on a full second and lasts 0.9, so the last ends at 3.9, where the speech's
  // range ends too.
  const words = 'yes yes I will'.split(' ').map((text, place) => ({
    ...{ text, start: place, end: place + 0.9 },
  }));
  // Clip 8 is the speech and clip 9 the shot after it, which the last check reads as digits.
  const [path = '', file = ''] = clips.slice(8);
  const speech = { path, text: 'yes yes I will', words, ranges: [{ start: 0, end: 3.9 }] };
  const shot = { file, start: 1, dur: 1, sectionId: 'party' };
  const documentary = {
    duration: 5,
    plan: { clips: [speech] },
    breaths: [{ afterClip: 0, shots: [shot] }],
  };
  const { drafts, ...rest } = makeFilm();
  await openFilm(page, { ...rest, drafts: drafts?.map((round) => ({ ...round, documentary })) });
  await button('Open Interviews').click();

  await button('Interview').dblclick();
  const text = page.getByRole('textbox', { name: 'Words of the clip' });
  await text.press('Home');
  // Four characters: the first 'yes' and the space behind it.
  for (let step = 0; step < 4; step++) await text.press('Shift+ArrowRight');
  await text.press('Delete');
  expect(await text.inputValue()).toBe('yes I will');
  // The caret stayed: the next word goes, and not the last.
  await text.press('Delete');
  // With nothing selected, one Delete takes the whole next word.
  expect(await text.inputValue()).toBe('I will');
  await text.press('Control+z');
  await page.keyboard.press('Escape');
  await page.getByText('“yes I will”').waitFor();

  // One press shows another shot; two of them open the first.
  await button('B-roll').click();
  await expect.poll(() => button('B-roll').getAttribute('title')).not.toBe(basename(file));
  // Back to the first shot, so that the double click below starts from a known one.
  await page.keyboard.press('Control+z');
  await button('B-roll').dblclick();
  await page.getByRole('dialog', { name: 'Edit clip' }).waitFor();
  // The two presses of a double click must not leave the next shot in its place.
  expect(await page.locator('[data-docu-kind=broll]').getAttribute('title')).toBe(basename(file));
  await page.keyboard.press('Escape');
  // Moves the shot before the speech: 9, then 8.
  await button('B-roll').press('Alt+ArrowLeft');
  await becomes(film('__documentary'), '98');
});

test('two films at work beside each other share nothing, nor with the highlights behind them', async () => {
  const lay = await bundleForPage('two-films-page.tsx');
  await lay(page);
  // The same sections and clips under another project, so that anything kept by section or file
  // name alone would show up in both.
  const chapterOf = (id: string) => ({ ...makeFilm(), projectId: `proj_${id}` });
  const films = { intro: chapterOf('intro'), outro: chapterOf('outro') };
  await page.evaluate((films) => window.twoFilms.show(films), films);
  const [intro, outro] = (['intro', 'outro'] as const).map((id) => {
    const card = page.locator(`#${id}`);
    const shots = card.locator('[data-section-id=outdoor] .vel-clustergrid > .vel-boardtile');
    return { card, shots };
  });
  // Also tells the compiler that both are there.
  if (!intro || !outro) throw new Error('No films');
  await intro.card.getByRole('button', { name: 'ALL', exact: true }).click();
  await outro.card.getByRole('button', { name: 'ALL', exact: true }).click();

  await drag(intro.shots.nth(0), [intro.shots.nth(1)]);
  await drag(outro.shots.nth(0), [outro.shots.nth(2)]);
  await becomes(intro.shots, '1023');
  await becomes(outro.shots, '2103');
  // The other film has a section of the same name.
  await drag(intro.shots.nth(0), [outro.shots.nth(3)]);
  // The shot was let go over the other film, and neither may take it.
  expect([await shown(intro.shots), await shown(outro.shots)]).toEqual(['1023', '2103']);

  // A key is for the film that was touched last.
  await page.keyboard.press('Control+z');
  // The failed drag began in intro, so the undo is intro's: its own trade is taken back and outro
  // keeps 2103.
  await becomes(intro.shots, '0123');
  expect(await shown(outro.shots)).toBe('2103');
  // The click selects a card and also makes outro the film touched last, so Delete goes there.
  await outro.card
    .locator('.mp-card')
    .nth(0)
    .click({ modifiers: ['Control'] });
  await page.keyboard.press('Delete');
  const countStored = () =>
    page.evaluate(() => ['intro', 'outro'].map((id) => window.twoFilms.stored(id).files?.length));
  // Outro loses one of its ten files; polled, as storing may come later than the key.
  await expect.poll(countStored).toEqual([10, 9]);
  // The film opened before the test lies behind the two and must still have all ten files.
  expect((await savedFilm(page)).files).toHaveLength(10);
});
