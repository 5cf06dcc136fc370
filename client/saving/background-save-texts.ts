import { isRecord } from '../core/json-record';
import { errorStatus } from '../core/requests/error';
import type { EditorMode } from '../editor/services';
import type { DialogOptions } from '../ui/services';

const isOnPhone = (error: unknown): boolean => isRecord(error) && error.backupSaved === true;

/** Said when a save failed while the editor was closed. */
export function unsavedText(error: unknown, backupFailed: boolean): string {
  const told = '商品还没确认保存成功。你填的内容还在，请点“恢复未保存商品”查看。';
  if (backupFailed) return `${told}这次没能备份到手机，请先别关闭软件。`;
  return isOnPhone(error) ? `${told}手机里也存了一份草稿。` : told;
}

/** Stands beside the keys of an editor that came back. */
export function restoredText(error: unknown, mode: EditorMode): string {
  const message = (error instanceof Error ? error.message : String(error)).replace(/[。！]$/, '');
  const told = `上次没有保存成功：${message}`;
  // Saved again it would be refused again: what the database has is newer.
  if (mode === 'edit' && errorStatus(error) === 409) return `${told}。点“放弃修改”可以看最新资料。`;
  return isOnPhone(error) ? `${told}。手机里也有一份草稿，请核对后重试。` : `${told}。本次输入已恢复，请核对后重试。`;
}

export function discardQuestion(mode: EditorMode): DialogOptions {
  const isCreate = mode === 'create';
  return {
    icon: '弃',
    title: isCreate ? '放弃这件新商品？' : '放弃这次修改？',
    message: isCreate ? '你填的内容会丢掉。' : '你填的内容会丢掉，然后显示数据库里的最新资料。',
    confirmText: isCreate ? '放弃新建' : '放弃修改',
    cancelText: '继续填写',
  };
}
