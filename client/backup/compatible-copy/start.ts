import { services } from '../../core/services';
import { state } from '../../core/state';
import { freshMatches } from '../fresh-matches/whole-answer';
import { askForCopy } from './polling';
import { presentation } from './presentation';

const betweenChecksMs = 30_000;
let isRunning = false;

/** Whoever comes back to the page finds everything as new as it was when he left. */
function resume(): void {
  if (document.hidden) return;
  askForCopy();
  services.maybeStartAndroidProductBackup();
  const editing = window.VarnoBackupFirstProduct;
  if (editing?.hasSession()) editing.retry();
  services.resumeAndroidFreshQuery();
}

function pause(): void {
  state.productBackupAbort?.abort();
  state.androidFreshAbort?.abort();
  askForCopy();
}

function boot(): void {
  if (isRunning) return;
  isRunning = true;
  document.addEventListener('visibilitychange', () => (document.hidden ? pause() : resume()));
  for (const event of ['online', 'varno:catalog-connected']) window.addEventListener(event, resume);
  resume();
  setInterval(() => {
    if (!document.hidden) services.maybeStartAndroidProductBackup();
  }, betweenChecksMs);
}

/** The copy that the server makes of an older program's database, and what is made up for when the page is seen again. */
export function start(): void {
  window.VarnoCompatibleBackup = { presentation, freshMatches, boot };
  boot();
}
