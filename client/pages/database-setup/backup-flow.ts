/*
 * Draws the screen for the shop's backups: a card with the last copy's time and folder, and
 * buttons to copy, restore and download. Copying and restoring post through setupRequest and then
 * read the card anew with show. The download calls fetch itself, because its reply is a file and
 * not JSON. Damage noted in page.status decides which button leads.
 */
import { type BackupStatus, backupFileExtension } from '../../../contract/store-host';
import { displayInquiryUpdateDate } from '../../ui/dates/shown-date';
import { actionButton, paragraph, showFailure, showSetupFeedback } from './actions';
import { forgetDamage } from './damage';
import { page, screenIsCurrent } from './page';
import {
  leaveToSignIn,
  refusalOf,
  setupAddress,
  setupHeaders,
  setupRequest,
  unreachable,
  withFreshToken,
} from './requests';

const addressLifeMs = 60_000;

export function renderBackupFlow(content: HTMLElement): Promise<void> {
  const block = document.createElement('div');
  block.className = 'card backup';
  // Taken before the first request, so that its late failure isn't written onto another screen.
  const isCurrent = screenIsCurrent();

  const show = async (): Promise<void> => {
    const { last_backup_at, folder, error } = await setupRequest<BackupStatus>('backup');
    const time = last_backup_at ? `上次备份：${displayInquiryUpdateDate(last_backup_at)}` : '尚无备份';
    block.replaceChildren(paragraph(time, 'time'), paragraph(folder, 'note'));
    if (error) block.append(paragraph(error, 'error'));
  };
  const backUp = async (): Promise<void> => {
    await setupRequest('backup/run', {});
    await show();
  };
  const restore = async (): Promise<void> => {
    const { message } = await setupRequest<{ message: string }>('backup/restore', {});
    showSetupFeedback(message);
    // Has to follow the reply: a refused restore throws above and leaves the damage noted.
    forgetDamage();
    // Whether its time can be read again or not: the shop is restored.
    await show().catch(() => {});
  };

  // Nothing can be copied of a damaged shop, and it must be clear what helps.
  const isDamaged = page.status?.damage !== undefined;
  const backingUp = actionButton('立即备份', backUp, !isDamaged);
  const restoring = actionButton('恢复', restore, isDamaged);
  const keys = document.createElement('div');
  keys.className = 'keys';
  keys.append(
    isDamaged ? backingUp : restoring,
    actionButton('下载备份文件', () => withFreshToken(downloadBackup)),
  );
  content.append(block, isDamaged ? restoring : backingUp, keys);
  return show().catch((error: unknown) => {
    if (isCurrent()) showFailure(error);
  });
}

async function downloadBackup(): Promise<void> {
  const response = await fetch(setupAddress('backup/download'), { method: 'POST', headers: setupHeaders() }).catch(
    () => {
      throw unreachable();
    },
  );
  if (response.status === 401) throw leaveToSignIn();
  // A refusal without readable JSON becomes null, and refusalOf then uses the fallback text.
  if (!response.ok) throw refusalOf(await response.json().catch(() => null), '备份文件没有下载，请重试。');
  const address = URL.createObjectURL(await response.blob());
  const link = document.createElement('a');
  link.href = address;
  link.download = `柏砚备份${backupFileExtension}`;
  link.click();
  // The click only starts the download, so the address must outlive it; revoking it later lets the
  // browser free the file's memory.
  setTimeout(() => URL.revokeObjectURL(address), addressLifeMs);
}
