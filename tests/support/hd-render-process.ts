import { hdFilmChannels } from '../../backend/renders/hd-films.ts';
import { callerOf, testApplication, testCaller } from './application.ts';

/** Renders the film of a request in a process of its own, which a test kills; tells its progress. */

const caller = testCaller();
caller.page.send = (_event, payload) => {
  process.stdout.write(`${(payload as { pct: number }).pct}\n`);
};
const call = callerOf(testApplication(), hdFilmChannels, caller);
await call('render-from-spec', JSON.parse(process.argv[2] as string));
