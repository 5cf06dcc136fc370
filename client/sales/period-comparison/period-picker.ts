/*
 * Puts a button and a dialog with a grid of choices in front of a select, which stays in the page
 * and keeps the value. Text and lock flow from the select to the button, whenever it changes, its
 * form is reset or the page alters it. A choice flows the other way: it is written into the select
 * and announced with the events a real choice would fire. Code that listens to the select
 * therefore needs to know nothing of the picker.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { hasPhoneShell } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';
import { followPage } from '../../ui/page-observer';

/** In the phone app a grid of keys takes the place of the select, which still holds the choice. */

const selectId = 'salesComparisonPeriods';
/**
 * Up and down move by this many keys, so it has to match the columns in which the grid is laid
 * out.
 */
const columns = 3;

/**
 * May be called again: once the trigger exists, or outside the phone app, nothing happens.
 */
export function startPeriodPicker(): void {
  const select = $<HTMLSelectElement>(`#${selectId}`);
  if (!select || !hasPhoneShell() || $('#salesComparisonPeriodTrigger')) return;
  select.classList.add('hidden');
  // Hidden and out of the tab order, but still in its form with its value.
  select.tabIndex = -1;
  new PeriodPicker(select).start();
}

class PeriodPicker {
  readonly #select: HTMLSelectElement;
  readonly #trigger = document.createElement('button');
  readonly #dialog = document.createElement('dialog');

  constructor(select: HTMLSelectElement) {
    this.#select = select;
  }

