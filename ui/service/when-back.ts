import { type getUserId, useSession } from './session.ts';

/** Tells an account of its work; once it is back, if it has signed out: the next one has other couples. */
export const whenBack = (
  owner: string | null,
  whoIsThere: typeof getUserId,
  tell: () => void,
): void => {
  if (whoIsThere() === owner) {
    tell();
    return;
  }
  const stop = useSession.subscribe(() => {
    if (whoIsThere() !== owner) return;
    stop();
    tell();
  });
};
