/*
 * Carries out what an owner does with device grants. Deleting, switching and saving build a
 * GrantOperation and pass a Change to carryOut, which asks where needed, prepares, sends and
 * reloads the access data. Deleting and switching prepare an intent through the matrix, so that a
 * repeat after an unclear outcome sends the same operation. Approving and revoking go through
 * decide, which keeps no such intent. Both paths check that the work is still current before they
 * show how it ended.
 */
import type { DeviceGrantRecord } from '../../../contract/database';
import type { Id } from '../../../contract/values';
import { holdCurrent } from '../../core/current';
import { errorStatus } from '../../core/requests/error';
import { showFailure } from '../../core/requests/show-failure';
import { services } from '../../core/services';
import { state } from '../../core/state';
import type { GrantEditToken } from '../../team/services';
import { setWorking } from '../../ui/working-button';
import { reloadDatabaseAccess } from '../checks/reload';
import { pairingRefused, rightsNotShown } from '../pairing/pairing';
import { changeAccess } from '../pairing/request';
import { GrantOperation, grantPath, grantScope, lockControls } from './grant-operation';

/** What an owner does with the devices of others. Each change counts once, however often the line breaks. */

/** Only these say for sure that nothing was done; after anything else the same operation is sent again. */
const definiteRefusals = [400, 403, 404, 409, 422];
const unconfirmed = '服务器没有确认这次操作，请再按一次核对结果。';

interface Change {
  /** Asks the owner, unless this only repeats an operation whose outcome is unknown. */
  confirm?(operation: GrantOperation): Promise<boolean>;
  /** Settles what is to be sent; the answer sends it and tells how it ended. */
  prepare(operation: GrantOperation): () => Promise<string>;
  tone?: 'cancel';
  /** After a definite refusal the next press begins a new operation. */
  giveUp?(card: HTMLElement): void;
}

async function carryOut(operation: GrantOperation, button: HTMLButtonElement, change: Change): Promise<void> {
  const { matrix, isCurrent } = operation;
  let token: GrantEditToken | null = null;
  // Disabled before the question, so that a second press can't start the same change while the
  // dialog is open.
  button.disabled = true;
  try {
    if (change.confirm && !(await change.confirm(operation))) return;
    // This runs before the edit token is taken: when it throws, for instance because remote rights
    // are refused, nothing has been sent and token is still null in the finally block.
    const sendChange = change.prepare(operation);
    token = matrix.beginGrantEdit(operation.card);
    lockControls(operation.card);
    setWorking(button, true);
    const outcome = await sendChange();
    // The answer may arrive after the operation has stopped being current; then neither notice nor
    // reload follows, and the button stays disabled.
    if (!isCurrent()) return;
    matrix.finishGrantEdit(token, true);
    const unlock = lockControls(operation.card);
    services.notice(outcome, false, { tone: change.tone });
    await reloadDatabaseAccess('grant-updated');
    unlock();
    // The button that had the focus is gone with the old card.
    if (document.activeElement === document.body) operation.card.querySelector('summary')?.focus();
  } catch (error) {
    if (!isCurrent()) return;
    showFailure(error);
    // A 409 drops the intent and reloads, so the next press starts afresh. A 500 returns here with
    // the intent kept, and the next press can repeat it without a new question.
    if (!definiteRefusals.includes(errorStatus(error))) return;
    change.giveUp?.(operation.card);
    await reloadDatabaseAccess('grant-updated');
  } finally {
    setWorking(button, false);
    matrix.finishGrantEdit(token);
    button.disabled = !isCurrent();
  }
}

type May = ConstructorParameters<typeof GrantOperation>[3];

/**
 * Answers null when the button is in no editable card or the matrix isn't on window; the callers
 * then do nothing.
 */
function operationOf(button: HTMLButtonElement, id: Id, may: May): GrantOperation | null {
  const card = button.closest<HTMLElement>('[data-device-grant-edit]');
  const matrix = window.VarnoDevicePermissionMatrix;
  return card && matrix ? new GrantOperation(matrix, card, id, may) : null;
}

