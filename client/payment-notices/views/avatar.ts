/** A little more than the largest picture that the provider gives. */
const longestData = 180_000;
const picture = /^data:image\/(jpeg|png|webp);base64,[A-Za-z0-9+/]+={0,2}$/;
const pictureFile = /\.(jpe?g|png|webp)$/i;

/** The address of an account's picture, or "" when it is none that the page may load: `domain` is the provider's. */
export function safeAvatarUrl(value: unknown, domain = ''): string {
  if (typeof value !== 'string' || value.length > longestData) return '';
  if (picture.test(value)) return value;
  if (!domain || !URL.canParse(value)) return '';
  const url = new URL(value);
  const isPlain = !(url.username || url.password || url.search || url.hash || url.port);
  const isProviders = url.hostname === domain || url.hostname.endsWith(`.${domain}`);
  return url.protocol === 'https:' && isProviders && isPlain && pictureFile.test(url.pathname) ? url.href : '';
}
