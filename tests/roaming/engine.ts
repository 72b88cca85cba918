import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { StageOptions } from '../app/harness.ts';
import { createChance } from '../support/chance.ts';
import { removeFolder } from '../support/remove-folder.ts';
import { type Desk, openDesk } from './desk.ts';
import { happeningsTo } from './happenings.ts';
import { promisesOfAll } from './promises.ts';

/**
 * Works at random in the real window and checks after it what users were promised. To write a player
 * for a product:
 *
 *  1. A file here exports a `Player`; `players.ts` lists it, and a test beside it runs a fixed row.
 *     `highlights/` is one to begin from.
 *  2. `begin(desk)` makes footage (`footage.ts`), songs and first films, the smaller the better, and
 *     answers what is known of them: plain data, which actions change and tries to shorten a row copy.
 *  3. `look(world)` tells what the screen shows, as plain data: what it told before a restart it has
 *     to tell after it. `goOn(world)` leads back to what was worked on, the way a user finds it.
 *  4. An action is one entry: its name, how often, when it is possible, and what it does with the real
 *     mouse and keyboard. It takes each choice from `chance` and answers what it did in plain words.
 *  5. A promise is one entry: after which actions it is checked, and a check that throws.
 *  6. What happens to people (a restart, a lost drive, a slow service) is there for every player, in
 *     `happenings.ts`; so are the promises of `promises.ts`.
 *  7. Nobody sleeps: `desk.until` waits for what comes. What never comes is a finding.
 */
export interface Player<Known extends object = object> {
  product: string;
  begin: (desk: Desk) => Promise<Known>;
  look: (world: World<Known>) => Promise<unknown>;
  goOn: (world: World<Known>) => Promise<void>;
  /** Work that is under way and will end by itself, in plain words; null: none. */
  busy: (world: World<Known>) => Promise<string | null>;
  actions: Action<Known>[];
  promises: UserPromise<Known>[];
}

export type World<Known extends object = object> = Known & { desk: Desk };

export type Chance = ReturnType<typeof createChance>;

export interface Action<Known extends object = object> {
  name: string;
  /** Against the others; 1 if unset. */
  often?: number;
  /** Also while the drive or the service is away. */
  anytime?: boolean;
  isPossible?: (world: World<Known>) => boolean | Promise<boolean>;
  act: (world: World<Known>, chance: Chance) => Promise<string>;
}

export interface UserPromise<Known extends object = object> {
  promise: string;
  /** The names of actions; after all if unset. */
  after?: string[];
  /** What is done next may break it. */
  atOnce?: true;
  check: (world: World<Known>) => Promise<void>;
}

/** An action by its place in the row that it was chosen for: its chances depend on nothing else. */
export interface Step {
  place: number;
  action: string;
}

export interface Finding {
  /** Which promise was broken, or which action could not be done. */
  where: string;
  what: string;
}

/**
 * Something was made and told as done, and is not what its user asked for: what was away meanwhile may end
 * an action, but excuses none of this.
 */
export class MadeWrong extends Error {}

/** Whatever `check` finds is wrong with what was made. */
export const expectMadeRight = async (check: () => unknown): Promise<void> => {
  try {
    await check();
  } catch (error) {
    throw new MadeWrong(error instanceof Error ? error.message : String(error));
  }
};

export interface RoamOptions<Known extends object = object> {
  seed: number;
  /** Ends after so many actions, */
  actions?: number;
  /** or after so many minutes. */
  minutes?: number;
  /** These alone, in place of chosen ones. */
  row?: Step[];
  /** Names of actions that are not chosen: one that is known to fail would end every row. */
  without?: string[];
  say?: (line: string) => void;
  /** The service of another checkout. */
  startService?: StageOptions['startService'];
  /** In place of a new one. */
  beginning?: Beginning;
  /** Gets a picture and the last words of a window in which something was found. */
  evidence?: string;
  /** Something is away while an action is done. */
  absences?: Absences<Known>;
}

