// npm run kit: every part that the screens share, for a browser.
import { setUp } from './setup.mjs';

setUp();
const { createServer } = await import('vite');
const server = await createServer({ server: { host: '127.0.0.1', port: 5180 } });
await server.listen();
console.log(
  `The kit: ${server.resolvedUrls.local[0]}tests/support/kit.html, and there with #light`,
);
