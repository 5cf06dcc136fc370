import { load } from 'cheerio/slim';
import { invalidInput } from '../../requests/errors';

/** Where something stands: the text of the first element that fits, or one of its attributes. */
export type Place = string | { selector: string; attribute: string };

/** How the products of a web page are found. It names places only: nothing in it is ever run. */
export interface PageRule {
  /** Each element that fits is one product; the other places are looked for within it. */
  product: string;
  name: Place;
  price: Place;
  barcode?: Place;
  stock?: Place;
  /** The link to the next page. */
  next_page?: string;
}

/** What is read of a product, in the user's words. */
const fields = { name: '名称', price: '价格', barcode: '条码', stock: '库存' } as const;
const required: readonly string[] = ['product', 'name', 'price'];
/** For whoever writes the rule; it's read over. */
const notes = '说明';
const longestSelector = 200;
const longestRule = 20_000;

export const collectedFields = (rule: PageRule): string[] =>
  Object.entries(fields).flatMap(([part, word]) => (Object.hasOwn(rule, part) ? [word] : []));

export const ruleTemplate = {
  [notes]: [
    'product：每个商品卡片的 CSS 选择器；name、price、barcode、stock 在卡片内查找。',
    'next_page：“下一页”链接的选择器；只有一页时删去这一行。',
    '内容在属性里时，写成 { "selector": "…", "attribute": "…" }。',
    'product、name、price 必填，其他可以删去。',
  ],
  product: '.producto',
  name: '.producto-nombre',
  price: '.producto-precio',
  barcode: { selector: '[data-ean]', attribute: 'data-ean' },
  stock: '.producto-stock',
  next_page: 'a[rel="next"]',
} satisfies PageRule & Record<typeof notes, string[]>;

/** The file that somebody has chosen; refused where it says anything else. */
export function readRule(file: Buffer): PageRule {
  const rule = readRecord(file);
  const unknown = Object.keys(rule).find((part) => !Object.hasOwn(ruleTemplate, part));
  if (unknown !== undefined) throw wrongRule(`采集规则不认识“${unknown.slice(0, 40)}”`);
  const missing = required.find((part) => rule[part] === undefined);
  if (missing !== undefined) throw wrongRule(`采集规则缺少“${missing}”`);
  return {
    product: readSelector(rule.product, 'product'),
    name: readPlace(rule.name, 'name'),
    price: readPlace(rule.price, 'price'),
    ...(rule.barcode !== undefined && { barcode: readPlace(rule.barcode, 'barcode') }),
    ...(rule.stock !== undefined && { stock: readPlace(rule.stock, 'stock') }),
    ...(rule.next_page !== undefined && { next_page: readSelector(rule.next_page, 'next_page') }),
  };
}

function readRecord(file: Buffer): Readonly<Record<string, unknown>> {
  try {
    const rule: unknown = file.length <= longestRule ? JSON.parse(file.toString().replace(/^\uFEFF/, '')) : undefined;
    if (typeof rule === 'object' && rule !== null && !Array.isArray(rule)) return { ...rule };
  } catch {
    // refused below
  }
  throw wrongRule('采集规则不是有效的 JSON 文件');
}

function readPlace(place: unknown, part: string): Place {
  if (typeof place !== 'object' || place === null) return readSelector(place, part);
  const { selector, attribute } = place as { selector?: unknown; attribute?: unknown };
  if (typeof attribute !== 'string' || !/^[\w:-]{1,60}$/.test(attribute))
    throw wrongRule(`采集规则“${part}”的 attribute 不正确`);
  return { selector: readSelector(selector, part), attribute };
}

function readSelector(selector: unknown, part: string): string {
  if (typeof selector === 'string' && selector.trim() !== '' && selector.length <= longestSelector)
    try {
      load('<p></p>')(selector);
      return selector.trim();
    } catch {
      // refused below
    }
  throw wrongRule(`采集规则“${part}”不是有效的 CSS 选择器`);
}

const wrongRule = (what: string) => invalidInput(`${what}，请对照规则模板修改后再试。`, 'rule');
