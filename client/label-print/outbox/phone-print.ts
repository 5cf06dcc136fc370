import { editorPaths, type PosProduct } from '../../../contract/editor';
import type { CurrencyTest } from '../../core/current';
import { services } from '../../core/services';
import { LabelNotOut } from '../from-editor/on-phone';
import { printEditorProduct } from '../from-editor/print';
import { editorConnection } from '../phone-connection/connection';
import type { StagedPrintRow } from '../services';
import { page } from '../workbench-state/page';

/** Prints the label of a save on the phone's printer, perhaps days after the product was typed in. */

const betweenLooksMs = 2000;
const texts = {
  changed: '当前账号或数据库已变化',
  productChanged: '电脑上这个条码已经是另一件商品，没有打印，请到打印里核对',
  offline: '还没有连上商品数据库，连上后再打印',
  busy: '正在打印别的价签，请稍等再按',
  noPrinter: '打印机没有连接，请打开打印机后再按',
};

const isVersion = (text: unknown): boolean => typeof text === 'string' && text.length > 0 && text.length <= 200;

/** Without a version the label shows what the database has now: that must still be the same product. */
async function requireSameProduct({ barcode, gid }: StagedPrintRow, isCurrent: CurrencyTest): Promise<void> {
  const path = editorPaths.product + encodeURIComponent(barcode);
  const product = await services.api<PosProduct>(path, { cache: 'no-store', preserveDatabaseSessionOnForbidden: true });
  const isSame = product?.gid === gid && String(product.barcode) === barcode;
  if (!isCurrent() || !isSame) throw new Error(texts.productChanged);
}

/** Its roll is empty, say. The next label would fare no better, and somebody would have to look after each of them. */
let isPrinterStuck = false;

export async function printStagedLabel(row: StagedPrintRow, isCurrent: CurrencyTest): Promise<void> {
  const { id: saveRequestId, barcode, gid: expectedGid, savedProductVersion } = row;
  if (!isCurrent()) throw new Error(texts.changed);
  if (!isVersion(savedProductVersion)) await requireSameProduct(row, isCurrent);
  const options = {
    ...{ pendingHistory: true, expectedGid, saveRequestId },
    ...(savedProductVersion === undefined ? {} : { savedProductVersion }),
  };
  try {
    await printEditorProduct(barcode, 'bluetooth', isCurrent, options);
  } catch (error) {
    isPrinterStuck = error instanceof LabelNotOut;
    throw error;
  }
}

async function requireReadyPrinter(): Promise<void> {
  if (!services.productSaveQueueContext()?.online) throw new Error(texts.offline);
  if (page.busy || page.directPrints > 0) throw new Error(texts.busy);
  if (!(await editorConnection()).connected) throw new Error(texts.noPrinter);
}

/** The user has seen to his printer: what was held back goes on. */
export function resume(): void {
  isPrinterStuck = false;
}

/** Fails with what he has to do first. */
export async function tryPrinterAgain(): Promise<void> {
  await requireReadyPrinter();
  resume();
}

async function canPrint(): Promise<boolean> {
  if (isPrinterStuck || document.hidden) return false;
  return requireReadyPrinter().then(
    () => true,
    () => false,
  );
}

/** Forty products may come through at once, while the phone lies in a pocket or its printer is switched off. */
export async function whenPrinterReady(isWanted: CurrencyTest): Promise<void> {
  while (isWanted() && !(await canPrint())) {
    await new Promise((waited) => setTimeout(waited, betweenLooksMs));
  }
}
