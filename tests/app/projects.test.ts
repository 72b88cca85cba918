/*
 * Checks that what a page saves reaches the disk when the application is killed, told to quit or
 * reloaded, and that it stays with its owner. Requests go straight to the desktop bridge or
 * through the page's own storage. Launching again on the same stage finds what the earlier
 * application left, which is how the tests look at the disk. They share that stage, so each test
 * signs in as an owner of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ProjectDiskReply, ProjectDiskRequest } from '../../common/projects/disk-store.ts';
import { testToken } from '../support/application.ts';
import { ended, type RunningApplication, type Stage, setStage, until } from './harness.ts';

let stage: Stage;

beforeAll(async () => {
  stage = await setStage();
});
afterAll(() => stage.remove());

/**
 * Skips the sign-in page and stores tokens directly. The owner is in the token; the email is the
 * same for everyone. The token is made out here and passed in, as the page cannot reach testToken.
 */
const signIn = ({ page }: RunningApplication, owner: string) =>
  page.evaluate((token) => {
    const tokens = { access_token: token, refresh_token: 'r', token_type: 'bearer' as const };
    return window.desktopBridge?.authSecureSave({
      tokens: { ...tokens, email_verified: true },
      email: 'dana@example.com',
    });
  }, testToken(owner));

const ask = ({ page }: RunningApplication, request: ProjectDiskRequest) =>
  page.evaluate(
    (sent) => window.desktopBridge?.projectDiskStore(sent) as ProjectDiskReply,
    request,
  );

test('a page’s work outlives a killed application and belongs to its owner alone', async () => {
  const ownerId = 'usr_dana';
  const key = `tovix.veloran.flow.v2.chapter.opening.${ownerId}`;
  // 100,000 characters, mostly Hebrew letters that take two bytes each in UTF-8, so a write cut
  // short or split within a letter would show.
  const text = 'החתונה של דנה ועומר '.repeat(5_000);
  const app = await stage.launch();
  await signIn(app, ownerId);
  const project = { id: 'proj_1', savedAt: 1, flow: { text, files: [] } };
  expect(await ask(app, { op: 'save', ownerId, project })).toEqual({ ok: true, value: true });
  const entry = { ownerId, key, value: text };
  await app.page.evaluate((sent) => window.desktopBridge?.writeChapterFlow(sent), entry);
  const writing = app.page.evaluate((sent) => {
    for (let count = 0; count < 50; count++) {
      // The number in front tells the 50 versions apart, and none of them is waited for.
      window.desktopBridge?.writeChapterFlow({ ...sent, value: `${count}${sent.value}` });
    }
  }, entry);
  writing.catch(() => {}); // the application dies before all is written
  await new Promise((resolve) => setTimeout(resolve, 500));
  // SIGKILL cannot be caught, so the application gets no chance to finish anything on its way out.
  app.process.kill('SIGKILL');
  await ended(app.process);

  const again = await stage.launch();
  // Nobody signs in again here: the saved sign-in has to outlive the kill as well. The project
  // comes back with its owner added.
  expect(await ask(again, { op: 'load', ownerId, id: 'proj_1' })).toEqual({
    ok: true,
    value: { ...project, ownerId },
  });
  const chapter = await ask(again, { op: 'read', ownerId, key });
  // Any whole version will do, as nobody knows how far the writing got: "37" and the text passes,
  // and so does the first one without a number. Half a text does not.
  expect(chapter.ok && String(chapter.value).replace(/^\d+/, '') === text).toBe(true);

  await signIn(again, 'usr_other');
  // The same request as before, refused now because another owner is signed in.
  expect(await ask(again, { op: 'load', ownerId, id: 'proj_1' })).toMatchObject({ ok: false });
  const other = await ask(again, { op: 'list', ownerId: 'usr_other' });
  expect(other).toEqual({ ok: true, value: [] });
  await again.close();
});

