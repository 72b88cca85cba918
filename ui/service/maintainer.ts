import { settings } from '../bridge.ts';
import { getEmail } from './session.ts';

/** Whether the account that is signed in may keep copies of what the service learns from. */
export const isMaintainer = (): boolean => {
  const maintainer = settings().maintainerAccountEmail.toLowerCase();
  return maintainer !== '' && getEmail()?.toLowerCase() === maintainer;
};
