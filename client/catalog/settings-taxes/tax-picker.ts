/*
 * Puts a button and a list with descriptions in the place of a select, which stays in the form,
 * hidden, and remains the only holder of the value. Choosing an option writes to the select and
 * fires its change event, and sync then draws the picker anew from it. Sync also runs after a
 * reset and when the options or the disabled state change. A value set by the program is noticed
 * by none of these, so the caller has to call sync.
 */
import { html, setHtml } from '../../core/dom';

/** IVA rates with what they are for, in place of a plain list to choose from. */

const descriptions: Partial<Record<string, string>> = {
  '21': '一般商品，如饮料、饼干、清洁用品。',
  '10.5': '部分食品，如符合规定的生鲜牛肉、蔬菜、水果（未熟制或加工）。',
  '0': '免税商品。',
  '27': '特定服务，如电力、燃气、电信。',
};
/**
 * Looked up as text: "10.5" is found, while "10.50" would get the general description.
 */
export const taxDescription = (percent: string): string => descriptions[percent] ?? '少数商品的专用税率。';

const reminder = '建议先咨询会计师后再进行修改';

export interface TaxPicker {
  /** After the choice was changed by the program. */
  sync(): void;
  close(): void;
}

/** Stands in for the choice, which keeps the value and its name in the form. */
export function standInForTax(choice: HTMLSelectElement): TaxPicker {
  const listId = `${choice.form?.id ?? choice.name}TaxOptions`;
  const picker = document.createElement('div');
  picker.className = 'android-category-tax-picker';
  setHtml(
    picker,
    html`<button class="box" type="button" aria-haspopup="listbox" aria-controls="${listId}" aria-expanded="false">
        <span class="value"></span><span aria-hidden="true">⌄</span></button>
      <div class="android-category-tax-options" id="${listId}" role="listbox" aria-label="税率（IVA）" hidden></div>
      <p class="note" data-tax-description></p>
      <p class="note">${reminder}</p>`,
  );
  const trigger = picker.querySelector('button');
  const list = picker.querySelector<HTMLElement>('[role="listbox"]');
  const options = (): HTMLButtonElement[] => [...(list?.querySelectorAll('button') ?? [])];

  function open(isOpen: boolean): void {
    if (!list || !trigger) return;
    list.hidden = !isOpen;
    trigger.ariaExpanded = String(isOpen);
  }

  function sync(): void {
    if (!list || !trigger) return;
    // This also covers a disabled fieldset around the select. The observer below watches only the
    // select's own attribute, so such a change needs a call of sync.
    const isOff = choice.matches(':disabled');
    if (isOff) open(false);
    trigger.disabled = isOff;
    trigger.ariaLabel = `税率（IVA）：${choice.value ? `${choice.value}%` : '请选择'}`;
    setHtml(trigger.querySelector('.value'), html`${choice.value ? `${choice.value}%` : '请选择税率'}`);
    setHtml(picker.querySelector('[data-tax-description]'), html`${choice.value && taxDescription(choice.value)}`);
    const option = ({ value }: HTMLOptionElement) =>
      html`<button type="button" role="option" value="${value}" aria-selected="${value === choice.value}" tabindex="-1">
        <b>${value}%</b><small>${taxDescription(value)}</small></button>`;
    setHtml(list, html`${[...choice.options].map(option)}`);
    for (const button of options()) button.disabled = isOff;
  }

  function choose(value: string): void {
    choice.value = value;
    open(false);
    // Setting a value by program fires no event, so sync and the form's listeners would not hear
    // of the choice.
    choice.dispatchEvent(new Event('change', { bubbles: true }));
    trigger?.focus({ preventScroll: true });
  }

  function press(event: KeyboardEvent): void {
    const isOpen = list?.hidden === false;
    if (event.key === 'Escape' && isOpen) {
      open(false);
      trigger?.focus({ preventScroll: true });
    } else if (event.key === 'ArrowDown' || event.key === 'ArrowUp') {
      const all = options();
      // When open, the arrows start from the option in focus; when closed, they open the list at
      // the chosen one with a step of 0. Of four options, down from index 1 goes to 2, and down
      // from 3 stays at 3. If none is found, -1 ends up at the first.
      const from = all.findIndex((option) =>
        isOpen ? option === document.activeElement : option.value === choice.value,
      );
      // Opened before the focus moves, because a hidden option can't take it.
      open(true);
      const step = isOpen ? (event.key === 'ArrowDown' ? 1 : -1) : 0;
      all[Math.min(Math.max(from + step, 0), all.length - 1)]?.focus();
    } else return;
    // Reached only for keys that were used here, so that Escape closes the list and nothing around
    // it. With the list closed, Escape goes on to the page.
    event.preventDefault();
    event.stopPropagation();
  }

  choice.hidden = true;
  choice.tabIndex = -1;
  choice.ariaHidden = 'true';
  choice.after(picker);
  trigger?.addEventListener('click', () => open(list?.hidden === true));
  // Listens on the list and not on the buttons, which sync replaces each time.
  list?.addEventListener('click', ({ target }) => {
    const option = target instanceof Element ? target.closest('button') : null;
    if (option) choose(option.value);
  });
  picker.addEventListener('keydown', press);
  picker.addEventListener('focusout', ({ relatedTarget }) => {
    // Without a new element in focus, as when the window loses it, the list stays open.
    if (relatedTarget instanceof Node && !picker.contains(relatedTarget)) open(false);
  });
  choice.addEventListener('change', sync);
  // The form's fields have their first values only after the event.
  choice.form?.addEventListener('reset', () => setTimeout(sync));
  new MutationObserver(sync).observe(choice, { attributeFilter: ['disabled'], childList: true });
  sync();
  return { sync, close: () => open(false) };
}
