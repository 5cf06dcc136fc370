import { presentShop } from './present-shop';

/** For a link or a download: they are asked for without the headers that name the chosen shop. */
export function shopAddress(path: string, asked: Readonly<Record<string, string>> = {}): string {
  const resource_id = presentShop();
  const query = new URLSearchParams({ ...asked, ...(resource_id && { resource_id }) }).toString();
  return query ? `${path}?${query}` : path;
}
