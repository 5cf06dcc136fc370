/*
 * Connects the printer form, its size buttons and its links to their handlers, after taking over
 * the page's own ways of checking and showing the form.
 */
import { $ } from '../../core/dom';
import { changePrinterForm, leavePrinterDetails, takeChosenProfile, useOtherTemplate } from './details';
import { type FormWays, formWays } from './form-ways';
import { chooseSize } from './label-size';
import { saveForm } from './saving';

/** The settings of one printer, wherever it stands. */
export function startPrinterForm(ways: FormWays): void {
  // Copied into the shared object, since other modules hold a reference to it and call its methods
  // there.
  Object.assign(formWays, ways);
  const form = $('#lpPrintSettings');
  form?.addEventListener('change', ({ target }) => target instanceof Element && changePrinterForm(target.id));
  form?.addEventListener('submit', (event) => {
    // Otherwise the browser would submit the form itself and leave the page.
    event.preventDefault();
    void saveForm();
  });
  $('#lpPaperPreset')?.addEventListener('click', ({ target }) => {
    // A click may land on the drawing or the text inside a button, so the search goes upward;
    // between the buttons it finds nothing and is ignored.
    const size = target instanceof Element ? target.closest<HTMLElement>('[data-label-size]')?.dataset.labelSize : '';
    if (size) chooseSize(size);
  });
  $('#lpDetailsBack')?.addEventListener('click', leavePrinterDetails);
  $('#lpOtherTemplate')?.addEventListener('click', useOtherTemplate);
  $('#lpProfile')?.addEventListener('change', takeChosenProfile);
}
