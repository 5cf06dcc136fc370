import { $ } from '../../core/dom';
import { withMarkup } from '../../core/later-markup';
import { showFailure } from '../../core/requests/show-failure';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { renderAndroidProductBackup } from './card';
import { createTripleTap, renderAndroidBackupHistory, setupAndroidBackupHistory } from './history';
import { formatBytes, formatDuration, render } from './history-list';
import { createAttempt, createStore } from './records';

/** The card of the settings that shows how the phone's copy of the products is doing. */
export function start(): void {
  window.VarnoBackupHistory = { createAttempt, createStore, createTripleTap, formatBytes, formatDuration, render };
  provide({ renderAndroidProductBackup, renderAndroidBackupHistory });
  withMarkup('settings', () => {
    setupAndroidBackupHistory();
    $('#androidProductBackupNow')?.addEventListener('click', () => {
      services.runAndroidProductBackup({ manual: true }).catch((error: unknown) => {
        // A run that failed shows it here; one that never began, or was for another database, doesn't.
        if (!state.androidProductBackupButtonResult) showFailure(error);
      });
    });
    renderAndroidProductBackup();
  });
}
