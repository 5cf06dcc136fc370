/** The page's cookie as text; empty when there is none of that name. */
export function cookieValue(name: string, cookies: string = document.cookie): string {
  const start = `${name}=`;
  const entry = cookies
    .split(';')
    .map((part) => part.trim())
    .find((part) => part.startsWith(start));
  const value = entry?.slice(start.length) ?? '';
  try {
    return decodeURIComponent(value);
  } catch {
    // a stray percent sign must not stop every request of the page
    return value;
  }
}
