/*
 * Adds a key badge to the payment cards of every order editor on the page and a reference section
 * for F9 to F11 below them. Publishing decorates the editors already there, then follows page
 * changes to catch new or redrawn ones.
 */
import { html, setHtml } from '../../core/dom';
import { followPage } from '../../ui/page-observer';

/** Owners who come from older sales software know its payments by their function keys: the settings name them. */

const keys: Readonly<Record<string, string>> = Object.freeze({
  pesos: 'F2',
  credit: 'F3',
  debit: 'F4',
  mercado_pago: 'F6',
  transfer: 'F7',
  dollars: 'F8',
  f9: 'F9',
  f10: 'F10',
  f11: 'F11',
});

const editors = '.store-payment-order-editor';

const reference = html`<h4>原收银系统的其他付款键</h4>
  <div class="payment-native-shortcut-reference-grid">
    <kbd>F9</kbd><span>自定义收款 · PagoF9</span>
    <kbd>F10</kbd><span>自定义收款 · PagoF10</span>
    <kbd>F11</kbd><span>自定义收款 · PagoF11</span>
  </div>
  <p>这些按键只在原收银系统里使用，这里仅供对照。</p>`;

export function publishLegacyKeys(): void {
  window.VarnoPaymentShortcutLabels = Object.freeze({ keys });
  document.querySelectorAll<HTMLElement>(editors).forEach(decorate);
  followPage((changes) => {
    // An editor can be in both lists; the set decorates it once per change.
    for (const editor of new Set([...changes.added(editors), ...changes.around(editors)])) decorate(editor);
  });
}

/** What an editor has already stays; every change of its order draws it anew. */
function decorate(editor: HTMLElement): void {
  for (const card of editor.querySelectorAll<HTMLElement>('.store-payment-card')) {
    const key = keys[card.dataset.code ?? ''];
    const label = card.querySelector('.store-payment-label');
    // The badges are themselves changes to the page. Checking for one first lets a repeated call
    // add nothing, so decorating doesn't set off more decorating.
    if (key && label && !label.querySelector('.payment-native-shortcut')) label.append(' ', badge(key));
  }
  // A redraw of the editor replaces its whole content, this section included, so its absence is
  // the sign that it must be added again.
  if (editor.querySelector('.payment-native-shortcut-reference')) return;
  const section = document.createElement('section');
  section.className = 'payment-native-shortcut-reference';
  section.ariaLabel = '原收银系统快捷键对照';
  setHtml(section, reference);
  editor.append(section);
}

function badge(key: string): HTMLElement {
  const element = document.createElement('kbd');
  element.className = 'payment-native-shortcut';
  element.dataset.nativeKey = key;
  element.textContent = key;
  element.title = `原收银系统快捷键 ${key}`;
  element.ariaLabel = `原收银系统快捷键 ${key}`;
  return element;
}