async function confirmDeletion(operation: GrantOperation): Promise<boolean> {
  // An intent is prepared after the question has been answered, so finding one means that this
  // press repeats an earlier one.
  if (operation.matrix.getGrantDeleteIntent(operation.card)) return true;
  const { display_name, device_name, grant_version } = operation.grant();
  const isConfirmed = await services.showVarnoConfirm({
    icon: '!',
    title: '删除此设备的授权？',
    message: `“${display_name || '用户'}”的${device_name || '设备'}将不能再使用此商品数据库。再次使用时，需要新的授权码。`,
    confirmText: '确认删除',
    cancelText: '取消',
    focusCancel: true,
  });
  // The grant may change while the dialog is open. If it was opened at version 7 and confirmed at
  // version 8, the deletion is refused, since the owner agreed to an older state.
  if (isConfirmed && operation.grant().grant_version !== grant_version) {
    throw new Error('此授权刚刚有变化，没有删除。请核对后再操作。');
  }
  return isConfirmed;
}

interface DeleteReply {
  deleted: boolean;
  operation_id: string;
  grant_id: Id;
  resource_id: Id;
}

export async function deleteGrant(button: HTMLButtonElement, id: Id): Promise<void> {
  const operation = operationOf(
    button,
    id,
    (grant, access) => access.can_delete_grants === true && grant.can_delete === true,
  );
  if (!operation) return;
  const { matrix } = operation;
  await carryOut(operation, button, {
    confirm: confirmDeletion,
    prepare: () => {
      const { resource_id, grant_version } = operation.grant();
      const intent = matrix.prepareGrantDelete(operation.card, resource_id, Number(grant_version));
      return async () => {
        const reply = await changeAccess<Partial<DeleteReply> | null>('POST', `${grantPath(id)}/delete`, intent);
        // An answer without an error isn't enough: it must name this operation, grant and
        // resource. Ids are turned into text first, so a grant id of 12 matches "12"; a null reply
        // fails the first test.
        const isConfirmed =
          reply?.deleted === true &&
          reply.operation_id === intent.operation_id &&
          String(reply.grant_id) === id &&
          String(reply.resource_id) === intent.resource_id;
        if (!isConfirmed) throw new Error(unconfirmed);
        return '已删除此设备的授权';
      };
    },
    tone: 'cancel',
    giveUp: (card) => matrix.clearGrantDeleteIntent(card),
  });
}

const stateNotices: Partial<Record<string, string>> = {
  active: '已启用此设备',
  suspended: '已停用此设备',
};

export async function switchGrant(button: HTMLButtonElement, id: Id): Promise<void> {
  const operation = operationOf(
    button,
    id,
    (grant, access) => access.grant_state_supported === true && grant.can_change_state === true,
  );
  if (!operation) return;
  const { matrix } = operation;
  const enabling = button.dataset.databaseGrantEnabled === 'true';
  await carryOut(operation, button, {
    confirm: async () => {
      operation.grant();
      // Enabling asks nothing, and neither does a repeated suspension whose intent is still held.
      if (enabling || matrix.getGrantStateIntent(operation.card)) return true;
      return services.showVarnoConfirm({
        icon: '权',
        title: '停用此设备？',
        message: '停用后，此设备不能再使用商品数据库。权限会保留，随时可以重新启用。',
        confirmText: '停用',
        cancelText: '取消',
      });
    },
    prepare: () => {
      const { resource_id, grant_version } = operation.grant();
      const intent = matrix.prepareGrantState(operation.card, enabling, Number(grant_version));
      return async () => {
        const reply = await changeAccess<{ operation_id?: string; grant?: Partial<DeviceGrantRecord> } | null>(
          'PUT',
          `${grantPath(id)}/state`,
          intent,
        );
        const isConfirmed =
          reply?.operation_id === intent.operation_id &&
          String(reply.grant?.id) === id &&
          String(reply.grant?.resource_id) === String(resource_id);
        if (!isConfirmed) throw new Error(unconfirmed);
        // The notice follows the status that the server reports, not the one asked for; a status
        // other than active or suspended gets the general text.
        return stateNotices[reply.grant?.status ?? ''] ?? '设备授权已更新';
      };
    },
    giveUp: (card) => matrix.clearGrantStateIntent(card),
  });
}

function refuseUnlessAllowed(): void {
  if (state.databaseAccess?.authorization_allowed !== true) throw new Error(pairingRefused);
}

