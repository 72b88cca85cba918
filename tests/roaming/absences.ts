import { readdirSync, renameSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { crowding, patienceMs } from '../support/patience.ts';
import type { Desk } from './desk.ts';
import {
  type Absences,
  type Action,
  type Chance,
  isPossible,
  MadeWrong,
  type Player,
  type World,
} from './engine.ts';
import { HAPPENED, STARTED } from './happenings.ts';

/** Something that films need, how it goes away and how it comes back. */
interface Thing {
  take: (desk: Desk) => unknown;
  giveBack: (desk: Desk) => unknown;
  /** It is away from a start on. */
  fromStart?: boolean;
  /** What was worked on is left for it. */
  isLeft?: boolean;
}

const JOBS = { path: '/jobs' };

/** What an action keeps waiting while it is done. */
const HELD = [{ work: 'jobs' }, { work: 'revisions' }, { path: '/jobs/*/upload-slot' }, JOBS];

/** By their actions, in the order in which they are made. */
const FILMS = ['Generate a film', 'Wait for the film', 'Export the whole film'];

/** From what a start shows to where most is done. */
const WAYS_BACK = ['Open the Studio', 'Back to the picks'];

/** What was refused does not come any more when all has been there again for so long. */
const PATIENCE_SECONDS = 25;

/** What a start opens is there by then. */
const OPENS_MS = 5000;

/** Two states that differ are told by their lines. */
const REASON_LINES = 40;

const LOOK_SECONDS = 3;

const AWAY = '.away';
const soundsIn = ({ drive }: Desk, isWanted: (name: string) => boolean): string[] =>
  readdirSync(drive, { recursive: true, encoding: 'utf8' })
    .filter((name) => isWanted(basename(name)))
    .map((name) => join(drive, name));

const sounds = (isWanted: (name: string) => boolean): Thing => ({
  take: (desk) => {
    for (const path of soundsIn(desk, isWanted)) renameSync(path, path + AWAY);
  },
  giveBack: (desk) => {
    for (const path of soundsIn(desk, (name) => name.endsWith(AWAY)))
      renameSync(path, path.slice(0, -AWAY.length));
  },
});

const isRecorder = (name: string): boolean => /^rec.*\.wav$/i.test(name);

export const THINGS: Record<string, Thing> = {
  service: { take: (desk) => desk.stopService(), giveBack: (desk) => desk.reconnect() },
  list: {
    fromStart: true,
    take: async (desk) => {
      await desk.quit();
      await desk.control('hold', JOBS);
      await desk.start();
    },
    giveBack: (desk) => desk.control('release', JOBS),
  },
  'sign-in': {
    take: (desk) => desk.control('expire-tokens', { refresh: true }),
    isLeft: true,
    // It is noticed with the next question to the service, by a window that may be a new one then.
    giveBack: async (desk) => {
      // It may have gone meanwhile: then nobody hears that the session has ended.
      await desk.reconnect();
      const isAtSignIn = async () => {
        const press = desk.button('Log in').click({ timeout: 2000 });
        await press.catch(() => {});
        const title = desk.page.getByText('Log in or sign up');
        return title.isVisible().catch(() => false);
      };
      await desk.until(isAtSignIn, 'the end of the session');
      await desk.signIn();
    },
  },
  drive: { take: (desk) => desk.takeDrive(), giveBack: (desk) => desk.reconnect() },
  recorder: sounds(isRecorder),
  songs: sounds((name) => name.endsWith('.wav') && !isRecorder(name)),
};

/** In all windows. An action may quit the application meanwhile. */
const linesOf = async ({ browser }: Desk): Promise<string[]> => {
  const pages = browser.contexts().flatMap((context) => context.pages());
  const texts = await Promise.all(pages.map((page) => page.innerText('body').catch(() => '')));
  return texts.flatMap((text) => text.split('\n')).filter(Boolean);
};

/**
 * Every action of a player is done while each thing is away for some time. It ends as if nothing had been
 * away, or it is refused: then its user is told why, and it can be done when all is there again. What
 * was tried before is done with all there, as far as it makes something else possible.
 */
export const absencesOf = <Known extends object>(
  { goOn, actions }: Player<Known>,
  names: string[],
  seconds: number,
  tried: string[] = [],
): Absences<Known> => {
  // Away before a button is pressed, and only once its work has begun.
  const cases = names.flatMap((name) =>
    (THINGS[name]?.fromStart ? [0] : [0, 0.4]).map((after) => ({ name, after })),
  );
  const ways = WAYS_BACK.flatMap((name) => actions.find((action) => action.name === name) ?? []);
  /** From what a start shows; answers whether the action is possible there. */
  const leadTo = async (
    world: World<Known>,
    action: Action<Known>,
    chance: Chance,
  ): Promise<boolean> => {
    for (const way of ways)
      if (!(await isPossible(world, action)) && (await isPossible(world, way)))
        await way.act(world, chance);
    const isThere = () => isPossible(world, action);
    return world.desk.until(isThere, '', () => OPENS_MS).catch(() => false);
  };
  let isSpent = false;
  /** What is made next, with all there again. */
  let later: string[] = [];
  const left = new Map<string, typeof cases>(tried.map((name) => [name, []]));
  const leftOf = ({ name }: Action<Known>): typeof cases => {
    if (!left.has(name)) left.set(name, [...cases]);
    return left.get(name) as typeof cases;
  };

  return {
    happened: names.every((name) => THINGS[name]?.fromStart) ? [...HAPPENED, STARTED] : HAPPENED,
    isSpent: () => {
      const was = isSpent;
      isSpent = false;
      return was;
    },
    choose: async (world, actions) => {
      for (let name = later[0]; name; name = later[0]) {
        const action = actions.find((one) => one.name === name);
        if (action && (await isPossible(world, action))) return action;
        later.shift();
      }
      const most = Math.max(...actions.map((action) => leftOf(action).length));
      for (let count = most; count > 0; count--)
        for (const action of actions)
          if (leftOf(action).length === count && (await isPossible(world, action))) return action;
      return null;
    },
    during: async (world: World<Known>, action, chance) => {
      const { desk } = world;
      desk.hasMissed = false;
      if (action.name === later[0]) {
        later.shift();
        // What was still tried without the thing may be refused once more.
        return action.act(world, chance).catch(() => action.act(world, chance));
      }
      const { name = '', after = 0 } = leftOf(action).shift() ?? {};
      const thing = THINGS[name];
      // Who logs in again has the sign-in back.
      const isOwn = thing?.isLeft && action.name === 'Log out and in';
      if (!thing || isOwn) return action.act(world, chance);
      const { fromStart, take, giveBack } = thing;
      desk.hasMissed = true;
      const before = await linesOf(desk);
      const ended = new AbortController();
      const wait = (time: number) =>
        pause(time * 1000, null, { signal: ended.signal }).catch(() => {});
      if (fromStart) {
        await take(desk);
        await goOn(world);
        if (!(await leadTo(world, action, chance))) {
          await giveBack(desk);
          await goOn(world);
          const isThere = () => isPossible(world, action);
          const comesBack = await desk.until(isThere, action.name).then(
            () => true,
            () => false,
          );
          const told = comesBack ? await action.act(world, chance) : 'nothing is there for it';
          return `${action.name} waited for the ${name} after a start: ${told}`;
        }
      }
      const said = new Set<string>();
      const absence = (async () => {
        await wait(after);
        if (!fromStart) await take(desk);
        // Some of it is said for a few seconds only.
        for (let left = seconds; left > 0 && !ended.signal.aborted; left -= LOOK_SECONDS) {
          await wait(Math.min(left, LOOK_SECONDS));
          for (const line of await linesOf(desk)) if (!before.includes(line)) said.add(line);
        }
        await giveBack(desk);
      })();
      // Whatever goes wrong with it is told once the action has ended.
      absence.catch(() => {});
      const { until } = desk;
      const since = Date.now();
      const mostMs = () => (seconds + after + PATIENCE_SECONDS * crowding()) * 1000;
      desk.page.setDefaultTimeout(mostMs());
      desk.until = (find, what) => {
        const passed = Date.now() - since;
        return until(find, what, () => mostMs() - passed);
      };
      const attempt = await action.act(world, chance).then(
        (told) => ({ told }),
        (error) => ({ error }),
      );
      ended.abort();
      await absence;
      desk.until = until;
      desk.page.setDefaultTimeout(patienceMs());
      const what = `without the ${name} after ${after} s`;
      later = [...FILMS];
      const errors = desk.errors().filter((error) => error.startsWith('In the page'));
      if (errors.length > 0) throw new Error(errors.join('\n'));
      if (thing.isLeft) await goOn(world);
      if ('told' in attempt) return `${attempt.told} – ${what}`;
      if (attempt.error instanceof MadeWrong) throw attempt.error;
      isSpent = true;
      for (const held of HELD) await desk.control('release', held);
      const failure = String(attempt.error).split('\n').slice(0, REASON_LINES).join(' ');
      const why = `${failure}: ${[...said].join(' | ')}`;
      const again = async () => {
        await goOn(world);
        // What it was done with may not be on screen any more, as an earlier film.
        const isThere = await leadTo(world, action, chance);
        return isThere ? action.act(world, chance) : `${action.name}: nothing is there for it`;
      };
      try {
        return `${await again()} – ${what} it was refused: ${why}`;
      } catch {
        await desk.page.reload();
        const told = await again().catch((error) => {
          throw new Error(`${error}\nBefore, ${what}: ${why}`);
        });
        return `${told} – ${what} it was refused until the window was loaded again: ${why}`;
      }
    },
  };
};
