/** Where a toast goes while a dialog covers the page: the last open one. */
export function lastOpenDialog(): HTMLDialogElement | null {
  return openDialogs().at(-1) ?? null;
}

export function openDialogs(): HTMLDialogElement[] {
  return [...document.querySelectorAll<HTMLDialogElement>('dialog[open]')];
}
