import { boxCalculatorRowTemplate } from '../box-numbers/rows';
import type { BoxCalculatorMode, BoxCalculatorRow } from '../services';

export const blankRow = (): BoxCalculatorRow => ({ ...boxCalculatorRowTemplate });

/** Each mode keeps its own rows and whether it shows notes, until the page is loaded anew. */
export const sheet = {
  mode: 'multiply' as BoxCalculatorMode,
  rows: { add: [blankRow()], multiply: [blankRow()], box: [blankRow()] } as Record<
    BoxCalculatorMode,
    BoxCalculatorRow[]
  >,
  showsNotes: { add: false, multiply: false, box: false } as Record<BoxCalculatorMode, boolean>,
};

export const currentRows = (): BoxCalculatorRow[] => sheet.rows[sheet.mode];

const headings = { note: '商品名称', 'unit-price': '单价', subtotal: '小计' };
const boxHeadings: Record<BoxCalculatorMode, { boxes: string; units: string }> = {
  add: { boxes: '数值', units: '一箱数量' },
  multiply: { boxes: '箱数', units: '一箱数量' },
  box: { boxes: '箱数', units: '箱规' },
};

/** What stands above each column in this mode. */
export const columnHeadings = (mode: BoxCalculatorMode): Record<string, string> => ({
  ...headings,
  ...boxHeadings[mode],
});
