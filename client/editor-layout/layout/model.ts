/*
 * Turns anything, from a damaged record to a preset's few fields, into a complete layout that the
 * editor can show. normalize is the centre: preset, effectiveHidden and move all pass through it,
 * so they can take raw input and share its rules. It settles the dividers first, then the order,
 * the widths and the hidden groups, each step relying on the ones before. No state is kept between
 * calls, and the records handed in are not changed.
 */
import { isRecord } from '../../core/json-record';
import type { EditorMode } from '../../editor/services';
import type {
  EditorLayoutCore,
  EditorLayoutDivider,
  EditorLayoutPreset,
  EditorLayoutRecord,
  KeptLayoutPreset,
} from '../services';
import { groups } from './groups';

/** Which arrangements of the editor there are. Whatever is stored or half edited becomes one of them. */

export const mostDividers = 12;
/**
 * No leading zeros, so a divider has just one spelling: divider-1 is a key, divider-01 isn't.
 */
const dividerKey = /^divider-[1-9]\d*$/;
const keptPresets: readonly KeptLayoutPreset[] = ['compact', 'basic', 'usd', 'own'];
const groupKeys = groups.map(({ key }) => key);
const mayHide = new Set(groups.filter(({ locked }) => !locked).map(({ key }) => key));

/** What most shops fill in once or never. */
const seldomUsed = [
  'image',
  'packaging',
  'net_comparison',
  'short_name',
  'additional_info',
  'inventory_history',
  'price_history',
];

/**
 * The presets without an entry hide nothing by themselves.
 */
const hiddenBy: Partial<Record<EditorLayoutPreset, readonly string[]>> = {
  compact: [...mayHide].filter((key) => key !== 'carton'),
  basic: seldomUsed,
};

export const isDividerKey = (key: string): boolean => dividerKey.test(key);

/**
 * Whatever isn't a record reads as an empty one, so callers can take fields from it without asking
 * first.
 */
const fields = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {});
const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];
/**
 * Takes six hex digits in either case and nothing shorter, so #abc gives the usual colour.
 */
const colorOr = (value: unknown, usual: string): string =>
  typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value) ? value : usual;

export function normalizeDivider(divider?: unknown): EditorLayoutDivider {
  // The size is rounded and kept within 10 to 36, so '99' becomes 36. Zero and unreadable sizes
  // become 16 before that.
  const { text, size, align, color, background } = fields(divider);
  return {
    text: typeof text === 'string' ? text.slice(0, 80) : '',
    size: Math.min(36, Math.max(10, Math.round(Number(size) || 16))),
    align: align === 'center' || align === 'right' ? align : 'left',
    color: colorOr(color, '#55493e'),
    background: colorOr(background, '#ecdfcd'),
  };
}

function dividersOf(order: readonly string[], stored: unknown): Record<string, EditorLayoutDivider> {
  const known = fields(stored);
  // Only bars with a place in the order survive, and when there are too many, the first twelve by
  // that order.
  const named = [...new Set(order)].filter((key) => isDividerKey(key) && Object.hasOwn(known, key));
  return Object.fromEntries(named.slice(0, mostDividers).map((key) => [key, normalizeDivider(known[key])]));
}

/** Also the groups that came into the editor after the order was stored. */
function completeOrder(stored: readonly string[], isKnown: (key: string) => boolean): string[] {
  // Stored ['prices', 'name'] becomes prices, name, chinese_name and then the remaining groups in
  // their usual order. The set keeps the first of any key named twice.
  const order = new Set(stored.filter(isKnown));
  const withChineseName = [...order].flatMap((key) =>
    key === 'name' && !order.has('chinese_name') ? [key, 'chinese_name'] : [key],
  );
  return [...new Set([...withChineseName, ...groupKeys])];
}

function widthsOf(stored: unknown, dividers: readonly string[]): Record<string, number> {
  const wanted = fields(stored);
  // Compared strictly, so a width stored as the text '3' becomes 6, like one that the group
  // doesn't allow.
  const widths = groups.map(({ key, widths: allowed }) => [key, allowed.find((width) => width === wanted[key]) ?? 6]);
  return Object.fromEntries([...widths, ...dividers.map((key) => [key, 6])]);
}

