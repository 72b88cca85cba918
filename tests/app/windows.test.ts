/*
 * Checks how the main page, its pop-ups and the separate Studio window behave in the running
 * application: where they open, which keys and links reach them, and what each may ask of the
 * desktop bridge. One application serves all tests, which share its main page. A pop-up is found
 * as the first page that is not the main one, so one left open would be taken for the window of
 * the next test. Window states come from the browser's devtools protocol, while requests go
 * through the bridge inside the page. The last test closes the main page, so a test that needs it
 * has to stand before that one.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { StorageWindowGeometry } from '../../common/bridge/shell.ts';
import type {} from '../support/child-window-page.tsx';
import { bundleForPage } from '../support/page-bundle.ts';
import type {} from '../support/transcript-page.tsx';
import {
  devtoolsAddress,
  drivePage,
  ended,
  type RunningApplication,
  type Stage,
  setStage,
  until,
} from './harness.ts';

let stage: Stage;
let app: RunningApplication;

beforeAll(async () => {
  stage = await setStage();
  app = await stage.launch();
});
afterAll(() => stage.remove());

/**
 * The list is read anew on each call, so windows that opened or closed in between are noticed.
 */
const pages = () => app.browser.contexts().flatMap((context) => context.pages());

/**
 * As long as there is no second page, find gives undefined and the wait continues.
 */
const popup = () => until(() => pages().find((page) => page !== app.page), 'the pop-up');

/** The browser's own view of a page's window. */
const frameOf = async (page: Page) => {
  const devtools = await page.context().newCDPSession(page);
  const { windowId } = await devtools.send('Browser.getWindowForTarget');
  return {
    // Asked of the browser on each call, so one frame object can follow a window through several
    // states.
    bounds: async () => (await devtools.send('Browser.getWindowBounds', { windowId })).bounds,
    minimize: () =>
      devtools.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } }),
  };
};

test('a link given to a second start raises the window, reaches its page and stays pending', async () => {
  // The page itself looks for a link when it starts.
  await app.page.getByRole('heading').first().waitFor();
  const frame = await frameOf(app.page);
  // Minimized first, so that the 'normal' state at the end can only come from the window being
  // raised.
  await frame.minimize();
  // Not awaited here, because the promise settles only when a link arrives. Awaiting it before the
  // second start would block the test.
  const arrived = app.page.evaluate(
    () => new Promise((resolve) => window.desktopBridge?.onAppDeepLink(resolve)),
  );
  const second = stage.spawn({ args: ['tovix://projects?jobId=job_Ab1'] });
  // The second process hands its link over and ends with code 0 instead of staying open as another
  // application.
  expect(await ended(second.process)).toBe(0);
  const link = { destination: 'projects', jobId: 'job_Ab1' };
  expect(await arrived).toEqual(link);
  expect((await frame.bounds()).windowState).toBe('normal');
  const consume = () => app.page.evaluate(() => window.desktopBridge?.consumeAppDeepLink());
  // Hearing the link through onAppDeepLink does not use it up. The first consume still gets it,
  // and the second finds null.
  expect(await consume()).toEqual(link);
  expect(await consume()).toBeNull();
});

