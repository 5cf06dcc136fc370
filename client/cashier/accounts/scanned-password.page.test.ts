/*
 * Tries receiveScan on a small dialog, looking at its answer, the password field and the number of
 * notices.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { provide } from '../../core/services';
import { element } from '../../ui/page-under-test';
import { receiveScan } from './scanned-password';

const notice = vi.fn();
const scan = (value: string): boolean => receiveScan({ value, type: 'CODE128' });

beforeEach(() => {
  notice.mockReset();
  provide({ notice });
  document.body.innerHTML =
    '<dialog data-password-scans><input name="cashier_number"><input name="password" type="password"></dialog>';
});

test('a password that is printed as a barcode goes into the field with the cursor, and nowhere else', () => {
  const [number, password] = document.querySelectorAll('input');
  // Nobody asks for one: the code is a product's.
  expect(scan('7790001')).toBe(false);
  element<HTMLDialogElement>('dialog').showModal();
  number?.focus();
  expect([scan('clave'), number?.value, notice.mock.calls.length]).toEqual([true, '', 1]);
  password?.focus();
  // The second scan has characters outside the printable range: it is still taken, so it isn't
  // treated as a product, but the field keeps 'clave'.
  expect([scan('clave'), scan('密码'), password?.value]).toEqual([true, true, 'clave']);
});
