import { databaseAccessChangedEvent } from '../../core/host/change-stream';
import { services } from '../../core/services';
import { isPhoneLayout } from '../../ui/phone-layout';
import { reloadDatabaseAccess } from '../checks/reload';

/** A change made on this page is followed by a reading of its own; only what nobody has read by then is read here. */
const settleMs = 400;

let waiting: ReturnType<typeof setTimeout> | undefined;

function accessChanged(): void {
  clearTimeout(waiting);
  const version = services.databaseDetection.version();
  waiting = setTimeout(() => {
    if (services.databaseDetection.version() === version) void followAccessChange();
  }, settleMs);
}

/** The owner sees other people's devices as they are now; another device gets its new rights, and loses the old ones. */
async function followAccessChange(): Promise<void> {
  const isOwner = services.selectedDatabaseResource()?.is_owner === true;
  await reloadDatabaseAccess('grant-updated', { force: !isOwner });
  if (isOwner) return;
  services.notice('店主更改了这台设备的权限', false, { tone: 'info' });
  await services.followProductRights();
  if (services.matrixProductReadDenied()) services.showMatrixProductRestriction();
  if (!document.querySelector('.tab-panel.active[data-device-permission-hidden]')) return;
  await services.switchTab(isPhoneLayout() ? 'priceSearch' : 'overview').catch(() => {
    // The page that opened says itself what it lacks.
  });
}

export function followAccessChanges(): void {
  document.addEventListener(databaseAccessChangedEvent, accessChanged);
}
