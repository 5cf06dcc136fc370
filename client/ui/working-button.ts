/** A button whose work has begun can't be pressed again, and shows a ring when the work takes a while. */
export function setWorking(button: HTMLButtonElement | null | undefined, isWorking: boolean): void {
  if (!button) return;
  button.disabled = isWorking;
  button.classList.toggle('is-request-busy', isWorking);
  if (isWorking) button.setAttribute('aria-busy', 'true');
  else button.removeAttribute('aria-busy');
}
