/** Orders for a worker beside the page, each with its answer. */

interface Order<Wanted> {
  id: number;
  wanted: Wanted;
}

type Answer<Made> = { id: number; made: Made } | { id: number; error: string };

interface Asked<Made> {
  resolve: (made: Made) => void;
  reject: (error: Error) => void;
}

type AskWorker<Wanted, Made> = (wanted: Wanted, transfer: Transferable[]) => Promise<Made>;

/** The worker starts with its first order; one that breaks fails all it had, and the next one starts anew. */
export const createWorkerDesk = <Wanted, Made>(
  start: () => Worker,
  failure: string,
): AskWorker<Wanted, Made> => {
  const waiting = new Map<number, Asked<Made>>();
  let worker: Worker | null = null;
  let lastId = 0;

  const open = (): Worker => {
    const opened = start();
    opened.addEventListener('message', ({ data }: MessageEvent<Answer<Made>>) => {
      const asked = waiting.get(data.id);
      waiting.delete(data.id);
      if ('error' in data) asked?.reject(new Error(data.error));
      else asked?.resolve(data.made);
    });
    opened.addEventListener('error', () => {
      worker = null;
      for (const { reject } of waiting.values()) reject(new Error(failure));
      waiting.clear();
    });
    return opened;
  };

  return (wanted, transfer) => {
    worker ??= open();
    const order: Order<Wanted> = { id: ++lastId, wanted };
    worker.postMessage(order, transfer);
    return new Promise((resolve, reject) => waiting.set(order.id, { resolve, reject }));
  };
};

/** In the worker: one order at a time, since the editor's own work needs the processor too. */
export const serveOrders = <Wanted, Made>(
  make: (wanted: Wanted) => Made | Promise<Made>,
  /** What of it the page takes over. */
  handedOver: (made: Made) => Transferable[] = () => [],
): void => {
  let making = Promise.resolve();
  addEventListener('message', ({ data: { id, wanted } }: MessageEvent<Order<Wanted>>) => {
    const answer = (message: Answer<Made>, transfer: Transferable[] = []) =>
      postMessage(message, { transfer });
    making = making
      .then(() => make(wanted))
      .then(
        (made) => answer({ id, made }, handedOver(made)),
        (error: Error) => answer({ id, error: error.message }),
      );
  });
};
