/*
 * Plays what happens to films that are done: they are sent, watched, exported or downloaded, and
 * their files are moved elsewhere. Before a click that leads to a file, the save path or a
 * substitute program is made ready; afterwards the coloured clips in the file tell whether it
 * belongs to the right work. `world.sent` ties the actions together: written paths go in,
 * `expectShown` accepts a film found there, and moving a film takes it out again.
 */
import { strict as assert } from 'node:assert';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Locator } from 'playwright-core';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import type {} from '../../../ui/projects/storage/tovix-project-storage.ts';
import type { Desk } from '../desk.ts';
import type { Action } from '../engine.ts';
import {
  CLIPS,
  coupleRow,
  expectOpen,
  isKind,
  type Known,
  openMenu,
  openOne,
  pickRow,
  rows,
  showCouples,
  showRows,
  tabOf,
  type Work,
  type World,
  workOf,
} from './works.ts';

/** Films on their way to their couples: sent, exported, watched, and moved away since. */

/** Stands for a program of the system; answers the file that it was asked to show. */
const placeProgram = ({ stage }: Desk, name: 'dbus-send' | 'xdg-open'): (() => string | null) => {
  const program = join(stage.folder, 'programs', name);
  const said = `${program}.said`;
  // An answer left by an earlier action would end the wait of this one at once.
  rmSync(said, { force: true });
  // A start asks the same program for the keyring.
  const script = `case "$*" in *org.freedesktop.secrets*) exit 1;; esac
printf '%s' "$*" > "$0.work" && mv "$0.work" "$0.said"`;
  // In the script `$0` is the path the program was started by, so its answer lands at `said`. The
  // text is written to a `.work` file and then renamed, so a reader finds either no answer or a
  // complete one. A keyring request exits before that and leaves none.
  writeFileSync(program, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  return () => {
    const asked = existsSync(said) ? readFileSync(said, 'utf8') : null;
    const address = /array:string:(\S+)/.exec(asked ?? '')?.[1];
    return address ? fileURLToPath(address) : asked;
  };
};

/**
 * A work owns the `CLIPS` clip numbers from `firstClip` on. If `CLIPS` were 10, a work with
 * `firstClip` 20 would accept clips 20 to 29. The first two shots are compared; the message counts
 * clips from 1.
 */
const isOwnFilm = async (path: string, { firstClip }: Work): Promise<void> => {
  for (const { clip } of (await readColourShots(path)).slice(0, 2))
    assert(clip >= firstClip && clip < firstClip + CLIPS, `${path} shows clip ${clip + 1}`);
};

/** All couples' films are put under the same few names, which are free again once one was moved away. */
const freePath = ({ downloads }: Desk): string => {
  mkdirSync(downloads, { recursive: true });
  const names = ['Our film.mp4', ...Array.from({ length: 99 }, (_, index) => `${index}.mp4`)];
  return join(downloads, names.find((name) => !existsSync(join(downloads, name))) ?? '');
};

/** Presses what shows a film in its folder, or exports it where it is not there any more. */
const expectShown = async (
  { desk, sent }: World,
  work: Work,
  press: () => Promise<void>,
): Promise<string> => {
  // The press may show a film that is there already or start an export, so the path and the
  // program are both ready before it.
  const path = freePath(desk);
  desk.stage.choose(path);
  const revealed = placeProgram(desk, 'dbus-send');
  await press();
  const shown = await desk.until(revealed, `the film of ${work.tag} in its folder`);
  desk.stage.choose();
  // Either the new path is shown, or a film sent earlier with the same tag. A known film keeps its
  // one entry in `sent`; a new one is added for later presses.
  const known = sent.find((film) => film.path === shown);
  assert(shown === path || known?.tag === work.tag, `${work.tag} is led to ${shown}`);
  if (!known) sent.push({ path: shown, tag: work.tag });
  await isOwnFilm(shown, work);
  return shown;
};

/** The window looks for films that were moved when it has the focus again. */
const comeBack = ({ page }: Desk): Promise<unknown> =>
  page.evaluate(() => window.dispatchEvent(new Event('focus')));

const isAtService = ({ kind, isFilmGone }: Work): boolean => kind === 'media-pool' && !isFilmGone;

const GONE = 'This file is not where it was saved';

export const sending: Action<Known>[] = [
  {
    name: 'Send a film',
    often: 1.5,
    isPossible: isKind('highlights'),
    act: async (world, chance) => {
      const { desk, works } = world;
      const work = chance.of(works.filter(({ kind }) => kind === 'highlights'));
      await showCouples(desk);
      const shown = await expectShown(world, work, () =>
        coupleRow(desk, work).getByRole('button', { name: 'Send film' }).click(),
      );
      return `Sent ${shown} to ${work.tag}`;
    },
  },
  {
    name: 'Watch a film',
    isPossible: ({ works }) => works.length > 0,
    act: async ({ desk, works }, chance) => {
      const work = chance.of(works);
      await showCouples(desk);
      await coupleRow(desk, work).getByRole('button', { name: 'More', exact: true }).click();
      const watch = desk.page.getByRole('menuitem', { name: 'Watch film' });
      // `isVisible` answers at once, so a menu that is still opening would pass for one without a
      // film. This entry is awaited because it does not depend on there being a film.
      await desk.page.getByRole('menuitem', { name: 'Remove project' }).waitFor();
      if (!(await watch.isVisible())) {
        assert(work.kind !== 'highlights', `${work.tag} has no film to watch`);
        await desk.page.keyboard.press('Escape');
        return `${work.tag} has no film here to watch`;
      }
      const played = placeProgram(desk, 'xdg-open');
      const refusal = desk.page.getByText(GONE).first();
      await watch.click();
      await desk.until(async () => played() || (await refusal.isVisible()), 'the film to play');
      const film = played();
      if (!film) {
        assert(work.kind !== 'highlights', `The film of ${work.tag} is gone`);
        // A refusal still on screen would be taken by the next watching for its own.
        await refusal.waitFor({ state: 'hidden' });
        return `The film of ${work.tag} was moved away`;
      }
      await isOwnFilm(film, work);
      return `Watched the film of ${work.tag}`;
    },
  },
  {
    name: 'Export a full movie',
    isPossible: isKind('full-movie'),
    act: async (world, chance) => {
      const { desk, works } = world;
      const work = await openOne(world, 'full-movie', chance);
      await comeBack(desk);
      const bar = desk.page.locator('.hm-film');
      // Without `exact`, the name `Export` would match `Show export` too.
      const [show, make] = ['Show export', 'Export'].map((name) =>
        bar.getByRole('button', { name, exact: true }),
      ) as [Locator, Locator];
      await show.or(make).waitFor();
      if (await show.isVisible()) {
        const shown = await expectShown(world, work, () => show.click());
        return `Was shown the export of ${work.tag}: ${shown}`;
      }
      const path = freePath(desk);
      desk.stage.choose(path);
      await make.click();
      // The first letter of a tag is its couple, so this is a work of the other one. When it is
      // opened, the export has to finish without its own film on screen.
      const other = works.find(({ tag }) => tag[0] !== work.tag[0]);
      const goesOn = chance.below(2) === 0 && other;
      if (goesOn) {
        await showRows(desk, tabOf(other));
        await openMenu(desk, rows(desk).filter({ hasText: other.tag }).first(), 'Edit project');
        await expectOpen(desk, other);
      }
      await desk.until(() => existsSync(path), `the movie of ${work.tag}`);
      world.sent.push({ path, tag: work.tag });
      await isOwnFilm(path, work);
      return `Exported ${work.tag} as ${path}${goesOn ? `, with ${other.tag} open` : ''}`;
    },
  },
  {
    name: 'Download a film',
    isPossible: ({ works }) => works.some(isAtService),
    act: async (world, chance) => {
      const { desk } = world;
      const { row, name } = await pickRow(world, chance, isAtService);
      const path = freePath(desk);
      desk.stage.choose(path);
      await row.getByRole('button', { name: 'Download mp4' }).click();
      await desk.until(() => existsSync(path), `the film ${name}`);
      const work = workOf(world.works, name);
      world.sent.push({ path, tag: work.tag });
      await isOwnFilm(path, work);
      return `Downloaded ${name} as ${path}`;
    },
  },
  {
    name: 'Move a sent film away',
    isPossible: ({ sent }) => sent.length > 0,
    act: async (world, chance) => {
      const film = chance.of(world.sent);
      const folder = join(world.desk.stage.folder, 'Delivered');
      mkdirSync(folder, { recursive: true });
      renameSync(film.path, join(folder, `${readdirSync(folder).length}.mp4`));
      // `sent` must hold films that are still at their paths, as `expectShown` accepts what it
      // finds there.
      world.sent = world.sent.filter((other) => other !== film);
      await comeBack(world.desk);
      return `Moved ${film.path} of ${film.tag} away`;
    },
  },
];
