/*
 * Shows the payment methods as cards, those in use first, and changes their list by tick, arrow
 * button, drag or reset. All four ways end in `#commit`, which stores a copy, brings the cards up
 * to date and hands another copy to `onChange`. Ticks, arrows and the reset redraw everything and
 * must then set the focus again; a drag keeps the cards it has moved and just renumbers them. Once
 * the editor is destroyed, detached or no longer current, `#commit` changes nothing.
 */
import { usualPaymentOrder } from '../../../contract/checkout';
import { html, type Markup, rawHtml, setHtml } from '../../core/dom';
import type { ReorderBinding, ReorderCommit } from '../../ui/services';
import type { PaymentMethodSetting, PaymentOrderEditor, PaymentOrderEditorOptions } from '../services';
import { paymentLabel } from './catalogue';
import { paymentIcon } from './icons';
import { gridColumns, paymentOrder, thisPlatform } from './order';

const enabledCard = '.store-payment-card:not(.is-inactive)';
const steps = { earlier: -1, later: 1 } as const;
type Direction = keyof typeof steps;

/** The owner ticks the ways to pay and puts them in order. Whoever asks for it saves what `onChange` brings. */
export function createPaymentOrderEditor<Method extends PaymentMethodSetting>(
  options: PaymentOrderEditorOptions<Method>,
): PaymentOrderEditor {
  const codes = options.methods.map(({ code }) => code);
  // `paymentOrder` adds missing methods, drops unknown ones and answers duplicates with the usual
  // order. A list that comes back different was therefore not complete, and sorting it would save
  // a wrong one.
  if (paymentOrder(codes).join() !== codes.join()) throw new Error('付款方式不完整，不能排序');
  const editor = new OrderEditor(options);
  return Object.freeze({ element: editor.element, destroy: () => editor.destroy() });
}

class OrderEditor<Method extends PaymentMethodSetting> {
  readonly element = document.createElement('div');
  readonly #options: PaymentOrderEditorOptions<Method>;
  readonly #mayMove: boolean;
  readonly #binding: ReorderBinding | null | undefined;
  #methods: readonly Method[];
  #isDestroyed = false;

  constructor(options: PaymentOrderEditorOptions<Method>) {
    const { methods, canEdit, canSort, platform = thisPlatform() } = options;
    this.#options = options;
    this.#mayMove = canEdit && canSort;
    this.#methods = copyOf(methods);
    this.element.className = 'store-payment-order-editor';
    this.element.dataset.platform = platform;
    this.element.style.setProperty('--store-payment-columns', String(gridColumns(platform)));
    // Both listeners sit on the root element, which stays while its content is replaced, so a
    // redraw needs no new ones.
    this.element.addEventListener('change', ({ target }) => this.#tick(target));
    this.element.addEventListener('click', ({ target }) => this.#press(target));
    this.#render();
    if (!this.#mayMove) return;
    // Without `VarnoReorder` on the page there is no dragging, but the arrow buttons still work.
    // Rows are the enabled cards, so a drag reports no others.
    this.#binding = window.VarnoReorder?.bind(this.element, {
      row: enabledCard,
      handle: '.store-payment-handle',
      key: ({ dataset }) => dataset.code ?? '',
      canStart: () => this.#isActive(),
      onCommit: (moved) => this.#takeDragged(moved),
    });
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#binding?.destroy();
  }

  /**
   * Asked again at every change, since the page may have moved on while the editor was open.
   */
  #isActive(): boolean {
    const { canEdit, isCurrent } = this.#options;
    return !this.#isDestroyed && this.element.isConnected && canEdit && isCurrent();
  }

