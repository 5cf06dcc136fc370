/*
 * Looks up the warnings about a barcode and shows them in a dialog. The number is checked while it
 * is typed and again when it is sent. Reports open the dialog, the answer that there are none goes
 * to the status line, and other failures become a notice. `lookups` rises with each valid sending
 * and each change of the field, and an answer is used only if it hasn't risen since.
 */
import { noProductRisk, type ProductRiskReport, productRiskPaths } from '../../../contract/product-risk';
import { holdCurrent } from '../../core/current';
import { $, html, setHtml } from '../../core/dom';
import { errorMessage } from '../../core/requests/error';
import { numberProblem } from './filing-rules';
import { bridge } from './page';
import { reportCard } from './report-card';
import { openRiskDialog } from './risk-dialogs';

const lookupFailed = '查询没有成功，请稍后再试。';
const input = (): HTMLInputElement | null => $<HTMLInputElement>('#productRiskSearchInput');
const number = (): string => input()?.value.trim() ?? '';

let lookups = 0;

/** An empty field is a mistake only when it is sent. */
function checkNumber(isSent: boolean): boolean {
  const problem = isSent || number() ? numberProblem(number()) : '';
  $('#productRiskSearchError')?.replaceChildren(problem);
  const field = input();
  if (field) field.ariaInvalid = problem ? 'true' : null;
  return problem === '';
}

/**
 * An empty text hides the line, which is how an earlier answer is taken away.
 */
function showStatus(text: string): void {
  const status = $('#productRiskLookupStatus');
  status?.replaceChildren(text);
  status?.classList.toggle('found-nothing', text !== '');
  if (status) status.hidden = text === '';
}

function showReports({ barcode, items }: { barcode: string; items: ProductRiskReport[] }): void {
  $('#productRiskDetailBarcode')?.replaceChildren(`号码 ${barcode}`);
  setHtml($('#productRiskDetailList'), html`${items.map((report) => reportCard(report, 'lookup'))}`);
  openRiskDialog('productRiskDetailDialog');
}

async function lookUp(event: Event): Promise<void> {
  event.preventDefault();
  if (!checkNumber(true)) return;
  // Raised before `isLast` is made, so that it stands for this lookup. If this one is number 3 and
  // another is sent, the count is 4 and the answer to 3 is dropped.
  lookups += 1;
  const isLast = holdCurrent(() => lookups);
  // An answer opens no dialog over whatever the user has gone on to.
  const isWanted = (): boolean => isLast() && input()?.checkVisibility() === true;
  showStatus('');
  try {
    // Nothing is awaited since the check, so this is still the number that passed it.
    const path = productRiskPaths.products + encodeURIComponent(number());
    const found = await bridge().api<{ barcode: string; items: ProductRiskReport[] }>(path);
    if (isWanted()) showReports(found);
  } catch (error) {
    // Failures that come too late are dropped like answers: a notice about an earlier number would
    // only confuse.
    if (!isWanted()) return;
    const message = errorMessage(error);
    // That a product has no reports arrives as an error, told from real failures only by its exact
    // words.
    if (message === noProductRisk) showStatus(message);
    else bridge().notice(message || lookupFailed, true);
  }
}

export function followLookup(): void {
  $('#productRiskSearchForm')?.addEventListener('submit', lookUp);
  input()?.addEventListener('input', () => {
    // What is still on its way was asked for another number.
    lookups += 1;
    showStatus('');
    checkNumber(false);
  });
  input()?.addEventListener('blur', () => checkNumber(false));
}
