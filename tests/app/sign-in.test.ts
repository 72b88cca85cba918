/*
 * Drives the sign-in screens of a launched application against a test service that answers, holds
 * back or refuses requests as its control paths tell it. One stage, browser and page are shared,
 * and the tests build on each other in their order: the first signs ANA up, the second needs her
 * signed in and logs out, the third signs LEO in, and the fourth switches from him to ANA for the
 * password test. The helpers wait for a screen or a text before the next key is sent.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Mail } from '../../service/sign-in/mail.ts';
import { askService } from '../support/ask-service.ts';
import { hearClicks } from '../support/heard-clicks.ts';
import { browserStandIn } from './browser-stand-in.ts';
import { type Stage, setStage, until } from './harness.ts';

const ANA = 'ana@example.com';
const LEO = 'leo@example.com';
const PASSWORD = 'a long password';

let stage: Stage;
let browser: ReturnType<typeof browserStandIn>;
let page: Page;

/**
 * Here the calls with a body change what the service answers, and the one without reads what it
 * has sent.
 */
const control = (path: string, body?: unknown) =>
  askService(`${stage.service.address}/control/${path}`, body);

/**
 * Takes the first entry as the newest, so the service has to list the latest mail first. An empty
 * list throws at once: nothing is waited for, so a test reaches the screen that follows the
 * sending before it asks.
 */
const newestMail = async (to: string): Promise<Mail> => {
  const [mail] = await control(`mails?to=${to}`);
  if (!mail) throw new Error(`Nothing was sent to ${to}`);
  return mail;
};

/**
 * A step counts as reached only when something inside it is marked as not busy. Otherwise the keys
 * that follow could fall into a form that still waits for its answer.
 */
const step = (name: string) =>
  page.locator(`[data-auth-step="${name}"] [aria-busy="false"]`).waitFor();
const entered = () => page.locator('.account-pill').waitFor();
const says = (text: string) => page.getByText(text, { exact: true }).waitFor();
const button = (name: string) => page.getByRole('button', { name, exact: true });

/** Types texts and presses keys, never touching the pointer. */
const type = async (...inputs: string[]): Promise<void> => {
  for (const input of inputs) {
    // These three words are pressed as keys and can therefore not be typed as text.
    if (input === 'Enter' || input === 'Tab' || input === 'Escape')
      await page.keyboard.press(input);
    else await page.keyboard.type(input);
  }
};

const logOut = async (): Promise<void> => {
  await page.locator('.account-pill').click();
  await button('Log out').click();
  // The menu's button and the question's have the same name, so the second one is sought inside
  // the dialog.
  await page.locator('dialog').getByRole('button', { name: 'Log out' }).click();
  await step('entry');
};

beforeAll(async () => {
  stage = await setStage();
  browser = browserStandIn(stage.folder);
  // Without its options the service offers passwords only.
  await control('answers', { path: '/auth/options', times: 1000 });
  page = (await stage.launch({ env: { PATH: browser.PATH } })).page;
});
afterAll(() => stage.remove());

test('a newcomer signs up with the keyboard alone and comes in once the link is opened', async () => {
  await button('Sign up').waitFor();
  await type('Tab', 'Tab', 'Enter');
  await step('signup-email');
  await type(ANA, 'Enter');
  await step('create-password');
  await type(PASSWORD, 'Tab', 'Tab', PASSWORD, 'Enter');
  await step('verify');
  // Lifts the answer set in beforeAll, whose 1000 times would outlast the later tests, which need
  // the code and the other ways to sign in.
  await control('release', { path: '/auth/options' });
  // The test itself fetches the link, so the page has to learn on its own that the address is
  // confirmed.
  await fetch((await newestMail(ANA)).link ?? '');
  await entered();
});

