/*
 * Gives the roaming tests two actions and a promise about footage whose place is taken by another
 * couple's clips. One action opens the film in an editor and expects a timeline exactly when the
 * footage isn't lost; the other moves the footage to an archive and fills the old path with other
 * clips. That second one sets world.hasNextCard, and until then neverSeen checks nothing. The
 * caller's Ways lose and find the footage, so open.isLost has to follow what they do.
 */
import { strict as assert } from 'node:assert';
import { mkdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { countClipDots, makeColourClips } from '../../scripts/sample/colour-clips.ts';
import type { Action, UserPromise } from './engine.ts';
import { fillFolder } from './footage.ts';
import type { Couple, Known, World } from './media-pool.ts';

/** A third couple, whom nobody may see: their card is copied to where the clips of others lay. */

/** Far from the colours of all others, also where grey lines cross those. */
const FIRST_CLIP = 51;
/** Of its clips, which are a moment longer. */
const CARD = { clips: 6, seconds: 6 };
/**
 * The numbers 51 to 56, which copyCard's clips get through the same FIRST_CLIP.
 */
const COLOURS = Array.from({ length: CARD.clips }, (_, index) => FIRST_CLIP + index);

/** Letters have edges of any colour. */
const MOST_DOTS = 200;

const copyCard = (folder: string): Promise<void> =>
  fillFolder(folder, { CARD, FIRST_CLIP }, async (into) => {
    const options = { seconds: CARD.seconds, after: FIRST_CLIP, tellsTime: true };
    const clips = await makeColourClips(into, CARD.clips, options);
    // The index begins at 0 and the names at C1.mp4, so six clips end with C6.mp4.
    for (const [index, clip] of clips.entries()) renameSync(clip, join(into, `C${index + 1}.mp4`));
  });

interface Ways {
  /** Its footage lies elsewhere from now on, and nobody was told where. */
  loseFootage: (world: World, to: string) => void;
  /**
   * Called once Relink was pressed; after it the film must open in the editor.
   */
  footageIsFound: (world: World, couple: Couple) => Promise<void>;
  isResult: (world: World) => Promise<boolean>;
}

const premiere = ({ desk }: World) => desk.button('Open in Premiere');

/** Answers whether a timeline was written; else the film's files are asked for. */
const openInEditor = async (world: World): Promise<boolean> => {
  const { page, until } = world.desk;
  const written = page.locator('.toast').getByText('Timeline saved');
  // A toast of an earlier save would be taken for the answer to this press.
  await written.waitFor({ state: 'hidden' });
  await premiere(world).click();
  const refused = page.locator('.toast').getByText(/(clip|file)s? (is|are) offline/);
  const isWritten = () => written.isVisible();
  await until(async () => (await isWritten()) || (await refused.isVisible()), 'the timeline');
  return isWritten();
};

export const nextCardActions = ({ loseFootage, ...ways }: Ways): Action<Known>[] => [
  {
    name: 'Open the film in an editor',
    isPossible: async (world) =>
      (await ways.isResult(world)) && (await premiere(world).isEnabled()),
    act: async (world) => {
      const { desk, open } = world;
      // Taken before anything is pressed, so that what is expected doesn't change when the footage
      // is found.
      const wasLost = open.isLost;
      assert.equal(await openInEditor(world), !wasLost, 'The timeline names files of others');
      if (wasLost) {
        desk.stage.choose(open.folder);
        await desk.page.locator('.toast').getByRole('button', { name: 'Relink…' }).click();
        await ways.footageIsFound(world, open);
        assert.ok(await openInEditor(world), 'What was found is asked for again');
      }
      return `${open.name}: opened the film in an editor${wasLost ? ', with footage that was found for it' : ''}`;
    },
  },
  {
    name: 'Copy the next card over the footage',
    // After this action the folder holds the other couple's clips, which must not be archived as
    // this film's footage.
    isPossible: ({ open }) => !open.isLost,
    act: async (world) => {
      const { desk, open } = world;
      const { folder } = open;
      // The count goes up each time, as mkdirSync throws where a folder exists.
      const archive = join(desk.drive, `Archive ${++world.renames}`);
      mkdirSync(archive);
      const to = join(archive, 'Footage');
      renameSync(folder, to);
      await copyCard(folder);
      loseFootage(world, to);
      world.hasNextCard = true;
      return `${open.name}: the footage went to an archive, and the next card came to its place`;
    },
  },
];

export const neverSeen: UserPromise<Known> = {
  promise: 'No window shows another couple',
  check: async ({ desk, hasNextCard }) => {
    if (!hasNextCard) return;
    const pages = desk.browser.contexts().flatMap((context) => context.pages());
    for (const page of pages) {
      const picture = join(desk.stage.folder, 'window.png');
      // It may close meanwhile.
      const isTaken = await page.screenshot({ path: picture }).catch(() => null);
      // A page that gave no picture counts as 0 dots.
      const dots = isTaken ? await countClipDots(picture, COLOURS) : 0;
      assert.ok(dots < MOST_DOTS, `${dots} dots of another couple’s clips`);
    }
  },
};
