/*
 * Opens, closes and fills the backup history on the phone's card. What is open is held in `state`
 * as a scope and not as a flag, so a change of scope closes it at the next rendering. Taps and
 * keys both lead to `toggle`, which changes that scope and renders. The listeners go to the title
 * present at setup, so it has to be in the page by then.
 */
import { $ } from '../../core/dom';
import { state } from '../../core/state';
import type { BackupAttemptRecord } from '../copying/services';
import { androidBackupHistoryScope } from '../phone-copy/resource';

const seriesMs = 900;

/**
 * The 900 ms run from the first tap, not between neighbours: taps at 0, 500 and 950 don't count as
 * three, and the last one begins a new series.
 */
export function createTripleTap(run: () => void): (time: number) => void {
  let first = 0;
  let taps = 0;
  return (time) => {
    const isSameSeries = taps > 0 && time >= first && time - first <= seriesMs;
    if (!isSameSeries) first = time;
    taps = isSameSeries ? taps + 1 : 1;
    if (taps < 3) return;
    // Starts over, so a fourth quick tap doesn't run it again.
    taps = 0;
    run();
  };
}

const title = (): HTMLElement | null => $('#androidProductBackupTitle');

/**
 * Storage that can't be reached or read gives an empty history instead of stopping the card.
 */
function keptRecords(scope: string): BackupAttemptRecord[] {
  try {
    return window.VarnoBackupHistory?.createStore(localStorage).list(scope) ?? [];
  } catch {
    return [];
  }
}

export function renderAndroidBackupHistory(): void {
  const history = window.VarnoBackupHistory;
  const section = $('#androidBackupHistory');
  if (!history || !section) return;
  const scope = androidBackupHistoryScope();
  // One account never sees what another one's copy went through.
  if (state.androidBackupHistoryExpandedScope !== scope) state.androidBackupHistoryExpandedScope = '';
  const visible = scope !== '' && state.androidBackupHistoryExpandedScope === scope;
  title()?.setAttribute('aria-expanded', String(visible));
  // Storage is read just while the history is open, not at each drawing of the card.
  history.render(section, visible ? keptRecords(scope) : [], {
    visible,
    storageFailed: scope !== '' && state.androidBackupHistoryFailedScope === scope,
  });
}

function toggle(): void {
  const scope = androidBackupHistoryScope();
  if (!scope) return;
  state.androidBackupHistoryExpandedScope = state.androidBackupHistoryExpandedScope === scope ? '' : scope;
  renderAndroidBackupHistory();
}

/** For whoever helps a shop over the phone: it opens with three quick taps on the card's title. */
export function setupAndroidBackupHistory(): void {
  const tap = createTripleTap(toggle);
  title()?.addEventListener('click', () => tap(performance.now()));
  title()?.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    // Keeps the space bar from scrolling the page. One key press is enough here, without a series.
    event.preventDefault();
    toggle();
  });
}
