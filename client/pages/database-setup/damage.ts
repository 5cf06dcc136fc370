import type { BackupStatus } from '../../../contract/store-host';
import { paragraph, setupButton } from './actions';
import { page } from './page';

/** Says what has become of the computer's shop, and leads to its copies where there are any. */
export function noteOfDamage({ last_backup_at, error = '' }: BackupStatus, openCopies: () => void): HTMLElement {
  const note = document.createElement('div');
  note.className = 'card damage';
  note.append(paragraph(error, 'error'));
  if (last_backup_at) note.append(setupButton('查看并恢复备份', openCopies, true));
  return note;
}

/** The shop is whole again. */
export function forgetDamage(): void {
  delete page.status?.damage;
  for (const note of document.querySelectorAll('.damage')) note.remove();
}
