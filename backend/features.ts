import type { Feature } from './channels.ts';
import { signInChannels } from './sign-in/channels.ts';

/** Every concern that answers channels. */
export const features: Feature[] = [signInChannels];
