/*
 * Keeps two suggested values of a new product in step with their sources: the short name with
 * name, quantity and unit, the profit with the category. The state in
 * state.newProductDefaultsState is shared by all of it, and its flags nameManual and marginManual
 * tell which value now belongs to the user. resetNewProductDefaults has to put that state in place
 * first; input events then set the flags or renew the short name, and a change of category goes
 * through applyNewCategoryMargin. For a product that is taken up again, keepTypedDefaults works
 * the flags out from the values themselves.
 */
import type { MetadataCategory } from '../../../contract/editor';
import { holdCurrent } from '../../core/current';
import { $ } from '../../core/dom';
import { isAndroidApp } from '../../core/host/mode';
import { editorField, editorForm } from '../../core/navigation/product-editor';
import { errorMessage } from '../../core/requests/error';
import { provide, services } from '../../core/services';
import { state } from '../../core/state';
import { formatNumber } from '../../ui/numbers/argentine-numbers';
import { currentUnits } from '../choices/unit-field';
import type { EditorMode } from '../services';
import { newProductDefaults } from './defaults-rules';

/** A new product's short name and profit fill in by themselves until the user types there. */

const categoryHint = (): HTMLElement | null => $('#posCategoryDefaultHint');
const shortNameHint = (): HTMLElement | null => $('#posShortNameHint');

/** While a new product is being made. */
function automatic() {
  // Null before the first reset and while an existing product is edited; callers take it as "leave
  // the fields alone".
  const defaults = state.newProductDefaultsState;
  return defaults?.mode === 'create' ? defaults : null;
}

function resetNewProductDefaults(mode: EditorMode): void {
  state.newProductDefaultsState = newProductDefaults.createState(mode);
  const shortName = editorField('short_name');
  if (shortName) {
    shortName.inert = false;
    shortName.readOnly = false;
    shortName.required = mode === 'create';
    // A custom complaint outlives a form reset, and until it is cleared it would keep the field
    // invalid for the next product.
    shortName.setCustomValidity('');
  }
  for (const hint of [categoryHint(), shortNameHint()]) {
    if (!hint) continue;
    hint.hidden = mode !== 'create';
    hint.textContent = '';
  }
}

/** In the phone app and the desktop shell the field shows "1.000,50". */
function plainSpecification(): string {
  const text = editorField('specification')?.value.trim() ?? '';
  // "1.000" becomes "1000" and "0,50" becomes "0.5"; a text that is no number goes on as typed. An
  // empty field skips the reading, because in the desktop shell it would come back as 0.
  const number = text && window.VarnoArgentinaNumbers ? services.posEditorNumber(text) : Number.NaN;
  return Number.isNaN(number) ? text : String(number);
}

function chosenUnitName(): string {
  const input = editorField('unit_code');
  // The unit is found by the code in the field's dataset, not by the text shown; without a match
  // the short name is made with no unit.
  const unit = input && currentUnits(input).find(({ code }) => code === input.dataset.unitCode);
  return unit ? unit.name : '';
}

function updateNewProductShortName(): void {
  const defaults = automatic();
  const field = editorField('short_name');
  if (!defaults || defaults.nameManual || !field) return;
  const name = editorField<HTMLTextAreaElement>('name')?.value ?? '';
  let complaint = '';
  try {
    // Writing by script fires no input event, so followTyping doesn't take the generated name for
    // a typed one.
    field.value = newProductDefaults.generate(name, plainSpecification(), chosenUnitName());
  } catch (error) {
    // When generating throws, as for a quantity of 0, an old name must not stay beside the new
    // quantity. The complaint keeps the field invalid until generating succeeds or the user types
    // a name.
    field.value = '';
    complaint = errorMessage(error);
  }
  field.setCustomValidity(complaint);
  shortNameHint()?.replaceChildren(complaint && '无法自动生成，请手动填写');
}

function validateNewProductShortName(): boolean {
  const field = editorField('short_name');
  if (!field) return true;
  try {
    newProductDefaults.validate(field.value);
    field.setCustomValidity('');
    return true;
  } catch (error) {
    const message = errorMessage(error);
    // Set before the report below, which on the phone points at the field; elsewhere the same
    // message is a notice.
    field.setCustomValidity(message);
    if (isAndroidApp() && field.form) services.reportPosEditorValidity(field.form, field);
    else services.notice(message, true);
    return false;
  }
}

