/*
 * Draws the saved adjustments as a list of buttons and shows the pressed one in a modal dialog.
 * Each button carries the id of its record, and a click looks that id up again in
 * state.salaryHistory, so list and dialog read the same array. Rendering can be repeated after
 * each reading; the binding hangs on elements that stay in place and needs to be done once.
 */
import type { SalaryAdjustment } from '../../../contract/payroll';
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { changeText, methodLabel, salaryMoney, salaryPeriodLabel } from '../salary-schemes/words';

/** Adjustments as they were saved: today's figures change nothing in them. */

const dialog = (): HTMLDialogElement | null => $<HTMLDialogElement>('#salaryHistoryDialog');

const salaries = ({ previous_salary, adjusted_salary }: SalaryAdjustment): string =>
  `${salaryMoney(previous_salary)} → ${salaryMoney(adjusted_salary)}`;

/** The official months, or the day, that a wage was raised up to. */
function salaryHistoryReference({ calculation_method, index_snapshots }: SalaryAdjustment): string {
  // An adjustment also keeps the figures it started from; just those it ended with tell how far
  // the wage was raised.
  const current = index_snapshots.filter(({ point_role }) => point_role === 'current');
  if (calculation_method === 'mixed')
    return current
      .map(({ source_key, reference_period }) => `${source_key.toUpperCase()} ${salaryPeriodLabel(reference_period)}`)
      .join('，');
  // Monthly rows carry a period and daily ones a date, so the fallback serves the daily scheme.
  // Without a current row the label function receives undefined.
  return salaryPeriodLabel(current[0]?.reference_period || current[0]?.reference_date);
}

export function renderSalaryHistory(): void {
  const rows = state.salaryHistory.map(
    (record) => html`<button type="button" class="salary-record" data-salary-record="${record.id}">
      <b class="month">${salaryPeriodLabel(record.effective_month)}</b><span class="method">${methodLabel(record)}</span>
      <b class="wages">${salaries(record)}</b><span class="change">${changeText(record.calculated_percentage)}</span>
      <small>${salaryHistoryReference(record)}</small>
    </button>`,
  );
  setHtml($('#salaryHistoryList'), rows.length > 0 ? html`${rows}` : html`<p>暂无历史调薪记录</p>`);
}

function openSalaryHistory(record: SalaryAdjustment | undefined): void {
  if (!record) return;
  setOptionalTextContent('salaryHistoryDialogTitle', `${salaryPeriodLabel(record.effective_month)}调薪记录`);
  setHtml(
    $('#salaryHistoryBody'),
    html`<dl>
        <div><dt>工资生效月份</dt><dd>${salaryPeriodLabel(record.effective_month)}</dd></div>
        <div><dt>计算方案</dt><dd>${methodLabel(record)}</dd></div>
        <div><dt>基础工资</dt><dd>${salaries(record)}（${changeText(record.calculated_percentage)}）</dd></div>
      </dl>
      <div class="salary-record-figures" tabindex="0" role="group" aria-label="当时的官方数据"><table>
        <thead><tr><th></th><th>指数</th><th>参考期</th><th class="num">数值</th><th>公布日期</th></tr></thead>
        <tbody>${record.index_snapshots.map(
          (row) => html`<tr>
            <td>${row.point_role === 'previous' ? '上次' : '本次'}</td><td>${row.source_key.toUpperCase()}</td>
            <td>${salaryPeriodLabel(row.reference_period || row.reference_date)}</td>
            <td class="num">${row.index_value}</td><td>${row.publication_date || '未注明'}</td>
          </tr>`,
        )}</tbody>
      </table></div>`,
  );
  dialog()?.showModal();
}

export function closeSalaryHistory(): void {
  dialog()?.close();
}

export function bindSalaryHistory(): void {
  // The listener sits on the list, not on its buttons, because renderSalaryHistory replaces them.
  $('#salaryHistoryList')?.addEventListener('click', ({ target }) => {
    // A click usually lands on a text element within the button, so the search climbs to the
    // element with the id.
    const row = target instanceof Element ? target.closest<HTMLElement>('[data-salary-record]') : null;
    if (row) openSalaryHistory(state.salaryHistory.find(({ id }) => id === row.dataset.salaryRecord));
  });
  for (const id of ['closeSalaryHistory', 'confirmSalaryHistory'])
    $(`#${id}`)?.addEventListener('click', closeSalaryHistory);
  dialog()?.addEventListener('click', ({ target }) => {
    // A click on the backdrop has the dialog itself as its target, while one on the content has an
    // inner element.
    if (target === dialog()) closeSalaryHistory();
  });
}
