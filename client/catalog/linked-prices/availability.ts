import { $ } from '../../core/dom';
import { barcodeOf, editorDialog, editorForm, isEditorOpen, modeOf } from '../../core/navigation/product-editor';
import { codeInput, usageScope } from './field';
import { closeCodeList, codeToggle } from './options';
import { takeUnseenProduct } from './product';
import { codesIn, keepRecentCodes } from './recent-codes';
import { readRecentCodes } from './uses';

/** Whether the field can be used: not every database knows such codes, and none is changed without it. */

const formMarks = [
  'data-mode',
  'data-offline-draft',
  'data-offline-create',
  'data-product-loaded',
  'data-similar-code-supported',
];

/** The product for which the database was last asked whether it knows such codes. */
let asked = '';

const openProduct = (form: HTMLFormElement): string => [usageScope(), modeOf(form), barcodeOf(form)].join('|');

/** A new product doesn't bring the answer with it. */
async function askDatabase(form: HTMLFormElement): Promise<void> {
  const product = openProduct(form);
  if (product === asked) return;
  asked = product;
  const scope = usageScope();
  const isCurrent = (): boolean => asked === product && openProduct(form) === product && isEditorOpen();
  try {
    const { items } = await readRecentCodes(scope);
    if (!isCurrent()) return;
    keepRecentCodes(scope, codesIn(items));
    form.dataset.similarCodeSupported = 'true';
  } catch {
    if (isCurrent()) form.dataset.similarCodeSupported = 'false';
  }
  // The way to the database may have changed under the question, whose answer was dropped then.
  if (asked === product && openProduct(form) !== product) refreshAvailability();
}

function setField(isOff: boolean, hint: string): void {
  for (const control of [codeInput(), codeToggle(), $<HTMLButtonElement>('#viewSimilarProducts')]) {
    if (control) control.disabled = isOff;
  }
  if (isOff) closeCodeList();
  $('#posSimilarCodeHint')?.replaceChildren(hint);
}

/** What the closed editor showed last still holds for the save that closed it. */
function refreshAvailability(): void {
  const form = editorForm();
  if (!form || !isEditorOpen()) return;
  takeUnseenProduct();
  const { offlineDraft, offlineCreate, similarCodeSupported: isSupported } = form.dataset;
  const isNew = modeOf(form) === 'create';
  if (offlineDraft === 'true' || offlineCreate === 'true') {
    setField(true, '连上商品数据库后才能修改价格联动');
    return;
  }
  setField(
    isSupported === 'false' || (isNew && !isSupported),
    isSupported === 'false' ? '这个商品数据库没有价格联动' : '',
  );
  if (isNew && !isSupported) void askDatabase(form);
}

export function followAvailability(): void {
  const [form, dialog] = [editorForm(), editorDialog()];
  if (!form || !dialog) return;
  const changes = new MutationObserver(refreshAvailability);
  changes.observe(form, { attributeFilter: formMarks });
  changes.observe(dialog, { attributeFilter: ['open'] });
  dialog.addEventListener('close', () => {
    asked = '';
  });
  refreshAvailability();
}
