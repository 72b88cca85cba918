import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { copyFile, rm, stat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';
import type { ProxyProgressEvent, ProxyRequest, ProxyResult } from '../../common/bridge/uploads.ts';
import { codedError } from '../../common/coded-error.ts';
import { holdCached } from '../files/disk-room.ts';
import { clearKilledWork, publishFile } from '../files/publish.ts';
import { sizeOf } from '../files/size-of.ts';
import { readMp4BrightColours, readMp4PictureDuration } from '../media/mp4-header.ts';
import { probeMediaDurationSeconds } from '../media/probe-duration.ts';
import type { Run } from '../run.ts';
import type { BrightColours } from '../tools/bright-colours.ts';
import { ranOutOfSpace } from '../tools/media-tool-error.ts';
import { encodeProxy, STALLED } from './proxy-encoder.ts';

export const PROXY_CACHE = 'proxies_v4_480p';
/** Proxies of the same format that earlier versions left in the system's temporary folder. */
const OLDER_CACHE = 'umka_proxies_v4_480p';

const SMALLEST_PROXY = 1024;
/** Bytes of the source's name that a proxy's own name, of at most 255, has room for. */
const LONGEST_NAME = 234;

type FailureCode = Extract<ProxyResult, { ok: false }>['code'];

interface Version {
  path: string;
  size: number;
  mtimeMs: number;
}

interface Source extends Version {
  duration: number;
  /** Null for usual ones. */
  colours: BrightColours | null;
}

const unreadable = (message: string) => codedError(message, 'source_unreadable');

const READ_FAILURE =
  /ENOENT|EIO|ENODEV|ESTALE|EACCES|Input\/output error|No such file|Error reading|partial file/i;

const failureCode = ({ code = '', message }: NodeJS.ErrnoException): FailureCode => {
  if (code === 'ENOSPC' || ranOutOfSpace(message)) return 'disk_full';
  if (code === 'source_unreadable' || READ_FAILURE.test(`${code} ${message}`)) {
    return 'source_unreadable';
  }
  return message === STALLED ? 'proxy_stalled' : 'proxy_failed';
};

const readVersion = async (path: string): Promise<Version> => {
  const { size, mtimeMs } = await stat(path);
  return { path, size, mtimeMs };
};

const keyOf = ({ path, size, mtimeMs }: Version): string => `${path}:${size}:${mtimeMs}`;

/** The same as long as the file keeps its place, size and time. */
export const sourceKey = async (filePath: string): Promise<string> =>
  keyOf(await readVersion(resolve(filePath)));

const readSource = async (path: string): Promise<Source> => {
  if (!(await sizeOf(path))) throw unreadable('Source file is unavailable');
  // The page's estimate does not count: FFmpeg may end well on what a lost drive has cut short.
  const duration = await probeMediaDurationSeconds(path, true);
  if (duration <= 0) throw unreadable('Source duration could not be read');
  const colours = await readMp4BrightColours(path).catch(() => null);
  return { ...(await readVersion(path)), duration, colours };
};

const proxyName = (source: Source): string => {
  // Earlier proxies of bright colours are grey.
  const made = [keyOf(source), source.colours].filter(Boolean).join(':');
  const key = createHash('sha256').update(made).digest('hex').slice(0, 16);
  let name = basename(source.path);
  while (Buffer.byteLength(name) > LONGEST_NAME) name = name.slice(1);
  return `${key}-${name}.mp4`;
};

/** Throws unless the file is as long as its source, which must not have changed meanwhile. */
const validateProxy = async (file: string, source: Source): Promise<void> => {
  // Our own files tell it in their headers: no program has to start for every clip.
  const duration =
    (await readMp4PictureDuration(file)) || (await probeMediaDurationSeconds(file, true));
  const microseconds = Math.round(Math.abs(duration - source.duration) * 1e6);
  if (duration <= 0 || microseconds > 250_000) {
    throw unreadable(`Incomplete proxy: expected ${source.duration}s, got ${duration}s`);
  }
  if (keyOf(await readVersion(source.path)) !== keyOf(source)) {
    throw unreadable('Source changed while preparing footage');
  }
};

const isValidProxy = (file: string, source: Source): Promise<boolean> =>
  validateProxy(file, source).then(
    () => true,
    () => false,
  );

const adoptOlderProxy = async (older: string, proxyPath: string, source: Source): Promise<void> => {
  if (!existsSync(older) || !(await isValidProxy(older, source))) return;
  await publishFile(proxyPath, (work) => copyFile(older, work)).catch(() => {});
};

/** The source's 480p proxy, made when there is no valid one yet. Never rejects. */
export const prepareProxy = async (
  { folders }: Pick<Run, 'folders'>,
  { filePath, proxyId }: ProxyRequest,
  report: (progress: ProxyProgressEvent) => void,
): Promise<ProxyResult> => {
  try {
    const source = await readSource(resolve(filePath));
    const sendProgress = (seconds: number, complete = false): void => {
      if (!proxyId) return;
      const { duration } = source;
      const processedSeconds = complete ? duration : Math.max(0, seconds || 0);
      const pct = Math.min(complete ? 100 : 99, (processedSeconds / duration) * 100);
      report({ proxyId, processedSeconds, durationSeconds: duration, pct });
    };
    sendProgress(0);

    const folder = join(folders.userData, PROXY_CACHE);
    await clearKilledWork(folder);
    const name = proxyName(source);
    const proxyPath = join(folder, name);
    // Its upload may begin hours later.
    holdCached(proxyPath);
    if (!existsSync(proxyPath)) {
      await adoptOlderProxy(join(folders.temp, OLDER_CACHE, name), proxyPath, source);
    }
    if (existsSync(proxyPath)) {
      if (await isValidProxy(proxyPath, source)) {
        sendProgress(source.duration, true);
        return { ok: true, proxyPath, cached: true };
      }
      await rm(proxyPath);
    }

    const bytes = await publishFile(proxyPath, async (work) => {
      await encodeProxy({
        source: source.path,
        target: work,
        seconds: source.duration,
        onProgress: (fraction) => sendProgress(fraction * source.duration),
      });
      const { size } = await stat(work);
      if (size < SMALLEST_PROXY) throw unreadable('Prepared proxy is empty');
      await validateProxy(work, source);
      return size;
    });
    sendProgress(source.duration, true);
    return { ok: true, proxyPath, bytes };
  } catch (error) {
    const failure = error as NodeJS.ErrnoException;
    return { ok: false, error: failure.message || String(error), code: failureCode(failure) };
  }
};
