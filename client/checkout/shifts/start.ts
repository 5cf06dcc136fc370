/*
 * Binds the opening and closing forms to their handlers; the markup has to exist already, because
 * a missing element is skipped silently.
 */
import { $ } from '../../core/dom';
import { submitShiftClose, submitShiftOpen } from './changing';
import { keepClosingResult } from './panel-drawing';

/** Shifts: opened, counted, closed. */
export function startShifts(): void {
  $<HTMLFormElement>('#outageShiftOpenForm')?.addEventListener('submit', (event) => void submitShiftOpen(event));
  $<HTMLFormElement>('#outageShiftCloseForm')?.addEventListener('submit', (event) => void submitShiftClose(event));
  // Leaving the settings forgets the closing result.
  $('#outageSettingsDialog')?.addEventListener('close', () => keepClosingResult(''));
}