export interface Absences<Known extends object = object> {
  /** The names of what happens with each. */
  happened: string[];
  /** Chosen in place of what is done on a working day; null: all was tried that is possible now. */
  choose: (world: World<Known>, actions: Action<Known>[]) => Promise<Action<Known> | null>;
  /** Something was refused halfway, and done again: what is known of the world is no longer sure. */
  isSpent: () => boolean;
  /** Does it, and answers what became of it. */
  during: (world: World<Known>, action: Action<Known>, chance: Chance) => Promise<string>;
}

export interface Roamed {
  done: Step[];
  finding: Finding | null;
  /** How often each action was done. */
  counts: Record<string, number>;
}

const chanceFor = (...parts: (string | number)[]): Chance =>
  createChance(createHash('sha256').update(parts.join(' ')).digest().readUInt32LE());

export const isPossible = async <Known extends object>(
  world: World<Known>,
  { anytime = false, isPossible }: Action<Known>,
): Promise<boolean> =>
  (anytime || !world.desk.isCutOff()) && (isPossible ? isPossible(world) : true);

/** By lots in which each lies as often as it is done. */
const choose = async <Known extends object>(
  actions: Action<Known>[],
  world: World<Known>,
  chance: Chance,
): Promise<Action<Known>> => {
  const lots = actions.flatMap((action) =>
    Array.from({ length: Math.round((action.often ?? 1) * 4) }, () => action),
  );
  for (;;) {
    const action = chance.of(lots);
    if (await isPossible(world, action)) return action;
    if (lots.every((lot) => lot === action)) throw new Error('Nothing can be done any more.');
    for (let index = lots.length - 1; index >= 0; index--)
      if (lots[index] === action) lots.splice(index, 1);
  }
};

