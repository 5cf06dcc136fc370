/** Says how something went, below what it concerns. A complaint that is taken back goes from its toast too. */
export function showStatusLine(line: HTMLElement | null, text: string, isError = false): void {
  if (!line) return;
  const complaint = line.classList.contains('error') ? line.textContent : '';
  if (complaint && !text) window.VarnoSaveResultNotices?.dismiss(complaint);
  line.textContent = text;
  line.classList.toggle('error', isError);
}