  start(): void {
    this.#build();
    // Comes after building, because it fills the empty span written there.
    this.#synchronise();
    this.#trigger.addEventListener('click', (event) => {
      event.preventDefault();
      this.#open();
    });
    this.#followSelect();
    this.#dialog.addEventListener('click', (event) => this.#press(event));
    this.#dialog.addEventListener('keydown', (event) => this.#moveFocus(event));
    // Runs however the dialog was closed, by Escape, a choice or a lock. The focus goes back only
    // to a trigger that can take it and is still in the page.
    this.#dialog.addEventListener('close', () => {
      this.#trigger.ariaExpanded = 'false';
      if (!this.#trigger.disabled && this.#trigger.isConnected) this.#trigger.focus({ preventScroll: true });
    });
  }

  #build(): void {
    const trigger = this.#trigger;
    trigger.id = 'salesComparisonPeriodTrigger';
    trigger.type = 'button';
    trigger.className = 'box sales-period-trigger';
    trigger.ariaLabel = '选择对比区间数量';
    trigger.ariaHasPopup = 'dialog';
    trigger.ariaExpanded = 'false';
    trigger.setAttribute('aria-controls', 'salesComparisonPeriodDialog');
    setHtml(trigger, html`<span></span><i class="sales-period-trigger-arrow">${rawHtml(icon('down', 'small'))}</i>`);
    this.#select.after(trigger);

    const dialog = this.#dialog;
    dialog.id = 'salesComparisonPeriodDialog';
    dialog.className = 'dialog-frame sales-period-dialog';
    dialog.setAttribute('aria-labelledby', 'salesComparisonPeriodTitle');
    setHtml(
      dialog,
      html`<div class="choice-card">
        <header><div><small class="note">周期走势对比</small><h2 id="salesComparisonPeriodTitle">对比几个区间</h2></div><button class="key bare icon-only" type="button" data-period-close aria-label="关闭">${rawHtml(icon('close'))}</button></header>
        <p class="note">包括还没有结束的这一个</p>
        <div class="sales-period-options" role="radiogroup" aria-labelledby="salesComparisonPeriodTitle"></div>
      </div>`,
    );
    document.body.append(dialog);
  }

  #followSelect(): void {
    const synchronise = (): void => this.#synchronise();
    this.#select.addEventListener('change', synchronise);
    // The form puts its fields back only after it has said so.
    this.#select.form?.addEventListener('reset', () => setTimeout(synchronise));
    // Notices what fires no change event: alterations around the select, such as new options, and
    // its lock. A disabled attribute that changes on other elements is ignored.
    followPage(
      (changes) => {
        const isChanged =
          changes.around(`#${selectId}`).size > 0 || changes.withAttribute(['disabled']).has(this.#select);
        if (isChanged) synchronise();
      },
      ['disabled'],
    );
  }

  /**
   * Copies from the select only, never to it, so it can run at any time. The trigger is locked
   * before the dialog closes, which keeps the close handler from focusing it.
   */
  #synchronise(): void {
    const { disabled, selectedOptions } = this.#select;
    const text = this.#trigger.querySelector('span');
    if (text) text.textContent = selectedOptions[0]?.text ?? '选择数量';
    this.#trigger.disabled = disabled;
    if (disabled && this.#dialog.open) this.#dialog.close();
  }

  #keys(): HTMLButtonElement[] {
    return [...this.#dialog.querySelectorAll<HTMLButtonElement>('[data-period-value]')];
  }

  #open(): void {
    if (this.#select.disabled || this.#dialog.open) return;
    this.#synchronise();
    // The keys are made anew at each opening, so they show the options, marks and locks of that
    // moment.
    const options = [...this.#select.options].map(
      ({ value, text, selected, disabled }) =>
        html`<button class="key toggle" type="button" role="radio" aria-checked="${selected}" data-period-value="${value}" ${disabled && 'disabled'}>${text}</button>`,
    );
    setHtml(this.#dialog.querySelector('.sales-period-options'), html`${options}`);
    this.#dialog.showModal();
    this.#trigger.ariaExpanded = 'true';
    // Focus goes to the checked key, or to the first enabled one if the checked key is locked or
    // missing. It has to wait for showModal, as nothing in a closed dialog can be focused.
    const enabled = this.#keys().filter((key) => !key.disabled);
    const first = enabled.find((key) => key.ariaChecked === 'true') ?? enabled[0];
    first?.focus({ preventScroll: true });
  }

  #press({ target, clientX, clientY }: MouseEvent): void {
    if (!(target instanceof Element)) return;
    if (target.closest('[data-period-close]')) this.#dialog.close();
    else if (target === this.#dialog && !this.#covers(clientX, clientY)) this.#dialog.close();
    const key = target.closest<HTMLButtonElement>('[data-period-value]');
    if (key) this.#choose(key.dataset.periodValue ?? '');
  }

  #covers(x: number, y: number): boolean {
    const { left, right, top, bottom } = this.#dialog.getBoundingClientRect();
    return x >= left && x <= right && y >= top && y <= bottom;
  }

  /**
   * The select is asked again, since it may have been locked or given other options while the grid
   * was open.
   */
  #choose(value: string): void {
    const select = this.#select;
    const option = [...select.options].find((each) => each.value === value);
    if (select.disabled || !option || option.disabled) return;
    // Compared before the value is written; afterwards the two would be equal.
    const isNew = select.value !== value;
    select.value = value;
    this.#synchronise();
    this.#dialog.close();
    if (!isNew) return;
    // Setting a value from script fires no events, so both are sent by hand, bubbling to reach
    // listeners further up.
    for (const type of ['input', 'change']) select.dispatchEvent(new Event(type, { bubbles: true }));
  }

  #moveFocus(event: KeyboardEvent): void {
    const keys = this.#keys();
    const focused = keys.find((key) => key === document.activeElement);
    // With the focus elsewhere, as on the close button, the keys keep their usual effect.
    if (!focused) return;
    const index = keys.indexOf(focused);
    const steps: Record<string, number> = {
      ArrowLeft: index - 1,
      ArrowRight: index + 1,
      ArrowUp: index - columns,
      ArrowDown: index + columns,
      Home: 0,
      End: keys.length - 1,
    };
    const next = steps[event.key];
    // 0 is a valid target, so only undefined means a key that is not handled here, such as Tab or
    // Escape.
    if (next === undefined) return;
    event.preventDefault();
    // Adding the length first keeps a negative index from staying negative under %. With 9 keys,
    // down from index 7 gives 10 and lands on 1; left from 0 gives -1 and lands on 8.
    keys[(next + keys.length) % keys.length]?.focus();
  }
}
