/*
 * Makes the editor's row of actions into the phone's bar and writes the texts on its keys.
 * buildPhoneBar takes over the two existing save keys, adds one for bluetooth, a status line and a
 * switch for continuous scanning, and returns the parts as a PhoneBar. labelKeys can then be
 * called at every redraw, since write leaves a key alone that already shows the right text.
 */
import { $, html, setHtml } from '../../core/dom';

/** The keys of the phone's editor. Each says what becomes of the label. */

type Target = 'none' | 'bluetooth' | 'computer';

interface KeyTexts {
  main: string;
  /** What the key does in full, for a normal save and for one that the phone keeps for later. */
  title: string;
  stagedTitle: string;
}

const texts: Record<Target, KeyTexts> = {
  none: { main: '不打印', title: '不打印并保存', stagedTitle: '不打印，保存到手机并等待同步' },
  bluetooth: { main: '蓝牙打印', title: '保存并用蓝牙打印', stagedTitle: '保存到手机，等待同步后蓝牙打印' },
  computer: {
    main: '电脑打印',
    title: '保存并加入电脑的待打印列表',
    stagedTitle: '保存到手机，同步后加入电脑的待打印列表',
  },
};
/**
 * Object.keys is typed as plain strings, hence the cast; it holds as long as `texts` has exactly
 * the targets as its keys.
 */
const targets = Object.keys(texts) as Target[];

export interface PhoneBar {
  area: HTMLElement;
  status: HTMLElement;
  continuous: HTMLButtonElement;
  keys: Record<Target, HTMLButtonElement>;
}

/**
 * Both texts are joined into a mark that stays on the key as data-label. “蓝牙打印” with “保存” gives
 * “蓝牙打印|保存”, and a second call with the same pair returns before touching the page. Otherwise the
 * whole content of the key is replaced.
 */
function write(key: HTMLElement, main: string, second = ''): void {
  const mark = `${main}|${second}`;
  const shown = key.querySelector<HTMLElement>('.mobile-product-action-text');
  if (shown?.dataset.label === mark) return;
  // An empty second text gives an empty string, so no small element is written.
  const small = second && html`<small>${second}</small>`;
  setHtml(key, html`<span class="mobile-product-action-text" data-label="${mark}"><b>${main}</b>${small}</span>`);
}

export function labelKeys(bar: PhoneBar, isStaging: boolean): void {
  for (const target of targets) {
    const key = bar.keys[target];
    const { main, title, stagedTitle } = texts[target];
    write(key, main, '保存');
    key.title = isStaging ? stagedTitle : title;
    // The visible text is the short form, so the full sentence is also given as the key's
    // accessible name.
    key.ariaLabel = key.title;
  }
}

/**
 * Changes the given element in place, so it keeps its id and its listeners. The target stored here
 * is what showQueued compares with the queued creation's target, and printLabel is 'true' for the
 * computer key alone.
 */
function takeOver(key: HTMLButtonElement, target: Target): HTMLButtonElement {
  key.classList.add('mobile-product-action', `mobile-product-${target}`);
  key.dataset.mobilePrintTarget = target;
  key.dataset.printLabel = String(target === 'computer');
  delete key.dataset.continueScan;
  return key;
}

/**
 * Starts hidden; sync in the bar decides later whether it is shown.
 */
function bluetoothKey(): HTMLButtonElement {
  const key = document.createElement('button');
  Object.assign(key, { type: 'button', id: 'saveBluetoothPosProduct', hidden: true });
  key.className = 'key tall stack pos-phone-only';
  return key;
}

const line = html`<div class="mobile-product-line pos-phone-only">
  <p class="mobile-product-status" id="mobileProductStatus" role="status" hidden></p>
  <button class="switch" type="button" id="mobileContinueScan" role="switch" aria-checked="false"><span class="mobile-continue-label">连续扫描</span><i class="mobile-continue-track"><span class="mobile-continue-thumb">关</span></i></button>
</div>`;

/** Null where the editor isn't the one that the phone's keys are made for. */
export function buildPhoneBar(): PhoneBar | null {
  const area = $('#posProductEditForm .pos-editor-actions');
  const cancel = $<HTMLButtonElement>('#cancelPosProductEditor');
  const none = $<HTMLButtonElement>('#savePrintContinueScan');
  const computer = $<HTMLButtonElement>('#saveAndQueuePosProduct');
  // Checked before anything is changed, so an editor that lacks one of these elements stays as it
  // was.
  if (!area || !cancel || !none || !computer) return null;
  cancel.insertAdjacentHTML('beforebegin', line.text);
  const status = area.querySelector<HTMLElement>('#mobileProductStatus');
  const continuous = area.querySelector<HTMLButtonElement>('#mobileContinueScan');
  // The new elements are looked for inside the area, so the cancel key that they are inserted
  // before has to lie within it.
  if (!status || !continuous) return null;
  const bluetooth = bluetoothKey();
  computer.before(bluetooth);
  area.classList.add('mobile-product-actions');
  cancel.classList.add('mobile-product-action', 'mobile-product-cancel');
  // The cancel key isn't among the returned keys, so labelKeys doesn't reach it and its text is
  // written once, here.
  write(cancel, '取消');
  const keys = {
    none: takeOver(none, 'none'),
    bluetooth: takeOver(bluetooth, 'bluetooth'),
    computer: takeOver(computer, 'computer'),
  };
  return { area, status, continuous, keys };
}