function askToReplaceMargin(margin: number): Promise<boolean> {
  return services.showVarnoConfirm({
    icon: '率',
    title: '换成这个分类的默认利润？',
    message: `您已经填了利润。这个分类的默认利润是 ${formatNumber(margin)}%。`,
    confirmText: '使用默认利润',
    cancelText: '保留我填的',
  });
}

/** Why the category fills in no profit. */
function missingMarginHint(category: MetadataCategory | undefined): string {
  // An entry that lacks the key says the margin was not read; a key with no usable margin, or an
  // unknown category, says there is none.
  return category && !('default_profit_percent' in category)
    ? '没有读到分类的默认利润，请手动填写利润'
    : '这个分类没有默认利润，请手动填写利润';
}

function defaultMargin(category: MetadataCategory | undefined): number | null {
  // From 0 to 1000, both included: 0 is a real margin, while a number given as text counts as
  // none.
  const margin = category?.default_profit_percent;
  return typeof margin === 'number' && margin >= 0 && margin <= 1000 ? margin : null;
}

/**
 * Compares numbers, not texts: "12,50" in the apps is the same profit as 12.5.
 */
const isShown = (margin: number): boolean =>
  services.posEditorNumber(editorField('profit_percent')?.value ?? '') === margin;

async function applyNewCategoryMargin(
  { categories }: { categories: readonly MetadataCategory[] },
  code: string,
): Promise<void> {
  const defaults = automatic();
  const field = editorField('profit_percent');
  if (!defaults || !field) return;
  const category = categories.find((entry) => entry.code === code);
  const margin = defaultMargin(category);
  if (defaults.marginManual) {
    categoryHint()?.replaceChildren();
    // Taken before the question, because the category or the product can change while it is open;
    // a late answer is then dropped.
    const isCurrent = holdCurrent(automatic, () => editorField<HTMLSelectElement>('category_code')?.value);
    // The cheap checks come first, so nobody is asked when there is no margin or it is already
    // there. With 40 typed and 35 offered, a refusal keeps 40 and the flag.
    if (margin === null || isShown(margin) || !(await askToReplaceMargin(margin)) || !isCurrent()) return;
    defaults.marginManual = false;
  }
  // Otherwise the margin of the category chosen before would stay under the new one.
  if (margin === null) field.value = '';
  else field.value = window.VarnoArgentinaNumbers?.format(margin) ?? String(margin);
  categoryHint()?.replaceChildren(margin === null ? missingMarginHint(category) : '');
  // The profit was written without an input event, so the prices that depend on it are renewed by
  // hand.
  services.updatePosCalculatedPrices();
}

/** A product that was begun before: what would be filled in otherwise was typed. */
export function keepTypedDefaults({ categories }: { categories: readonly MetadataCategory[] }): void {
  const defaults = automatic();
  const field = editorField('short_name');
  if (!defaults || !field) return;
  const category = editorField<HTMLSelectElement>('category_code')?.value;
  const margin = defaultMargin(categories.find(({ code }) => code === category));
  const hasMargin = editorField('profit_percent')?.value !== '';
  // With a margin of 35, a kept "35" stays automatic and "40" counts as typed; an empty field is
  // nobody's.
  defaults.marginManual = hasMargin && (margin === null || !isShown(margin));
  const typed = field.value;
  // Generates the name once just to compare it, then puts the kept text back. This needs
  // nameManual still false: otherwise nothing is generated and a typed name would look automatic.
  services.updateNewProductShortName();
  defaults.nameManual = field.value !== typed;
  field.value = typed;
  if (typed) field.setCustomValidity('');
}

/** What the user types is theirs from then on. */
function followTyping({ target }: Event): void {
  const defaults = editorForm()?.dataset.mode === 'create' ? automatic() : null;
  if (!defaults || !(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return;
  if (target.name === 'profit_percent') defaults.marginManual = true;
  if (target.name === 'short_name') {
    // Emptying the field counts as typing too: the name isn't generated again after that.
    defaults.nameManual = true;
    target.setCustomValidity('');
    shortNameHint()?.replaceChildren();
  } else if (['name', 'specification', 'unit_code'].includes(target.name)) services.updateNewProductShortName();
}

export function startNewProductDefaults(): void {
  window.NewProductDefaults = newProductDefaults;
  provide({
    resetNewProductDefaults,
    updateNewProductShortName,
    validateNewProductShortName,
    applyNewCategoryMargin,
  });
  // Input events bubble, so one listener on the form hears all its fields.
  editorForm()?.addEventListener('input', followTyping);
  editorField('unit_code')?.addEventListener('change', () => services.updateNewProductShortName());
}