const wordsOf = (error: unknown): string =>
  // Colours of a terminal would be read as text.
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they begin with one
  String(error instanceof Error ? error.message : error).replace(/\u001b\[\d+m/g, '');

/** How a player began: its folders lie aside, and are put back in their place for each try. */
export interface Beginning {
  copy: string;
  folder: string;
  port: number;
  known: object;
}

export const keepBeginning = async <Known extends object>(
  player: Player<Known>,
  startService: RoamOptions['startService'],
): Promise<Beginning> => {
  const desk = await openDesk({ startService });
  const { folder, service } = desk.stage;
  try {
    const known = await player.begin(desk);
    await desk.quit();
    await desk.stage.end();
    const copy = `${folder}-begun`;
    renameSync(folder, copy);
    return { copy, folder, port: Number(new URL(service.address).port), known };
  } finally {
    removeFolder(folder);
  }
};

const openBeginning = async ({
  startService,
  beginning,
}: Pick<RoamOptions, 'startService' | 'beginning'>): Promise<Desk> => {
  if (!beginning) return openDesk({ startService });
  const { copy, folder, port } = beginning;
  // One that was broken off left its own.
  removeFolder(folder);
  // Node's own copies are some microseconds older or younger: songs would count as written anew.
  execFileSync('cp', ['-a', copy, folder]);
  return openDesk({ startService, folder, port });
};

/** One row of actions, with what was promised checked after each. */
export const roam = async <Known extends object>(
  player: Player<Known>,
  options: RoamOptions<Known>,
): Promise<Roamed> => {
  const { seed, row, without = [], say = () => {}, evidence, absences } = options;
  const most = row?.length ?? options.actions ?? Number.POSITIVE_INFINITY;
  const own = player.actions.filter(({ name }) => !without.includes(name));
  const happenings = happeningsTo(player).filter(({ name }) => !without.includes(name));
  const actions = [...own, ...happenings];
  const promises = [...promisesOfAll, ...player.promises];
  const done: Step[] = [];
  const counts: Record<string, number> = {};
  const desk = await openBeginning(options);
  let where = 'The beginning';
  try {
    const known = options.beginning
      ? (structuredClone(options.beginning.known) as Known)
      : await player.begin(desk);
    const world = { ...known, desk };
    if (options.beginning) await player.goOn(world);
    const end = Date.now() + (options.minutes ?? Number.POSITIVE_INFINITY) * 60_000;
    for (let turn = 0; turn < most && Date.now() < end; turn++) {
      const place = row?.[turn]?.place ?? turn;
      const named = actions.find(({ name }) => name === row?.[turn]?.action);
      where = 'The choice of an action';
      if (named && !(await isPossible(world, named))) {
        say(`${place}  (skipped, not possible: ${named.name})`);
        continue;
      }
      const action =
        named ??
        (await absences?.choose(world, own)) ??
        (await choose(actions, world, chanceFor(seed, place)));
      where = action.name;
      done.push({ place, action: action.name });
      counts[action.name] = (counts[action.name] ?? 0) + 1;
      const began = Date.now();
      const chance = chanceFor(seed, place, action.name);
      const told = await (absences?.during(world, action, chance) ?? action.act(world, chance));
      say(`${place}  ${told} (${((Date.now() - began) / 1000).toFixed(1)} s)`);
      for (const { promise, after, atOnce, check } of promises) {
        const happened = atOnce ? [] : (absences?.happened ?? []);
        const isAfter = (name: string) => name === action.name || happened.includes(name);
        if (after && !after.some(isAfter)) continue;
        where = promise;
        await check(world);
      }
      if (absences?.isSpent()) break;
    }
    where = 'No work goes on for ever';
    await desk.reconnect();
    await desk.until(async () => !(await player.busy(world)), 'the end of all work');
    return { done, finding: null, counts };
  } catch (error) {
    if (evidence) await desk.leaveEvidence(evidence);
    return { done, finding: { where, what: wordsOf(error) }, counts };
  } finally {
    await desk.close();
  }
};

const TRIES = 40;
const TRIES_MINUTES = 20;

/** Numbers and names differ from try to try. */
const kindOf = ({ where, what }: Finding): string =>
  `${where}: ${what.split('\n')[0]}`.replace(/\d+/g, '0');

/** Leaves out ever smaller parts of a row for as long as it still fails in the same way. */
export const shorten = async (
  row: Step[],
  finding: Finding,
  tryRow: (row: Step[]) => Promise<Roamed>,
): Promise<Step[]> => {
  const end = Date.now() + TRIES_MINUTES * 60_000;
  let tries = 0;
  /** What still failed, without what was skipped. */
  const failing = async (shorter: Step[]): Promise<Step[] | null> => {
    tries += 1;
    const { finding: found, done } = await tryRow(shorter);
    return found && kindOf(found) === kindOf(finding) ? done : null;
  };
  const isPatient = () => tries < TRIES && Date.now() < end;
  let shortest = row;
  for (let size = Math.ceil(row.length / 2); size > 0; size = Math.floor(size / 2)) {
    // From the end on: what came last is the likeliest to matter, and is asked about once.
    for (let to = shortest.length; to > 0 && isPatient(); to -= size) {
      const without = [...shortest.slice(0, Math.max(0, to - size)), ...shortest.slice(to)];
      if (without.length > 0) shortest = (await failing(without)) ?? shortest;
    }
  }
  return shortest;
};

/** Where what was found is written down. */
export const placeForFinding = (product: string, seed: number): string => {
  const folder = join(tmpdir(), 'tovix-roaming', `${product}-${seed}`);
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder, { recursive: true });
  return folder;
};

export interface WrittenRow {
  product: string;
  seed: number;
  finding: Finding;
  row: Step[];
}

export const writeRow = (folder: string, written: WrittenRow): string => {
  const path = join(folder, 'row.json');
  writeFileSync(path, JSON.stringify(written, null, 2));
  return path;
};
