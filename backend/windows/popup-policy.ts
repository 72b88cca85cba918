import type { PopupDecision } from '../../shell/types.ts';

/** One policy's answer to a request to open a window; undefined: not its business. */
export type PopupPolicy = (address: string, name: string) => PopupDecision | undefined;

/** What no policy wants goes to the system's browser, if it is a web address, and nowhere else. */
export const decidePopup =
  (policies: PopupPolicy[], openAddress: (url: string) => void) =>
  (address: string, name: string): PopupDecision => {
    for (const policy of policies) {
      const decision = policy(address, name);
      if (decision) return decision;
    }
    if (URL.canParse(address) && /^https?:$/.test(new URL(address).protocol)) openAddress(address);
    return { allow: false };
  };
