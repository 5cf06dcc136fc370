import { type FormControl, isFormControl } from '../../core/dom';
import { editorForm } from '../../core/navigation/product-editor';
import { provide, services } from '../../core/services';
import { decimalTextOf } from '../../ui/numbers/field-value';
import { isPosEditorNumericField } from '../numbers/overwrite';

/** What the user has typed and chosen for the product on screen: it would be lost with the editor. */

/** These belong to the user's way of working and not to the product, or only show what another control holds. */
const beside = [
  '[type="checkbox"]',
  '[role="combobox"]:not([name])',
  '#posSalesPanel *',
  '#posLogisticsCartonQuantity',
  '#posLogisticsTotals *',
].join();

/** What stood in the fields when the user came to them, and which of them have been touched since. */
let shown = new Map<FormControl, unknown>();
let touched = new Set<FormControl>();

/** A price is the same whether it is being read or edited. */
function meaningOf(control: FormControl): unknown {
  if (!isPosEditorNumericField(control)) return control.value.trim();
  if (control.matches('[data-pos-money]')) return services.getPosMoneyNumber(control);
  const text = decimalTextOf(control);
  return text && Number(text);
}

/** Called when the fields hold what the database has, before the user can change it. */
export function rememberShownInput(): void {
  rememberNewerInput();
  touched = new Set();
}

/** The same for an open product that the database knows better by now: what the user has touched stays so. */
export function rememberNewerInput(): void {
  const controls = [...(editorForm()?.elements ?? [])]
    .filter(isFormControl)
    .filter((control) => !control.matches(beside));
  shown = new Map(controls.map((control) => [control, meaningOf(control)]));
}

export function captureShownInput(): () => void {
  const captured = { shown, touched: new Set(touched) };
  return () => {
    shown = captured.shown;
    touched = new Set(captured.touched);
  };
}

const hasTypedProductInput = (): boolean =>
  window.VarnoSupplierDirectory?.hasEdits?.() === true ||
  [...touched].some((control) => shown.has(control) && !Object.is(shown.get(control), meaningOf(control)));

function follow({ target }: Event): void {
  if (isFormControl(target)) touched.add(target);
}

export function startTypedInput(): void {
  provide({ hasTypedProductInput });
  for (const type of ['input', 'change']) editorForm()?.addEventListener(type, follow, true);
}
