import type { Page } from 'playwright-core';

/** What the page is told of from now on: 1 for a click, 2 for the second half of a double one. */
export const hearClicks = (page: Page) =>
  page.evaluateHandle(() => {
    const heard: number[] = [];
    window.addEventListener('click', ({ detail }) => heard.push(detail));
    return heard;
  });
