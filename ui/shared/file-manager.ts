/** What the system calls the program that shows its files. */
export const fileManager = (platform = globalThis.navigator?.platform ?? ''): string => {
  if (/mac/i.test(platform)) return 'Finder';
  return /win/i.test(platform) ? 'Explorer' : 'Files';
};