test('the page draws into the Storage window, which is placed, shown and enlarged', async () => {
  // Gives the title of the opened window, or undefined when window.open returns null. The same
  // function therefore also shows, further down, that a second opening is refused while the window
  // exists.
  const open = () =>
    app.page.evaluate(() => {
      const popup = window.open('about:blank', 'tovix-storage');
      if (popup) popup.document.body.innerHTML = '<p>Clips</p>';
      return popup?.document.title;
    });
  expect(await open()).toBe('Storage');
  const storage = await popup();
  expect(await storage.textContent('p')).toBe('Clips');
  // A reload would leave it empty.
  const isReloadStopped = await storage.evaluate(() => {
    const press = new KeyboardEvent('keydown', { key: 'F5', bubbles: true, cancelable: true });
    // dispatchEvent returns false when a handler cancels the event, so the negation is true when
    // F5 was stopped.
    return !document.body.dispatchEvent(press);
  });
  expect(isReloadStopped).toBe(true);

  const state = () =>
    app.page.evaluate(
      () => window.desktopBridge?.storageWindowState() as Promise<StorageWindowGeometry>,
    );
  const { bounds } = await frameOf(storage);
  const isHidden = async () => (await bounds()).windowState === 'minimized';
  // The window starts out minimized and must stay so until it is told to show.
  await until(isHidden, 'its hiding');
  const place = { x: 300, y: 250, width: 500, height: 400 };
  await app.page.evaluate((place) => window.desktopBridge?.storageWindowBounds(place), place);
  // This round trip comes after the place was sent, so the next line checks that a place alone
  // does not bring the window up.
  await state();
  expect(await isHidden()).toBe(true);
  await app.page.evaluate(() => window.desktopBridge?.storageWindowShow());
  await until(async () => (await state()).storage?.height === 400, 'its first place');
  // The height is not compared here, as the line before has already waited for it through the
  // bridge.
  expect(await bounds()).toMatchObject({ left: 300, top: 250, width: 500, windowState: 'normal' });
  expect(await open()).toBeUndefined();
  // The width of 100 is below what the window accepts and comes back as 360, while the height of
  // 420 is taken as given. The height is therefore the value to wait for.
  await app.page.evaluate(() => {
    window.desktopBridge?.storageWindowBounds({ x: 200, y: 150, width: 100, height: 420 });
  });
  await until(async () => (await state()).storage?.height === 420, 'its new place');
  expect((await state()).storage).toMatchObject({ width: 360, height: 420 });
  await app.page.evaluate(() => window.desktopBridge?.storageWindowMaximize());
  await until(async () => (await state()).maximized, 'the large window');
  await storage.close();
  // The end of the window is reported as null, so an undefined answer from a missing bridge would
  // not pass.
  await until(async () => (await state()).storage === null, 'its end');
});

test('panels open where the page wants them, and go with it', async () => {
  const open = () =>
    app.page.evaluate(() =>
      Promise.all(
        ['tovix-clips', 'anything', 'tovix-request', 'tovix-clips'].map(async (name, index) => {
          // Each name gets a place 200 further right: index 0 opens at 100 and index 2, the
          // request panel, at 500. The unknown name and the second 'tovix-clips' yield no window,
          // hence the two undefined results below.
          const place = `popup=yes,left=${100 + 200 * index},top=120,width=380,height=300`;
          return (await window.openPopup?.(name, place))?.document.title;
        }),
      ),
    );
  const panels = () => pages().filter((page) => page !== app.page);
  const places = () =>
    Promise.all(
      panels().map((panel) =>
        panel.evaluate(() => [document.title, screenX, screenY, outerWidth, outerHeight].join()),
      ),
    );
  // The second pass shows that a reload of the main page closes its panels and also frees their
  // names, so that both can be opened again at the same places.
  for (const _time of ['first', 'after a reload']) {
    expect(await open()).toEqual(['Clips', undefined, 'Request', undefined]);
    const wanted = ['Clips,100,120,380,300', 'Request,500,120,380,300'];
    // The order in which the browser lists pages is not relied on, so the texts are sorted. The
    // wait allows for a panel that reaches its place after it has opened.
    await until(async () => (await places()).sort().join() === wanted.join(), 'both places');
    await app.page.reload();
    await until(() => panels().length === 0, 'their end');
  }
});

test('a page fills a window of its own: looks, title and keys are those of one page', async () => {
  const lay = await bundleForPage('child-window-page.tsx');
  // Once the bundle is laid into the main page, that page opens the pop-up which the next line
  // waits for.
  await lay(app.page);
  const own = await popup();
  const button = own.getByRole('button', { name: 'Change' });
  await button.click();
  await until(async () => (await own.title()) === 'Script, changed', 'the new title');
  await own.keyboard.press('Escape');
  // The style is added to the main page after the window has opened, but its selector names the
  // root element of the clips window. The button's colour there changes only if later styles are
  // carried over.
  await app.page.addStyleTag({
    content: 'html[data-documentary-window="clips"] button { color: rgb(1 2 3) }',
  });
  const color = () => button.evaluate((element) => getComputedStyle(element).color);
  await until(async () => (await color()) === 'rgb(1, 2, 3)', 'the new style');
  await own.close();
  const told = () => app.page.evaluate(() => window.childWindow.told.join());
  // The main page is told of the key first and of the closing second, and the order is part of the
  // check.
  await until(async () => (await told()) === 'Escape,closed', 'its end');
});

