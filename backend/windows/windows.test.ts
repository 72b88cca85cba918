/*
 * Checks link parsing and window placement by tables, then drives the pointer forwarding and the
 * documentary panels with fake windows that have only the members the code touches. The forwarding
 * is stepped by hand instead of by its timer, so each expected move can be traced to a single
 * step.
 */
import { expect, test } from 'vitest';
import type { Point, Rectangle, ShellWindow } from '../../shell/types.ts';
import { parseTovixDeepLink } from './deep-links.ts';
import { createDocumentaryWindows } from './documentary-windows.ts';
import { createHoverForwarding, placeStorageWindow } from './storage-window.ts';

// An empty jobId counts as none, while a malformed one spoils the whole link. The host of a scheme
// like this keeps its case when parsed, so 'Projects' is not 'projects' and leads home.
test.each([
  ['tovix://projects?jobId=job_AbC123', { destination: 'projects', jobId: 'job_AbC123' }],
  ['tovix://projects?jobId=', { destination: 'projects', jobId: null }],
  ['tovix://open?jobId=job_7', { destination: 'home', jobId: 'job_7' }],
  ['tovix://Projects', { destination: 'home', jobId: null }],
  ['tovix://projects?jobId=job_a-b', null],
  ['https://projects', null],
  ['projects', null],
  [undefined, null],
])('the link %s means %o', (link, record) => {
  expect(parseTovixDeepLink(link)).toEqual(record);
});

const screen = { x: 0, y: 25, width: 1920, height: 1055 };

// A size of 100 by 100 grows to the least allowed. On this screen x is held between -320 and 1840
// for a width of 400, and y between 25 and 1040, which is 25 + 1055 - 40.
test.each([
  [
    { x: 100, y: 100, width: 100, height: 100 },
    { x: 100, y: 100, width: 360, height: 260 },
  ],
  [
    { x: 5000, y: -300, width: 400, height: 300 },
    { x: 1840, y: 25, width: 400, height: 300 },
  ],
  [
    { x: -900, y: 4000, width: 400, height: 300 },
    { x: -320, y: 1040, width: 400, height: 300 },
  ],
  [{ x: 1, y: Number.NaN, width: 400, height: 300 }, null],
  [undefined, null],
])('the Storage window asked to %o goes to %o', (asked, place) => {
  expect(placeStorageWindow(asked as Rectangle, () => screen)).toEqual(place);
});

const fakeWindow = (area: Rectangle, focused: boolean) => {
  const moves: (Point | null)[] = [];
  const window = {
    contentArea: area,
    outerArea: area,
    focused,
    visible: true,
    destroyed: false,
    movePointer: (to: Point | null) => moves.push(to),
  } as unknown as ShellWindow;
  return { window, moves };
};

test('a window without the focus is told of the pointer that it does not feel, but not during a drag', () => {
  const main = fakeWindow({ x: 0, y: 0, width: 1000, height: 600 }, false);
  const storage = fakeWindow({ x: 800, y: 100, width: 400, height: 300 }, true);
  let at: Point = { x: 100, y: 50 };
  let by = storage.window;
  let pressed = false;
  const pointer = () => ({ ...at, by });
  const hover = createHoverForwarding(main.window, storage.window, pointer, () => pressed);
  hover.step();
  // The same point again sends nothing.
  hover.step();
  // This point lies in both windows; the Storage window covers the main one there, so the main
  // window is told that the pointer left.
  at = { x: 900, y: 150 };
  hover.step();
  at = { x: 200, y: 50 };
  // The step during the press sends nothing, and the one after the release sends (200, 50).
  pressed = true;
  hover.step();
  pressed = false;
  hover.step();
  at = { x: 210, y: 50 };
  // The main window now feels the pointer itself, so (210, 50) is not passed on. The last point is
  // forgotten as well, which is why the stop adds no closing null.
  by = main.window;
  hover.step();
  hover.stop();
  expect(main.moves).toEqual([{ x: 100, y: 50 }, null, { x: 200, y: 50 }]);
  expect(storage.moves).toEqual([]);
});

test('each documentary panel opens once and comes back to the front after that', () => {
  const { policy, created } = createDocumentaryWindows();
  const focused: string[] = [];
  let close = () => {};
  const window = {
    destroyed: false,
    show: async () => {},
    focus: async () => focused.push('clips'),
    // Keeping a single listener is enough, because only 'closed' is listened for.
    on: (_event: string, listener: () => void) => {
      close = listener;
    },
  } as unknown as ShellWindow;
  expect(policy('about:blank', 'tovix-clips')).toMatchObject({ allow: true });
  created(window, 'tovix-clips');
  expect(policy('about:blank', 'tovix-clips')).toEqual({ allow: false });
  // An open Clips window does not stand in the way of the Request panel.
  expect(policy('about:blank', 'tovix-request')).toMatchObject({ popup: { title: 'Request' } });
  // Undefined, not a refusal: an address other than about:blank is left to other policies.
  expect(policy('https://example.com/', 'tovix-request')).toBeUndefined();
  close();
  expect(policy('about:blank', 'tovix-clips')).toMatchObject({ allow: true });
});
