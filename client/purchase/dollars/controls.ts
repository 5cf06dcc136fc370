/*
 * Builds the dollar panel when the module is loaded and gathers its inputs and keys in one object,
 * through which other modules reach them. The panel belongs to no page until placePanel puts it
 * beside the search on the phone or beside the retail switch on Windows. In other places it stays
 * detached, yet its controls can still be read and set.
 */
import { $, html, rawHtml, setHtml } from '../../core/dom';
import { isAndroidApp, isWindowsProductClient } from '../../core/host/mode';
import { icon } from '../../ui/look/icons';

/** The rate of the dollar beside the inquiry. While a product is open the same controls hold the product's own rate. */

const tick = (id: string, text: string) => html`<label class="tick">
  <input type="checkbox" id="${id}"><i>${rawHtml(icon('check'))}</i><span>${text}</span>
</label>`;

const panel = document.createElement('section');
panel.id = 'posUsdPurchasePanel';
panel.className = 'usd-purchase-panel';
panel.ariaLabel = '美元进货';
panel.dataset.devicePermission = 'write';
// Has to come before the controls are gathered, since part looks for them in this markup.
setHtml(
  panel,
  html`${tick('posUsdPurchaseEnabled', '美元进价')}
    <label class="usd-purchase-rate">
      <span>1 美元 =</span>
      <input class="box" id="posUsdPurchaseRate" inputmode="decimal" autocomplete="off" data-decimals="2"
        aria-label="美元汇率（比索）" placeholder="汇率">
      <span>比索</span>
    </label>
    ${tick('posUsdPurchaseShared', '后续使用此汇率')}
    <button class="key" type="button" id="posUsdPurchaseApply">保存汇率</button>
    <p class="visually-hidden" id="posUsdPurchaseStatus" role="status"></p>`,
);

/**
 * Looks inside the panel and not in the document, so it works before the panel is placed: 'Rate'
 * finds #posUsdPurchaseRate. A misspelt name throws while the module loads, not at the first use.
 */
function part<T extends HTMLElement>(name: string): T {
  const found = panel.querySelector<T>(`#posUsdPurchase${name}`);
  if (!found) throw new Error(`The panel has no ${name}.`);
  return found;
}

function phoneKey(id: string, text: string): HTMLButtonElement {
  const key = document.createElement('button');
  return Object.assign(key, { type: 'button', id, className: 'key', textContent: text });
}

/**
 * The keys toggle and exit are not in the panel's markup; they stay unattached until the phone's
 * layout takes them in.
 */
export const controls = {
  panel,
  enabled: part<HTMLInputElement>('Enabled'),
  rate: part<HTMLInputElement>('Rate'),
  /** The rate is this device's, and not the open product's alone. */
  shared: part<HTMLInputElement>('Shared'),
  apply: part<HTMLButtonElement>('Apply'),
  status: part('Status'),
  /** On the phone these open and close the panel. */
  toggle: phoneKey('openAndroidUsdPurchase', '美元'),
  exit: phoneKey('exitAndroidUsdPurchase', '退出'),
};

const searchControls = (): HTMLElement | null => $('#priceSearch .price-search-controls');
const retailFirst = (): HTMLElement | null => $('#directRetailEditMode');

/**
 * The app alone isn't enough, the search controls must be in the page too. They are looked up at
 * each call, so the answer can change once markup arrives.
 */
export const isAndroidHost = (): boolean => isAndroidApp() && searchControls() !== null;
export const isWindowsHost = (): boolean => isWindowsProductClient() && retailFirst() !== null;

function setCaption(input: HTMLInputElement, text: string): void {
  // Replaces the words in the label's first span and leaves the checkbox and its tick alone.
  input.closest('label')?.querySelector('span')?.replaceChildren(text);
}

function placeOnPhone(): void {
  panel.classList.add('android-usd-inquiry-panel');
  // Starts closed; showPanel uncovers it while the phone's dollar mode is open.
  panel.hidden = true;
  controls.toggle.setAttribute('aria-controls', panel.id);
  controls.toggle.dataset.devicePermission = 'write';
  // Stands outside the panel, so that it can be reached while the panel is hidden. If the key
  // before it is missing, it isn't placed and no error is raised.
  $('#batchRetailEditMode')?.after(controls.toggle);
  searchControls()?.after(panel);
  controls.apply.title = '确认使用此汇率并启用美元进货';
  // Sits inside the panel and so disappears together with it.
  controls.apply.after(controls.exit);
  setCaption(controls.enabled, '使用');
  controls.rate.enterKeyHint = 'done';
}

/** False in a browser, where nobody buys in dollars. */
export function placePanel(): boolean {
  if (isAndroidHost()) placeOnPhone();
  else if (isWindowsHost()) {
    panel.classList.add('usd-purchase-toolbar');
    // Goes behind the whole label, because inside it a click on the panel's plain text would also
    // work the retail switch.
    retailFirst()?.closest('label')?.after(panel);
  } else return false;
  return true;
}
