/*
 * Joins the real desktop bridge to features in one process. Requests and messages go by channel
 * name to a handler, and what a handler pushes goes to the listeners of that event.
 */
import type { Application } from '../../backend/application.ts';
import type { AnyHandler, Feature } from '../../backend/channels.ts';
import { createDesktopBridge } from '../../bridge/desktop-bridge.ts';
import type { DesktopBridge } from '../../common/bridge/table.ts';
import { testCaller } from './application.ts';

/** The page's bridge joined straight to features' handlers, without windows or sender rules. */
export const bridgeTo = (app: Application, ...features: Feature[]): DesktopBridge => {
  // All features share one table, so with two handlers for a channel the later feature's is used.
  const handlers: Record<string, unknown> = Object.assign({}, ...features.map((make) => make(app)));
  const heard = new Map<string, Set<(payload: unknown) => void>>();
  const caller = testCaller();
  // Replaces the recording `send`, so pushes reach the listeners and aren't kept in `pushed`.
  caller.page.send = (event, payload) => {
    for (const listener of heard.get(event) ?? []) listener(structuredClone(payload));
  };
  const answer = async (channel: string, args: unknown[]): Promise<unknown> => {
    const handler = handlers[channel] as AnyHandler | undefined;
    if (!handler) throw new Error(`No handler for ${channel}`);
    // Arguments and reply are both copied, so neither side can change the other's objects, and a
    // value that cannot be cloned fails.
    return structuredClone(await handler(caller, ...structuredClone(args)));
  };
  return createDesktopBridge(
    {
      request: answer,
      message: (channel, args) => void answer(channel, args),
      sync: () => {
        throw new Error('Not in a unit test');
      },
      on: (event, listener) => {
        const listeners = heard.get(event) ?? new Set();
        heard.set(event, listeners.add(listener));
        return () => listeners.delete(listener);
      },
    },
    () => '',
  );
};
