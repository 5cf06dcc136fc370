/** Says how something went, below what it concerns. */
export function showStatusLine(line: HTMLElement | null, text: string, isError = false): void {
  if (!line) return;
  line.textContent = text;
  line.classList.toggle('error', isError);
}
