import { isAndroidApp } from '../core/host/mode';
import { startCursor } from './cursor/start';
import { startLayout } from './layout/start';
import { startEditorRows } from './phone-rows/start';
import { startPickers } from './pickers/start';
import { installPosProductStatusPicker } from './product-status/picker';

/** The editor as its user has it: how its fields are filled in, where the cursor goes. */
export function startEditorLayout(): void {
  startPickers();
  installPosProductStatusPicker();
  if (isAndroidApp()) startEditorRows();
  startCursor();
  startLayout();
}
