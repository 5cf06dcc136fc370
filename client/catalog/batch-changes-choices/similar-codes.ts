/*
 * Offers the existing price link codes under the similar_code input. Focus, typing or opening the
 * list asks the service for the codes, and the typed text narrows them here. `batch.similarTicket`
 * rises with each request and each closing, so a reply overtaken by either is dropped.
 */
import { catalogPaths, type SimilarCodes } from '../../../contract/catalog';
import { batchPriceWorkspace as inquiry } from '../../core/bridge/batch-price';
import { connectionErrorText } from '../../core/connection-errors';
import { holdCurrent } from '../../core/current';
import { services } from '../../core/services';
import { count } from '../../ui/numbers/amounts';
import { batchProductEditDialog } from '../batch-changes-state/dialogs';
import { batchScopeCurrent } from '../batch-changes-state/scope';
import { batch } from '../batch-changes-state/workspace';
import { batchInput } from './dialog-fields';
import { menuMessage, menuRow } from './menus';
import { type TypedField, typedField } from './typed-field';

/** Codes that link the prices of similar products: those in use are offered, any other may be typed. */

let field: TypedField | null = null;

/**
 * Closing must come last: the input event and the focus can each start another load, and the
 * raised ticket keeps their replies from opening the menu again.
 */
function chooseCode(input: HTMLInputElement, code: string): void {
  if (batch.busy) return;
  input.value = code;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  input.focus();
  field?.close();
}

function rowsFor(input: HTMLInputElement, groups: SimilarCodes['items']): HTMLElement[] {
  const typed = input.value.trim().toUpperCase();
  const fitting = groups.filter(({ code }) => code.toUpperCase().includes(typed));
  // An empty text is part of every code, so no match without text means that there are no codes
  // yet.
  if (fitting.length === 0)
    return [menuMessage(typed ? '没有这个联动码，可以直接用它新建' : '还没有价格联动，可以直接填写新的联动码')];
  return fitting.map(({ code, product_count }) => {
    const row = menuRow(`${code} · ${count(product_count)} 件商品`, code === input.value, () =>
      chooseCode(input, code),
    );
    row.dataset.batchGroupCode = code;
    return row;
  });
}

async function loadBatchSimilarCodes(input: HTMLInputElement): Promise<void> {
  const dialog = batchProductEditDialog();
  if (batch.busy || !dialog?.open) return;
  // While the next letters are looked up, the list stays as it is.
  if (!field?.isOpen()) field?.show([menuMessage('正在读取已有价格联动…')]);
  batch.similarTicket += 1;
  const { generation } = batch;
  const isSameList = holdCurrent(() => batch.similarTicket, inquiry.contextKey);
  const isCurrent = (): boolean => isSameList() && batchScopeCurrent(generation) && dialog.open;
  try {
    const { items } = await services.api<SimilarCodes>(catalogPaths.similarCodes);
    // Rows are built from the text as it stands when the reply arrives, not as it was when the
    // request left.
    if (isCurrent()) field?.show(rowsFor(input, items));
  } catch (error) {
    const text = `已有价格联动暂不可用，仍可自行填写：${connectionErrorText(error)}`;
    if (isCurrent()) field?.show([menuMessage(text)]);
  }
}

export function startSimilarCodes(): void {
  const input = batchInput('similar_code');
  if (!(input instanceof HTMLInputElement)) return;
  const load = (): void => void loadBatchSimilarCodes(input);
  field = typedField(input, {
    suggest: load,
    closed: () => {
      batch.similarTicket += 1;
    },
  });
  // An input event sent from code while the cursor is elsewhere opens no list.
  input.addEventListener('input', () => {
    if (document.activeElement === input) load();
  });
}
