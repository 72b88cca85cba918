/*
 * Runs a real service on a temporary folder and talks to it over HTTP, as a client would. Mails
 * are caught in a list instead of being sent, which is how signing in learns its code. Each call
 * goes to the service that runs at that moment, so a restart keeps the same house usable. `end`
 * must come last, since it removes the data.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { type Service, startService } from './server.ts';
import type { Mail } from './sign-in/mail.ts';

// biome-ignore lint/suspicious/noExplicitAny: tests read replies field by field
export type Reply = { status: number; data: any };

export type TestHouse = {
  mails: Mail[];
  dataFolder: string;
  /** Stops the service and starts it again where the old one was. */
  restart(): Promise<void>;
  /**
   * A string or Buffer is sent as it is, anything else as JSON; a `path` that begins with http is
   * used whole.
   */
  call(method: string, path: string, body?: unknown, token?: string): Promise<Reply>;
  /** A new account's token, by a mailed code. */
  signIn(email: string): Promise<string>;
  address(): string;
  end(): Promise<void>;
};

export const openTestHouse = async (
  options: { maintainerEmail?: string } = {},
): Promise<TestHouse> => {
  const dataFolder = await mkdtemp(join(tmpdir(), 'tovix-service-'));
  const mails: Mail[] = [];
  const start = (port: number) =>
    startService({
      ...options,
      port,
      dataFolder,
      control: true,
      // Newest first, so that `mails[0]` is the latest one.
      mail: (mail) => mails.unshift(mail),
    });
  // Port 0 lets the system choose a free one, so houses can stand side by side.
  let service: Service = await start(0);

  const call: TestHouse['call'] = async (method, path, body, token) => {
    const response = await fetch(path.startsWith('http') ? path : service.address + path, {
      method,
      headers: {
        'Content-Type': 'application/json',
        ...(token && { Authorization: `Bearer ${token}` }),
      },
      ...(body !== undefined && {
        body: typeof body === 'string' || body instanceof Buffer ? body : JSON.stringify(body),
      }),
    });
    // Read as text first, because parsing an empty body as JSON would throw.
    const text = await response.text();
    const isJson = response.headers.get('content-type')?.includes('json');
    return { status: response.status, data: isJson && text ? JSON.parse(text) : text };
  };

  return {
    mails,
    dataFolder,
    call,
    // A function, since a restart puts another service in place of the one held here.
    address: () => service.address,
    restart: async () => {
      // Read before closing and used again, so that addresses handed out earlier still lead here.
      const port = Number(new URL(service.address).port);
      await service.close();
      service = await start(port);
    },
    signIn: async (email) => {
      const flow = { channel: 'email', destination: email, purpose: 'signin' };
      const { flow_id } = (await call('POST', '/auth/code/start', flow)).data;
      // Takes the newest mail, whoever it is for: sign in one account at a time.
      const code = mails[0]?.code;
      return (await call('POST', '/auth/code/complete', { flow_id, code })).data.access_token;
    },
    end: async () => {
      await service.close();
      await rm(dataFolder, { recursive: true, force: true, maxRetries: 10 });
    },
  };
};

/** Sends files as a client does, and answers the job as it ended. */
export const generateFilm = async (
  { call }: TestHouse,
  token: string,
  uploads: string[],
  settings: object,
): Promise<Reply['data']> => {
  const ask = async (method: string, path: string, body?: unknown) =>
    (await call(method, path, body, token)).data;
  const files = uploads.map((path) => ({ filename: basename(path), size: 1 }));
  const job = await ask('POST', '/jobs', { name: 'Wedding', files, settings });
  for (const path of uploads) {
    const slot = await ask('POST', `/jobs/${job.jobId}/upload-slot`, { filename: basename(path) });
    await ask('PUT', slot.url, await readFile(path));
  }
  await ask('POST', `/jobs/${job.jobId}/submit`);
  // Asks every 50 ms until the job is done or has failed, with no limit of its own; a job that
  // stays in any other status keeps the caller waiting until the test times out.
  for (;;) {
    const state = await ask('GET', `/jobs/${job.jobId}`);
    if (state.status === 'done' || state.status === 'error') return state;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
};
