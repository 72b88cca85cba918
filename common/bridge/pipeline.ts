import { pushed, request } from './define.ts';

export const pipelineChannels = {
  'run-pipeline': request<(input: unknown) => unknown>({ isComing: true }),
  'cancel-pipeline': request<() => boolean>(),
  'run-reel': request<(input: unknown) => unknown>({ isComing: true }),
  'reels-list-templates': request<() => unknown>({ isComing: true }),
  'reels-stage-footage': request<(input: unknown) => unknown>({ isComing: true }),
  'run-reel-template': request<(input: unknown) => unknown>({ isComing: true }),
};

export const pipelineEvents = {
  'pipeline-output': pushed<{ type: 'stdout' | 'stderr'; data: string }>(),
};