  #render(): void {
    const { canEdit } = this.#options;
    const hasEnabled = this.#methods.some(({ enabled }) => enabled);
    setHtml(
      this.element,
      html`<div class="store-payment-active">
          <ol class="store-payment-list" aria-label="付款方式">
            ${enabledFirst(this.#methods).map((method) => card(method, canEdit, this.#mayMove))}
          </ol>
          ${!hasEnabled && html`<p class="store-payment-none">没有启用任何付款方式，收银时不能收款。</p>`}
        </div>
        ${this.#mayMove && toolbar}`,
    );
    this.#numberCards();
  }

  /**
   * Counts the enabled cards as they stand in the document, so it also fits after a drag. The
   * first card can't go earlier and the last can't go later; a single card has both buttons
   * disabled.
   */
  #numberCards(): void {
    const cards = [...this.element.querySelectorAll(enabledCard)];
    for (const [index, shown] of cards.entries()) {
      const position = shown.querySelector('.store-payment-position');
      if (position) position.textContent = String(index + 1);
      for (const key of shown.querySelectorAll<HTMLButtonElement>('[data-move]')) {
        key.disabled = index === (key.dataset.move === 'earlier' ? 0 : cards.length - 1);
      }
    }
  }

  #commit(methods: readonly Method[], { redraw = true } = {}): void {
    if (!this.#isActive()) return;
    this.#methods = copyOf(methods);
    if (redraw) this.#render();
    else this.#numberCards();
    // A separate copy, so a caller that changes what it receives doesn't alter the editor's own
    // list.
    this.#options.onChange(copyOf(methods));
  }

  #tick(box: EventTarget | null): void {
    if (!(box instanceof HTMLInputElement)) return;
    // Done before the redraw below replaces the cards that the binding works on.
    this.#binding?.cancel();
    const ticked = this.#methods.find(({ code }) => code === box.value);
    if (!ticked || !this.#isActive()) {
      // The browser has already toggled the box when `change` fires; toggling it back keeps it in
      // step with the unchanged list.
      box.checked = !box.checked;
      return;
    }
    const others = this.#methods.filter((method) => method !== ticked);
    // The ticked method is put last and the grouping keeps the order within each group. With
    // pesos, transfer and qr on, unticking pesos gives transfer, qr, the methods that were off,
    // then pesos.
    this.#commit(enabledFirst([...others, { ...ticked, enabled: !ticked.enabled }]));
    this.#focus(ticked.code, 'input');
  }

  /**
   * The drag handle is a button too, but has no `data-move`, so a click on it moves nothing.
   */
  #press(target: EventTarget | null): void {
    const key = target instanceof Element ? target.closest('button') : null;
    if (key?.matches('.store-payment-reset')) this.#reset();
    const code = key?.closest<HTMLElement>('.store-payment-card')?.dataset.code;
    const direction = key?.dataset.move;
    if (code && (direction === 'earlier' || direction === 'later')) this.#move(code, direction);
  }

  #move(code: string, direction: Direction): void {
    const methods = enabledFirst(this.#methods);
    const from = methods.findIndex((method) => method.code === code);
    const [moved, other] = [methods[from], methods[from + steps[direction]]];
    // Beyond either end there is no neighbour, and a neighbour that is off marks the end of the
    // enabled group; in both cases the list stays.
    if (!moved || !other?.enabled) return;
    methods[from] = other;
    methods[from + steps[direction]] = moved;
    this.#commit(methods);
    // A card that has just reached an end has this button disabled, which can't take the focus, so
    // its tick box gets it.
    this.#focus(code, `[data-move="${direction}"]:enabled`, 'input');
  }

  #reset(): void {
    const rank = ({ code }: Method): number => usualPaymentOrder.indexOf(code);
    // Sorts by place alone and leaves the ticks; the cards are grouped again when they are drawn.
    this.#commit([...this.#methods].sort((one, other) => rank(one) - rank(other)));
    this.element.querySelector<HTMLElement>('.store-payment-reset')?.focus();
  }

  #takeDragged({ keys }: ReorderCommit): void {
    const byCode = new Map(this.#methods.filter(({ enabled }) => enabled).map((method) => [`${method.code}`, method]));
    const order = [...new Set(keys)].flatMap((key) => byCode.get(key) ?? []);
    // The drag must name each enabled method exactly once. With three enabled, the keys qr, qr,
    // pesos leave two methods after removing duplicates, and the drop is ignored.
    if (!this.#isActive() || order.length !== byCode.size || keys.length !== byCode.size) return;
    // Appending cards that are already in the list moves them, so those switched off stand last
    // again even if a card was dropped among them.
    this.element.querySelector('ol')?.append(...this.element.querySelectorAll('.store-payment-card.is-inactive'));
    this.#commit([...order, ...this.#methods.filter(({ enabled }) => !enabled)], { redraw: false });
  }

  /** The first of these that the card has. */
  #focus(code: string, ...selectors: string[]): void {
    const shown = this.element.querySelector(`[data-code="${CSS.escape(code)}"]`);
    const found = selectors.map((selector) => shown?.querySelector<HTMLElement>(selector)).find(Boolean);
    found?.focus();
  }
}

const copyOf = <Method extends PaymentMethodSetting>(methods: readonly Method[]): Method[] =>
  methods.map((method) => ({ ...method }));

/**
 * Builds a new array, which lets `#move` swap two entries without touching the stored list.
 */
const enabledFirst = <Method extends PaymentMethodSetting>(methods: readonly Method[]): Method[] =>
  [true, false].flatMap((isOn) => methods.filter(({ enabled }) => enabled === isOn));

const toolbar = html`<div class="store-payment-order-toolbar">
  <button type="button" class="key store-payment-reset">恢复默认顺序</button>
</div>`;

/**
 * A card that is off has no number, arrows or handle, so it can be ticked but not moved.
 */
function card({ code, enabled }: PaymentMethodSetting, canEdit: boolean, mayMove: boolean): Markup {
  const label = paymentLabel(code);
  return html`<li class="store-payment-card ${!enabled && 'is-inactive'}" data-code="${code}">
    <label>
      ${enabled && html`<span class="store-payment-position"></span>`}
      <input type="checkbox" value="${code}" aria-label="${enabled ? '停用' : '启用'} ${label}"
        ${enabled && 'checked'} ${!canEdit && 'disabled'}>
      ${rawHtml(paymentIcon(code).outerHTML)}
      <span class="store-payment-label">${label}</span>
    </label>
    ${enabled && html`<span class="store-payment-moves">${mayMove && moveKeys(label)}</span>`}
  </li>`;
}

const moveKeys = (label: string): Markup => html`
  <button type="button" class="key" data-move="earlier" aria-label="前移 ${label}">←</button>
  <button type="button" class="key" data-move="later" aria-label="后移 ${label}">→</button>
  <button type="button" class="key store-payment-handle" aria-label="拖动排序 ${label}">⠿</button>`;
