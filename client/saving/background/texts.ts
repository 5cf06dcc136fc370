import { isRecord } from '../../core/json-record';
import { errorStatus } from '../../core/requests/error';
import type { EditorMode } from '../../editor/services';
import type { DialogOptions } from '../../ui/services';

const isOnPhone = (error: unknown): boolean => isRecord(error) && error.backupSaved === true;

/** Said when a save failed while the editor was closed. */
export function unsavedText(error: unknown, backupFailed: boolean): string {
  const told = '商品还没确认保存成功。你填的内容还在，请点“恢复未保存商品”查看。';
  if (backupFailed) return `${told}这次没能备份到手机，请先别关闭软件。`;
  return isOnPhone(error) ? `${told}手机里也存了一份草稿。` : told;
}

/** What the failed save on screen was to do; a created product may still lack its details. */
export type FailedSave = EditorMode | 'details';

/** Stands beside the keys of an editor that came back. */
export function restoredText(error: unknown, failed: FailedSave, isUnknown = false): string {
  const message = (error instanceof Error ? error.message : String(error)).replace(/[。！]$/, '');
  if (failed === 'details') {
    return `商品已新建，只差净含量等资料：${message}。改好再保存；不需要时可以直接关闭。`;
  }
  const told = `${isUnknown ? '上次的保存没有收到答复' : '上次没有保存成功'}：${message}`;
  // Saved again it would be refused again: what the database has is newer.
  if (failed === 'edit' && errorStatus(error) === 409) return `${told}。点“放弃修改”可以看最新资料。`;
  return isOnPhone(error) ? `${told}。手机里也有一份草稿，请核对后重试。` : `${told}。本次输入已恢复，请核对后重试。`;
}

/** A scanner's Enter must not answer it. */
export function discardQuestion(mode: EditorMode, whatFollows = ''): DialogOptions {
  const isCreate = mode === 'create';
  return {
    icon: '弃',
    title: isCreate ? '放弃这件新商品？' : '放弃这次修改？',
    message: `您填的内容会丢掉${whatFollows}。`,
    confirmText: isCreate ? '放弃新建' : '放弃修改',
    cancelText: '继续填写',
    focusCancel: true,
  };
}

export interface UnsavedWork {
  /** Products whose save is on its way. */
  running: number;
  /** Products whose input nobody has sent, or whose save failed. */
  unsaved: number;
}

export function leavingQuestion({ running, unsaved }: UnsavedWork): DialogOptions {
  const isOnlySaving = unsaved === 0;
  return {
    icon: '存',
    title: isOnlySaving ? '商品还在保存' : '还有商品没有保存',
    message: isOnlySaving
      ? `${running} 件商品正在保存，现在离开就不知道有没有存上。等几秒钟再离开更稳妥。`
      : `${unsaved} 件商品填好的内容还没有保存，离开后会丢掉。`,
    confirmText: '仍要离开',
    cancelText: '先不离开',
    focusCancel: true,
  };
}
