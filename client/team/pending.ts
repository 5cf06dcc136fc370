import { areaReady, provideLater } from '../core/later-areas';
import { provide, services } from '../core/services';

const loadStaffWorkspace: typeof services.loadStaffWorkspace = async (options) => {
  await areaReady('team');
  return services.loadStaffWorkspace === loadStaffWorkspace ? undefined : services.loadStaffWorkspace(options);
};

/** These areas load once the page stands. */
export function provideTeamPending(): void {
  // What was never shown needn't be taken away.
  provide({ invalidateTeamPanelViews: () => {}, loadStaffWorkspace });
  provideLater('team', 'teamPeopleApi');
  provideLater('account', 'loadAccount', 'loadAccountTerminals');
  provideLater('roster-copy', 'refreshAndroidCashierBackups');
}