/** The first layout with prices in dollars hid what was seldom used. It no longer does, unless the user chose so. */
function isOldDollarLayout({
  order,
  hidden,
  widths,
}: Pick<EditorLayoutRecord, 'order' | 'hidden' | 'widths'>): boolean {
  return (
    hidden.length === seldomUsed.length &&
    seldomUsed.every((key) => hidden.includes(key)) &&
    groupKeys.every((key, index) => order[index] === key && widths[key] === 6)
  );
}

export function normalize(record?: unknown): EditorLayoutRecord {
  const given = fields(record);
  // A dollar layout that is switched off counts as nothing stored at all.
  const input = given.preset === 'usd' && given.enabled !== true ? {} : given;
  const enabled = input.enabled === true;
  const isDollarLayout = enabled && input.preset === 'usd';
  const storedOrder = enabled ? texts(input.order) : [];
  const dividers = dividersOf(storedOrder, input.dividers);
  // Needs the dividers settled: a divider's key stays in the order only if its bar was kept.
  const order = completeOrder(storedOrder, (key) => groupKeys.includes(key) || Object.hasOwn(dividers, key));
  const widths = widthsOf(input.widths, Object.keys(dividers));

  let hidden = [...new Set(texts(input.hidden))].filter((key) => mayHide.has(key));
  // The compact preset keeps the carton row even if a stored record hides it.
  if (input.preset === 'compact') hidden = hidden.filter((key) => key !== 'carton');
  // Judged on the completed order, so an old record without chinese_name still matches, since that
  // key now stands after name.
  if (isDollarLayout && isOldDollarLayout({ order, hidden, widths })) hidden = [];
  if (isDollarLayout) hidden = hidden.filter((key) => key !== 'chinese_name');
  // Who has never been shown the Chinese name doesn't miss it.
  else if (!texts(input.order).includes('chinese_name')) hidden = [...new Set([...hidden, 'chinese_name'])];

  // An unknown name, or complete, leaves the layout without a preset.
  const preset = enabled ? keptPresets.find((name) => name === input.preset) : undefined;
  return {
    version: 1,
    enabled,
    order,
    hidden,
    widths,
    ...(Object.keys(dividers).length > 0 && { dividers }),
    ...(preset && { preset }),
    previewCurrency: input.previewCurrency === 'USD' || preset === 'usd' ? 'USD' : 'ARS',
  };
}

export function preset(name: EditorLayoutPreset): EditorLayoutRecord {
  // No order is given, so normalize fills in the usual one and hides chinese_name in each preset
  // but the dollar one.
  return normalize({
    enabled: name !== 'complete',
    hidden: hiddenBy[name] ?? [],
    preset: name,
    previewCurrency: name === 'usd' ? 'USD' : 'ARS',
  });
}

/** A new product can't be saved without its category. */
export function effectiveHidden(record: unknown, mode: EditorMode): string[] {
  const { hidden } = normalize(record);
  return mode === 'create' ? hidden.filter((key) => key !== 'category') : hidden;
}

export function move(record: unknown, key: string, target: string): EditorLayoutRecord {
  const layout = normalize(record);
  if (key === target || !layout.order.includes(key) || !layout.order.includes(target)) return layout;
  const order = layout.order.filter((each) => each !== key);
  // The target is looked up after the key has been taken out, so the key lands right before it
  // from either side. Moving sales to carton gives name, chinese_name, spec_unit, sales, carton.
  order.splice(order.indexOf(target), 0, key);
  // A moved layout is no longer the preset, and without that name the preset's rules in normalize
  // don't touch it.
  const { preset: _, ...moved } = layout;
  return { ...moved, enabled: true, order };
}

export const editorLayoutCore: EditorLayoutCore = {
  groups,
  normalize,
  preset,
  effectiveHidden,
  move,
  normalizeDivider,
};
