/*
 * Connects picture saving to the page: it offers the single-picture service, publishes the object
 * through which outcomes come back, then adds the export key and its status line and binds them.
 */
import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { render, snapshot } from '../picture/render';
import { bindExport, complete } from './export';
import { completeSinglePicture, savePictureToGallery } from './single-picture';

/** The key that turns the calculator's table into pictures, for the supplier or the phone's gallery. */
export function startSavingPictures(): void {
  provide({ savePictureToGallery });
  window.VarnoCalculatorExport = {
    snapshot,
    render,
    complete(outcome) {
      // Single pictures get the first look, by their id; an outcome nobody there waits for goes to
      // the table export.
      if (!completeSinglePicture(outcome)) complete(outcome);
    },
  };
  const clear = $('#clearBoxCalculator');
  // An export key that already exists ends the call, so a second start adds no second key.
  if (!clear || $('#exportBoxCalculator')) return;
  const button = document.createElement('button');
  button.id = 'exportBoxCalculator';
  button.type = 'button';
  button.className = 'box-calculator-clear-button key';
  button.textContent = '导出';
  clear.after(button);

  const status = document.createElement('p');
  status.className = 'calculator-pictures-status';
  status.setAttribute('role', 'status');
  (clear.closest('.box-calculator-toolbar') ?? clear.parentElement)?.after(status);
  bindExport(button, status);
}
