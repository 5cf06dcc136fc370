import { $ } from '../../core/dom';
import { focusTaxAmount } from './amount-inputs';

/** Whoever types while a month is being read means that month: his amounts stay when those come that were saved of it. */

const typed = new Set<HTMLInputElement>();

export const forgetTyped = (): void => typed.clear();

export function drawBesideTyped(draw: () => void): void {
  const amounts = [...typed].map((input) => [input, input.value] as const);
  draw();
  for (const [input, amount] of amounts) {
    input.value = amount;
    input.dispatchEvent(new Event('input', { bubbles: true }));
  }
  const present = document.activeElement;
  const isChosen = present instanceof HTMLInputElement && $('#arcaInboundForm')?.contains(present);
  if (isChosen && !typed.has(present)) focusTaxAmount(present);
}

export function startTyping(): void {
  forgetTyped();
  $('#arcaInboundForm')?.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement) typed.add(target);
  });
}
