import { $ } from '../../core/dom';
import { isLocked } from '../workbench-state/page';
import { renderPrinterForm } from './details';
import { renderPrinterList } from './home';

/** After every change of the page. */
export function updatePrinterControls(): void {
  const printers = $<HTMLFieldSetElement>('#lpPrinters');
  if (!printers) return;
  printers.disabled = isLocked();
  renderPrinterList();
  renderPrinterForm();
}
