import { provide } from '../core/services';

/** There are no account, staff and device pages yet. */
export function provideTeamPending(): void {
  provide({
    invalidateTeamPanelViews: () => {},
    loadAccount: async () => {},
    loadAccountTerminals: async () => {},
    loadStaffWorkspace: async () => {},
    teamPanelScope: () => '[]',
    teamPeopleApi: async () => null,
  });
}
