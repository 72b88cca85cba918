/*
 * Checks both ways to start `swallowClick`, after the release and before it, on a bare event
 * target.
 */
import { expect, test } from 'vitest';
import { swallowClick } from './swallow-click.ts';

test('a drag’s own click presses nothing, and the next press is heard however busy the page is', () => {
  const view = new EventTarget() as Window;
  // False means that a listener prevented the event, so the click was swallowed.
  const isHeard = (type: string) => view.dispatchEvent(new Event(type, { cancelable: true }));
  swallowClick({ released: true, view });
  expect(isHeard('click')).toBe(false);
  isHeard('pointerdown');
  expect(isHeard('click')).toBe(true);

  swallowClick({ released: false, view });
  isHeard('pointerup');
  expect(isHeard('click')).toBe(false);
  isHeard('pointerdown');
  expect(isHeard('click')).toBe(true);
});
