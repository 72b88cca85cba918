/*
 * Builds the one table that maps channel names to handlers. Each feature is called once with the
 * application, and what it returns is wrapped in the check that its channel's rule asks for. The
 * map is handed out only when no channel is claimed twice and none is left without a handler, so
 * such mistakes surface while loading and not at the first call.
 */
import {
  type ChannelName,
  channelNames,
  channelOf,
  type Reply,
  type Sent,
} from '../common/bridge/table.ts';
import type { Caller } from '../shell/types.ts';
import type { Application } from './application.ts';

export type Handler<C extends ChannelName> = (
  caller: Caller,
  ...sent: Sent<C>
) => Reply<C> | Promise<Reply<C>>;

export type Handlers = { [C in ChannelName]?: Handler<C> };

/** One concern's channels: called once while the back-end loads. */
export type Feature = (app: Application) => Handlers;

export type AnyHandler = (caller: Caller, ...sent: unknown[]) => unknown;

/** Joins the features' handlers and puts every channel's sender rule in front of its handler. */
export const collectHandlers = (
  app: Application,
  features: Feature[],
): Map<ChannelName, AnyHandler> => {
  const handlers = new Map<ChannelName, AnyHandler>();
  for (const feature of features) {
    for (const [name, handler] of Object.entries(feature(app)) as [ChannelName, AnyHandler][]) {
      if (handlers.has(name)) throw new Error(`Two handlers for the channel ${name}`);
      handlers.set(name, guarded(app, name, handler));
    }
  }
  const unanswered = channelNames.filter((name) => !handlers.has(name));
  if (unanswered.length > 0)
    throw new Error(`No handler for the channels ${unanswered.join(', ')}`);
  return handlers;
};

const guarded = (app: Application, name: ChannelName, handler: AnyHandler): AnyHandler => {
  const { rule, guardsItself } = channelOf(name);
  // The bare handler is returned here, so a channel marked as guarding itself has to check its
  // caller in its own code.
  if (guardsItself || rule === 'any') return handler;
  if (rule === 'trusted')
    return async (caller, ...sent) => {
      // Awaited, so the handler does not start before the check has resolved; a rejection goes to
      // whoever called.
      await app.assertPasswordRenderer(caller);
      return handler(caller, ...sent);
    };
  return (caller, ...sent) => {
    app.assertMainRenderer(caller);
    return handler(caller, ...sent);
  };
};
