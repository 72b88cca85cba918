// npm run service: the Tovix service alone.
import { setUp } from './setup.mjs';

setUp();
const { register } = await import('tsx/esm/api');
register();
await import('../service/main.ts');
