import { settings } from '../bridge.ts';

/** The service runs on this computer: it ends with Tovix, and its work with it. */
export const isServiceHere = (): boolean => {
  const { hostname } = new URL(settings().serviceUrl);
  return hostname === 'localhost' || hostname === '127.0.0.1' || hostname === '[::1]';
};
