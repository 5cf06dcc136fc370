import { isEditorOpen, setEditorStatus } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { inputText, valueText } from './differences-list';
import { shownView } from './panel';
import type { BackupFirstView } from './services';
import { labelOf, lostText, replacedText, stoppedText, waitingForCheck } from './texts';

/** Before a save the session has its say. What it stops, and what the user can't know yet, he is told here. */

/** What he was asked last and has confirmed. */
let confirmed = '';
/** The version that took the place of what he had typed, once he was told of it at a save. */
let toldOf = '';

export async function confirmBackupFirstProduct(): Promise<boolean> {
  const session = window.VarnoBackupFirstProduct;
  if (!session?.hasSession()) return true;
  if (shownView()?.phase === 'checking') setEditorStatus(waitingForCheck);
  const goesOn = await session.beforeSave();
  session.refresh();
  const view = shownView();
  if (!view || !isEditorOpen()) return false;
  if (goesOn && view.overtaken.length > 0) return confirmOwnValues(view);
  if (goesOn && !isUntoldLoss(view)) return true;
  const reason = goesOn ? replacedText(view.replaced) : stoppedText(view);
  setEditorStatus(reason);
  services.notice(reason, true);
  return false;
}

/** His finger may have been on its way to the key when his input went: the save would lack it. */
function isUntoldLoss({ replaced, base }: BackupFirstView): boolean {
  const loss = JSON.stringify([base.barcode, base.updated_at, replaced]);
  if (replaced.length === 0 || toldOf === loss) return false;
  toldOf = loss;
  return true;
}

/** Somebody else changed the very fields that he was typing in: saving his values would undo that without a word. */
async function confirmOwnValues({ base, overtaken, replaced, latest = {} }: BackupFirstView): Promise<boolean> {
  const typed = services.captureBackupFirstInputs();
  const newer = new Map(Object.entries(latest));
  const lines = overtaken.map(
    (field) => `${labelOf(field)}：现在是 ${valueText(newer.get(field))}，您输入了 ${inputText(typed[field])}`,
  );
  if (replaced.length > 0) lines.push(lostText(replaced));
  const message = lines.join('\n');
  const question = `${base.barcode}\n${message}`;
  if (question === confirmed) return true;
  const isConfirmed = await services.showVarnoConfirm({
    icon: '核',
    title: '这件商品刚在别处改过',
    message,
    confirmText: '保存我输入的',
    cancelText: '先不保存',
  });
  if (isConfirmed) confirmed = question;
  return isConfirmed && isEditorOpen();
}
