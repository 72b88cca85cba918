import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { openAccounts } from './accounts.ts';
import { openBrowserSignInRoutes } from './browser-sign-in.ts';
import { openCodeRoutes } from './codes.ts';
import { contractRoutes } from './contracts.ts';
import { controlRoutes } from './control.ts';
import { documentaryRoutes } from './documentary.ts';
import { createEvents } from './events.ts';
import { feedbackRoutes } from './feedback.ts';
import { createFiles } from './files.ts';
import { createFilmMaker } from './films.ts';
import { openFootageScans } from './footage-scans.ts';
import { createHolds } from './holds.ts';
import { createInterruptions } from './interruptions.ts';
import { openJobs } from './jobs.ts';
import { createOutbox, type Mail, printMail } from './mail.ts';
import { createRouter, type Route } from './router.ts';
import { signInRoutes } from './sign-in.ts';
import { openSongs } from './songs.ts';
import { openSoundScans } from './sound-scans.ts';
import { openTokens } from './tokens.ts';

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

const health: Route = { method: 'GET', path: '/health', open: true, answer: () => ({ ok: true }) };

const openHouse = async (options: ServiceOptions, address: string) => {
  const { dataFolder, control, mail = printMail, maintainerEmail = '' } = options;
  const tokens = await openTokens(dataFolder);
  const accounts = await openAccounts(dataFolder, tokens);
  const outbox = createOutbox(mail);
  const files = createFiles(dataFolder, tokens, address);
  const events = createEvents();
  const holds = createHolds();
  const interruptions = createInterruptions();
  const jobs = await openJobs(dataFolder, files, createFilmMaker(files), holds);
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
    ...jobs.routes,
    ...songs.routes,
    ...footageScans.routes,
    ...soundScans.routes,
    ...contractRoutes,
    ...documentaryRoutes(files),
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
      await Promise.all([jobs, songs, footageScans, soundScans].map((work) => work.close()));
      await accounts.settled();
    },
  };
};

export const startService = async (options: ServiceOptions): Promise<Service> => {
  const server = createServer({ requestTimeout: NO_LIMIT, keepAliveTimeout: 30_000 });
  // A taken port must not disturb the data of the service that has it: listening comes first.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, '127.0.0.1', resolve);
  });
  // Clients fetch results only from a host called localhost.
  const address = `http://localhost:${(server.address() as AddressInfo).port}`;
  const opening = openHouse(options, address);
  server.on('request', async (request, response) => (await opening).answer(request, response));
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
