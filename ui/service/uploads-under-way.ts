/** Footage that goes up from this page, or is made ready for that: all of it ends with the sign-in. */
const underWay = new Set<Promise<unknown>>();

export const areUploadsUnderWay = (): boolean => underWay.size > 0;

/** Answers what it was given. One that is cancelled may still wait for the end of some work. */
export const noteUpload = <T>(upload: Promise<T>, signal?: AbortSignal): Promise<T> => {
  const forget = () => underWay.delete(upload);
  underWay.add(upload);
  upload.then(forget, forget);
  signal?.addEventListener('abort', forget, { once: true });
  return upload;
};
