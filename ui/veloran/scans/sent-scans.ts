import { createStore, type StoreApi } from 'zustand/vanilla';
import { footageSignature } from '../../film/model/scan-records.ts';
import { type ScanOrder, type ScanStarted, startFootageScan } from './scan-client.ts';

/** Scans that this page has begun. They go on while their films are closed, which find them again. */

export interface SentScan {
  /** Of the files that are looked at. */
  signature: string;
  progress: StoreApi<{
    /** How much of the footage is at the service, from 0 to 1. */
    share: number;
    scanIds: string[];
  }>;
  started: Promise<ScanStarted>;
}

/** The last one of each film. */
const sent = new Map<string, SentScan>();

export const sendScan = (order: Omit<ScanOrder, 'onScanCreated' | 'onProgress'>): SentScan => {
  const progress: SentScan['progress'] = createStore(() => ({ share: 0, scanIds: [] }));
  const scan: SentScan = {
    signature: footageSignature(order.files),
    progress,
    started: startFootageScan({
      ...order,
      onScanCreated: (id) => progress.setState(({ scanIds }) => ({ scanIds: [...scanIds, id] })),
      onProgress: (share) => progress.setState({ share }),
    }),
  };
  sent.set(order.projectId, scan);
  return scan;
};

export const sentScan = (projectId: string, signature?: string): SentScan | null => {
  const scan = sent.get(projectId);
  return scan?.signature === signature ? (scan ?? null) : null;
};
