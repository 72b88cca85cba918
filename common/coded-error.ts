/** An error that callers tell apart by its code, not by its words. */
export const codedError = <Details extends object = Record<never, never>>(
  message: string,
  code: string,
  details?: Details,
): Error & { code: string } & Details =>
  Object.assign(new Error(message), { code }, details as Details);

export const errorCode = (error: unknown): string | undefined => {
  const code = (error as { code?: unknown } | null | undefined)?.code;
  return typeof code === 'string' ? code : undefined;
};

export const errorMessage = (error: unknown): string => {
  const message = (error as { message?: unknown } | null | undefined)?.message;
  return typeof message === 'string' ? message : String(error ?? '');
};
