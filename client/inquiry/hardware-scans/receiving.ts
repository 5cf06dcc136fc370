import { connectionErrorText } from '../../core/connection-errors';
import { chosenStoreId } from '../../core/navigation/chosen-store';
import { services } from '../../core/services';
import { hasOnlyLearnt, presentPlaceParts } from '../../core/sessions/product-place';
import type { HardwareScan } from '../handheld/services';
import { readsQrCodes } from '../qr-setting';
import { answerFirst, isOfferedBackup } from './making-room';
import { isProductCode } from './opening';
import { applySunmiScanOptions, scannerIsReady, scannerStatus } from './scanner';
import { symbologyOf } from './symbologies';

/** Each code that the terminal hands over opens its product; one at a time, so that none is taken for another. */

const repeatMs = 1200;
const last = { code: '', at: 0 };
let isOpening = false;

/** Whose products a code opens: database, account and store, each empty until the page has learnt it. */
let shop: readonly string[] = [];

/** True when the next code would be looked for in another shop than the last one. */
export function followShop(): boolean {
  const before = shop;
  shop = [...presentPlaceParts(), chosenStoreId()];
  if (hasOnlyLearnt(before, shop)) return false;
  Object.assign(last, { code: '', at: 0 });
  applySunmiScanOptions();
  return true;
}

/** What was wrong with the last code; empty once another was taken. */
let complaint = '';

function refuse(message: string): false {
  complaint = message;
  services.notice(message, true);
  return false;
}

/** Scanners like to read a code twice. */
const isRepeated = (code: string): boolean => code === last.code && performance.now() - last.at < repeatMs;

export async function receiveHardwareScan(scan: HardwareScan): Promise<boolean> {
  if (window.VarnoAdminAuthorizationPassword?.receiveScan(scan)) return true;
  if (!window.VarnoSunmiHandheld?.globalEnabled() || document.hidden) return false;
  if (followShop()) return refuse('账号、门店或商品数据库刚刚切换，请再扫一次。');
  if (!scannerIsReady()) return refuse(scannerStatus() || '扫码器还没有准备好，请稍后再扫。');
  const symbology = symbologyOf(scan.type);
  if (symbology === 'qr' && !readsQrCodes()) return false;
  if (!symbology) return refuse('未识别的扫码类型，请使用商品条形码。');
  if (!isProductCode(scan.value)) return refuse('扫到的不是商品条码，请扫包装上的条码。');
  // The product before waits for the answer.
  if (isOpening && isOfferedBackup()) return refuse(answerFirst);
  if (isOpening || isRepeated(scan.value)) return false;
  if (window.VarnoBatchPriceWorkspace?.takeScan(scan.value) || window.VarnoLabelPrinting?.takeScan(scan.value)) {
    Object.assign(last, { code: scan.value, at: performance.now() });
    return true;
  }
  return open(scan.value);
}

async function open(code: string): Promise<boolean> {
  // It would stand over the next product.
  if (complaint) window.VarnoSaveResultNotices?.dismiss(complaint);
  complaint = '';
  isOpening = true;
  try {
    return (await services.openSunmiHardwareBarcode(code)) !== false;
  } catch (error) {
    return refuse(`没有打开扫到的商品：${connectionErrorText(error)}`);
  } finally {
    isOpening = false;
    Object.assign(last, { code, at: performance.now() });
  }
}
