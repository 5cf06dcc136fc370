import { $ } from '../../core/dom';
import { submitShiftClose, submitShiftOpen } from './changing';

/** Shifts: opened, counted, closed. */
export function startShifts(): void {
  $<HTMLFormElement>('#outageShiftOpenForm')?.addEventListener('submit', (event) => void submitShiftOpen(event));
  $<HTMLFormElement>('#outageShiftCloseForm')?.addEventListener('submit', (event) => void submitShiftClose(event));
}
