import type { UploadProgress } from './upload-progress.ts';

/** How much of a film's footage is uploaded, how fast, and for how long still. */
export interface HighlightsProgress {
  /** How much of a file, from 0 to 1, is ready to be sent. */
  prepared(id: string, share: number): void;
  /** A file is on its way; its real size takes the place of what was expected. */
  started(id: string, size: number): void;
  sent(id: string, progress: { sent: number; total: number }): void;
  completed(id: string): void;
  uploadedBytes(): number;
  totalBytes(): number;
  record(): UploadProgress;
}

/** What a second of footage comes to at 480 lines. */
const BYTES_PER_SECOND = 165_000;
const LEAST_BYTES = 1_048_576;
const UNKNOWN_BYTES = 10_485_760;
const SAMPLE_MS = 250;
const NEW_SAMPLE_WEIGHT = 0.18;
/** Of all that is done with a file, its preparation: a long clip takes minutes before it is sent. */
const PREPARING = 0.5;

export const expectedProxyBytes = (duration = 0): number =>
  duration > 0 ? Math.max(LEAST_BYTES, Math.round(duration * BYTES_PER_SECOND)) : UNKNOWN_BYTES;

export const createHighlightsProgress = (
  expected: Map<string, number>,
  filesTotal: number,
  now: () => number = () => performance.now(),
): HighlightsProgress => {
  const totals = new Map(expected);
  const ready = new Map<string, number>();
  const sent = new Map<string, number>();
  const completed = new Set<string>();
  let mostSent = 0;
  let pct = 0;
  let rate = 0;
  let sample = { at: now(), sent: 0 };

  const sum = (amounts: Map<string, number>): number =>
    [...amounts.values()].reduce((total, amount) => total + amount, 0);
  const shownBytes = (): number => Math.min(mostSent, Math.floor(sum(totals) * 0.99));

  const prepare = (id: string, share: number) => {
    ready.set(id, Math.min(1, Math.max(share, ready.get(id) ?? 0)));
  };
  const preparedBytes = (): number =>
    [...ready].reduce((all, [id, share]) => all + share * (totals.get(id) ?? 0), 0);

  const count = (id: string, bytes: number) => {
    sent.set(id, Math.min(bytes, totals.get(id) ?? bytes));
    const all = sum(sent);
    mostSent = Math.max(mostSent, all);
    const passed = now() - sample.at;
    if (all <= sample.sent || passed < SAMPLE_MS) return;
    const current = ((all - sample.sent) / passed) * 1000;
    rate = rate > 0 ? rate + (current - rate) * NEW_SAMPLE_WEIGHT : current;
    sample = { at: now(), sent: all };
  };

  return {
    prepared: prepare,
    started: (id, size) => {
      totals.set(id, Math.max(1, size));
      prepare(id, 1);
    },
    sent: (id, progress) => {
      if (progress.total > 0) totals.set(id, progress.total);
      count(id, progress.sent);
    },
    completed: (id) => {
      completed.add(id);
      count(id, totals.get(id) ?? 0);
    },
    uploadedBytes: shownBytes,
    totalBytes: () => sum(totals),
    record: () => {
      const totalBytes = sum(totals);
      const uploadedBytes = shownBytes();
      const done = PREPARING * preparedBytes() + (1 - PREPARING) * mostSent;
      pct = Math.max(pct, Math.min(99, (done / totalBytes) * 100));
      return {
        phase: 'upload',
        fileIndex: completed.size,
        filesTotal,
        pct,
        uploadedBytes,
        totalBytes,
        bytesPerSecond: rate,
        etaSec: rate > 0 ? Math.round((totalBytes - uploadedBytes) / rate) : null,
      };
    },
  };
};
