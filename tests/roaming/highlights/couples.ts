/*
 * Sets a status and a revision on a couple's row in the projects view, and keeps what the page
 * then says as that couple's note. Once films were deleted or made anew, the promise reads the
 * same rows again and expects the same text. Action and check share one wrapper, which shows the
 * couples, does its work there and goes back to the open film.
 */
import type { Action, UserPromise } from '../engine.ts';
import { couples, expectSoon, showCouples } from '../projects/works.ts';
import { hasBoard, type Known, openFilm, type World } from './film.ts';
import { DELETE_NEWER } from './made-films.ts';

/** What is noted beside the films, of which a couple may have several. */

const rowsOf = ({ desk }: World, couple: string) =>
  couples(desk).and(desk.page.locator(`[title^="${couple}"]`));

/** Each film's row says the same. */
const readNotes = async (world: World, couple: string): Promise<string[]> => {
  const notes = await rowsOf(world, couple).evaluateAll((all) =>
    all.map((row) =>
      ['.crm-status', '.crm-revisions b']
        .map((part) => row.querySelector(part)?.textContent)
        .join(),
    ),
  );
  // Rows that agree shrink to one entry; two that differ leave two, which cannot equal the single
  // note that the check expects.
  return [...new Set(notes)];
};

const inCouples = async (world: World, act: () => Promise<void>): Promise<void> => {
  const { desk, open } = world;
  await showCouples(desk);
  await act();
  await desk.button('Highlights').click();
  await openFilm(world, open);
};

export const coupleActions: Action<Known>[] = [
  {
    name: 'Note how far a couple’s film is',
    often: 0.5,
    isPossible: hasBoard,
    act: async (world, { of }) => {
      const { films, notes } = world;
      const { couple } = of(films);
      const row = rowsOf(world, couple).first();
      await inCouples(world, async () => {
        await row.locator('.crm-status').click();
        await row.hover();
        await row.getByLabel('More revisions').click();
        notes[couple] = (await readNotes(world, couple)).join();
      });
      return `${couple}: noted ${notes[couple]}`;
    },
  },
];

export const notesStay: UserPromise<Known> = {
  promise: 'What is noted about a couple stays theirs, whichever of their films goes',
  after: [
    'Delete a film',
    'Delete a film right after a start',
    DELETE_NEWER,
    'Tag clips and make the film anew',
  ],
  check: async (world) => {
    const { desk, films, notes } = world;
    // A couple whose last film is gone has no row left to read, so its note is kept but not
    // compared.
    const noted = Object.entries(notes).filter(([name]) =>
      films.some(({ couple }) => couple === name),
    );
    if (noted.length === 0) return;
    await inCouples(world, async () => {
      for (const [couple, note] of noted)
        await expectSoon(desk, () => readNotes(world, couple), [note], `the notes of ${couple}`);
    });
  },
};
