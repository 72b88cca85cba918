/*
 * Watches the document until a wanted screen is visible and has stayed so for two frames.
 * Mutations and one initial call run `check`, which starts the frame pair; `settle` ends the wait
 * for both success and timeout.
 */
import type { Step } from './form.ts';

/** What the window may come back for: a step of the sign-in screen, or the application itself. */
export type ShownStep = Step | 'editor';

interface Surroundings {
  doc?: Document;
  Observer?: typeof MutationObserver;
  frame?: (callback: () => void) => number;
  cancelFrame?: (id: number) => void;
  timeoutMs?: number;
}

/** Resolves once the page has painted the step, which takes two frames. */
export const waitForAuthStep = (
  step: ShownStep = 'editor',
  {
    doc = document,
    Observer = MutationObserver,
    frame = requestAnimationFrame,
    cancelFrame = cancelAnimationFrame,
    timeoutMs = 15_000,
  }: Surroundings = {},
): Promise<void> =>
  new Promise((resolve, reject) => {
    let pendingFrame: number | null = null;

    const shown = () => {
      // The editor has no marker of its own: it counts as shown when no `.auth-v2` element is
      // left.
      const screen = doc.querySelector('.auth-v2');
      return step === 'editor' ? !screen : screen?.getAttribute('data-auth-step') === step;
    };

    const settle = (finish: () => void) => {
      clearTimeout(timer);
      observer.disconnect();
      if (pendingFrame !== null) cancelFrame(pendingFrame);
      finish();
    };

    const check = () => {
      // Mutations during a running frame pair start no second one; the pair looks again itself at
      // its end.
      if (pendingFrame !== null || !shown()) return;
      pendingFrame = frame(() => {
        pendingFrame = frame(() => {
          // Cleared before the last look, so that if the step has gone, a later mutation can start
          // a new pair.
          pendingFrame = null;
          if (shown()) settle(resolve);
        });
      });
    };

    const timer = setTimeout(
      () => settle(() => reject(new Error('Tovix is taking longer to open. Please try again.'))),
      timeoutMs,
    );
    const observer = new Observer(check);
    observer.observe(doc.documentElement, {
      childList: true,
      subtree: true,
      attributes: true,
      attributeFilter: ['data-auth-step'],
    });
    // A step that is already there causes no mutation, so without this call the wait would run
    // into the timeout.
    check();
  });
