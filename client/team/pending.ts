import { provideLater } from '../core/later-areas';
import { provide } from '../core/services';

/** There are no account and staff pages yet. */
export function provideTeamPending(): void {
  provide({
    invalidateTeamPanelViews: () => {},
    loadAccount: async () => {},
    loadAccountTerminals: async () => {},
    teamPeopleApi: async () => null,
    refreshAndroidCashierBackups: async () => {},
  });
  provideLater('team', 'loadStaffWorkspace');
}