test('a transcript is read in a window of its own, and taken from by whole words', async () => {
  const lay = await bundleForPage('transcript-page.tsx');
  await lay(app.page);
  const own = await popup();
  const text = own.getByLabel('Transcript en.mp4');
  // Measured before enlarging, since the wait below compares the new width with this one.
  const width = await text.evaluate((box) => box.clientWidth);
  await own.getByRole('button', { name: 'Enlarge' }).click();
  await until(() => text.evaluate((box, before) => box.clientWidth > before, width), 'its room');

  // Describes the text box and the element just before it by scroll position, full height and
  // width. Equal texts mean that the two layers lie exactly on each other.
  const places = () =>
    text.evaluate((box) =>
      [box, box.previousElementSibling as Element].map((layer) =>
        [layer.scrollTop, layer.scrollHeight, layer.clientWidth].join(),
      ),
    );
  const scrollTo = async (top: number) => {
    await text.evaluate((box, top) => box.scrollTo(0, top), top);
    // Two equal descriptions shrink to one entry in the set. The wait is needed because the other
    // layer follows the scrolling of the box.
    await until(async () => new Set(await places()).size === 1, 'text that lies on itself');
  };
  // What is seen of a letter lies where the text box has it.
  await scrollTo(300);
  // Going down and back makes the other layer follow in both directions, and leaves the text at
  // its top for the mouse.
  await scrollTo(0);
  const spoken = await own.locator('mark', { hasText: 'we' }).boundingBox();
  if (!spoken) throw new Error('No word is marked');
  const { x, y, width: length } = spoken;
  // The drag starts in the middle of a word and ends beyond it. With a word at x 100 that is 20
  // wide, it runs from 110 to 150, and the expected text is still the whole words 'we met'.
  await own.mouse.move(x + length / 2, y + 8);
  await own.mouse.down();
  await own.mouse.move(x + length * 2.5, y + 8);
  await own.mouse.up();
  await own.getByRole('button', { name: 'Add' }).first().click();
  await own.keyboard.press('Space');
  // The window may be gone before the key is let go.
  await own.keyboard.press('Escape').catch(() => {});
  const taken = () => app.page.evaluate(() => window.taken.join());
  // An empty entry leaves nothing between its two commas, which explains the double comma.
  await until(async () => (await taken()) === 'we met,,played,closed', 'all that was done');
});

test('a clip of the script is moved by one key after the other', async () => {
  const lay = await bundleForPage('script-page.tsx');
  await lay(app.page);
  const own = await popup();
  // Reads the ids in the order of the page, so a moved card shows up as a changed order.
  const names = () =>
    own
      .getByRole('checkbox')
      .evaluateAll((cards) => cards.map((card) => card.getAttribute('data-clip-id')));
  // Focus is set only once. The second key moves the same clip only if focus goes with it: Ada
  // passes Ben, then Cleo.
  await own.getByRole('button', { name: 'Move clip' }).first().focus();
  await own.keyboard.press('ArrowDown');
  await own.keyboard.press('ArrowDown');
  expect(await names()).toEqual(['Ben', 'Cleo', 'Ada']);
  await own.close();
});

test('the page hears a shortcut of the browser before it is cancelled', async () => {
  // Sends one Ctrl+H and returns what the page's listener saw, together with whether the browser
  // would still act on the key.
  const press = (handler: 'goes on' | 'stops it') =>
    app.page.evaluate((handler) => {
      let heard = 'nothing';
      const listener = (event: Event) => {
        heard = event.defaultPrevented ? 'a cancelled key' : 'the key';
        // Keeps listeners that come later on the window from hearing the event. The shortcut has
        // to be cancelled even then.
        if (handler === 'stops it') event.stopImmediatePropagation();
      };
      // With once, the listener is gone after its first key and cannot take part in the next
      // press.
      addEventListener('keydown', listener, { once: true });
      const options = { key: 'h', ctrlKey: true, bubbles: true, cancelable: true };
      // The listeners run before dispatchEvent returns, so heard is already set when the result is
      // put together.
      const goesOn = document.body.dispatchEvent(new KeyboardEvent('keydown', options));
      return [heard, goesOn ? 'the browser acts' : 'the browser stays away'];
    }, handler);
  expect(await press('goes on')).toEqual(['the key', 'the browser stays away']);
  expect(await press('stops it')).toEqual(['the key', 'the browser stays away']);
});

test('secrets go to the page that the browser shows at the application’s address', async () => {
  const askAt = (address: string) =>
    app.page.evaluate((address) => {
      // Changes the address without loading the page again, so only the address differs between
      // the questions.
      history.replaceState(null, '', address);
      // An answer and a refusal both become text. An empty account list turns into an empty
      // string, which is what the second question expects.
      return window.desktopBridge?.authAccountList().then(String, (error: Error) => error.message);
    }, address);
  // The browser learns of a new address a moment after the page.
  const answersAt = (address: string, answer: string) =>
    until(async () => (await askAt(address)) === answer, `the answer at ${address}`);
  await answersAt('/studio.html', 'Password access is not available from this page.');
  await answersAt('/?again', '');
  // Puts the plain address back for the tests that follow.
  await askAt('/');
});

