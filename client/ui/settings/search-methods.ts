import { isRecord } from '../../core/json-record';

/** The ways to search that can have a key below a phone's search box. */
export const searchMethodLabels = {
  keyword: '关键词',
  barcode: '条码',
  scan: '扫码',
  internal: '内部码',
  similar: '价格联动',
  category: '分类',
  supplier: '供方货号',
  sales: '销量查询',
} as const;

type SearchMethod = keyof typeof searchMethodLabels;

export interface ChosenSearchMethods<Method extends SearchMethod> {
  /** Every method once. */
  readonly order: readonly Method[];
  /** Those that have a key: at least one. */
  readonly selected: readonly Method[];
}

const usual: ReadonlySet<SearchMethod> = new Set<SearchMethod>(['keyword', 'barcode', 'scan']);

/** Whatever was stored: what is missing or unknown gives way to what is usual. */
export function chosenSearchMethods<Method extends SearchMethod>(
  methods: readonly Method[],
  stored: unknown,
): ChosenSearchMethods<Method> {
  const known = (names: unknown): Method[] =>
    Array.isArray(names) ? names.flatMap((name) => methods.find((each) => each === name) ?? []) : [];
  const { order, selected } = isRecord(stored) ? stored : {};
  const chosen = [...new Set(known(selected))];
  return {
    order: [...new Set([...known(order), ...methods])],
    selected: chosen.length > 0 ? chosen : methods.filter((method) => usual.has(method)),
  };
}

/** The last key left can't be put away. */
export function withSearchMethod<Method extends SearchMethod>(
  settings: ChosenSearchMethods<Method>,
  method: Method,
  isChosen: boolean,
): ChosenSearchMethods<Method> {
  const others = settings.selected.filter((each) => each !== method);
  if (isChosen) return { ...settings, selected: [...others, method] };
  return others.length > 0 ? { ...settings, selected: others } : settings;
}
