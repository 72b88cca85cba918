import './confirm-dialog.css';
import { desktopBridge, settings } from '../bridge.ts';
import { keepFromBelow } from '../kit/keep-from-below.ts';
import { closePopover } from '../kit/popover.tsx';
import blackLogo from './logo/auth-logo-black.svg';

interface Question {
  title: string;
  /** The account in question, on a line of its own. */
  account?: string;
  message: string;
  /** Fills the whole window. */
  page?: boolean;
}

interface YesOrNo extends Question {
  accept: string;
  cancel: string;
  choices?: undefined;
}

interface Choice<Value> extends Question {
  choices: [label: string, value: Value][];
}

const element = <Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
  ...children: Node[]
): HTMLElementTagNameMap[Tag] => {
  const made = Object.assign(document.createElement(tag), properties);
  made.append(...children);
  return made;
};

const webLink = (text: string, address: string): HTMLAnchorElement =>
  element('a', {
    href: address,
    textContent: text,
    onclick: (event) => {
      event.preventDefault();
      desktopBridge()?.openExternal(address);
    },
  });

const pageAround = (content: HTMLElement): HTMLElement[] => [
  element('img', { src: blackLogo, alt: 'Tovix', width: 66 }),
  content,
  element(
    'footer',
    {},
    webLink('Terms of use', settings().termsUrl),
    webLink('Privacy policy', settings().privacyUrl),
  ),
];

/** Asks the user, wherever the question comes from; Escape answers false, or null to choices. */
export function authConfirmDialog(question: YesOrNo): Promise<boolean>;
export function authConfirmDialog<Value>(question: Choice<Value>): Promise<Value | null>;
export function authConfirmDialog(question: YesOrNo | Choice<unknown>): Promise<unknown> {
  const { title, account, message, page = false } = question;
  const choices: [string, unknown][] = question.choices ?? [
    [question.accept, true],
    [question.cancel, false],
  ];
  const dismissed = question.choices ? null : false;

  return new Promise((resolve) => {
    const answer = (value: unknown) => {
      dialog.close();
      dialog.remove();
      keepFromBelow();
      resolve(value);
    };

    const buttons = choices.map(([label, value]) => {
      const button = element('button', {
        type: 'button',
        textContent: label,
        className: 'ui-button',
        onclick: () => answer(value),
      });
      if (value === true) button.dataset.kind = 'primary';
      if (page) button.classList.add(`tovix-logout-${value === true ? 'primary' : 'cancel'}`);
      return button;
    });

    const content = element(
      'section',
      {},
      element('h2', { textContent: title }),
      ...(account ? [element('p', { className: 'account', textContent: account })] : []),
      element('p', { textContent: message }),
      ...buttons,
    );
    const dialog = element(
      'dialog',
      {
        className: 'tovix-auth-confirm',
        ariaLabel: title,
        oncancel: (event) => {
          event.preventDefault();
          answer(dismissed);
        },
        // A second Escape in a row closes without asking.
        onclose: () => answer(dismissed),
        // The key that opened the question, still held, is no answer to it.
        onkeydown: (event) => {
          if (event.repeat) event.preventDefault();
        },
      },
      ...(page ? pageAround(content) : [content]),
    );
    // These questions are black on white in either theme.
    dialog.dataset.theme = 'light';
    dialog.toggleAttribute('data-page', page);
    document.body.append(dialog);
    // A panel it was asked from would close with it, and its button not take the focus back.
    if (document.activeElement) closePopover(document.activeElement);
    dialog.showModal();
  });
}
