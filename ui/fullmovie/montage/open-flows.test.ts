/*
 * Checks that a chapter left while its footage is being sent keeps its flow open and can be found
 * again, and that giving up a movie ends only that movie's flows. The flows left behind live in
 * module state that both tests share, so each test empties it before it ends.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { Flow } from '../../veloran/flow/flow.ts';
import { flowAway, giveUpFlows, openFlow } from './open-flows.ts';

/**
 * `isSending` reads the store at each call, so one `setState` both changes the answer and wakes
 * the subscribers.
 */
const createSendingFlow = () => {
  const state = createStore(() => ({ requested: true }));
  const leave = vi.fn();
  const close = vi.fn();
  const open = vi.fn(() => close);
  const run = { state, leave, isSending: () => state.getState().requested };
  return { flow: { run, open } as unknown as Flow, open, close, leave, state };
};

test('a chapter whose footage goes up works on until that is done, or its movie is open again', () => {
  const { flow, open, close, state } = createSendingFlow();
  const leaveChapter = openFlow('m1', 'outro', flow);
  leaveChapter();
  expect(close).not.toHaveBeenCalled();
  expect(flowAway('m1', 'outro')).toBe(flow);

  const leaveAgain = openFlow('m1', 'outro', flow);
  expect(open).toHaveBeenCalledOnce();
  expect(flowAway('m1', 'outro')).toBeUndefined();
  leaveAgain();
  // Both leaves have put a watcher on the state. The first to run removes the entry and closes;
  // the second finds it gone and only unsubscribes, hence a single close.
  state.setState({ requested: false });
  expect(close).toHaveBeenCalledOnce();
  expect(flowAway('m1', 'outro')).toBeUndefined();
});

test('a movie that is removed takes its own footage with it, not that of others', () => {
  const [own, other] = [createSendingFlow(), createSendingFlow()];
  openFlow('m1', 'outro', own.flow)();
  openFlow('m2', 'outro', other.flow)();
  giveUpFlows('m1');
  expect(own.leave).toHaveBeenCalledOnce();
  expect(own.close).toHaveBeenCalledOnce();
  expect(other.close).not.toHaveBeenCalled();
  giveUpFlows();
  expect(other.close).toHaveBeenCalledOnce();
});
