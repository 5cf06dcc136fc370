import { payrollPaths, type SalaryAdjustment } from '../../../contract/payroll';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { amountInField } from '../rules/typed-numbers';
import { renderSalaryPresentismoPreview } from '../salary/form';
import { renderSalarySchemeSelection } from '../salary/selection';
import { methodLabel } from '../salary-schemes/words';
import { renderSalaryHistory } from './list';

/** Only the newest reading counts: one from before a save doesn't know what was saved. */
let readings = 0;

export async function loadSalaryAdjustmentHistory(force = false): Promise<void> {
  if (state.salaryHistoryLoaded && !force) return;
  readings += 1;
  const reading = readings;
  try {
    const reply = await services.api<{ items?: SalaryAdjustment[] }>(payrollPaths.adjustments);
    if (reading !== readings) return;
    state.salaryHistory = reply.items ?? [];
    state.salaryHistoryLoaded = true;
    renderSalaryHistory();
    applySalaryPreviousRecord(state.salaryHistory[0] ?? null);
  } catch (error) {
    if (reading !== readings) return;
    const message = error instanceof Error ? error.message : String(error);
    setHtml($('#salaryHistoryList'), html`<p class="error">历史记录读取失败：${message}</p>`);
  }
}

/** The next adjustment goes on from this one. */
export function applySalaryPreviousRecord(record: SalaryAdjustment | null): void {
  state.salaryPreviousRecord = record;
  // They were reckoned from another beginning.
  state.salaryResults = null;
  setOptionalTextContent(
    'salaryPreviousMethod',
    record ? `📝 上次采用的方案：【${methodLabel(record)}】` : '📝 暂无历史调薪方案记录',
  );
  if (record) {
    fill('salaryStartMonth', record.effective_month);
    fill('salaryAmount', amountInField(record.adjusted_salary));
    renderSalaryPresentismoPreview();
  }
  renderSalarySchemeSelection();
}

function fill(id: string, value: string): void {
  const field = $<HTMLInputElement>(`#${id}`);
  if (field) field.value = value;
}
