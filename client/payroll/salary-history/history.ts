import { payrollPaths, type SalaryAdjustment } from '../../../contract/payroll';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { refusals } from '../../core/requests/refusals';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { showUnreadLine } from '../../ui/look/unread';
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
  // Else the page would say that there was none before anybody has answered.
  if (!state.salaryPreviousRecord) showReading();
  try {
    const { items } = await services.api<{ items?: SalaryAdjustment[] }>(payrollPaths.adjustments);
    if (reading !== readings) return;
    // Another network's page: what it doesn't list is no reason to begin anew.
    if (!items) throw new Error(refusals.unreadable);
    state.salaryHistory = items;
    state.salaryHistoryLoaded = true;
    renderSalaryHistory();
    applySalaryPreviousRecord(state.salaryHistory[0] ?? null, { keepsTyped: true });
  } catch (error) {
    if (reading !== readings) return;
    const readAgain = () => loadSalaryAdjustmentHistory(true);
    setHtml($('#salaryHistoryList'), html`<p class="error"></p>`);
    showUnreadLine($('#salaryHistoryList > p'), '历史记录读取失败', error, readAgain);
    if (!state.salaryPreviousRecord)
      showUnreadLine($('#salaryPreviousMethod'), '没有读到上次采用的方案', error, readAgain);
  }
}

function showReading(): void {
  setOptionalTextContent('salaryPreviousMethod', '正在读取上次采用的方案…');
  setHtml($('#salaryHistoryList'), html`<p>正在读取历史记录…</p>`);
}

/** The next adjustment goes on from this one; what the owner has typed and reckoned meanwhile may stay. */
export function applySalaryPreviousRecord(record: SalaryAdjustment | null, { keepsTyped = false } = {}): void {
  const isFirst = keepsTyped && !record && !state.salaryPreviousRecord;
  state.salaryPreviousRecord = record;
  // They were reckoned from another beginning.
  if (!isFirst) state.salaryResults = null;
  setOptionalTextContent(
    'salaryPreviousMethod',
    record ? `上次采用的方案：【${methodLabel(record)}】` : '暂无历史调薪方案记录',
  );
  if (record) {
    fill('salaryStartMonth', record.effective_month);
    if (!keepsTyped || !isTyped('salaryAmount')) fill('salaryAmount', amountInField(record.adjusted_salary));
    renderSalaryPresentismoPreview();
  }
  if (!isFirst) renderSalarySchemeSelection();
}

const fieldOf = (id: string): HTMLInputElement | null => $<HTMLInputElement>(`#${id}`);

/** Since it was filled. */
function isTyped(id: string): boolean {
  const field = fieldOf(id);
  return field !== null && field.value !== field.defaultValue;
}

function fill(id: string, value: string): void {
  const field = fieldOf(id);
  if (field) Object.assign(field, { defaultValue: value, value });
}
