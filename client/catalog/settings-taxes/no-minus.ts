/**
 * Keeps minus signs out of a panel's decimal fields in two stages: it stops the edit beforehand
 * where the text is known, and otherwise puts the former value back afterwards.
 */
const minus = /[-−－﹣]/;

/** Taxes aren't negative: a minus that is typed or pasted never gets into the field. */
export function refuseMinus(panel: HTMLElement): void {
  const accepted = new WeakMap<HTMLInputElement, string>();
  let isTold = false;
  const fieldOf = ({ target }: Event): HTMLInputElement | null =>
    target instanceof HTMLInputElement && target.inputMode === 'decimal' ? target : null;

  async function tell(field: HTMLInputElement): Promise<void> {
    // One message at a time: further tries while it is open are still refused, but silently.
    if (isTold) return;
    isTold = true;
    const label = field.labels?.[0]?.querySelector('.cap')?.textContent ?? '';
    const message = `${label.replace(/（.*）/, '').trim()}不能为负数`;
    if (window.LumatraDialog) await window.LumatraDialog.alert(message);
    else window.alert(message);
    isTold = false;
  }

  panel.addEventListener('beforeinput', (event) => {
    const field = fieldOf(event);
    if (!field) return;
    // Noted before each edit, so that the input listener has a value to go back to.
    accepted.set(field, field.value);
    if (!minus.test(event.data ?? event.dataTransfer?.getData('text/plain') ?? '')) return;
    event.preventDefault();
    void tell(field);
  });
  panel.addEventListener('input', (event) => {
    const field = fieldOf(event);
    if (!field || !minus.test(field.value)) return;
    const before = accepted.get(field) ?? '';
    // A former value that holds a minus itself is no use, so the field is emptied.
    field.value = minus.test(before) ? '' : before;
    void tell(field);
  });
}
