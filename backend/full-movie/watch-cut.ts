/*
 * Serves two channels: one keeps a copy of a job's film in zaze_cache and returns its path, the
 * other plays a film from its address in a bare window.
 */
import { join } from 'node:path';
import { createSingleFlight } from '../../common/single-flight.ts';
import type { Feature } from '../channels.ts';
import { type Download, streamDownload } from '../cloud/remote-files.ts';
import { sizeOf } from '../files/size-of.ts';

/**
 * A double quote becomes a numeric reference, so an address cannot end the src attribute it stands
 * in.
 */
const escaped = (text: string): string =>
  text.replace(/[&"<>]/g, (letter) => `&#${letter.charCodeAt(0)};`);

/** A page with nothing but the film. */
const playerPage = (url: string, title: string): string => {
  const style = 'margin:0;width:100vw;height:100vh;background:#000';
  const html = `<!doctype html><title>${title.replace(/[<>&]/g, '')}</title><body style="margin:0;background:#000"><video src="${escaped(url)}" controls autoplay style="${style}"></video>`;
  // Encoded because the # of the colours would otherwise start the fragment and cut the page off.
  return `data:text/html;charset=utf-8,${encodeURIComponent(html)}`;
};

const downloads = createSingleFlight<Download>();

export const watchCutChannels: Feature = (app) => ({
  'zaze-cache-proxy': async (_caller, { url, jobId }) => {
    // The id becomes a file name, so slashes and dots are refused.
    if (!url || !jobId || !/^[\w-]+$/.test(jobId)) return { ok: false };
    const path = join(app.folders.userData, 'zaze_cache', `${jobId}.mp4`);
    // An empty file counts as none and is fetched again.
    if ((await sizeOf(path)) > 0) return { ok: true, path };
    const download = await downloads.run(path, () => streamDownload(url, path));
    return download.ok ? { ok: true, path } : download;
  },
  'zaze-watch': async (_caller, { url, title }) => {
    const address = playerPage(url, title || 'Tovix — Ceremony');
    const window = await app.openWindow({
      ...{ width: 1280, height: 720, minWidth: 320, minHeight: 180, background: '#000000' },
      decidePopup: () => ({ allow: false }),
      // Compared with the whole address, so load has to get this same string.
      mayNavigate: (target) => target === address,
    });
    await window.load(address);
    return { ok: true };
  },
});
