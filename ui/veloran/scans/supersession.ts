/** One scan of a project at a time: a newer one cancels what the earlier one has at the service. */

export interface ScanRun {
  /** Settles once nothing of the earlier run is left at the service. */
  ready: Promise<void>;
  /** Throws when a newer run has begun. */
  check(): void;
  created(scanId: string): Promise<void>;
}

interface Registration {
  owner: string;
  projectId: string;
  /** Scans of an earlier page. */
  left: string[];
  onCreated: (scanId: string) => void;
}

interface Running {
  /** At the service and not cancelled. */
  scans: Set<string>;
  isStopped: boolean;
  ready: Promise<void>;
}

export const createSupersession = (
  cancelScan: (scanId: string, projectId: string) => Promise<void>,
) => {
  const runs = new Map<string, Running>();

  return {
    register: ({ owner, projectId, left, onCreated }: Registration): ScanRun => {
      const place = JSON.stringify([owner, projectId]);
      const previous = runs.get(place);
      const stale = new Set([...(previous?.scans ?? []), ...left]);
      const own: Running = { scans: stale, isStopped: false, ready: Promise.resolve() };
      if (previous) previous.isStopped = true;
      runs.set(place, own);

      const clear = async (): Promise<void> => {
        await previous?.ready.catch(() => {});
        for (const scan of previous?.scans ?? []) stale.add(scan);
        await Promise.all(
          [...stale].map(async (scan) => {
            await cancelScan(scan, projectId);
            stale.delete(scan);
          }),
        );
      };
      own.ready = clear();
      // Whoever waits for it hears of a failure.
      own.ready.catch(() => {});

      const check = () => {
        if (own.isStopped) throw new Error('Scan replaced');
      };
      return {
        ready: own.ready,
        check,
        created: async (scanId) => {
          own.scans.add(scanId);
          if (own.isStopped) {
            await cancelScan(scanId, projectId);
            own.scans.delete(scanId);
          }
          check();
          onCreated(scanId);
        },
      };
    },
  };
};
