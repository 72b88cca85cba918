import type { Route } from './requests/router.ts';
import { drawNotice } from './sign-in/pages.ts';

/** What the sign-in screen links to. This service is for one machine and asks for no contract. */
const notices = {
  '/terms': [
    'Terms',
    'This Tovix service runs on your own computer. Use it for your own films; nothing is sold here.',
  ],
  '/privacy': [
    'Privacy',
    'Footage, songs and accounts of this service stay in a folder on this computer. Delete the folder and they are gone.',
  ],
} as const;

export const legalRoutes: Route[] = Object.entries(notices).map(([path, [title, text]]) => ({
  method: 'GET',
  path,
  open: true,
  answer: () => drawNotice(title, text),
}));
