import type { SalaryIndices } from '../../../contract/payroll';
import { $, setOptionalTextContent } from '../../core/dom';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { showLatestPeriods } from '../salary-sources/latest';
import { readSalaryIndices } from '../salary-sources/reading';
import { whyMissing } from './cards';
import { calculateSalaryResults } from './results';
import { openSalarySchemeChange, salarySchemeChangeRequired } from './scheme-change';
import { renderSelectedSalaryResult, selectedResult } from './selected';

const allSchemes = 4;

export async function calculateSalary(event?: Event): Promise<void> {
  event?.preventDefault();
  if (state.salaryLoading) return;
  if (salarySchemeChangeRequired()) {
    state.salaryPendingCalculation = true;
    openSalarySchemeChange();
    return;
  }
  const button = $<HTMLButtonElement>('#calculateSalary');
  const label = button?.textContent ?? '';
  state.salaryLoading = true;
  setWorking(button, true);
  button?.replaceChildren('正在读取官方数据…');
  showSalaryStatus('');
  // What was saved before says nothing of what comes out now.
  setOptionalTextContent('salarySaveStatus', '');
  try {
    const data = await readSalaryIndices();
    state.salaryData = data;
    const { available } = calculateSalaryResults(data);
    showLatestPeriods(data.sources);
    showSalaryStatus(outcomeText(available.length, data));
    renderSelectedSalaryResult();
    bringOutcomeIntoView();
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    showSalaryStatus(`没有算出来：${message}`, true);
    services.notice(message, true);
  } finally {
    state.salaryLoading = false;
    setWorking(button, false);
    button?.replaceChildren(label);
  }
}

function outcomeText(available: number, { sources }: SalaryIndices): string {
  if (selectedResult())
    return available < allSchemes ? '各方案按各自真实可用期间计算；没有数据的方案不会生成预估值。' : '';
  // Nobody is asked for a period that the last adjustment has told.
  if ($('#salaryBaselineSelector')?.hidden) return `${whyMissing(state.salaryScheme, sources)}也可以换一个方案。`;
  return state.salarySeedPeriod
    ? '所选期间算不出这个方案，请换一个期间或方案。'
    : '请在“上次官方参考期”里选择上次调薪用的期间，选好就出结果。';
}

function showSalaryStatus(text: string, isError = false): void {
  const line = $('#salaryStatus');
  if (!line) return;
  line.textContent = text;
  line.hidden = !text;
  line.classList.toggle('error', isError);
}

/** On the phone it stands below the form: nobody should have to look for what he has asked for. */
export function bringOutcomeIntoView(): void {
  const outcome = $(selectedResult() ? '#salarySchemes' : '#salaryBaselineSelector');
  const { top = 0, bottom = 0 } = outcome?.getBoundingClientRect() ?? {};
  if (top < 0 || Math.min(bottom, top + 200) > innerHeight) outcome?.scrollIntoView({ block: 'start' });
}

/** With the figures that were read before. */
export function recalculateSalary(): void {
  if (!state.salaryData) return;
  calculateSalaryResults(state.salaryData);
  renderSelectedSalaryResult();
  // It asked for the period that has been chosen now.
  if (selectedResult()) showSalaryStatus('');
}
