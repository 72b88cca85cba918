/** Answers true once in each task of the page: what one user action changes belongs together. */
export const createOncePerTask = (): (() => boolean) => {
  let isSeen = false;
  return () => {
    if (isSeen) return false;
    isSeen = true;
    setTimeout(() => {
      isSeen = false;
    });
    return true;
  };
};
