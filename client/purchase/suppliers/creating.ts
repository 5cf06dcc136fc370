/*
 * Reads the list once more to learn the next free number and then opens the form with an otherwise
 * empty supplier. The answer is used only if no other reading has begun and the place is the same,
 * and it has to come from the database of the list on screen.
 */
import type { SupplierListReply, SupplierRecord } from '../../../contract/suppliers';
import { holdCurrent } from '../../core/current';
import { reasonOf } from '../../core/requests/refusals';
import { canChangeSuppliers, directory, presentDirectoryPlace } from './directory';
import { openSupplierForm } from './edit-form';
import { readSupplierPage } from './read-list';
import { refreshControls, tellSuppliers } from './view';

/** Another till may have used the number that came with the list. */
export async function createSupplier(): Promise<void> {
  const { list } = directory;
  if (!list || directory.isReading || !canChangeSuppliers()) return;
  const isCurrent = holdCurrent(() => directory.reading, presentDirectoryPlace);
  Object.assign(directory, { isReading: true, isNumbering: true });
  refreshControls();
  tellSuppliers('正在读取最新供应商编号…');
  try {
    const newest = await readSupplierPage('', 0, 1);
    if (!isCurrent()) return;
    // A number from another database would mean nothing in this one.
    if (newest.resource !== list.resource) throw new Error('商品数据库已经切换');
    directory.isReading = false;
    tellSuppliers('');
    openSupplierForm(newSupplier(newest));
  } catch (error) {
    if (isCurrent()) tellSuppliers(`供应商编号读取失败：${reasonOf(error)}。请再点一次“新建供应商”。`, true);
  } finally {
    // The numbering is over in any case. The reading flag is lowered only while this request is
    // current, as it may by then belong to a newer one.
    directory.isNumbering = false;
    if (isCurrent()) {
      directory.isReading = false;
      refreshControls();
    }
  }
}

function newSupplier({ resource, database_kind, next_code }: SupplierListReply): SupplierRecord {
  return {
    resource,
    source: database_kind === 'legacy' ? 'MS_GYSLIST' : 'LUMATRA',
    id: '',
    revision: '',
    code: plainCode(next_code),
    ...{ name: '', address: '', contact: '', phone: '', mobile: '', email: '', website: '', note: '' },
    stopped: false,
  };
}

/** 000120 is 120, however long it is; a code with letters stays. */
export function plainCode(code: unknown): string {
  const text = String(code ?? '').trim();
  // The last digit is always left, so 000 becomes 0 and not an empty text. Working on text and not
  // on a number keeps each digit of a long code; null gives an empty text.
  return /^[0-9]+$/.test(text) ? text.replace(/^0+(?=[0-9])/, '') : text;
}
