/** Shut until somebody opens it, then open for good. */
export type Gate = { opened: Promise<void>; open(): void };

export const createGate = (): Gate => {
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { opened, open };
};
