import { request } from './define.ts';

export const trainingChannels = {
  'save-shot-feedback-pair': request<(input: unknown) => unknown>({ isComing: true }),
  'sync-training-backup': request<(pairs: unknown[]) => unknown>({ isComing: true }).packing(
    (pairs) => ({ pairs }),
  ),
  'open-correction-image': request<(input: unknown) => unknown>({ isComing: true }),
};
