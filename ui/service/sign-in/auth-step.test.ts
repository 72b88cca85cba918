/*
 * Drives `waitForAuthStep` without a real page: `stage` supplies a document, an observer and a
 * frame queue that the test moves by hand. `show` changes the step and reports it, `paint` runs
 * one round of frames. Only the timeout uses real time, cut to 60 ms.
 */
import { expect, test, vi } from 'vitest';
import { waitForAuthStep } from './auth-step.ts';

/** A page whose changes and frames come when the test says so. */
const stage = (shown: string | null) => {
  const frames = new Map<number, () => void>();
  let step = shown;
  let changed = () => {};
  let frameId = 0;
  return {
    show: (next: string | null) => {
      step = next;
      changed();
    },
    paint: () => {
      // Copied and cleared first, so a frame requested by a running callback waits for the next
      // `paint`, as in a browser.
      const due = [...frames.values()];
      frames.clear();
      for (const run of due) run();
    },
    surroundings: {
      doc: {
        documentElement: {},
        querySelector: () => (step === null ? null : { getAttribute: () => step }),
      } as unknown as Document,
      Observer: class {
        constructor(callback: () => void) {
          changed = callback;
        }
        observe() {}
        disconnect() {}
      } as unknown as typeof MutationObserver,
      frame: (run: () => void) => {
        frames.set(++frameId, run);
        return frameId;
      },
      cancelFrame: (id: number) => frames.delete(id),
      timeoutMs: 60,
    },
  };
};

test('a step must stay for two frames before it counts as shown', async () => {
  const page = stage('finishing');
  const shown = vi.fn();
  const waiting = waitForAuthStep('editor', page.surroundings).then(shown);
  page.show(null);
  page.paint();
  // The editor was visible for one frame only; the second frame finds "verify" and the wait goes
  // on.
  page.show('verify');
  page.paint();
  // Gives the `then` callback a turn, so a premature resolve would be caught here.
  await Promise.resolve();
  expect(shown).not.toHaveBeenCalled();

  page.show(null);
  page.paint();
  page.paint();
  await waiting;
  expect(shown).toHaveBeenCalledOnce();
});

test('a step that never comes ends the wait', async () => {
  await expect(waitForAuthStep('entry', stage('social').surroundings)).rejects.toThrow(
    'Tovix is taking longer to open. Please try again.',
  );
});
