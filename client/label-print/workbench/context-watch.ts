import { $ } from '../../core/dom';
import { applySelectedProfile, renderProfiles } from '../workbench-printer/profile-choice';
import { currentContextKey } from '../workbench-state/context';
import { forgetEverything, page } from '../workbench-state/page';
import { setStatus } from '../workbench-state/status';
import { upperRooms } from '../workbench-state/upper-rooms';
import { initialise, showRetry } from './loading';
import { showObstacle } from './obstacle';

const lookEveryMs = 500;

/** Nothing of another account or database may stay on the page, nor go on printing. */
function resetLabelPageState(): void {
  for (const dialog of $('#labels')?.querySelectorAll<HTMLDialogElement>('dialog[open]') ?? []) dialog.close();
  page.leaveCount += 1;
  forgetEverything();
  renderProfiles();
  applySelectedProfile();
  upperRooms.showPrinterHome();
  upperRooms.renderPrinterList();
  upperRooms.renderLabelProducts();
  upperRooms.renderJob();
  showRetry();
  setStatus('');
}

/** Follows the account and the database. `force` also tries again what failed. */
export async function syncLabelPageContext({ force = false } = {}): Promise<void> {
  const key = currentContextKey();
  const isNew = key !== page.contextKey;
  if (isNew) {
    resetLabelPageState();
    page.contextKey = key;
  }
  if (isNew || force) await initialise();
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
