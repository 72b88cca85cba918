import { request } from './define.ts';

export const documentaryChannels = {
  'documentary-broll-prepare': request<(input: unknown) => unknown>({ isComing: true }),
  'documentary-build': request<(input: unknown) => unknown>({ isComing: true }),
  'documentary-preview': request<(input: unknown) => unknown>({ isComing: true }),
};