test('the Studio is one window of its own, with fewer rights than the main one', async () => {
  const open = (projectName: string) =>
    app.page.evaluate(
      (name) => window.desktopBridge?.openStudio({ projectName: name }),
      projectName,
    );
  await open('Anna & Ben');
  const address = devtoolsAddress(stage.userData) ?? '';
  const isStudio = ({ url }: { url: string }) => url.includes('/studio.html');
  const studios = async () => {
    // Counts windows by the browser's own list of targets, asked anew each time.
    const targets: { url: string }[] = await (await fetch(`${address}/json/list`)).json();
    return targets.filter(isStudio).length;
  };
  const { page: studio } = await drivePage(address, isStudio);
  await studio.getByTitle('Anna & Ben').waitFor();
  await open('Clara & Dov');
  await studio.getByTitle('Clara & Dov').waitFor();
  // The second opening changed the project in the window already there instead of adding another.
  expect(await studios()).toBe(1);
  const refusals = await studio.evaluate(async () => {
    const bridge = window.desktopBridge;
    // Each outcome becomes text, so two refusals and one plain null can be compared as a single
    // list.
    const texts = await Promise.all(
      [bridge?.consumeAppDeepLink(), bridge?.authAccountList(), bridge?.storageWindowState()].map(
        (call) => call?.then(String, (error: Error) => error.message),
      ),
    );
    return texts;
  });
  const project = await studio.evaluate(() => window.desktopBridge?.loadProject('none'));
  // Loading a project is allowed here: an unknown id gives null, not a refusal.
  expect(project).toBeNull();
  expect(refusals).toEqual([
    'IPC is not available from this window',
    'Password access is not available from this page.',
    'null',
  ]);
  const [first, second] = [1, 2].map((dur) => ({ file: '/a.mp4', dur }));
  // A function passed to evaluate takes one argument, so id and clips travel as a pair.
  const save = (id: string, clips: unknown[]) =>
    studio.evaluate(([id, clips]) => window.desktopBridge?.studioSaveEdit(id, { clips }), [
      id,
      clips,
    ] as const);
  const load = () => studio.evaluate(() => window.desktopBridge?.studioLoadEdit('zaze_1.cut'));
  expect(await load()).toBeNull();
  await save('zaze_1.cut', [first]);
  await save('zaze_1.cut', [first, second]);
  expect(await load()).toEqual({ clips: [first, second] });
  // Leaves the saved file broken off in the middle of its JSON. Loading then gives the save before
  // the last, with one clip instead of two.
  writeFileSync(join(stage.userData, 'saved_projects/zaze_1.cut.studio.json'), '{"clips":[{');
  expect(await load()).toEqual({ clips: [first] });
  // An id that contains a path is answered with an error object; the call itself does not fail.
  expect(await save('../zaze_1', [])).toEqual({ ok: false, error: 'invalid projectId' });
  await app.page.evaluate(() => window.desktopBridge?.closeStudio());
  await until(async () => (await studios()) === 0, 'the end of the Studio');

  // Closed while it is still opening.
  await app.page.evaluate(() =>
    Promise.all([window.desktopBridge?.openStudio(), window.desktopBridge?.closeStudio()]),
  );
  await until(async () => (await studios()) === 0, 'its end once more');
  // The main window has to outlast the closing of the Studio.
  expect(await app.page.title()).toBe('Tovix');
});

test('a start of Tovix opens its main window when only the Studio is open', async () => {
  // The Studio is opened first, so that a window remains when the main one closes.
  await app.page.evaluate(() => window.desktopBridge?.openStudio({ projectName: 'Anna & Ben' }));
  await app.page.close({ runBeforeUnload: true });
  // With runBeforeUnload, close does not wait for the page to go, so its end is awaited
  // separately.
  await until(() => app.page.isClosed(), 'the end of the main window');
  expect(await ended(stage.spawn().process)).toBe(0);
  const address = devtoolsAddress(stage.userData) ?? '';
  // The old app.page is closed for good, so the new main window is looked up by its exact address,
  // which the Studio's does not match.
  const { page } = await drivePage(address, ({ url }) => url === 'http://tovix.localhost/');
  await page.getByRole('heading').first().waitFor();
});
