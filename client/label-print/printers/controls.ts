/*
 * Brings the printers panel in line with the page's state: locks or frees its fieldset, then
 * redraws the list before the form. A page without the panel is left alone.
 */
import { $ } from '../../core/dom';
import { renderPrinterForm } from '../printers-form/details';
import { isLocked } from '../workbench-state/page';
import { renderPrinterList } from './home';

/** After every change of the page. */
export function updatePrinterControls(): void {
  const printers = $<HTMLFieldSetElement>('#lpPrinters');
  if (!printers) return;
  printers.disabled = isLocked();
  renderPrinterList();
  renderPrinterForm();
}
