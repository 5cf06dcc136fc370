/** Browsers keep pages from a local network unless the request names where it leads. */
interface LocalNetworkRequest extends RequestInit {
  targetAddressSpace: 'loopback' | 'local';
}

/** How requests go to a database host on the store's network: without cookies, which belong to the server. */
export function lanRequestSettings(address: string): LocalNetworkRequest {
  const { hostname } = new URL(address);
  const isThisDevice = hostname === 'localhost' || hostname.startsWith('127.');
  return { mode: 'cors', credentials: 'omit', targetAddressSpace: isThisDevice ? 'loopback' : 'local' };
}
