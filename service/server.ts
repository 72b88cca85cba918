import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { controlRoutes } from './control/control.ts';
import { createEvents } from './control/events.ts';
import { createHolds } from './control/holds.ts';
import { createInterruptions } from './control/interruptions.ts';
import { createFilmMaker, openFilms } from './films/films.ts';
import { feedbackRoutes } from './jobs/feedback.ts';
import { openJobs } from './jobs/jobs.ts';
import { jobRoutes } from './jobs/routes.ts';
import { legalRoutes } from './legal.ts';
import { createRouter, type Route } from './requests/router.ts';
import { openTokens } from './requests/tokens.ts';
import { openFootageScans } from './scans/footage-scans.ts';
import { openSoundScans } from './scans/sound-scans.ts';
import { openAccounts } from './sign-in/accounts.ts';
import { openBrowserSignInRoutes } from './sign-in/browser-sign-in.ts';
import { openCodeRoutes } from './sign-in/codes.ts';
import { createOutbox, type Mail, printMail } from './sign-in/mail.ts';
import { signInRoutes } from './sign-in/sign-in.ts';
import { contractRoutes } from './songs/contracts.ts';
import { openSongs } from './songs/songs.ts';
import { createFiles } from './storage/files.ts';
import { removeUnfinished } from './storage/records.ts';

export type ServiceOptions = {
  /** 0 takes any free port. */
  port: number;
  dataFolder: string;
  /** Opens the control address. */
  control: boolean;
  /** Receives what a mail would bring; printed when absent. */
  mail?: (mail: Mail) => void;
  /** The one account that may fetch everyone's training pairs. */
  maintainerEmail?: string;
};

export type Service = { address: string; close(): Promise<void> };

// A whole wedding may come over a slow line.
const NO_LIMIT = 0;
/** A line that is closed just when its client calls again, held up by a busy machine, loses the call. */
const LINE_RESTS_MS = 10 * 60_000;

const health: Route = { method: 'GET', path: '/health', open: true, answer: () => ({ ok: true }) };

const openHouse = async (options: ServiceOptions, address: string) => {
  const { dataFolder, control, mail = printMail, maintainerEmail = '' } = options;
  const tokens = await openTokens(dataFolder);
  await removeUnfinished(dataFolder);
  const accounts = await openAccounts(dataFolder, tokens);
  const outbox = createOutbox(mail);
  const files = createFiles(dataFolder, tokens, address);
  const events = createEvents();
  const holds = createHolds();
  const interruptions = createInterruptions();
  const jobs = await openJobs(dataFolder, createFilmMaker(files), holds);
  const films = await openFilms({ dataFolder, files, holds, jobs });
  const songs = await openSongs(dataFolder, files, holds);
  const footageScans = await openFootageScans(dataFolder, files, holds);
  const soundScans = await openSoundScans(dataFolder, files, holds);
  const signIn = { accounts, tokens, outbox, address };

  const routes = [
    health,
    ...signInRoutes(signIn),
    ...(await openCodeRoutes(dataFolder, signIn)),
    ...(await openBrowserSignInRoutes(dataFolder, signIn)),
    ...files.routes,
    ...events.routes,
    ...feedbackRoutes({ jobs, files, accounts, maintainerEmail }),
    ...jobRoutes(jobs, files, holds),
    ...films.routes,
    ...songs.routes,
    ...footageScans.routes,
    ...soundScans.routes,
    ...contractRoutes,
    ...legalRoutes,
    ...(control
      ? controlRoutes({ tokens, outbox, events: events.all, interruptions, holds, jobs, files })
      : []),
  ];
  return {
    answer: createRouter({
      routes,
      accountOf: (token) => accounts.ofToken('access', token)?.id,
      interrupt: interruptions.take,
    }),
    close: async () => {
      const working = [jobs, films, songs, footageScans, soundScans];
      await Promise.all(working.map((work) => work.close()));
      await accounts.settled();
    },
  };
};

export const startService = async (options: ServiceOptions): Promise<Service> => {
  const server = createServer({ requestTimeout: NO_LIMIT, keepAliveTimeout: LINE_RESTS_MS });
  // A taken port must not disturb the data of the service that has it: listening comes first.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, '127.0.0.1', resolve);
  });
  // Clients fetch results only from a host called localhost.
  const address = `http://localhost:${(server.address() as AddressInfo).port}`;
  const opening = openHouse(options, address);
  const answer: RequestListener = async (request, response) =>
    (await opening).answer(request, response);
  server.on('request', answer);
  // Who asks first is told before the file comes that it is refused.
  server.on('checkContinue', answer);
  const house = await opening;

  return {
    address,
    close: async () => {
      server.close();
      server.closeAllConnections();
      await house.close();
    },
  };
};
