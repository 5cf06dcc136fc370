/** Where a toast goes while a dialog covers the page: the last open one. */
export function lastOpenDialog(): HTMLDialogElement | null {
  return openDialogs().at(-1) ?? null;
}

export function openDialogs(): HTMLDialogElement[] {
  return [...document.querySelectorAll<HTMLDialogElement>('dialog[open]')];
}

/** Whether a press meant the page behind the dialog. */
export function isOutside(dialog: HTMLDialogElement, { target, clientX, clientY }: MouseEvent): boolean {
  const { left, right, top, bottom } = dialog.getBoundingClientRect();
  return target === dialog && (clientX < left || clientX > right || clientY < top || clientY > bottom);
}
