/*
 * Shows the products that share the typed code in a dialog and takes the ticked ones into a batch
 * change. Each opening raises the generation in shownProduct and captures what is open at that
 * moment. After a wait the captured conditions are asked again, so an answer for another product
 * or a closed dialog changes nothing. startRelatedProducts has to run first, because it creates
 * the list without which the other steps return at once.
 */
import { mostBatchProducts } from '../../../contract/catalog';
import { batchPriceWorkspace } from '../../core/bridge/batch-price';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { areaReady } from '../../core/later-areas';
import { barcodeOf, editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { services } from '../../core/services';
import { holdPlace } from '../../core/sessions/product-place';
import { codeInput } from './field';
import { closeCodeList } from './options';
import { shownProduct } from './product';
import { cannotChange, LinkedProductList, openBatchWith, readSimilarProducts } from './product-list';
import { recordUsed } from './uses';

/** The products that share the code in the editor's field, and the way from there to changing them together. */

const relatedDialog = (): HTMLDialogElement | null => $('#similarProductsDialog');
const editKey = (): HTMLButtonElement | null => $('#editSimilarProducts');
const typedCode = (): string => codeInput()?.value.trim() ?? '';

let list: LinkedProductList | null = null;
/**
 * Set while products are read and while the way to the batch change is under way; it blocks a
 * second start of either.
 */
let isBusy = false;
/** The code whose products are listed, for the product that was open. */
let isListed: () => boolean = () => false;

/** The same product of the same shop is open, and nothing else has been asked since. */
function holdProduct(): () => boolean {
  const isSamePlace = holdPlace();
  const isSame = holdCurrent(
    () => modeOf(editorForm()),
    () => barcodeOf(editorForm()),
    () => shownProduct.generation,
    isEditorOpen,
  );
  return () => isSame() && isSamePlace();
}

export function closeRelatedProducts(): void {
  relatedDialog()?.close();
}

async function showRelatedProducts(): Promise<void> {
  const [dialog, key, code] = [relatedDialog(), editKey(), typedCode()];
  if (isBusy || !dialog || !list || !key) return;
  if (!code) {
    services.notice('请先填写价格联动码，再查看联动商品', true);
    return;
  }
  // Raised before holdProduct captures it: raised afterwards, this reading would count as outdated
  // from the start.
  shownProduct.generation += 1;
  const isSameProduct = holdProduct();
  const isCurrent = (): boolean => isSameProduct() && dialog.open;
  // The batch change also needs the same code in the field: typing another one after the reading
  // makes the list unusable for it.
  isListed = () => isCurrent() && typedCode() === code;
  list.show([], 'select', '正在读取价格联动商品…');
  closeCodeList();
  key.disabled = true;
  isBusy = true;
  dialog.showModal();
  try {
    const products = await readSimilarProducts(code);
    // The code counts as used only after a reply that is still wanted, so one that comes after
    // closing isn't recorded.
    if (!isCurrent()) return;
    recordUsed(code);
    list.show(products, 'select', `“${code}”一共有 ${products.length} 件`);
    key.disabled = products.length === 0;
  } catch (error) {
    if (isCurrent()) list.tell(`没有读到联动商品：${connectionErrorText(error)}`, true);
  } finally {
    // After a closing, a newer reading may have set the flag again, and this older one must not
    // clear it.
    if (isSameProduct()) isBusy = false;
  }
}

async function mayLeaveEditor(): Promise<boolean> {
  if (!services.hasTypedProductInput()) return true;
  const answer = await window.LumatraDialog?.confirm({
    icon: '!',
    title: '进入批量修改',
    message: '当前商品有尚未保存的修改。进入批量修改将关闭当前编辑页并丢弃这些修改。',
    confirmText: '丢弃并进入',
    focusCancel: true,
  });
  // Without a dialog to ask, or without an answer, the typed changes stay and the editor isn't
  // left.
  return answer ?? false;
}

async function changeTicked(chosen: LinkedProductList): Promise<void> {
  const { products, ticked } = chosen;
  try {
    await areaReady('batch-changes');
  } catch (error) {
    chosen.tell(connectionErrorText(error), true);
    return;
  }
  // Loading the area and asking the user both take time, so the list is checked after each of
  // them.
  if (!isListed() || !(await mayLeaveEditor()) || !isListed() || !batchPriceWorkspace.canWrite()) return;
  // From here on isListed is false, as it needs the open dialog; the checks therefore stand above.
  closeRelatedProducts();
  services.closePosProductEditor();
  if (!(await openBatchWith(products, ticked))) services.notice(cannotChange, true);
}

async function editRelatedProducts(): Promise<void> {
  if (isBusy || !list || !isListed()) return;
  if (list.ticked.length === 0 || list.ticked.length > mostBatchProducts) {
    list.tell('请勾选1至50件商品，再进入批量修改。', true);
    return;
  }
  const { generation } = shownProduct;
  isBusy = true;
  await changeTicked(list);
  // If the dialog was closed on the way, its close handler has cleared the flag already, and it
  // may belong to a newer action by now.
  if (generation === shownProduct.generation) isBusy = false;
}

export function startRelatedProducts(): void {
  const dialog = relatedDialog();
  if (!dialog) return;
  list = new LinkedProductList(dialog);
  // What is still on its way for it is no longer wanted.
  dialog.addEventListener('close', () => {
    // Opened again before the browser told of its closing, it reads already.
    if (dialog.open) return;
    // Makes the conditions captured by a running reading or batch change fail.
    shownProduct.generation += 1;
    isBusy = false;
  });
  $('#viewSimilarProducts')?.addEventListener('click', () => void showRelatedProducts());
  editKey()?.addEventListener('click', () => void editRelatedProducts());
  dialog.addEventListener('click', ({ target }) => {
    if (!(target instanceof Element)) return;
    if (target.closest('[data-similar-close]')) dialog.close();
    const tickKey = target.closest('[data-similar-all], [data-similar-none]');
    if (tickKey && !isBusy) list?.tickAll(tickKey.matches('[data-similar-all]'));
  });
}
