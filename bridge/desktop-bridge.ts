/*
 * Builds the frozen object through which the page reaches the backend, from the tables of channels
 * and events. A method packs its arguments as its channel asks and sends them through the
 * transport as a request, a message or a synchronous call. Where a channel reports progress, the
 * method also listens to that event while its request runs.
 */
import type { Channel, NewId } from '../common/bridge/define.ts';
import {
  type ChannelName,
  channelNames,
  channelOf,
  type DesktopBridge,
  type EventName,
  eventOf,
  events,
  methodName,
  subscriptionName,
} from '../common/bridge/table.ts';
import type { Transport } from '../shell/page/transport.ts';

const newId: NewId = (prefix) => `${prefix}${Date.now()}_${Math.random().toString(36).slice(2)}`;

type AnyMethod = (...args: never[]) => unknown;

const methodFor = (transport: Transport, name: ChannelName): AnyMethod => {
  const { kind, pack, report } = channelOf(name) as Channel;
  // Comes first, so a channel with a report goes out as a request whatever its kind, and its plan
  // takes the place of pack.
  if (report) return reporting(transport, name, report);
  const sent = (args: never[]): unknown[] => (pack ? [pack(...args)] : args);
  if (kind === 'sync') return (...args) => transport.sync(name, sent(args));
  if (kind === 'message') return (...args) => transport.message(name, sent(args));
  return (...args) => transport.request(name, sent(args));
};

/** Hears the call's own progress from before it is sent until it settles. */
const reporting =
  (transport: Transport, name: ChannelName, report: NonNullable<Channel['report']>): AnyMethod =>
  async (...args) => {
    const { send, hear } = report.plan(newId, ...args);
    // Without a hear function nothing is subscribed, and there is nothing to stop afterwards.
    const stopHearing = hear && transport.on(report.event, hear as (payload: unknown) => void);
    try {
      return await transport.request(name, [send]);
    } finally {
      stopHearing?.();
    }
  };

export const createDesktopBridge = (
  transport: Transport,
  droppedPath: (file: unknown) => string,
): DesktopBridge => {
  const bridge: Record<string, unknown> = { getDroppedFilePath: droppedPath };
  for (const channel of channelNames) {
    // A channel without a method name stays out of the page's reach.
    const method = methodName(channel);
    if (method) bridge[method] = methodFor(transport, channel);
  }
  for (const event of Object.keys(events) as EventName[]) {
    if (!eventOf(event).subscription) continue;
    // The page gets back the transport's own function for ending the subscription.
    bridge[subscriptionName(event)] = (callback: (payload?: unknown) => void) =>
      transport.on(event, (payload) => (payload === undefined ? callback() : callback(payload)));
  }
  return Object.freeze(bridge) as DesktopBridge;
};
