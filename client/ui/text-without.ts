/** What an element says, but for the parts of it that match: the keys in a label, the buttons in a message. */
export function textWithout(element: Element | null | undefined, parts: string): string {
  const copy = element?.cloneNode(true);
  if (!(copy instanceof Element)) return '';
  for (const part of copy.querySelectorAll(parts)) part.remove();
  return copy.textContent;
}
