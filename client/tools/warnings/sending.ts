import { productRiskPaths } from '../../../contract/product-risk';
import { $ } from '../../core/dom';
import { loadConfiguration, readConfiguration } from './configuration';
import { filingProblem } from './filing-rules';
import { countNote, filingForm, readFiling, showFilingProblem } from './form';
import { bridge, registryToday, riskPage, takeClock, tellFailure } from './page';
import { closeRiskDialog, openRiskDialog } from './risk-dialogs';
import { showRiskView } from './views';

const dialogId = 'productRiskWarningDialog';
const agreement = (): HTMLInputElement | null => $<HTMLInputElement>('#productRiskAgreement');
const sendKey = (): HTMLButtonElement | null => $<HTMLButtonElement>('#confirmProductRisk');

/** Every attempt needs a tick of its own. */
function askForAgreement(): void {
  const [tick, key] = [agreement(), sendKey()];
  if (tick) Object.assign(tick, { checked: false, disabled: false });
  if (key) key.disabled = true;
}

function prepareFiling(event: Event): void {
  event.preventDefault();
  const filing = readFiling();
  const problem = filingProblem(filing, registryToday());
  if (problem) {
    showFilingProblem(problem);
    return;
  }
  riskPage.pending = filing;
  askForAgreement();
  openRiskDialog(dialogId);
}

async function sendFiling(): Promise<void> {
  const filing = riskPage.pending;
  const [tick, key] = [agreement(), sendKey()];
  if (!filing || !tick || !key) return;
  // Ticked anew while it is on its way, it would be sent twice.
  tick.disabled = true;
  key.disabled = true;
  try {
    // Midnight may have passed since. Of the rest nothing is taken over while the form is filled in.
    takeClock(await readConfiguration());
    const problem = filingProblem(filing, registryToday());
    if (problem) {
      closeRiskDialog(dialogId);
      showFilingProblem(problem);
      return;
    }
    await bridge().api(productRiskPaths.reports, { method: 'POST', json: { ...filing, accepted_warning: true } });
    bridge().notice('备案提交成功');
    // Another one may have been prepared meanwhile.
    if (riskPage.pending === filing) finishForm();
  } catch (error) {
    tellFailure(error);
  } finally {
    if (riskPage.pending === filing || riskPage.pending === null) askForAgreement();
  }
}

function finishForm(): void {
  riskPage.pending = null;
  closeRiskDialog(dialogId);
  filingForm()?.reset();
  countNote();
  // The filing has arrived: that the choices weren't read anew takes nothing from it.
  loadConfiguration().catch(() => {});
  showRiskView('mine');
}

export function followSending(): void {
  filingForm()?.addEventListener('submit', prepareFiling);
  agreement()?.addEventListener('change', () => {
    const key = sendKey();
    if (key) key.disabled = agreement()?.checked !== true;
  });
  sendKey()?.addEventListener('click', sendFiling);
}
