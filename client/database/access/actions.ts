/*
 * Turns clicks on the access cards into actions. One handler looks upwards from the clicked
 * element for a button with a known attribute, whose value is the id handed to the action. Leaving
 * and choosing a database are done here, while changes to the grants of devices go to the grant
 * actions.
 */
import { databasePaths } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import { setWorking } from '../../ui/working-button';
import { reconnectDatabase } from '../checks/reload';
import { leaveDatabase } from '../pairing/leave-database';
import { changeAccess } from '../pairing/request';
import { approveGrant, deleteGrant, revokeGrant, saveGrant, switchGrant } from './grant-actions';

/**
 * A database missing from the list is treated like one the user doesn't own: the question uses the
 * general name and speaks of this device alone.
 */
function leaveQuestion(id: Id): { title: string; message: string; confirmText: string } {
  const resource = state.databaseAccess?.resources.find((entry) => String(entry.id) === id);
  const name = resource?.shop_name || resource?.name || '商品数据库';
  if (!resource?.is_owner) {
    return {
      title: `断开“${name}”？`,
      message: '断开后，这台设备不能再使用此商品数据库。再次使用时，需要店主给您新的授权码。',
      confirmText: '断开',
    };
  }
  return {
    title: `解除“${name}”与您账号的绑定？`,
    message:
      '解除后，您和所有已授权的设备都不能再使用此商品数据库。商品数据仍保存在门店主机上，可在主机上重新连接您的账号。',
    confirmText: '解除绑定',
  };
}

async function askToLeave(button: HTMLButtonElement, id: Id): Promise<void> {
  if (!(await services.showVarnoConfirm({ icon: '断', focusCancel: true, ...leaveQuestion(id) }))) return;
  setWorking(button, true);
  try {
    // The request goes in as a function, so leaveDatabase decides when it is sent. The button
    // keeps its working state until the reconnect has ended as well.
    await leaveDatabase(id, () => changeAccess('DELETE', databasePaths.resources + encodeURIComponent(id)));
    services.notice('已断开商品数据库', false, { tone: 'cancel' });
    await reconnectDatabase('database-unpaired');
  } catch (error) {
    showFailure(error);
  } finally {
    setWorking(button, false);
  }
}

async function chooseDatabase(button: HTMLButtonElement, id: Id): Promise<void> {
  setWorking(button, true);
  try {
    await services.selectDatabaseResource(id);
  } catch (error) {
    showFailure(error);
  } finally {
    setWorking(button, false);
  }
}

/** The first that is found decides. */
const buttons: readonly (readonly [attribute: string, act: (button: HTMLButtonElement, id: Id) => Promise<void>])[] = [
  ['data-open-database-page', () => services.openWayToDatabase()],
  ['data-database-leave', askToLeave],
  ['data-database-choose', chooseDatabase],
  ['data-database-grant-delete', deleteGrant],
  ['data-database-grant-state', switchGrant],
  ['data-database-grant-approve', approveGrant],
  ['data-database-grant-save', saveGrant],
  ['data-database-grant-revoke', revokeGrant],
];

export function handleDatabaseAccessPanelClick({ target }: MouseEvent): void {
  if (!(target instanceof Element)) return;
  for (const [attribute, act] of buttons) {
    // The click may land on an element inside the button, so the search goes outwards from there.
    const button = target.closest<HTMLButtonElement>(`[${attribute}]`);
    if (!button) continue;
    // A disabled button still ends the search, so a click on it can't fall through to a later
    // attribute.
    if (!button.disabled) void act(button, button.getAttribute(attribute) ?? '');
    return;
  }
}