test('a sign-in survives a reload, and a logout that is not confirmed', async () => {
  await page.reload();
  await entered();
  const question = page.locator('dialog');
  await page.locator('.account-pill').click();
  await button('Log out').focus();
  // Held, it repeats itself.
  for (const _ of [1, 2]) await page.keyboard.down('Enter');
  // The second press without a release between counts as a repeat. It must not answer the question
  // that the first one opened.
  await page.keyboard.up('Enter');
  await says('Log out of Tovix?');
  await type('Escape');
  await question.waitFor({ state: 'detached' });
  await entered();

  await page.locator('.account-pill').click();
  await button('Log out').click();
  // Listening starts only now, so the clicks that opened the question are not in the list.
  const clicks = await hearClicks(page);
  await question.getByRole('button', { name: 'Cancel' }).dblclick({ delay: 40 });
  // The screen below would hear the second half.
  expect(await clicks.jsonValue()).toEqual([1]);
  await logOut();
});

test('a code from the mail signs in', async () => {
  await button('Continue with Google').waitFor();
  await type(LEO);
  await button('Continue').click();
  await step('code');
  // The second half of a double-click leaves the keys to the code's field.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await page.getByText(/^You can resend in \d+s\.$/).waitFor();
  // This goes to whatever has the focus, so it fails if the press above took the focus from the
  // code's field.
  await type('000000', 'Enter');
  await says('Incorrect code');
  // Filling replaces the refused digits, where typing could add to them.
  await page.getByLabel('Code', { exact: true }).fill((await newestMail(LEO)).code ?? '');
  await type('Enter');
  await entered();
});

test('switching accounts leads to the sign-in screen with the chosen address', async () => {
  const account = page.locator('.account-pill');
  await account.click();
  await button('Switch account').click();
  await button('Cancel').press('Escape');
  expect(await account.evaluate((own) => own.matches(':focus'))).toBe(true);
  await account.click();
  await button('Switch account').click();
  // Choosing ANA does not sign her in; it leads to the entry with her address filled in, from
  // where the next test goes on.
  await button(ANA).click();
  await step('entry');
  expect(await page.getByLabel('Email address').inputValue()).toBe(ANA);
});

test('what goes wrong with a password is said, and a code sets a new one', async () => {
  await button('Continue').click();
  await step('code');
  await button('Continue with password').click();
  await step('password');
  await type('not the password', 'Enter');
  await says('Wrong email or password.');
  // The one 429 is used up by the next Enter, so the attempt after it depends on the connection
  // alone.
  await control('answers', { path: '/auth/login', times: 1, status: 429 });
  await type('Enter');
  await says('Too many attempts - try again later.');
  await page.context().setOffline(true);
  await type('Enter');
  await says('Check your connection and try again.');
  await page.context().setOffline(false);

  await button('Forgot your password?').click();
  await step('forgot');
  await type('Enter');
  await step('code');
  // ANA has had mail for signing up and for Continue by now, so only the newest carries the code
  // for this reset.
  await type((await newestMail(ANA)).code ?? '', 'Enter');
  await step('new-password');
  await type('another password', 'Tab', 'Tab', 'another password', 'Enter');
  await says('Your password has been reset. You can log in now.');
  await type('another password', 'Enter');
  await entered();
  await logOut();
});

test('the system’s browser signs in, unless it or the user says no', async () => {
  await button('Continue with Google').click();
  await button('Cancel').waitFor();
  // The reload drops the page that was waiting for the browser; the same button has to work again
  // afterwards.
  await page.reload();
  await button('Continue with Google').click();
  await button('Cancel').click();
  await step('entry');

  await button('Continue with Apple').click();
  await browser.answer('apple', { decline: 'yes' });
  await step('entry');

  await button('Continue with Apple').click();
  await browser.answer('apple', { email: LEO });
  await entered();
  // Polled, because the pill may show before the sign-in is stored.
  const email = await until(
    () => page.evaluate(() => window.desktopBridge?.authSecureLoad().then((it) => it?.email)),
    'the stored sign-in',
  );
  expect(email).toBe(LEO);
});
