/*
 * Wires the printers panel to its actions. `startPrinters` runs once the markup is there: it
 * offers the list and the details to other parts as services, draws the label sizes, starts the
 * form with the rules for computer printers and attaches the handlers. Presses in both lists go
 * through one handler, which tells the cards apart by their data attributes.
 */
import { labelRolls } from '../../../contract/label-layout';
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { openNewPrinter, openPrinterDetails, openSavedPrinter } from '../printers-form/details';
import { drawSizes } from '../printers-form/label-size';
import { startPrinterForm } from '../printers-form/start';
import { focusPrinter } from '../printers-form/views';
import { setDefaultPrinter } from '../workbench-printer/profile-choice';
import { currentContextKey } from '../workbench-state/context';
import { isLocked, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { computerForm } from './form';
import { renderPrinterList, showPrinterHome } from './home';
import { findPrinters, lookAgain, openAddDevice, savedFor } from './wizard';

const help = '先在店里的电脑上装好并打开打印机，再点“添加打印机”选择它。没有另外选择时，价签用默认打印机打印。';

const onClick = (id: string, act: (event: MouseEvent) => unknown): void => $(`#${id}`)?.addEventListener('click', act);

function openFound(targetId: string, queue: string): void {
  // Looked up at the press, so a queue that got its settings meanwhile opens those rather than a
  // new form.
  const saved = savedFor(targetId, queue);
  if (saved) openSavedPrinter(saved.id);
  else openNewPrinter(targetId, { queue });
}

/** Opens the printer that was pressed, in one of both lists. */
function choosePrinterCard({ target }: Event): void {
  const button = target instanceof Element ? target.closest('button') : null;
  // A list drawn for another context may still be on the screen; its ids mustn't be opened in the
  // present one.
  if (!button || isLocked() || currentContextKey() !== page.contextKey) return;
  // Saved printers carry a profile id, found ones a queue and its computer. The queue name alone
  // wouldn't do, as two computers may use the same.
  const { printerProfile, chooseQueue, targetId } = button.dataset;
  if (printerProfile) openSavedPrinter(printerProfile);
  else if (chooseQueue && targetId) openFound(targetId, chooseQueue);
}

/** The shop's printers: which there are, which one this device prints with, and on what paper. */
export function startPrinters(): void {
  provide({ renderPrinterList, showPrinterHome, openPrinterDetails });
  drawSizes(labelRolls);
  startPrinterForm(computerForm);
  onClick('labelTabPrinters', lookAgain);
  onClick('lpPrinterHelp', () => setStatus(help));
  onClick('lpAddDevice', openAddDevice);
  onClick('lpWizardBack', () => {
    // The list has to be visible first, because nothing in a hidden view can take the focus.
    showPrinterHome();
    focusPrinter();
  });
  onClick('lpDiscoverRefresh', findPrinters);
  onClick('lpPrinterList', choosePrinterCard);
  onClick('lpDeviceList', choosePrinterCard);
  // The listener sits on the list, not on the radios, so it outlives their redrawing.
  $('#lpPrinterList')?.addEventListener('change', ({ target }) => {
    if (target instanceof HTMLInputElement) setDefaultPrinter(target.dataset.defaultPrinter ?? '');
  });
}