/** Gives a device that has access the rights that are ticked on its card. */
export async function saveGrant(button: HTMLButtonElement, id: Id): Promise<void> {
  const operation = operationOf(
    button,
    id,
    (grant, access) => access.grants_per_resource === true && grant.can_edit === true,
  );
  if (!operation) return;
  await carryOut(operation, button, {
    // No intent is prepared here. The rights are collected from the card before carryOut locks it,
    // and the request sends them as they stood then.
    prepare: () => {
      refuseUnlessAllowed();
      const grant = operation.grant();
      const rights = operation.matrix.collect(operation.card);
      const staff_role = operation.matrix.changedRole(operation.card);
      const wantsRemote = rights.remote_read || rights.remote_write || rights.remote_reports;
      // Refused on an explicit false; a grant that doesn't carry the field passes.
      if (wantsRemote && grant.developer_remote_allowed === false) {
        throw new Error('此账号还没有开通远程服务，请先取消勾选外网远程。');
      }
      return async () => {
        // The rights are spread last and would win over a flag of the same name. The role is left
        // out altogether when changedRole gives nothing.
        await changeAccess('PUT', grantPath(id), {
          ...{ approve: true, edit_permissions_only: true, ...rights },
          ...(staff_role && { staff_role }),
        });
        return '设备权限已保存';
      };
    },
  });
}

/** For requests and for the older way to withdraw access, which keep no record of what was begun. */
async function decide(button: HTMLButtonElement, change: () => Promise<unknown>, outcome: string, tone?: 'cancel') {
  const item = button.closest('.database-access-item');
  // Editable grant cards are tied to the scope in which the button was pressed; for other items
  // the result is shown whatever has changed meanwhile.
  const isCurrent = item?.matches('[data-device-grant-edit]') ? holdCurrent(grantScope) : () => true;
  const unlock = lockControls(item ?? document.createDocumentFragment());
  setWorking(button, true);
  try {
    await change();
    if (!isCurrent()) return;
    services.notice(outcome, false, { tone });
    await reloadDatabaseAccess('grant-updated');
  } catch (error) {
    if (isCurrent()) showFailure(error);
  } finally {
    setWorking(button, false);
    unlock();
  }
}

export async function approveGrant(button: HTMLButtonElement, id: Id): Promise<void> {
  const ticks = button.closest('.database-access-item')?.querySelector('[data-database-grant-request]');
  // Runs inside the try block of decide, so a refusal thrown here is shown like a failed request,
  // with nothing sent.
  const approve = async () => {
    refuseUnlessAllowed();
    const matrix = window.VarnoDevicePermissionMatrix;
    const rights = ticks && matrix?.collect(ticks);
    const staff_role = ticks && matrix?.changedRole(ticks);
    // Where the item has an area for ticks, its rights must be readable, or the approval would go
    // out without them. An item without that area is approved with no rights in the request.
    if (ticks && !rights) throw new Error(rightsNotShown);
    if (rights && !Object.values(rights).includes(true)) throw new Error('请至少勾选一项权限，再批准。');
    await changeAccess('PUT', grantPath(id), {
      ...{ approve: true, duration_hours: null, ...rights },
      ...(staff_role && { staff_role }),
    });
  };
  await decide(button, approve, '已批准此设备使用商品数据库');
}

export async function revokeGrant(button: HTMLButtonElement, id: Id): Promise<void> {
  // Requests and granted devices are withdrawn by the same DELETE; this decides the wording alone.
  // It is read before the dialog, so later changes to the item don't alter the notice.
  const isRequest = button.closest('.database-access-item')?.querySelector('[data-database-grant-request]');
  const isConfirmed = await services.showVarnoConfirm({
    icon: '权',
    title: isRequest ? '拒绝这个申请？' : '撤销此设备的授权？',
    message: isRequest
      ? '拒绝后，对方需要新的授权码才能再次申请。'
      : '撤销后，此设备不能再使用商品数据库，需要新的授权码才能重新连接。',
    confirmText: isRequest ? '拒绝' : '撤销授权',
  });
  if (!isConfirmed) return;
  await decide(button, () => changeAccess('DELETE', grantPath(id)), isRequest ? '已拒绝申请' : '已撤销授权', 'cancel');
}
