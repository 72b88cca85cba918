import type { Feature } from './channels.ts';

/** Every concern that answers channels. */
export const features: Feature[] = [];
