import { payrollPaths, type SalaryAdjustment } from '../../../contract/payroll';
import { $, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { selectedResult } from '../salary/selected';
import { renderSalarySchemeSelection } from '../salary/selection';
import { salarySavePayload } from './adjustment';
import { loadSalaryAdjustmentHistory } from './history';

export async function saveSalaryAdjustment(): Promise<void> {
  const button = $<HTMLButtonElement>('#saveSalaryAdjustment');
  const label = button?.textContent ?? '';
  setWorking(button, true);
  button?.replaceChildren('正在保存…');
  setOptionalTextContent('salarySaveStatus', '');
  try {
    state.salaryPreviousRecord = await services.api<SalaryAdjustment>(payrollPaths.adjustments, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(salarySavePayload()),
    });
    setOptionalTextContent('salarySaveStatus', '已保存。下次调薪会从这里接着算。');
    Object.assign(state, { salaryResults: null, salaryData: null, salarySeedPeriod: '', salaryHistoryLoaded: false });
    await loadSalaryAdjustmentHistory(true);
    renderSalarySchemeSelection();
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    setOptionalTextContent('salarySaveStatus', `没有保存：${message}`);
    services.notice(message, true);
  } finally {
    setWorking(button, false);
    button?.replaceChildren(label);
    if (button) button.disabled = !selectedResult();
  }
}
