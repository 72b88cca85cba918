/** The local file behind an address that a page shows; null when there is none. */
export const mediaUrlToPath = (address: string): string | null => {
  try {
    const url = new URL(address);
    if (url.protocol !== 'media:' && url.protocol !== 'file:') return null;
    return decodeURIComponent(url.pathname).replace(/^\/(?=[a-z]:)/i, '');
  } catch {
    return null;
  }
};
