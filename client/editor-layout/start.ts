import { startCursor } from './cursor/start';
import { startLayout } from './layout/start';
import { startPickers } from './pickers/start';

/** The editor as its user has it: how its fields are filled in, where the cursor goes. */
export function startEditorLayout(): void {
  startPickers();
  startCursor();
  startLayout();
}
