import { $ } from '../../core/dom';
import { renderPrinterForm } from '../printers-form/details';
import { isLocked, page } from '../workbench-state/page';
import { renderPhonePrinters } from './home';

/** After every change of the page; the phone's own `updatePrinterControls`. */
export function updatePhonePrinterControls(): void {
  const disable = (id: string, isOff: boolean) => {
    const part = $<HTMLFieldSetElement | HTMLButtonElement>(`#${id}`);
    if (part) part.disabled = isOff;
  };
  // A printer can be looked for before the shop's part is loaded.
  disable('lpFoundDevices', page.busy);
  for (const id of ['lpSavedBluetooth', 'lpComputers', 'lpPhoneForm', 'lpSaveProfile']) disable(id, isLocked());
  renderPhonePrinters();
  renderPrinterForm();
}
