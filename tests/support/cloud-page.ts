import { vi } from 'vitest';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import type { UploadResult } from '../../common/bridge/uploads.ts';
import { isSource, type SourceFile } from '../../common/media/source.ts';
import { settingsFrom } from '../../common/settings.ts';
import { useSession } from '../../ui/service/session.ts';
import { testToken } from './application.ts';

export interface ServiceCall {
  method: string;
  path: string;
  // biome-ignore lint/suspicious/noExplicitAny: tests read bodies field by field
  body: any;
}

export interface CloudPage {
  calls: ServiceCall[];
  /** Bodies sent to this path, in order. */
  bodies(path: string): ServiceCall['body'][];
  /** Answers in place of the usual one; undefined leaves that in force. */
  answers: (call: ServiceCall) => unknown;
  /** The files put to addresses of the object store. */
  puts: string[];
  bridge: DesktopBridge;
}

const usualAnswer = ({ path, body }: ServiceCall): unknown => {
  if (path === '/jobs')
    return {
      jobId: 'job_1',
      uploads: body.files.map(({ filename }: { filename: string }) => ({ filename })),
    };
  if (path.endsWith('/upload-slot')) return { url: `put:${body.filename}`, uploaded: false };
  return {};
};

/** A line that fell silent: nothing comes until the call is given up. */
export const silence = ({ signal }: RequestInit): Promise<Response> =>
  new Promise((_answer, reject) => {
    signal?.addEventListener('abort', () => reject(signal.reason));
  });

/** As the back-end compares them, by the lengths that it reads. */
export const compareByLength =
  (probe: DesktopBridge['probeDurations']): DesktopBridge['compareSources'] =>
  async (files) => {
    const { durationsByPath } = await probe(files.map(({ path }) => path));
    return files.map((file: SourceFile) =>
      isSource(file, { duration: durationsByPath[file.path] }),
    );
  };

/** A signed-in page whose service and back-end answer at once; nothing leaves the test. */
export const openCloudPage = (methods: Partial<DesktopBridge> = {}): CloudPage => {
  const bridge = {
    uploadLeaseStart: async () => true,
    uploadLeaseStop: async () => true,
    readUploadReceipt: async () => null,
    saveUploadReceipt: async () => {},
    statFile: async () => ({ size: 1000, mtimeMs: 1 }),
    isFilmThere: async () => true,
    getFileStats: async () => ({ size: 1000, exists: true }),
    getCaptureTimes: async () => ({}),
    probeRotations: async () => ({ ok: true, rotTags: {} }),
    dupWriteMap: async (map: string) => ({ ok: true, path: '/maps/map.json', size: map.length }),
    makeProxy: async (path: string) => ({ ok: true, proxyPath: `${path}.proxy` }),
    uploadToPresignedUrl: async ({ filePath }: { filePath: string }): Promise<UploadResult> => {
      page.puts.push(filePath);
      return { ok: true };
    },
    ...(methods.probeDurations && { compareSources: compareByLength(methods.probeDurations) }),
    ...methods,
  } as unknown as DesktopBridge;
  const page: CloudPage = {
    calls: [],
    bodies: (path) => page.calls.filter((call) => call.path === path).map(({ body }) => body),
    answers: () => undefined,
    puts: [],
    bridge,
  };
  vi.stubGlobal('navigator', { platform: 'Linux', userAgent: 'test', onLine: true });
  vi.stubGlobal('window', {
    addEventListener() {},
    desktopBridge: bridge,
    tovixSettings: settingsFrom({ TOVIX_SERVICE_URL: 'http://localhost:1' }),
  });
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', body }: RequestInit) => {
    const sent = typeof body === 'string' ? JSON.parse(body) : null;
    const call = { method, path: url.replace('http://localhost:1', ''), body: sent };
    page.calls.push(call);
    const answer = (await page.answers(call)) ?? usualAnswer(call);
    return answer instanceof Response ? answer : new Response(JSON.stringify(answer));
  });
  const tokens = { access_token: testToken('usr_1'), refresh_token: 'r', token_type: 'bearer' };
  useSession.setState({ tokens, email: 'ada@example.com' });
  return page;
};
