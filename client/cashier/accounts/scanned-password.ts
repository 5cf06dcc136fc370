import { services } from '../../core/services';
import type { HardwareScan } from '../../inquiry/services';
import { openDialogs } from '../../ui/dialogs/open-dialogs';
import { presentList } from './list';

/** A password may be printed as a barcode: the terminal's scanner writes it into the field that has the cursor. */

const printable = /^[\x20-\x7e]{1,128}$/;

/** False when no dialog asks for a password: then the code is a product's. */
export function receiveScan({ value }: HardwareScan): boolean {
  const dialog = openDialogs().find((open) => open.matches('[data-password-scans]'));
  if (!dialog) return false;
  if (dialog.id === 'cashierFormDialog' && !presentList()) {
    dialog.close();
    return true;
  }
  const field = document.activeElement;
  const isPasswordField = field instanceof HTMLInputElement && field.name === 'password' && dialog.contains(field);
  if (dialog.querySelector('[type="submit"][aria-busy]')) return true;
  if (!isPasswordField || !printable.test(value)) {
    services.notice('请先点一下密码框，再扫密码条码。', true);
    return true;
  }
  field.value = value;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  return true;
}
