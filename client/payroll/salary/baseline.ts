/*
 * Lets the owner choose the starting period from the official figures, and hides that choice when
 * the last adjustment already gives it.
 */
import { $, html, setHtml, setOptionalTextContent } from '../../core/dom';
import { state } from '../../core/state';
import { pointsOfRecord, salaryBaselineValues } from '../salary-schemes/schemes';
import { salaryPeriodLabel } from '../salary-schemes/words';

/** Asks where a wage goes on from, unless the last adjustment says it. */
export function renderSalaryBaselineSelector(): void {
  const section = $('#salaryBaselineSelector');
  const { salaryData, salaryScheme, salaryPreviousRecord, salarySeedPeriod } = state;
  // A record of another scheme may give no points for this one; then the question comes up in
  // spite of the record.
  const isKnown = pointsOfRecord(salaryScheme, salaryPreviousRecord) !== null;
  if (section) section.hidden = isKnown || !salaryData;
  if (isKnown) return;
  setOptionalTextContent(
    'salaryBaselineTitle',
    salaryPreviousRecord ? '更换了方案：请选择上次调薪时的官方参考期' : '第一次使用：请选择上次真实采用的官方参考期',
  );
  const values = salaryData ? salaryBaselineValues(salaryScheme, salaryData.sources) : [];
  // The list is built anew each time, so the chosen period has to be marked again or a redraw
  // would lose it.
  setHtml(
    $('#salaryBaselinePeriod'),
    html`<option value="">请选择真实官方期间</option>${values.map(
      (value) =>
        html`<option value="${value}"${value === salarySeedPeriod && html` selected`}>${salaryPeriodLabel(value)}</option>`,
    )}`,
  );
}
