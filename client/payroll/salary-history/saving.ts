/*
 * Saves the reckoned adjustment and makes it the beginning of the next one. The saved record is
 * applied from the reply first, and then the history is read again, so a failed reading can't
 * bring back the old wage. The button stays busy throughout and gets its label back however the
 * saving ends.
 */
import { payrollPaths, type SalaryAdjustment } from '../../../contract/payroll';
import { $, setOptionalTextContent } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { isInDoubt, refusals } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { isWageMeant } from '../rules/likely-wage';
import { typedSalary } from '../salary/form';
import { selectedResult } from '../salary/selected';
import { salarySavePayload } from './adjustment';
import { applySalaryPreviousRecord, loadSalaryAdjustmentHistory } from './history';

export async function saveSalaryAdjustment(): Promise<void> {
  const button = $<HTMLButtonElement>('#saveSalaryAdjustment');
  // A bonus that is chosen meanwhile makes the key pressable again.
  if (button?.ariaBusy === 'true' || !(await isWageMeant(typedSalary()))) return;
  const label = button?.textContent ?? '';
  setWorking(button, true);
  button?.replaceChildren('正在保存…');
  setOptionalTextContent('salarySaveStatus', '');
  try {
    const saved = await services.api<SalaryAdjustment>(payrollPaths.adjustments, {
      method: 'POST',
      json: salarySavePayload(),
    });
    // Without an id the reply is no saved record, so nothing in the state is touched.
    if (!saved.id) throw new Error(refusals.unreadable);
    setOptionalTextContent('salarySaveStatus', '已保存。下次调薪会从这里接着算。');
    Object.assign(state, { salaryData: null, salaryHistoryLoaded: false });
    // Should the history not be read now, the next rise must still be one of the new wage.
    applySalaryPreviousRecord(saved);
    // Loading shows its own failures and doesn't throw them on, so an unread history isn't
    // reported below as an adjustment that wasn't saved.
    await loadSalaryAdjustmentHistory(true);
  } catch (error) {
    const message = errorMessage(error);
    setOptionalTextContent('salarySaveStatus', isInDoubt(error) ? message : `没有保存：${message}`);
    services.notice(message, true);
  } finally {
    setWorking(button, false);
    button?.replaceChildren(label);
    if (button) button.disabled = !selectedResult();
  }
}
