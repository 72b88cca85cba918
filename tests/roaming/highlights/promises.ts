/*
 * Checks what must hold for films while a random run goes on: what a finished film contains, which
 * projects are listed and what the page says or no longer says. Each entry pairs a sentence with a
 * check that throws when the sentence is broken, and some entries name the actions they come
 * after. Most checks of finished films first pass a guard that asks whether the board can still
 * generate. The checks read the page as it stands, or move to another step to see it, and compare
 * it with what `world` remembers.
 */
import { strict as assert } from 'node:assert';
import { savedFilm } from '../../support/open-film.ts';
import type { UserPromise } from '../engine.ts';
import { canGenerate } from './board.ts';
import { BACK, type Known, projects, shots, showBoard, showStep, type World } from './film.ts';
import {
  holdsItsBoard,
  soundsAsItsSongs,
  speaksAsItsBoard,
  speaksThroughItsRecorder,
} from './finished.ts';
import { DELETE_NEWER, OPEN_MADE } from './made-films.ts';
import { GO_ON_BEFORE } from './speech.ts';

/** Its clips may never have gone up: then only a new film has them. */
const emptySectionsAskForAFilm = async (world: World): Promise<void> => {
  const { page } = world.desk;
  await showBoard(world);
  const empty = await page
    .locator('[data-section-id]:not(:has([data-film-key]))')
    .evaluateAll((all) => all.map((one) => one.getAttribute('data-section-id')));
  const { files } = await savedFilm(page);
  // A clip counts when its tag is the id of a section without a tile on the board. Files without a
  // tag are passed over, and with no clip left there is nothing to expect of the button.
  const clips = files?.filter(({ tag }) => tag && empty.includes(tag)) ?? [];
  if (clips.length === 0) return;
  await showStep(world, 'Tag');
  const told = `${clips.map(({ name }) => name)} are not on the board, and Tag leads back to it`;
  assert.notEqual(await page.locator('.mp-palette-generate').innerText(), BACK, told);
};

/**
 * These must read exactly as the names in the action lists. Where a name is repeated as text, a
 * new wording there has to be copied here.
 */
const AFTER_FILMS = [
  'Generate a film',
  'Generate right after a shot was moved',
  'Look at another round between a song’s volume and its film',
  'Unplug the recorder for a moment',
  GO_ON_BEFORE,
  OPEN_MADE,
  DELETE_NEWER,
];

/** An earlier film whose board has too few shots by now got no new round. */
const ofNewRounds =
  (check: UserPromise<Known>['check']): UserPromise<Known>['check'] =>
  async (world) => {
    // A board that can’t generate lets the promise pass without a look at the film.
    if (await canGenerate(world)) await check(world);
  };

export const promises: UserPromise<Known>[] = [
  {
    promise: 'A film holds what its board shows',
    after: AFTER_FILMS,
    check: ofNewRounds(holdsItsBoard),
  },
  {
    promise: 'A film sounds as its songs are set',
    after: AFTER_FILMS,
    check: ofNewRounds(soundsAsItsSongs),
  },
  {
    promise: 'A film has the speeches that its board showed',
    after: AFTER_FILMS,
    check: ofNewRounds(speaksAsItsBoard),
  },
  {
    promise: 'A film speaks through its recorder',
    after: AFTER_FILMS,
    check: speaksThroughItsRecorder,
  },
  {
    promise: 'A section without shots leads to a film that has its clips',
    after: ['Add or remove a section'],
    check: emptySectionsAskForAFilm,
  },
  {
    promise: 'No piece of footage is in a film twice',
    check: async (world) => {
      const tiles = await shots(world).all();
      const pieces = await Promise.all(tiles.map((tile) => tile.getAttribute('data-transfer-key')));
      const known = pieces.filter(Boolean);
      // A set keeps the first of equal keys in their order, so a, b, a becomes a, b and no longer
      // equals the list. Tiles without a key were dropped before, or two of them would look like
      // one piece.
      assert.deepEqual(known, [...new Set(known)]);
    },
  },
  {
    promise: 'Every film stays its couple’s until it is deleted, and no other one comes',
    check: async (world) => {
      const films = world.films.map(({ id, couple }) => `${id} ${couple}`);
      const listed = (await projects(world)).map(({ id, name }) => `${id} ${name}`);
      // Id and name are compared as one string, so a project under another couple’s name fails
      // too. Both lists are sorted, as their order is no part of the promise.
      assert.deepEqual(listed.toSorted(), films.toSorted());
    },
  },
  {
    promise: 'Nobody hears that a finished film is not finished',
    check: async ({ desk }) => {
      const notice = desk.page.getByText(/Your last .* is not finished yet/);
      assert.equal(await notice.count(), 0, 'It says “Your last film is not finished yet”');
    },
  },
  {
    promise: 'Nobody is asked for a drive that is there',
    after: ['All is there again'],
    check: async ({ desk }) => {
      const asks = desk.page.getByText('Connect the drive').first();
      // The request may take a moment to go once the drive is back, so its end is awaited rather
      // than demanded at once.
      await desk.until(async () => !(await asks.isVisible()), 'the end of “Connect the drive”');
    },
  },
];
