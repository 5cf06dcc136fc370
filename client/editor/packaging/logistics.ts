/*
 * Reads the packaging fields of the product form and a separate number of pallets, has calculate
 * turn them into volumes and weights, and writes these into the panel with a line that tells the
 * formula. mount looks the elements up, keeps them in the module's section and ties the form's
 * events to refresh, which reckons everything anew. The carton quantity stands in two fields:
 * refresh copies it from the form to the mirror, and writeCartonQuantity brings typing in the
 * mirror back to the form. Outside create mode nothing is estimated until the product is marked as
 * loaded.
 */
import { isNativeApp } from '../../core/host/mode';
import { quantity } from '../../ui/numbers/amounts';
import { decimalTextOf } from '../../ui/numbers/field-value';
import { calculate, isWhole, type LogisticsInput, type LogisticsTotals } from './logistics-rules';

/** The estimate under the packaging of a product, and the carton quantity that stands there a second time. */

const formFields = {
  length: 'carton_length_cm',
  width: 'carton_width_cm',
  height: 'carton_height_cm',
  perCarton: 'carton_quantity',
  perPallet: 'pallet_carton_count',
  weight: 'package_weight_kg',
} as const;
/**
 * The last of the six decimals that are shown. A smaller amount, say 0.0000004, would round to
 * zero and is shown as less than this.
 */
const smallest = 0.000001;

interface Section {
  form: HTMLFormElement;
  totals: HTMLElement;
  pallets: HTMLInputElement | null;
  mirror: HTMLInputElement | null;
  formula: HTMLElement | null;
}

/**
 * The elements mounted last; while it is null, refresh does nothing.
 */
let section: Section | null = null;

const fieldOf = (form: HTMLFormElement, name: string): HTMLInputElement | null =>
  form.querySelector<HTMLInputElement>(`[name="${name}"]`);

function shownAmount(amount: number): string {
  if (amount < smallest) return `< ${quantity(smallest, { atMost: 6 })}`;
  return quantity(amount, { atLeast: isNativeApp() && !Number.isInteger(amount) ? 2 : 0, atMost: 6 });
}

function showTotals(totals: HTMLElement, results: LogisticsTotals): void {
  for (const [name, amount] of Object.entries(results)) {
    const unit = name.endsWith('Volume') ? 'm³' : 'kg';
    const text = amount === null ? '—' : `${shownAmount(amount)} ${unit}`;
    totals.querySelector(`[data-logistics="${name}"]`)?.replaceChildren(text);
  }
}

function formulaOf(input: LogisticsInput, { totalVolume, totalWeight }: LogisticsTotals): string {
  if (!isWhole(input)) return '';
  // Each factor is usable here, so a null total means that product refused the result, as with 1e9
  // cartons on 1e9 pallets, which exceeds MAX_SAFE_INTEGER.
  if (totalVolume === null || totalWeight === null) return '测算数据过大，请检查数量、尺寸和重量。';
  const [perCarton, perPallet, pallets] = [input.perCarton, input.perPallet, input.pallets].map((value) =>
    shownAmount(Number(value)),
  );
  return `每箱 ${perCarton} 包 × 每托盘 ${perPallet} 箱 × ${pallets} 托盘`;
}

function copyCartonQuantity({ form, mirror }: Section): void {
  const source = fieldOf(form, formFields.perCarton);
  if (!source || !mirror) return;
  mirror.disabled = source.disabled;
  mirror.readOnly = source.readOnly;
  // Text being typed in the mirror is left alone, or the copy could replace it under the cursor.
  // Once the form's field is locked this no longer holds, and its value is put back even into the
  // focused mirror.
  const isTyping = document.activeElement === mirror && !source.disabled && !source.readOnly;
  const text = decimalTextOf(source);
  if (isTyping || text === decimalTextOf(mirror)) return;
  mirror.value = text;
  window.VarnoArgentinaNumbers?.refreshForm(mirror.parentElement, true);
}

function refresh(): void {
  if (!section) return;
  copyCartonQuantity(section);
  const { form, totals, pallets, formula } = section;
  const isLive = form.dataset.mode === 'create' || form.dataset.productLoaded === 'true';
  const input: LogisticsInput = { pallets: decimalTextOf(pallets) };
  for (const [name, field] of Object.entries(formFields)) {
    Object.assign(input, { [name]: decimalTextOf(fieldOf(form, field)) });
  }
  // An empty input makes every total null, so that dashes replace the amounts of the product
  // before.
  const results = calculate(isLive ? input : {});
  showTotals(totals, results);
  const text = isLive ? formulaOf(input, results) : '商品资料载入后显示测算结果。';
  formula?.replaceChildren(text);
  if (formula) formula.hidden = !text;
}

/** Once the other listeners of the same event have brought the fields up to date. */
const refreshSoon = (): void => queueMicrotask(refresh);

function writeCartonQuantity({ form, mirror }: Section): void {
  // A lone minus is no number yet.
  if (mirror?.validity.badInput) return;
  const target = fieldOf(form, formFields.perCarton);
  if (target && mirror && !target.disabled && !target.readOnly) {
    target.value = decimalTextOf(mirror);
    // A value set by script fires no event, and the form's other listeners must hear of the new
    // quantity.
    target.dispatchEvent(new Event('input', { bubbles: true }));
  }
  // Needed also when nothing was written: it then copies the locked quantity back over the typed
  // one.
  refresh();
}

function startOver(): void {
  if (section?.pallets) section.pallets.value = '1';
  refreshSoon();
}

function mount(page: Document): void {
  const form = page.querySelector<HTMLFormElement>('#posProductEditForm');
  const totals = page.querySelector<HTMLElement>('#posLogisticsTotals');
  if (!form || !totals) return;
  const own: Section = {
    form,
    totals,
    pallets: page.querySelector('#posLogisticsPallets'),
    mirror: page.querySelector('#posLogisticsCartonQuantity'),
    formula: page.querySelector('#posLogisticsFormula'),
  };
  section = own;
  own.pallets?.addEventListener('input', refresh);
  own.mirror?.addEventListener('input', () => writeCartonQuantity(own));
  // Carton prices, units and the stock's own calculator change the carton quantity without a key being pressed in it.
  for (const type of ['input', 'change']) form.addEventListener(type, refreshSoon);
  // The reset event comes before the browser puts the fields back, so reading them has to wait for
  // a later task.
  form.addEventListener('reset', () => setTimeout(refresh));
  form.addEventListener('posproductloaded', startOver);
  // Changes of the mode, the loaded mark and the quantity's lock fire no input or change event;
  // they are seen only by their attributes.
  const watched = new MutationObserver(refresh);
  watched.observe(form, { attributeFilter: ['data-mode', 'data-product-loaded'] });
  const quantityField = fieldOf(form, formFields.perCarton);
  if (quantityField) watched.observe(quantityField, { attributeFilter: ['disabled', 'readonly'] });
  refresh();
}

export function startLogistics(): void {
  window.VarnoProductLogistics = { calculate, mount, refresh };
  mount(document);
}
