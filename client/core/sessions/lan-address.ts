function isPrivateAddress(host: string): boolean {
  const [first = -1, second = -1] = host.split('.').map(Number);
  return (
    first === 10 ||
    first === 127 ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31)
  );
}

function isStoreNetworkHost(host: string): boolean {
  if (/^\d+\.\d+\.\d+\.\d+$/.test(host)) return isPrivateAddress(host);
  return host === 'localhost' || host.endsWith('.local');
}

function parsed(value: unknown): URL | null {
  try {
    return new URL(String(value));
  } catch {
    return null;
  }
}

/**
 * The origin of a database host on the store's network; empty when the address is anything else. Access tokens are sent
 * there, so an address that leads out of the building must never pass.
 */
export function safeLanBaseUrl(value: unknown): string {
  const url = parsed(value);
  if (url?.protocol !== 'http:' || url.username || url.password) return '';
  if (url.pathname !== '/' || url.search || url.hash) return '';
  return isStoreNetworkHost(url.hostname) ? url.origin : '';
}