test('a chapter that is still on its way does not undo what the page saved after it', async () => {
  const app = await stage.launch();
  await signIn(app, 'usr_noa');
  // The page's storage starts anew with the owner who has just signed in.
  await app.page.reload();
  await app.page.waitForFunction(() => window.tovixProjectStorage?.available);
  const stored = await app.page.evaluate(async () => {
    const storage = window.tovixProjectStorage;
    const key = 'tovix.veloran.flow.v2.chapter.party';
    const long = 'x'.repeat(1_000_000);
    // Not awaited, so the long text is still on its way when the short one is set.
    const replaced = storage.setChapterFlow(key, `old${long}`);
    storage.setItem(key, 'new');
    // The old write must have ended before the value is read, or the test would pass without the
    // two ever meeting.
    await replaced;
    const afterWrite = storage.getItem(key);
    const removed = storage.setChapterFlow(key, long);
    storage.removeItem(key);
    await removed;
    const afterRemoval = storage.getItem(key);
    // A removal must not block the key for good: a later chapter is still taken.
    await storage.setChapterFlow(key, 'newest');
    return [afterWrite, afterRemoval, storage.getItem(key)];
  });
  expect(stored).toEqual(['new', null, 'newest']);
  await app.close();
});

test('what a page saves while it is being left is saved', async () => {
  const ownerId = 'usr_lea';
  const key = 'tovix.veloran.last';
  const app = await stage.launch();
  await signIn(app, ownerId);
  const saveLater = async (value: string) => {
    // What is saved within a moment of the page's start has no way out yet.
    const helper = await until(() => app.page.workers()[0], 'the page’s last calls');
    await helper.evaluate(() => {});
    await app.page.evaluate(() => new Promise((next) => setTimeout(next)));
    // The listener goes with its page, so it has to be added again after the reload, before the
    // quit.
    await app.page.evaluate(
      (request) =>
        addEventListener('beforeunload', () => window.desktopBridge?.projectDiskStore(request)),
      { op: 'write' as const, ownerId, key, value },
    );
  };
  await saveLater('reload'.repeat(200_000));
  await app.page.reload();
  const read = { op: 'read' as const, ownerId, key };
  expect(await ask(app, read)).toEqual({ ok: true, value: 'reload'.repeat(200_000) });

  await saveLater('quit'.repeat(200_000));
  // Unlike SIGKILL, SIGTERM lets the application close its pages, and so lets the listener run.
  app.process.kill('SIGTERM');
  await ended(app.process);
  const again = await stage.launch();
  expect(await ask(again, read)).toEqual({ ok: true, value: 'quit'.repeat(200_000) });
  await again.close();
});

test('chapters that are on their way when the page is left arrive', async () => {
  const app = await stage.launch();
  await signIn(app, 'usr_gal');
  const load = async () => {
    await app.page.reload();
    await app.page.waitForFunction(() => window.tovixProjectStorage?.available);
  };
  await load();
  await app.page.evaluate(() => {
    const storage = window.tovixProjectStorage;
    const save = (name: string) =>
      storage.setChapterFlow(`tovix.veloran.flow.v2.chapter.${name}`, 'x'.repeat(1_000_000));
    addEventListener('beforeunload', () => {
      save('during');
    });
    // In a timer, so that evaluate can return before the page it runs in goes away.
    setTimeout(() => {
      save('before');
      location.reload();
    });
  });
  await app.page.waitForEvent('load');
  // Loads once more, so that the values are read from what was stored and not from a page that
  // just wrote them.
  await load();
  const lengths = await app.page.evaluate(() =>
    ['before', 'during'].map(
      (name) => window.tovixProjectStorage.getItem(`tovix.veloran.flow.v2.chapter.${name}`)?.length,
    ),
  );
  // Full lengths: a chapter that was lost would give undefined, one cut short a smaller number.
  expect(lengths).toEqual([1_000_000, 1_000_000]);
  await app.close();
});
