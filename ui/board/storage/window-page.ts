import { mirrorStyles } from './mirror-styles.ts';

/** Shown until the styles of the board's page are there. */
const GROUND = '#15171b';

/** Makes the empty page of a window like the board's, which draws into it. */
export const dressPage = (view: Window, signal: AbortSignal): void => {
  const page = view.document;
  page.title = 'Storage';
  const base = page.createElement('base');
  base.href = document.baseURI;
  page.head.append(base);
  signal.addEventListener('abort', mirrorStyles(page));
  Object.assign(page.body.style, {
    ...{ margin: '0', overflow: 'hidden', background: GROUND, minWidth: '0', minHeight: '0' },
  });
  // A dropped file would be opened in place of the panel.
  for (const type of ['dragover', 'drop'])
    view.addEventListener(type, (event) => event.preventDefault(), { signal });
};
