/**
 * How the one table of channels is written: a channel's entry holds its kind, who may call it and
 * the page's method for it; the types of the bridge, the back-end and the pages all follow from it.
 */

export type Kind = 'request' | 'message' | 'sync';

/** Who may call: any page, the main window, its trusted top page, or the Storage window's owner. */
export type SenderRule = 'any' | 'main' | 'trusted' | 'storage-owner';

export type Method = (...args: never[]) => unknown;

/** What one call sends, and what it does with the progress events that arrive until it settles. */
export interface ReportedCall {
  send: unknown;
  hear?: (event: never) => void;
}

export type NewId = (prefix: string) => string;

export interface Options {
  rule?: SenderRule;
  /** The handler tests its sender itself, since a refusal is part of its own answer. */
  guardsItself?: boolean;
  /** Belongs to the bridge, though no page calls it now. */
  isUncalled?: boolean;
}

export interface Channel<
  K extends Kind = Kind,
  M extends Method = Method,
  Sent extends unknown[] = unknown[],
> extends Options {
  kind: K;
  rule: SenderRule;
  pack?: (...args: Parameters<M>) => unknown;
  report?: { event: string; plan: (newId: NewId, ...args: Parameters<M>) => ReportedCall };
  /** Never there at run time: carries the types. */
  readonly types?: { method: M; sent: Sent };
}

const define =
  <K extends Kind>(kind: K) =>
  <M extends Method>(options: Options = {}) => {
    const channel = { kind, rule: 'any' as const, ...options };
    return {
      ...(channel as Channel<K, M, Parameters<M>>),
      /** The positional arguments travel as one record. */
      packing: <Sent>(pack: (...args: Parameters<M>) => Sent) =>
        ({ ...channel, pack }) as unknown as Channel<K, M, [Sent]>,
      /** The call hears an event channel while it runs. */
      reporting: <Call extends ReportedCall>(
        event: string,
        plan: (newId: NewId, ...args: Parameters<M>) => Call,
      ) => ({ ...channel, report: { event, plan } }) as unknown as Channel<K, M, [Call['send']]>,
    };
  };

export const request = define('request');
export const message = define('message');
export const sync = define('sync');

export interface PushedEvent<Payload = unknown> {
  /** Pages can subscribe; otherwise only a call's own progress callback hears it. */
  subscription: boolean;
  readonly types?: Payload;
}

export const pushed = <Payload>(): PushedEvent<Payload> & { subscription: true } => ({
  subscription: true,
});
export const progress = <Payload>(): PushedEvent<Payload> & { subscription: false } => ({
  subscription: false,
});
