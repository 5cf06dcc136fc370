/*
 * Holds what the desktop and the phone notice share: the close key, reading the message apart from
 * the notice's own nodes, and marking how much it matters.
 */
import { needsAttention } from './texts';

export function closeKey(sign: string): HTMLButtonElement {
  const key = document.createElement('button');
  Object.assign(key, { id: 'posEditorStatusClose', type: 'button', ariaLabel: '关闭提示', textContent: sign });
  return key;
}

/** What the writers said, without what was put beside it. */
export function messageIn(box: Element, besides: readonly (Node | null)[]): string {
  const texts = [...box.childNodes].filter((node) => !besides.includes(node)).map((node) => node.textContent);
  return texts.join('').trim();
}

export function markImportance(box: HTMLElement, message: string): boolean {
  // The failure mark is the text itself, so it lapses as soon as the box says something else.
  const isFailure = box.dataset.failure === message;
  const isCritical = isFailure || needsAttention(message);
  box.classList.toggle('is-failure', isFailure);
  box.classList.toggle('is-critical', isCritical);
  box.setAttribute('role', isCritical ? 'alert' : 'status');
  return isCritical;
}
