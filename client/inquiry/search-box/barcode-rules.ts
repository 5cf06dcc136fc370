import { isEan13 } from '../../core/values/ean13';
/** A handheld scanner may deliver one code twice in one read: the code, else an empty text. */
export function repeatedSunmiEan13(text: string): string {
  const [first, second] = [text.slice(0, 13), text.slice(13)];
  return first === second && isEan13(first) ? first : '';
}
