/*
 * Turns the events of single clips into progress reports for the whole wedding. Two maps, keyed by
 * the clip's index, hold what is known of its preparation and of its upload; an event changes one
 * entry, and the map is then summed anew. `expect` corrects a size without a report, so the next
 * upload report shows it. The highest percentage so far is kept, because a corrected total could
 * otherwise pull it down.
 */
import type { ProxyProgressEvent } from '../../../common/bridge/uploads.ts';
import type { OnUploadFlowProgress } from './upload-progress.ts';

/** How far a wedding's footage is prepared and uploaded; neither number ever goes back. */
export interface WeddingProgress {
  prepared(clip: number, progress: ProxyProgressEvent): void;
  ready(clip: number): void;
  /** The size of what is really sent. */
  expect(clip: number, bytes: number): void;
  sent(clip: number, progress: { sent: number; total: number }): void;
  uploaded(clip: number): void;
}

interface Amount {
  done: number;
  total: number;
  finished: boolean;
}

const sumOf = (amounts: Iterable<Amount>): Amount => {
  const sum = { done: 0, total: 0, finished: true };
  for (const { done, total, finished } of amounts) {
    // A finished clip counts in full whatever it last told, and an unfinished one for no more than
    // its total: 1200 of 1000 adds 1000.
    sum.done += finished ? total : Math.min(done, total);
    sum.total += total;
    sum.finished &&= finished;
  }
  return sum;
};

const countFinished = (amounts: Map<number, Amount>): number =>
  [...amounts.values()].filter(({ finished }) => finished).length;

export const createWeddingProgress = ({
  clips,
  bySeconds,
  report,
}: {
  clips: { size: number; isVideo: boolean; duration?: number }[];
  /** Preparation is told in seconds of footage, not in files. */
  bySeconds: boolean;
  report: OnUploadFlowProgress;
}): WeddingProgress => {
  const proxies = new Map<number, Amount>();
  const uploads = new Map<number, Amount>();
  clips.forEach(({ size, isVideo, duration = 0 }, clip) => {
    // At least one byte per clip keeps an empty file from making the total zero, by which
    // `reportUploads` divides.
    uploads.set(clip, { done: 0, total: Math.max(1, size), finished: false });
    if (isVideo) proxies.set(clip, { done: 0, total: duration, finished: false });
  });
  let proxyPct = 0;
  let uploadPct = 0;

  const reportProxies = () => {
    const fileIndex = countFinished(proxies);
    const files = { phase: 'proxy' as const, fileIndex, filesTotal: proxies.size };
    const byFiles = (fileIndex / proxies.size) * 100;
    if (!bySeconds) return report({ ...files, pct: Math.round(byFiles) });
    const { done, total } = sumOf(proxies.values());
    // Without any known length the share of finished files stands in: 1 of 4 gives 25. With
    // lengths, 20 of 60 seconds gives 33.333.
    const pct = Math.min(100, total > 0 ? (done / total) * 100 : byFiles);
    proxyPct = Math.max(proxyPct, Math.round(pct * 1000) / 1000);
    report({ ...files, pct: proxyPct, processedSeconds: done, totalSeconds: total });
  };

  const reportUploads = () => {
    const { done, total, finished } = sumOf(uploads.values());
    // All bytes may be sent before the last clip is confirmed, so 100 waits until every clip is
    // finished.
    uploadPct = Math.max(uploadPct, Math.min(finished ? 100 : 99, (done / total) * 100));
    report({
      phase: 'upload',
      fileIndex: countFinished(uploads),
      filesTotal: clips.length,
      pct: uploadPct,
      uploadedBytes: done,
      totalBytes: total,
    });
  };

  const change = (amounts: Map<number, Amount>, clip: number, to: Partial<Amount>) => {
    const known = amounts.get(clip);
    if (known) amounts.set(clip, { ...known, ...to });
  };

  return {
    prepared: (clip, { processedSeconds, pct, durationSeconds }) => {
      const known = proxies.get(clip);
      if (!known) return;
      // A length known from the start wins over the event's. An event without seconds is
      // converted: 50 percent of 40 seconds is 20.
      const total = known.total || durationSeconds || 0;
      const done = Math.max(known.done, processedSeconds ?? (pct / 100) * total);
      change(proxies, clip, { total, done });
      reportProxies();
    },
    ready: (clip) => {
      change(proxies, clip, { finished: true });
      reportProxies();
    },
    expect: (clip, bytes) => change(uploads, clip, { total: Math.max(1, bytes) }),
    sent: (clip, { sent, total }) => {
      change(uploads, clip, { done: sent, total: Math.max(1, total) });
      reportUploads();
    },
    uploaded: (clip) => {
      change(uploads, clip, { finished: true });
      reportUploads();
    },
  };
};
