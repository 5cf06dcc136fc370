import { isEditorOpen, setEditorStatus } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { inputText, valueText } from './differences-list';
import { shownView } from './panel';
import type { BackupFirstView } from './services';
import { labelOf, stoppedText, waitingForCheck } from './texts';

/** Before a save the session has its say. What it stops, and what the user can't know yet, he is told here. */

/** What he was asked last and has confirmed. */
let confirmed = '';

export async function confirmBackupFirstProduct(): Promise<boolean> {
  const session = window.VarnoBackupFirstProduct;
  if (!session?.hasSession()) return true;
  if (shownView()?.phase === 'checking') setEditorStatus(waitingForCheck);
  const goesOn = await session.beforeSave();
  session.refresh();
  const view = shownView();
  if (!view || !isEditorOpen()) return false;
  if (goesOn) return view.overtaken.length === 0 || confirmOwnValues(view);
  const reason = stoppedText(view);
  setEditorStatus(reason);
  services.notice(reason, true);
  return false;
}

/** Somebody else changed the very fields that he was typing in: saving his values would undo that without a word. */
async function confirmOwnValues({ overtaken, latest = {} }: BackupFirstView): Promise<boolean> {
  const typed = services.captureBackupFirstInputs();
  const newer = new Map(Object.entries(latest));
  const lines = overtaken.map(
    (field) => `${labelOf(field)}：现在是 ${valueText(newer.get(field))}，您输入了 ${inputText(typed[field])}`,
  );
  const message = lines.join('\n');
  if (message === confirmed) return true;
  const isConfirmed = await services.showVarnoConfirm({
    icon: '核',
    title: '这件商品刚在别处改过',
    message,
    confirmText: '保存我输入的',
    cancelText: '先不保存',
  });
  if (isConfirmed) confirmed = message;
  return isConfirmed && isEditorOpen();
}
