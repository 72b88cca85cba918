const isPrivateIPv4 = (address: string): boolean => {
  const [a, b] = address.split('.').map(Number) as [number, number];
  return (
    a === 0 ||
    a === 10 ||
    a === 127 ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 192 && b === 168)
  );
};

const IPV4 = /^\d+\.\d+\.\d+\.\d+$/;

/** The IPv4 address inside an IPv6 one, which a parsed address writes as two hexadecimal groups. */
const mappedIPv4 = (address: string): string | null => {
  const mapped = /^::ffff:(?:(\d+\.\d+\.\d+\.\d+)|([\da-f]{1,4}):([\da-f]{1,4}))$/.exec(address);
  if (!mapped) return null;
  const [, dotted, high, low] = mapped;
  if (dotted) return dotted;
  return [high, low]
    .map((group) => Number.parseInt(group as string, 16))
    .flatMap((group) => [group >> 8, group & 255])
    .join('.');
};

/** Whether a host must not be contacted. Judges the text alone; names are not resolved. */
export const isPrivateOrLinkLocalHost = (hostname: string | null | undefined): boolean => {
  const host = (hostname ?? '').toLowerCase().replace(/^\[|\]$/g, '');
  if (IPV4.test(host)) return isPrivateIPv4(host);
  if (!host.includes(':') || host === '::1') return false;
  const mapped = mappedIPv4(host);
  return mapped ? isPrivateIPv4(mapped) : host === '::' || /^(?:fc|fd|fe80)/.test(host);
};

/** The parsed address when the back-end may fetch it; throws otherwise. */
export const assertSafeRemoteUrl = (address: unknown): URL => {
  const text = String(address);
  if (!URL.canParse(text)) throw new Error('invalid url');
  const url = new URL(text);
  const isLocal = url.hostname === 'localhost' || url.hostname === '127.0.0.1';
  if (url.protocol !== 'https:' && !(url.protocol === 'http:' && isLocal)) {
    throw new Error('blocked: only https is allowed');
  }
  if (isPrivateOrLinkLocalHost(url.hostname)) throw new Error('blocked: private/link-local host');
  return url;
};
