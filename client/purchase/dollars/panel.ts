/*
 * Turns what the user does with the rate and currency controls into either a change to the open
 * product or an intent for the next one, depending on isEditorOpen. Without an open editor, typing
 * and choosing go to panelIntent, which syncPanel draws back into the controls and loading reads
 * through presentIntent. A typed rate stays a draft there until applyRate stores it for the
 * device. The shared entry is stamped with the present place, so that later steps notice a change
 * of account or database.
 */
import { isEditorOpen } from '../../core/navigation/product-editor';
import { errorMessage } from '../../core/requests/error';
import { presentPlace } from '../../core/sessions/product-place';
import { currentRate } from './amounts';
import { beginAnew } from './anew';
import { decimal, equal, stored } from './arithmetic';
import { controls, isAndroidHost, isWindowsHost } from './controls';
import { redraw } from './editor-fields';
import { dropReading, entry, isPresentEntry } from './entry';
import { layoutCurrency, panelIntent, panelMode, phoneMode } from './intent';
import { readDeviceRate, shownRate, storeDeviceRate } from './rate';
import { say, showRateStatus } from './status';
import { switchCurrency } from './switching';
import { bindRateField } from './typing';

/** The panel beside the inquiry: the rate of this device, and in which currency the next product opens. */

/** On the desktop the rate is stored when the field is left, if it is still the same user's. */
let unsavedIn: string | null = null;

/**
 * The field has the rate as people read it and storage has a decimal, so they are compared as
 * amounts.
 */
const isDeviceRate = (): boolean => equal(currentRate(), stored(readDeviceRate()));

/** Without an open product the controls show the panel's own state. */
export function syncPanel(): void {
  if (isEditorOpen()) return;
  panelMode.isOn = true;
  beginAnew();
  Object.assign(entry, { activeScope: presentPlace(), activeBarcode: '' });
  const { rateDraft, rate, unified, enabled } = panelIntent;
  if (rateDraft) controls.rate.value = rate;
  // Unchecked only on Android, for a draft meant for one product: rateDraft true and unified
  // false.
  controls.shared.checked = !isAndroidHost() || !rateDraft || unified;
  controls.enabled.checked = enabled === true;
  showRateStatus();
  drawToggle();
}

/** After a product was open, or before the user types here. */
export function takeBackPanel(): void {
  if (isEditorOpen() || panelMode.isOn) return;
  // Compared before syncPanel stamps the new place. In the same place followLayout is avoided,
  // because it would discard the typed rate.
  const isElsewhere = entry.activeScope !== presentPlace();
  if (isElsewhere && layoutCurrency() && phoneMode.choice !== 'off') followLayout();
  else syncPanel();
}

function drawToggle(): void {
  if (!isAndroidHost()) return;
  const { panel, toggle, apply, enabled } = controls;
  const isActive = phoneMode.isOpen && enabled.checked && isDeviceRate();
  toggle.ariaExpanded = String(phoneMode.isOpen);
  toggle.ariaPressed = String(isActive);
  apply.textContent = isActive ? '已启用美元' : '启用美元';
  apply.ariaLabel = isActive ? '已按此汇率用美元录入进价' : '确认此汇率，用美元录入进价';
  panel.hidden = !phoneMode.isOpen;
}

/** The arrangement of the phone's editor says in which currency one buys. */
export function followLayout(): void {
  if (!isAndroidHost()) return;
  phoneMode.choice = null;
  phoneMode.isOpen = layoutCurrency() === 'USD';
  // A USD layout without a stored rate still opens the panel, but leaves dollars off here.
  const enabled = phoneMode.isOpen && readDeviceRate() !== '';
  Object.assign(panelIntent, { enabled, rate: '', rateDraft: false, unified: true });
  syncPanel();
}

/** The rate that this device has already replaces no product's own. */
function rememberTyped(): void {
  const { rate, shared } = controls;
  // Example: with 1200 stored, typing 1200 for the device is no draft, but 1250 is, and so is 1200
  // when it isn't shared.
  const isStored = shared.checked && isDeviceRate();
  Object.assign(panelIntent, { rate: rate.value, unified: shared.checked, rateDraft: !isStored });
}

function rateTyped(): void {
  if (isEditorOpen()) {
    redraw();
    return;
  }
  if (isWindowsHost()) {
    unsavedIn = presentPlace();
    controls.shared.checked = true;
  }
  rememberTyped();
  // On Android a rate other than the stored one withdraws the choice of dollars; applyRate sets it
  // again while the panel is open.
  if (isAndroidHost() && !isDeviceRate()) {
    panelIntent.enabled = null;
    controls.enabled.checked = false;
    drawToggle();
  }
  say(isWindowsHost() ? '输入完成后保存到当前设备。' : '启用后，此汇率就是本机汇率。');
}

