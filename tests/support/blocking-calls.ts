import type { Page } from 'playwright-core';

/**
 * Notes what the page asks for from now on and waits for: until the answer is there its window stands
 * still, and on a busy machine for long.
 */
export const watchBlockingCalls = async (page: Page): Promise<() => Promise<string[]>> => {
  const noted = await page.evaluateHandle(() => {
    const calls: string[] = [];
    const blocking = new WeakSet<XMLHttpRequest>();
    const { open, send } = XMLHttpRequest.prototype;
    XMLHttpRequest.prototype.open = function (...asked: unknown[]) {
      if (asked[2] === false) blocking.add(this);
      Reflect.apply(open, this, asked);
    };
    XMLHttpRequest.prototype.send = function (body) {
      if (blocking.has(this)) calls.push(String(body).slice(0, 200));
      send.call(this, body);
    };
    return calls;
  });
  return () => noted.evaluate((calls) => calls);
};
