import { $ } from '../../core/dom';
import { provide } from '../../core/services';
import { loadSalaryAdjustmentHistory } from './history';
import { bindSalaryHistory } from './list';
import { saveSalaryAdjustment } from './saving';

/** What wages were raised to, so that the next time begins there. */
export function startSalaryHistory(): void {
  provide({ loadSalaryAdjustmentHistory });
  $('#saveSalaryAdjustment')?.addEventListener('click', () => void saveSalaryAdjustment());
  bindSalaryHistory();
}