/** False when the rate isn't stored, which the user is told. */
function applyRate(): boolean {
  // Has to come before the rate is read, because syncPanel may put another text in the field.
  if (!isEditorOpen() && (!panelMode.isOn || entry.activeScope !== presentPlace())) syncPanel();
  const rate = decimal(currentRate());
  if (isEditorOpen() && !isPresentEntry()) {
    say('账号或商品数据库已切换，请重新打开商品；汇率没有保存。');
    return false;
  }
  if (!rate) {
    say('请填写大于零且整数部分不超过5位的汇率。');
    return false;
  }
  if (!controls.shared.checked) {
    say('此汇率只用于当前商品，不会改变本机汇率。');
    redraw();
    return true;
  }
  // Nothing has been changed before this, so a failure leaves the typed draft as it was.
  try {
    storeDeviceRate(rate);
  } catch (error) {
    say(`当前设备汇率保存失败：${errorMessage(error)}`);
    return false;
  }
  controls.rate.value = shownRate(rate);
  if (panelMode.isOn) Object.assign(panelIntent, { rate: controls.rate.value, unified: true, rateDraft: false });
  // On the phone, storing the rate is also the choice of dollars: 'on' outranks the layout in
  // presentIntent.
  if (phoneMode.isOpen) {
    phoneMode.choice = 'on';
    panelIntent.enabled = true;
    controls.enabled.checked = true;
  }
  drawToggle();
  say(`本机汇率已保存：1 美元 = ${shownRate(rate)} 比索。`);
  redraw();
  return true;
}

function leaveRate(): void {
  if (!isWindowsHost() || isEditorOpen() || unsavedIn === null) return;
  if (unsavedIn !== presentPlace()) {
    unsavedIn = null;
    return;
  }
  // Otherwise applyRate would take the rate for one product only and not store it. If storing
  // fails, unsavedIn remains and the next blur tries again.
  controls.shared.checked = true;
  if (isDeviceRate()) showRateStatus();
  else if (!applyRate()) return;
  unsavedIn = null;
}

function currencyChosen(): void {
  const isOn = controls.enabled.checked;
  if (isEditorOpen()) {
    // The browser has already flipped the box, which captureDraft reads as the product's currency,
    // so it goes back before switchCurrency is asked.
    controls.enabled.checked = !isOn;
    switchCurrency(isOn);
    return;
  }
  // Set before takeBackPanel, since syncPanel draws the box from it and would undo the click.
  panelIntent.enabled = isOn;
  takeBackPanel();
  if (!currentRate()) say(isOn ? '请填写美元汇率，商品才能按美元录入。' : '');
  else say(isOn ? '之后打开的商品按美元录入进价。' : '之后打开的商品按比索录入进价。');
}

function sharingChosen(): void {
  const device = readDeviceRate();
  // Done before rememberTyped, which then finds the stored rate and drops the draft. Without a
  // stored rate the typed one stays.
  if (controls.shared.checked && device) controls.rate.value = shownRate(device);
  if (!isEditorOpen()) rememberTyped();
  showRateStatus();
  redraw();
}

function openOnPhone(isOpen: boolean): void {
  // Opening is also 'off': dollars start only when applyRate has stored the rate.
  Object.assign(phoneMode, { isOpen, choice: 'off' });
  controls.enabled.checked = false;
  if (!isOpen) {
    currencyChosen();
    drawToggle();
    return;
  }
  panelIntent.enabled = null;
  drawToggle();
  say('');
  // The panel has only just been unhidden, so focus waits a frame; by then it may be closed or the
  // rate locked.
  requestAnimationFrame(() => {
    if (!phoneMode.isOpen || controls.rate.disabled) return;
    controls.rate.focus({ preventScroll: true });
    controls.rate.select();
  });
}

function enterPressed(event: KeyboardEvent): void {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  // Leaving the field runs leaveRate, which is how Enter stores the rate on Windows.
  controls.rate.blur();
  if (isAndroidHost()) controls.apply.focus();
}

export function startPanel(): void {
  const { enabled, rate, shared, apply, toggle, exit } = controls;
  // Before the field shows its text for editing: it may still be an earlier product's.
  rate.addEventListener('focus', takeBackPanel);
  bindRateField(rate, rateTyped);
  rate.addEventListener('blur', leaveRate);
  rate.addEventListener('keydown', enterPressed);
  enabled.addEventListener('change', currencyChosen);
  shared.addEventListener('change', sharingChosen);
  apply.addEventListener('click', applyRate);
  toggle.addEventListener('click', () => openOnPhone(!phoneMode.isOpen));
  exit.addEventListener('click', () => openOnPhone(false));
}

/**
 * A change can go unnoticed for this long, so takeBackPanel, applyRate and leaveRate compare the
 * place themselves.
 */
const watchMs = 500;

/** Another account or database has nothing to do with what is shown here. */
export function watchPlace(): void {
  let place = presentPlace();
  setInterval(() => {
    if (place === presentPlace()) return;
    place = presentPlace();
    const isKept = isAndroidHost() && layoutCurrency() !== null && phoneMode.choice !== 'off';
    if (isKept) followLayout();
    else phoneMode.isOpen = false;
    if (isEditorOpen()) {
      // Raises the generation, so that a read still running for the earlier place can't fill the
      // form.
      dropReading();
      say('账号或数据库已切换，请取消编辑后重新打开商品。');
    } else if (!isKept) syncPanel();
  }, watchMs);
}
