import type { Purchase } from '../../../contract/purchase';
import type { PosProductFields } from '../../../contract/saving';
import { editorField, editorForm, modeOf } from '../../core/navigation/product-editor';
import { state } from '../../core/state';
import { conversion, currentRate, isInDollars, readAmount, toCents } from './amounts';
import { decimal, dollarPrecisionAllowed, equal, stored } from './arithmetic';
import { controls } from './controls';
import { editorRate, pesoFields } from './editor-fields';
import { dollarFields, entry, isEdited, isPresentEntry, reading } from './entry';
import { readDeviceRate } from './rate';
import { unconfirmedRate } from './status';

/** How the product is bought, as its save says it. Everything here throws what the user must see to first. */

type Fields = Partial<PosProductFields>;

export const tooPrecise = '美元金额最多三位小数，请修改后再保存。';

function checkAmounts(): void {
  const isTooPrecise = dollarFields.some((name) => !dollarPrecisionAllowed(editorField(name)?.value ?? ''));
  if (isTooPrecise) throw new Error(tooPrecise);
  const isWrong = dollarFields.some((name) => !pesoFields[name].input.validity.valid);
  if (isWrong) throw new Error('请检查比索金额和汇率，原商品尚未保存。');
}

/** A rate that nobody has looked at since this device got another one would give old prices. */
function checkRate(): void {
  const device = readDeviceRate();
  const rate = currentRate();
  if (!controls.shared.checked || equal(rate, stored(device))) return;
  editorRate.input.focus();
  throw new Error(unconfirmedRate(decimal(rate) ?? '', device));
}

function inDollars(): Purchase {
  checkAmounts();
  const rate = decimal(currentRate());
  const { unit, costARS } = conversion();
  const cost = decimal(entry.source === 'carton' ? unit : readAmount('cost_price'));
  if (!rate || !costARS || !cost) throw new Error('请填写有效的美元成本价和汇率，原商品尚未保存。');
  checkRate();
  return {
    currency: 'USD',
    cost_usd: cost,
    carton_usd: decimal(readAmount('carton_price')),
    rate,
    use_shared: false,
    rate_version: '',
    cost_source: entry.source,
  };
}

const cents = (price: unknown): number => toCents(stored(price)) ?? 0;

/** Other pesos than the database has for the product. */
function hasNewPesos(fields: Fields): boolean {
  const before: Fields = state.onlineProductDraftBase?.product ?? state.offlineProductBase ?? {};
  return dollarFields.some((name) => name in fields && cents(fields[name]) !== cents(before[name]));
}

const isBlank = (): boolean => dollarFields.every((name) => !editorField(name)?.value.trim());

/**
 * Shown in dollars, but nobody could read how the product is bought, or it has no purchase price yet; and the user has
 * left that alone.
 */
function isUnknown(): boolean {
  if (!isInDollars() || isEdited()) return false;
  const isUnread = modeOf(editorForm()) === 'edit' && !entry.deferredCurrencyVerified;
  return isUnread || (!entry.saved && isBlank());
}

/** The database keeps what it has. */
function leaveOut(fields: Fields): void {
  for (const name of dollarFields) delete fields[name];
}

/** A product that is bought in dollars stays so while nobody changes its prices, also where it is shown in pesos. */
function applyPesos(fields: Fields): void {
  const wasInDollars = entry.saved?.currency === 'USD';
  if (entry.touched || (wasInDollars && hasNewPesos(fields))) fields.purchase = { currency: 'ARS' };
  else if (wasInDollars) leaveOut(fields);
}

export function applyTo(fields: Fields): void {
  if (!isInDollars()) {
    applyPesos(fields);
    return;
  }
  if (isUnknown()) {
    leaveOut(fields);
    return;
  }
  fields.purchase = inDollars();
  const { costARS, cartonARS } = conversion();
  const [cost, carton] = [toCents(costARS), toCents(cartonARS)];
  if (cost !== null) fields.cost_price = cost;
  if (carton !== null) fields.carton_price = carton;
}

export async function beforeSave(): Promise<void> {
  await reading.running;
  if (controls.panel.hidden && !entry.saved && !entry.touched && !isInDollars()) return;
  if (!isPresentEntry()) throw new Error('账号或商品数据库已切换，请重新打开商品；原金额未保存。');
  if (isInDollars() && !isUnknown()) inDollars();
}

const isSamePurchase = (one: Purchase | null | undefined, other: Purchase | null): boolean =>
  one?.currency === 'USD' &&
  other?.currency === 'USD' &&
  (['cost_usd', 'carton_usd', 'rate', 'cost_source'] as const).every((name) => one[name] === other[name]);

/** For a change that is sent later, when somebody else may have changed how the product is bought. */
export function captureDeferred(fields: Fields): { baseline?: Purchase | null } {
  applyTo(fields);
  if (!entry.deferredCurrencyVerified) return {};
  // Nobody else's new price stands in the way of a new name.
  if (isSamePurchase(fields.purchase, entry.saved)) {
    delete fields.purchase;
    leaveOut(fields);
  }
  return { baseline: structuredClone(entry.saved) };
}
