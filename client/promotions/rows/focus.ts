/** The button that the user was on. While the list is read it can't have the focus, and gets it back afterwards. */
let wanted = '';

const nameOf = ({ dataset, parentElement }: HTMLElement): string => {
  const row = parentElement?.closest<HTMLElement>('[data-promotion-id]');
  return `${dataset.sort ?? dataset.part} ${row?.dataset.promotionId ?? ''}`;
};

/** What is drawn anew takes the focus from the user; the same button of the new list has it again. */
export function keepingFocus(list: HTMLElement, draw: () => void): void {
  const { activeElement } = document;
  if (activeElement instanceof HTMLElement && list.contains(activeElement)) wanted = nameOf(activeElement);
  else if (activeElement !== document.body) wanted = '';
  draw();
  if (!wanted) return;
  const button = [...list.querySelectorAll<HTMLButtonElement>('button:enabled')].find((one) => nameOf(one) === wanted);
  button?.focus({ preventScroll: true });
}
