/*
 * Puts together the phone's printer page: saved printers, found devices, the shop's computers and
 * the buttons at the foot. renderPhonePrinters reads the page's state afresh and draws all of
 * them, then calls watchPrinter. The one thing remembered here is isAdding, which keeps the search
 * list open although a printer is already saved. The functions that start or stop a search set it
 * before they call the connection.
 */
import { $ } from '../../core/dom';
import { hasPhonePort } from '../phone-port/calls';
import { keptDefault } from '../printers/printer-card';
import { showView } from '../printers-form/views';
import { labelDatabase } from '../workbench-state/context';
import { isLocked, page } from '../workbench-state/page';
import { renderComputerPrinters } from './computer-list';
import { isUnderWay, searchPrinters, stopSearch, watchPrinter } from './connection';
import { renderDiscoveryList } from './found-list';
import { hasPrinter } from './model';
import { connectedProfile, savedOnPhone } from './own-printers';
import { renderSavedBluetoothPrinters } from './saved-list';

/** Somebody looks for a printer, until one is set up or its settings are left. */
let isAdding = false;

interface Key {
  isShown: boolean;
  isNext?: boolean;
  isOff?: boolean;
  text?: string;
}

/**
 * The state is set in full on each call, so a button doesn't keep an old emphasis or lock. Only
 * the text stays as it was when none is given.
 */
function showKey(id: string, { isShown, isNext = false, isOff = false, text }: Key): void {
  const key = $<HTMLButtonElement>(`#${id}`);
  if (!key) return;
  key.hidden = !isShown;
  key.disabled = isOff;
  key.classList.toggle('main', isNext);
  if (text) key.textContent = text;
}

/** At the foot of the page, where the thumb is: one of them is what comes next. */
function showKeys(isListShown: boolean, hasSaved: boolean): void {
  const { phoneStatus: state, busy } = page;
  const isBusy = isUnderWay(state);
  // Without a state the question gives undefined, which the comparison turns into false.
  const isAnyNearby = state?.devices.some(({ discovered }) => discovered) === true;
  const isConnected = hasPrinter(state);
  // A connected printer still needs setting up if it has no saved settings or they can't print.
  const isToBeSetUp = isConnected && !connectedProfile()?.can_print;
  showKey('lpBluetoothCancel', { isShown: isBusy, text: state?.phase === 'scanning' ? '停止搜索' : '停止连接' });
  // This button is the next step only without a connected printer, the one for the settings only
  // with one, so the two are never emphasised together.
  showKey('lpAddDevice', {
    isShown: !isBusy,
    isNext: !isConnected && !hasSaved && !isAnyNearby,
    text: isListShown && (isConnected || isAnyNearby) ? '重新搜索' : '搜索蓝牙打印机',
    isOff: busy || !hasPhonePort() || !labelDatabase(),
  });
  showKey('lpDeviceConfigure', {
    isShown: !isBusy && isListShown && isConnected,
    isNext: isToBeSetUp,
    isOff: isLocked(),
  });
}

/** The phone's printers and those of the shop's computers. */
export function renderPhonePrinters(): void {
  const { phoneStatus: state } = page;
  const defaultId = keptDefault();
  const hasSaved = savedOnPhone(defaultId).length > 0;
  // The list opens during a search, while nothing is saved, and when a connected printer has no
  // settings yet. Otherwise the saved printers are enough.
  const isListShown = isAdding || !hasSaved || (hasPrinter(state) && !connectedProfile());
  renderSavedBluetoothPrinters(defaultId);
  renderDiscoveryList(isListShown, isAdding);
  renderComputerPrinters(defaultId);
  showKeys(isListShown, hasSaved);
  watchPrinter();
}

/**
 * Coming back ends the search mode first, so the drawing below can close the list.
 */
export function showPhonePrinters(): void {
  isAdding = false;
  $('#lpAdvancedSettings')?.removeAttribute('open');
  showView('lpPrinterHome');
  renderPhonePrinters();
}

export async function addPhonePrinter(): Promise<void> {
  // Set before the search starts, so that a drawing during it already shows the list.
  isAdding = true;
  await searchPrinters();
}

/** Whoever stops a search hasn't been told that there is no printer. */
export async function stopLooking(): Promise<void> {
  // With the flag still set, an empty list would say that no printer was found, though the search
  // was cut short.
  isAdding = false;
  await stopSearch();
}
