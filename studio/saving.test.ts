import { afterEach, expect, test, vi } from 'vitest';
import { openCloudPage } from '../tests/support/cloud-page.ts';
import type { StudioEdit } from './model/edit.ts';
import { followEdits } from './saving.ts';
import { createStudioStore } from './state.ts';

afterEach(() => vi.unstubAllGlobals());

const edit = (volume: number): StudioEdit => ({ clips: [], audio: [], volume });

test('a film that is changed while it is saved is saved whole before its window closes', async () => {
  const written: number[] = [];
  const answers: ((reply: { ok: boolean }) => void)[] = [];
  openCloudPage({
    studioSaveEdit: (_id, data) => {
      written.push((data as StudioEdit).volume);
      return new Promise((resolve) => answers.push(resolve)) as never;
    },
  });
  Object.assign(window, { addEventListener: () => {} });
  const state = createStudioStore();
  const { flush } = followEdits(state, 'project');
  state.setState({ edit: edit(0) });

  state.setState({ edit: edit(1) });
  const closing = flush();
  for (const volume of [2, 3]) {
    state.setState({ edit: edit(volume) });
    answers.at(-1)?.({ ok: true });
    await vi.waitFor(() => expect(written.at(-1)).toBe(volume));
  }
  answers.at(-1)?.({ ok: true });
  expect(await closing).toBe(true);

  state.setState({ edit: edit(4) });
  answers.at(-1)?.({ ok: false });
  const refused = flush();
  await vi.waitFor(() => expect(answers).toHaveLength(5));
  answers.at(-1)?.({ ok: false });
  expect(await refused).toBe(false);
});
