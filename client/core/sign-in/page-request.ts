/**
 * What the address asks the page to show. A sign-in in between leads over several addresses: on the way the request
 * stands in the fragment, which browsers carry through every redirection.
 */
export function pageRequest(name: string): string {
  const { search, hash } = location;
  return new URLSearchParams(search).get(name) ?? new URLSearchParams(hash.slice(1)).get(name) ?? '';
}

/** The same for what is shown once: whoever reloads the page later gets its usual beginning. */
export function takePageRequest(name: string): string {
  const asked = pageRequest(name);
  const rest = new URLSearchParams(location.hash.slice(1));
  if (rest.has(name)) {
    rest.delete(name);
    history.replaceState(history.state, '', location.pathname + location.search + (rest.size ? `#${rest}` : ''));
  }
  return asked;
}

/** The request as it goes through a sign-in; empty when there is none. */
export function pageRequestFragment(name: string): string {
  const asked = pageRequest(name);
  return asked && `#${new URLSearchParams({ [name]: asked })}`;
}
