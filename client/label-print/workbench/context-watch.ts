import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { services } from '../../core/services';
import { untilShopFound } from '../../core/sessions/finding-shop';
import { applySelectedProfile, renderProfiles } from '../workbench-printer/profile-choice';
import { currentContextKey } from '../workbench-state/context';
import { forgetEverything, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { isLabelPageShown } from '../workbench-state/sub-pages';
import { leaveLabelPage } from './leaving';
import { belongsToSomebody, initialise, showRetry } from './loading';
import { showObstacle } from './obstacle';

const lookEveryMs = 500;

/** Nothing of another account or database may stay on the page, nor go on printing. */
function resetLabelPageState(): void {
  for (const dialog of $('#labels')?.querySelectorAll<HTMLDialogElement>('dialog[open]') ?? []) dialog.close();
  leaveLabelPage();
  forgetEverything();
  renderProfiles();
  applySelectedProfile();
  services.showPrinterHome();
  services.renderPrinterList();
  services.renderLabelProducts();
  services.renderLabelJob();
  showRetry();
  setStatus('');
}

/** Takes over the present account and database, without loading anything yet. */
export function adoptContext(): void {
  const key = currentContextKey();
  if (key === page.contextKey) return;
  resetLabelPageState();
  page.contextKey = key;
}

/** A phone has better things to do than to load a page that nobody looks at. What failed waits for a press. */
const isDue = (): boolean =>
  !page.initialisationFailed && page.scope?.can_print !== false && (!isAndroidApp() || isLabelPageShown());

/** Follows the account and the database. `force` also tries again what failed. */
export async function syncLabelPageContext({ force = false } = {}): Promise<void> {
  adoptContext();
  if (force || isDue()) await initialise();
}

/** For whoever needs it now. A page that has just opened finds out first whose labels these are. */
export async function loadLabelPage(): Promise<void> {
  if (!belongsToSomebody() && !window.VarnoEmployeeLabels) await untilShopFound();
  await syncLabelPageContext({ force: true });
}

/** For the page's life: whoever signs in or chooses another database finds the printers loaded. */
export function followContext(): void {
  const look = () => {
    void syncLabelPageContext();
    showObstacle();
  };
  look();
  setInterval(look, lookEveryMs);
}
