import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { StorageWindowGeometry } from '../../common/bridge/shell.ts';
import { ended, type RunningApplication, type Stage, setStage, until } from './harness.ts';

let stage: Stage;
let app: RunningApplication;

beforeAll(async () => {
  stage = await setStage();
  app = await stage.launch();
});
afterAll(() => stage.remove());

const pages = () => app.browser.contexts().flatMap((context) => context.pages());

test('a link given to a second start reaches the running page and stays pending', async () => {
  const arrived = app.page.evaluate(
    () => new Promise((resolve) => window.desktopBridge?.onAppDeepLink(resolve)),
  );
  const second = stage.spawn({ args: ['tovix://projects?jobId=job_Ab1'] });
  expect(await ended(second.process)).toBe(0);
  const link = { destination: 'projects', jobId: 'job_Ab1' };
  expect(await arrived).toEqual(link);
  const consume = () => app.page.evaluate(() => window.desktopBridge?.consumeAppDeepLink());
  expect(await consume()).toEqual(link);
  expect(await consume()).toBeNull();
});

test('the page draws into the Storage window, which is placed, shown and enlarged', async () => {
  const drawn = await app.page.evaluate(() => {
    const popup = window.open('about:blank', 'tovix-storage');
    if (!popup) return 'refused';
    window.desktopBridge?.storageWindowBounds({ x: 300, y: 250, width: 500, height: 400 });
    window.desktopBridge?.storageWindowShow();
    popup.document.body.innerHTML = '<p>Clips</p>';
    return `${popup.document.title} ${window.open('about:blank', 'tovix-storage')}`;
  });
  expect(drawn).toBe('Storage null');
  const storage = await until(
    () => pages().find((page) => page.url() === 'about:blank'),
    'the Storage window',
  );
  expect(await storage.textContent('p')).toBe('Clips');
  // A reload would leave it empty.
  const isReloadStopped = await storage.evaluate(() => {
    const press = new KeyboardEvent('keydown', { key: 'F5', cancelable: true });
    return !window.dispatchEvent(press);
  });
  expect(isReloadStopped).toBe(true);

  const state = () =>
    app.page.evaluate(
      () => window.desktopBridge?.storageWindowState() as Promise<StorageWindowGeometry>,
    );
  await until(async () => (await state()).storage?.height === 400, 'its first place');
  await app.page.evaluate(() => {
    window.desktopBridge?.storageWindowBounds({ x: 200, y: 150, width: 100, height: 420 });
  });
  await until(async () => (await state()).storage?.height === 420, 'its new place');
  expect((await state()).storage).toMatchObject({ width: 360, height: 420 });
  await app.page.evaluate(() => window.desktopBridge?.storageWindowMaximize());
  await until(async () => (await state()).maximized, 'the large window');
  await storage.close();
  await until(async () => (await state()).storage === null, 'its end');
});

test('a documentary panel opens small, over the main window', async () => {
  await app.page.evaluate(() => void window.open('about:blank', 'tovix-clips'));
  const clips = await until(
    () => pages().find((page) => page.url() === 'about:blank'),
    'the panel',
  );
  const size = () => clips.evaluate(() => [document.title, outerWidth, outerHeight].join());
  await until(async () => (await size()) === 'Clips,360,360', 'its size');
  await clips.close();
});

test('the Studio is one window of its own, with fewer rights than the main one', async () => {
  const open = (projectName: string) =>
    app.page.evaluate(
      (name) => window.desktopBridge?.openStudio({ projectName: name }),
      projectName,
    );
  await open('Anna & Ben');
  const studios = () => pages().filter((page) => page.url().includes('/studio.html'));
  const studio = await until(() => studios()[0], 'the Studio');
  await studio.evaluate(() => document.body.setAttribute('data-film', 'Anna & Ben'));
  await open('Clara & Dov');
  await studio.waitForFunction(
    () => window.desktopBridge && document.body && !document.body.hasAttribute('data-film'),
  );
  expect(studios()).toHaveLength(1);
  expect(decodeURIComponent(studio.url())).toContain('Clara & Dov');
  const refusals = await studio.evaluate(async () => {
    const bridge = window.desktopBridge;
    const texts = await Promise.all(
      [bridge?.consumeAppDeepLink(), bridge?.authAccountList(), bridge?.storageWindowState()].map(
        (call) => call?.then(String, (error: Error) => error.message),
      ),
    );
    return texts;
  });
  expect(refusals).toEqual([
    'IPC is not available from this window',
    'Password access is not available from this page.',
    'null',
  ]);
  const save = (id: string, clips: number[]) =>
    studio.evaluate(([id, clips]) => window.desktopBridge?.studioSaveEdit(id, { clips }), [
      id,
      clips,
    ] as const);
  const load = () => studio.evaluate(() => window.desktopBridge?.studioLoadEdit('zaze_1.cut'));
  expect(await load()).toBeNull();
  await save('zaze_1.cut', [1]);
  await save('zaze_1.cut', [1, 2]);
  expect(await load()).toEqual({ clips: [1, 2] });
  writeFileSync(join(stage.userData, 'saved_projects/zaze_1.cut.studio.json'), '{"clips":[1,');
  expect(await load()).toEqual({ clips: [1] });
  expect(await save('../zaze_1', [])).toEqual({ ok: false, error: 'invalid projectId' });
  await app.page.evaluate(() => window.desktopBridge?.closeStudio());
  await until(() => studios().length === 0, 'the end of the Studio');
  expect(await app.page.title()).toBe('Tovix');
});
