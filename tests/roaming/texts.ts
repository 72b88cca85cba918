/*
 * Finds texts whose visible boxes overlap: within the page it walks through the text nodes of each
 * part, cuts their boxes to what can be seen, and compares them in pairs.
 */
import type { Locator } from 'playwright-core';

/** Texts that cannot be read for others that lie over them, in each of these parts of a page. */
export const coveredTexts = (parts: Locator): Promise<string[]> =>
  parts.evaluateAll((all) =>
    all.flatMap((part) => {
      const shown: { text: string; sides: [number, number, number, number] }[] = [];
      const texts = document.createTreeWalker(part, NodeFilter.SHOW_TEXT);
      while (texts.nextNode()) {
        const { currentNode: node } = texts;
        const own = node.parentElement;
        // Blank nodes and texts that are hidden or fully transparent cover nothing.
        if (!node.textContent?.trim() || !own?.checkVisibility({ opacityProperty: true })) continue;
        const range = document.createRange();
        range.selectNodeContents(node);
        let { left, right, top, bottom } = range.getBoundingClientRect();
        // Ancestors that do not let their content overflow cut the box. A text scrolled out of
        // them ends with its left beyond its right and is dropped below.
        for (let around: Element | null = own; around; around = around.parentElement) {
          if (getComputedStyle(around).overflow === 'visible') continue;
          const edge = around.getBoundingClientRect();
          left = Math.max(left, edge.left);
          right = Math.min(right, edge.right);
          top = Math.max(top, edge.top);
          bottom = Math.min(bottom, edge.bottom);
        }
        // Lines may touch, and a letter reach a pixel out of its own.
        const sides: [number, number, number, number] = [left + 1, right - 1, top + 3, bottom - 3];
        if (sides[0] < sides[1] && sides[2] < sides[3])
          shown.push({ text: node.textContent, sides });
      }
      // Each text is compared with the later ones only, so a pair is told once.
      return shown.flatMap(({ text, sides: [left, right, top, bottom] }, place) =>
        shown
          .slice(place + 1)
          .filter(({ sides: [from, to, above, below] }) => {
            // Sharing an edge is no overlap: 10 to 50 and 50 to 90 pass.
            return left < to && from < right && top < below && above < bottom;
          })
          .map((other) => `“${other.text}” lies over “${text}”`),
      );
    }),
  );
