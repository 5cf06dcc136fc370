import { readBridgeRecord } from '../../core/host/bridges';
import { isRecord } from '../../core/json-record';
import { services } from '../../core/services';
import { state } from '../../core/state';

/** A barcode is new only when the whole copy of the shop's products lacks it, whatever zeros either has in front. */

const messages = {
  noScope: '这台设备现在不能新建商品，请联网后再试',
  noCopy: '备份里的商品还没有读完，不能确认条码是不是新的，请稍后再试',
};

/** The longest code on a product's package. */
const longestCode = 14;

const withoutZeros = (code: string): string => code.replace(/^0+/, '');

/** The phone finds a product only by its barcode as it is stored. */
function spellingsOf(barcode: string): Set<string> {
  const short = withoutZeros(barcode);
  const lengths = Array.from({ length: Math.max(0, longestCode - short.length) }, (_, more) => short.length + more + 1);
  return new Set([barcode, short, ...lengths.map((length) => short.padStart(length, '0'))]);
}

function isOnPhone(resourceId: string, barcode: string): boolean {
  const phone = window.VarnoAndroid;
  if (!phone?.readProductBackupByBarcode) throw new Error(messages.noCopy);
  const read = (spelling: string) => readBridgeRecord(phone.readProductBackupByBarcode?.(resourceId, spelling));
  return [...spellingsOf(barcode)].some((spelling) => Boolean(read(spelling).product));
}

function isInDesktopBackup(barcode: string): boolean {
  const { marketAllRows: rows, marketFullReady } = state;
  // The desktop's list is the backup's, or the database's own.
  if (!marketFullReady || !Array.isArray(rows)) throw new Error(messages.noCopy);
  return rows.some((row) => isRecord(row) && withoutZeros(String(row.barcode)) === withoutZeros(barcode));
}

/** Fails when nobody can tell. */
export async function localNewBarcodeExists(barcode: string): Promise<boolean> {
  const scope = services.offlineNewProductScope();
  if (!scope) throw new Error(messages.noScope);
  if (!scope.android) return isInDesktopBackup(barcode);
  services.verifiedAndroidBackupStatus({ id: scope.resourceId });
  return isOnPhone(scope.resourceId, barcode);
}
