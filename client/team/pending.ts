import { provideLater } from '../core/later-areas';
import { provide } from '../core/services';

/** These areas load once the page stands. */
export function provideTeamPending(): void {
  // What was never shown needn't be taken away.
  provide({ invalidateTeamPanelViews: () => {} });
  provideLater('team', 'loadStaffWorkspace', 'teamPeopleApi');
  provideLater('account', 'loadAccount', 'loadAccountTerminals');
  provideLater('roster-copy', 'refreshAndroidCashierBackups');
}
