/*
 * Puts the phone's printer page in place and joins its keys to their actions. One listener stands
 * on each key or list and hands the pressed button's data attributes to a handler, which chooses
 * from them whether to connect a printer or open its settings. Other parts of the program reach
 * the page through the functions given to provide.
 */
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { phoneTarget } from '../phone-port/phone';
import { openNewPrinter, openPrinterDetails, openSavedPrinter } from '../printers-form/details';
import { startPrinterForm } from '../printers-form/start';
import { setDefaultPrinter } from '../workbench-printer/profile-choice';
import { currentContextKey } from '../workbench-state/context';
import { isLocked, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { refreshComputers } from './computer-list';
import { connectPrinter, connectSavedPrinter, lookAtPrinter, stopWatchingPrinter } from './connection';
import { followPhoneForm, phoneForm } from './form';
import { addPhonePrinter, renderPhonePrinters, showPhonePrinters, stopLooking } from './home';
import { hasPrinter } from './model';
import { connectedProfile } from './own-printers';

const help = '打开打印机的电源，放在手机旁边，点“搜索蓝牙打印机”，再点“连接”。连接后选好标签纸，就可以打印价签。';

/**
 * A page that belongs to another context than the current one must not open or change settings,
 * nor may a locked one.
 */
const isReady = (): boolean => !isLocked() && currentContextKey() === page.contextKey;

/** What the connected printer prints with, or its first settings. */
function configureConnectedPrinter(): void {
  const { phoneStatus: state } = page;
  const phone = phoneTarget();
  if (!hasPrinter(state) || !phone) {
    setStatus('请先连接打印机。', true);
    return;
  }
  // A connected printer without a profile gets a new form that already has its address.
  const saved = connectedProfile();
  if (saved) openSavedPrinter(saved.id);
  else openNewPrinter(phone.id, { address: state.bluetooth_address });
}

function pressFound({ connectDevice }: DOMStringMap): void {
  if (page.busy || !connectDevice) return;
  // The first press on a found printer connects it, a press on the connected one opens its
  // settings. Connecting only needs the page not to be busy; settings need isReady as well.
  if (connectDevice !== page.phoneStatus?.connected_id) void connectPrinter(connectDevice);
  else if (isReady()) configureConnectedPrinter();
}

function pressSaved({ connectSaved, printerProfile }: DOMStringMap): void {
  if (!isReady()) return;
  if (connectSaved) void connectSavedPrinter(connectSaved);
  else if (printerProfile) openSavedPrinter(printerProfile);
}

function pressComputer({ computerProfile, computerQueue, targetId }: DOMStringMap): void {
  if (!isReady()) return;
  // A queue with settings opens them; one without needs both its name and its computer to begin
  // new ones.
  if (computerProfile) openSavedPrinter(computerProfile);
  else if (computerQueue && targetId) openNewPrinter(targetId, { queue: computerQueue });
}

function onPress(id: string, act: (data: DOMStringMap) => unknown): void {
  $(`#${id}`)?.addEventListener('click', ({ target }) => {
    // The press may land on an icon or text inside the button, so the nearest button counts. As
    // the listener is on the outer element, cards drawn later work without listeners of their own.
    const key = target instanceof Element ? target.closest('button') : null;
    if (key && !key.disabled) act(key.dataset);
  });
}

/** The phone's printers: finding and connecting them, and what paper lies in them. */
export function startPhonePrinters(): void {
  const place = $('#labelPagePrinters');
  const markup = $<HTMLTemplateElement>('#lpPhonePrinters');
  // Comes before the onPress calls, which look their elements up at once and silently skip those
  // they don't find. The nodes are moved out of the template, so this can fill the page only once.
  if (markup) place?.replaceChildren(markup.content);
  provide({
    renderPrinterList: renderPhonePrinters,
    showPrinterHome: showPhonePrinters,
    openPrinterDetails,
    stopWatchingPrinter,
  });
  startPrinterForm(phoneForm);
  followPhoneForm();
  onPress('labelTabPrinters', lookAtPrinter);
  onPress('lpPrinterHelp', () => setStatus(help));
  onPress('lpAddDevice', addPhonePrinter);
  onPress('lpBluetoothCancel', stopLooking);
  onPress('lpDeviceConfigure', configureConnectedPrinter);
  onPress('lpComputerRefresh', refreshComputers);
  onPress('lpDeviceList', pressFound);
  onPress('lpSavedBluetoothList', pressSaved);
  onPress('lpPrinterList', pressComputer);
  // Change events bubble up from the inputs, so one listener serves the cards that are drawn later
  // too.
  place?.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLInputElement && target.dataset.defaultPrinter)
      setDefaultPrinter(target.dataset.defaultPrinter);
  });
  showPhonePrinters();
}
