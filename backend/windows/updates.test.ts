/*
 * Runs the update checks against a made-up client and a clock that the test moves by hand, then
 * covers the recognition of a cancelled authorization and the choice whether to move the
 * application. Each check stays pending until the test resolves it, so the number of stored
 * resolvers tells how often the client was really asked.
 */
import { expect, test, vi } from 'vitest';
import {
  createUpdates,
  isUpdateAuthorizationCancelled,
  prepareDesktopInstallation,
  type UpdateCheck,
  type UpdateClient,
} from './updates.ts';

const quiet = { log: () => {}, warn: () => {} };
const MINUTE = 60_000;

/** A made-up client whose checks the test answers itself. */
const stage = async () => {
  // Starts far from zero: the last check counts as made at 0, so an unforced first check is
  // already past the pause.
  let time = 1_000_000_000;
  const listeners: Record<string, (value: never) => void> = {};
  const answers: ((check: UpdateCheck | null) => void)[] = [];
  const client = {
    on: (event: string, listener: (value: never) => void) => {
      listeners[event] = listener;
    },
    checkForUpdates: () => new Promise((resolve) => answers.push(resolve)),
  } as unknown as UpdateClient;
  // The timers that the setup starts never fire here, so only the test's own calls reach the
  // client.
  vi.useFakeTimers();
  const updates = createUpdates(
    { isPackaged: true },
    () => client,
    quiet,
    () => time,
  );
  await updates.setupAutoUpdater();
  return {
    check: updates.checkForDesktopUpdate,
    client,
    answers,
    fail: (error: unknown) => listeners.error?.(error as never),
    pass: (ms: number) => {
      time += ms;
    },
  };
};

test('checks join, keep their distance from the last start, and end with a download', async () => {
  const { check, client, answers, pass } = await stage();
  expect(client.autoInstallOnAppQuit).toBe(true);
  const first = check();
  const joined = check(true);
  // Even the forced call joined the running check instead of starting another.
  expect(answers).toHaveLength(1);
  // The pause counts from the start of a check. Four minutes pass while the first is pending, so
  // the call right after it is refused; one minute more makes exactly five, and the next is let
  // through.
  pass(4 * MINUTE);
  answers[0]?.(null);
  await Promise.all([first, joined]);
  expect(await check()).toBeNull();
  expect(answers).toHaveLength(1);
  pass(MINUTE);
  const second = check();
  expect(answers).toHaveLength(2);
  answers[1]?.({ downloadPromise: Promise.resolve() });
  await second;
  pass(60 * MINUTE);
  // Once a download is complete, neither force nor an hour's wait starts another check.
  expect(await check(true)).toBeNull();
  expect(answers).toHaveLength(2);
  vi.useRealTimers();
});

test('a cancelled authorization ends the checks of this run, another error does not', async () => {
  const { check, answers, fail } = await stage();
  fail(new Error('The feed is away'));
  const again = check(true);
  answers[0]?.(null);
  await again;
  // The code in the message marks this as a cancellation, so the forced check below returns null
  // and the client has still been asked only once.
  fail(new Error('Installing failed (Code=-60006)'));
  expect(await check(true)).toBeNull();
  expect(answers).toHaveLength(1);
  vi.useRealTimers();
});

test.each([
  [{ code: -60006 }, true],
  [{ code: '-60006' }, true],
  [{ message: 'errauthorizationcanceled' }, true],
  [{ message: 'Code: -60006.' }, true],
  [{ message: 'Code=-600061' }, false],
  [null, false],
])('%o cancels the authorization: %s', (error, expected) => {
  expect(isUpdateAuthorizationCancelled(error)).toBe(expected);
});

// The move's outcome matters only in the last three rows; a refused move and one that throws give
// the same answer.
test.each([
  // packaged, platform, in its folder, the move's outcome
  [false, 'darwin', false, true, { canUpdate: false, relaunching: false }],
  [true, 'win32', false, true, { canUpdate: true, relaunching: false }],
  [true, 'darwin', true, true, { canUpdate: true, relaunching: false }],
  [true, 'darwin', false, true, { canUpdate: false, relaunching: true }],
  [true, 'darwin', false, false, { canUpdate: false, relaunching: false }],
  [true, 'darwin', false, 'throws', { canUpdate: false, relaunching: false }],
] as const)(
  'packaged %s on %s, at home %s, move %s',
  (isPackaged, platform, home, move, answer) => {
    const app = {
      isPackaged,
      isInApplicationsFolder: () => home,
      moveToApplicationsFolder: () => {
        if (move === 'throws') throw new Error('No space left');
        return move;
      },
    };
    expect(prepareDesktopInstallation(app, platform, quiet)).toEqual(answer);
  },
);
