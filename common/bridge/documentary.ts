import { request } from './define.ts';

export const documentaryChannels = {
  'documentary-broll-prepare': request<(input: unknown) => unknown>(),
  'documentary-build': request<(input: unknown) => unknown>(),
  'documentary-preview': request<(input: unknown) => unknown>(),
};
