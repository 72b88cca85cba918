import { request } from './define.ts';

export const deliveryChannels = {
  'hd-output-path': request<(jobId: string, metadata?: Record<string, unknown>) => unknown>({
    isComing: true,
  }).packing((jobId, metadata) => ({ ...metadata, jobId })),
  'export-draft-movie': request<(input: unknown) => unknown>({ isComing: true }),
  'export-timeline-video': request<(input: unknown) => unknown>({ isComing: true }),
};
