/**
 * What the address asks the page to show. A sign-in in between leads over several addresses: on the way the request
 * stands in the fragment, which browsers carry through every redirection.
 */
export function pageRequest(name: string): string {
  const { search, hash } = location;
  return new URLSearchParams(search).get(name) ?? new URLSearchParams(hash.slice(1)).get(name) ?? '';
}

/** The request as it goes through a sign-in; empty when there is none. */
export function pageRequestFragment(name: string): string {
  const asked = pageRequest(name);
  return asked && `#${new URLSearchParams({ [name]: asked })}`;
}
