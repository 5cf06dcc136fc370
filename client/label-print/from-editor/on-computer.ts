/*
 * Prints one label of a just saved product on a Windows queue by working the label page itself: it
 * fills in the page's form, puts the product in its list, previews and submits. All of that reads
 * and changes the shared page state, so the run refuses to start over an open job and holds the
 * busy flag until it ends. A guard made before the first change runs between the waits and goes
 * along into the submission. Failures reach the caller as errors whose text is for the user.
 */
import type { PrinterProfile } from '../../../contract/label-print';
import type { CurrencyTest } from '../../core/current';
import { $ } from '../../core/dom';
import { services } from '../../core/services';
import { previewLabels } from '../jobs-preview/preview';
import { submitLabels } from '../jobs-steps/submission';
import { takeProducts } from '../picker/list-rows';
import type { EditorPrintOptions } from '../services';
import { defaultPrinterId } from '../workbench-printer/default-printer';
import { selectProfile } from '../workbench-printer/profile-choice';
import { page } from '../workbench-state/page';
import { type Guard, guardPage } from './guard';
import { findSavedProduct, requireSameProduct, savedProductQuery } from './saved-product';

const texts = {
  notLoaded: '打印设置尚未载入，商品已保存，请稍后核对打印',
  waiting: '已有打印任务待核对，本次商品已保存，未重复打印',
  noPrinter: '请先在打印里选一台电脑上的打印机。商品已保存。',
  noTemplate: '还没有选默认模板。商品已保存，请到“打印”的“价签模板”里新建或选一个。',
  notFound: '尚未读取到已保存商品的最新价签，请稍后核对',
  notPrintable: '这个价签现在不能打印。商品已保存，请到打印里核对。',
};

/**
 * The default printer wins if it is among the usable queues. Otherwise a lone queue is taken, even
 * when the default names a phone's printer; with two queues and no fitting default the user has to
 * choose.
 */
function choosePrinter(): PrinterProfile {
  const onComputers = page.profiles.filter((profile) => profile.can_print && profile.target_kind === 'WINDOWS_QUEUE');
  const defaultId = defaultPrinterId();
  const [only, another] = onComputers;
  const chosen = onComputers.find(({ id }) => id === defaultId) ?? (another ? undefined : only);
  if (!chosen) throw new Error(texts.noPrinter);
  return chosen;
}

/** Whatever was chosen on the page before was meant for other labels. */
function beginWithOne(profile: PrinterProfile): void {
  // The preview is called without arguments, so profile, template kind and copies have to stand on
  // the page before it.
  selectProfile(profile.id);
  const kind = $<HTMLSelectElement>('#lpBatchTemplateAll');
  if (kind) kind.value = 'normal';
  const copies = $<HTMLInputElement>('#lpCopies');
  if (copies) copies.value = '1';
  page.products.overrides.clear();
}

async function chooseProduct(barcode: string, expectedGid: number | undefined, guard: Guard): Promise<void> {
  const query = savedProductQuery(barcode, { pendingOnly: true });
  const found = await findSavedProduct(query, guard);
  if (!found) throw new Error(texts.notFound);
  // Comes before the list is touched: another product under this barcode leaves the page's rows
  // and selection as they were.
  requireSameProduct(found, barcode, expectedGid);
  takeProducts(query, [found]);
  page.products.selected.add(barcode);
  services.renderLabelProducts();
}

/** On a computer of the shop. The job stays on the page until its paper is confirmed. */
export async function printOnComputer(
  barcode: string,
  isCurrent: CurrencyTest,
  { expectedGid }: EditorPrintOptions,
): Promise<boolean> {
  await services.loadLabelPage();
  if (!page.initialised) throw new Error(texts.notLoaded);
  // Stands outside the try, so that a refusal doesn't clear a busy flag set by somebody else. No
  // wait lies between this check and setting the flag, so two calls can't both pass.
  if (page.busy || page.job || page.batch || page.recovery || page.pendingReprint) throw new Error(texts.waiting);
  const profile = choosePrinter();
  if (!window.VarnoLabelTemplates?.getDefault()) throw new Error(texts.noTemplate);
  const { generation } = page;
  const guard = guardPage(isCurrent);
  page.busy = true;
  services.updateLabelControls();
  try {
    guard();
    beginWithOne(profile);
    await chooseProduct(barcode, expectedGid, guard);
    await previewLabels();
    guard();
    if (!page.preview?.can_print) throw new Error(texts.notPrintable);
    await submitLabels({ target_kind: 'WINDOWS_QUEUE', requireWanted: guard });
    guard();
    // The job is there, but the computer has nothing of it.
    if (page.statusIsError) throw new Error(page.statusText);
    return true;
  } finally {
    // After a change of generation the flag belongs to the newer page state and is left alone.
    if (generation === page.generation) {
      page.busy = false;
      services.updateLabelControls();
    }
  }
}
