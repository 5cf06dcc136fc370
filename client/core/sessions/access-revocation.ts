import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { connectionErrorText } from '../connection-errors';
import { services } from '../services';
import { state } from '../state';
import { removeStored } from '../storage';
import { forgetIdentity } from './lease-bookkeeping';

const revoked = '此设备的数据库授权已被撤销，请联系店主重新授权。';

/** What the device remembers of the last choice of database. */
const choiceKeys = ['lumatraSelectedDatabaseResource', 'varno-database-connection-mode'];

/** Forgets what belongs to the chosen database; with `clearResource` the choice itself too. */
export function clearResourceScopedAccessState({
  clearResource = false,
  reason = '商品数据库授权已失效，请重新连接。',
}: {
  clearResource?: boolean;
  reason?: string;
} = {}): void {
  services.invalidateTeamPanelViews();
  state.databaseAccessSession = null;
  state.postingSession = null;
  state.authorizedLanDatabase = null;
  services.scopedCapabilityRuntime.clear({ tutorial: false });
  if (clearResource) {
    state.databaseAccess = null;
    state.databaseConnection = { mode: 'unavailable', label: '未连接', reason };
    for (const key of choiceKeys) removeStored(key);
  }
  services.synchronizeDatabaseBackupScope();
}

/** Whatever lies over the page shows the database's data, or changes them. */
function closeOpenWork(): void {
  services.closePosProductEditor();
  services.stopBarcodeScanner();
  for (const dialog of openDialogs()) dialog.close();
}

/** Without this the device could go on working on the database by cutting its network. */
function withdrawLease(): void {
  forgetIdentity();
  window.LumatraOffline?.lockOfflineLease().catch(() => {
    // The lease counts for nothing already; its record is replaced by the next one.
  });
}

/** This device has lost its database, or given it up: nothing that belongs to it stays on the page. */
export function forgetDatabaseInUse(reason?: string): void {
  withdrawLease();
  clearResourceScopedAccessState({ clearResource: true, reason });
  closeOpenWork();
  window.LumatraPlatform?.connectDatabaseEvents('');
}

/** The server withdrew this device's access: what else the account may use is looked up anew. */
async function handleDatabaseAccessRevoked(): Promise<void> {
  forgetDatabaseInUse(revoked);
  try {
    await services.loadDatabaseAccess({ force: true, trigger: 'access-revoked' });
  } catch (error) {
    clearResourceScopedAccessState({ clearResource: true, reason: revoked });
    services.notice(connectionErrorText(error) || revoked, true);
  }
}

export function bindDatabaseAccessRevocationListener(target: EventTarget = document): void {
  target.addEventListener('lumatra-database-access-revoked', () => void handleDatabaseAccessRevoked());
}
