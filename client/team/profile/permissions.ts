/*
 * Draws a tick for each entry of the permission catalog and sends the ticked codes as one complete
 * list. The names of the ticks share a prefix, which tells them from the profile's fields among
 * the unsaved changes. A manager or an empty catalog gets a block whose save does nothing, so that
 * callers needn't ask which kind they hold.
 */
import type { PersonProfileRecord } from '../../../contract/people';
import { createTeamCheck } from '../fields/field';
import { isCashierDevice, type ProfilePanel, part } from './panel';

const prefix = 'feature_permission_';
export const isPermissionName = (name: string): boolean => name.startsWith(prefix);

export interface PermissionsBlock {
  readonly element: HTMLElement;
  /**
   * Sends the ticks but neither reloads nor reports; that is left to the caller.
   */
  save(): Promise<void>;
}

/** What the owner opens to one person. */
export function createPermissions(panel: ProfilePanel, profile: PersonProfileRecord): PermissionsBlock {
  const catalog = profile.feature_permission_catalog;
  if (profile.role === 'manager') return nothingToSave(part('p', 'team-profile-note', '店长 · 本店全部功能权限'));
  if (catalog.length === 0) {
    const explain = (): void => panel.tell('当前没有可分配的权限，请由店主核对岗位权限。');
    return nothingToSave(panel.button('功能权限', explain));
  }

  const checks = catalog.map(({ permission_code: code, label }) => ({
    code,
    ...createTeamCheck(prefix + code, label, {
      checked: profile.permissions.includes(code),
      disabled: code === 'team' && !profile.can_edit_team_permission,
    }),
  }));
  async function save(): Promise<void> {
    // Taken before the request, so that a tick changed while it runs still counts as unsaved. If
    // the request fails, nothing is marked as sent.
    const arrived = panel.unsaved.send(isPermissionName);
    // Reads every control, not just the changed ones; a disabled tick that is set is sent too.
    const permissions = checks.filter(({ control }) => control.checked).map(({ code }) => code);
    await panel.ask('permissions', { permissions });
    arrived();
  }
  async function saveAlone(): Promise<void> {
    await save();
    await panel.reload();
    panel.tell('功能权限已保存。');
    await panel.afterChange();
  }
  const caption = isCashierDevice(panel.person, profile) ? '这台设备可以做什么' : '可以使用的功能';
  const element = part(
    'fieldset',
    'team-profile-permissions',
    part('legend', '', caption),
    part('div', 'team-permission-options', ...checks.map((check) => check.element)),
    panel.button('保存功能权限', saveAlone),
  );
  return { element, save };
}

const nothingToSave = (element: HTMLElement): PermissionsBlock => ({ element, save: async () => {} });
