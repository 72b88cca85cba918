import { request } from './define.ts';

export const timelineChannels = {
  'export-timeline-xml': request<(input: unknown) => unknown>({ isComing: true }),
  'export-xml-from-clips': request<(input: unknown) => unknown>({ isComing: true }),
  'open-timeline-in-editor': request<(input: unknown) => unknown>({ isComing: true }),
  'open-timeline-in-resolve': request<(input: unknown) => unknown>({ isComing: true }),
  'open-timeline-in-fcp': request<(input: unknown) => unknown>({ isComing: true }),
  'zaze-open-premiere': request<(input: unknown) => unknown>({ isComing: true }),
  'zaze-open-resolve': request<(input: unknown) => unknown>({ isComing: true }),
  'zaze-open-fcp': request<(input: unknown) => unknown>({ isComing: true }),
  'local-corrections': request<(input: unknown) => unknown>({ isComing: true }),
};
