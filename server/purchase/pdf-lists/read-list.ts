/*
 * Reads a PDF page by page into articles, combinations and unread lines. On each page combinations
 * are taken out first, and only the remaining texts are searched for rows. A file that can't be
 * opened, is too long or yields no articles ends in an UnreadableList.
 */
import { getDocumentProxy } from 'unpdf';
import { type ListCombo, readCombos } from './page-combos';
import { type ListItem, type PageRows, readPageRows, type UnreadLine } from './page-rows';
import { type PageText, textsOf } from './page-texts';

export interface ReadList {
  items: ListItem[];
  combos: ListCombo[];
  unread: UnreadLine[];
}

const mostPages = 500;
const mostItems = 20_000;

/** What can be told to people as it stands. */
export class UnreadableList extends Error {}

export async function readList(
  file: Uint8Array,
  tell: (pagesRead: number, pageCount: number) => void,
): Promise<ReadList> {
  const document = await open(file);
  const pageCount = document.numPages;
  if (pageCount > mostPages) throw new UnreadableList(`这份 PDF 有 ${pageCount} 页，最多可以读取 ${mostPages} 页。`);
  tell(0, pageCount);
  const list: ReadList = { items: [], combos: [], unread: [] };
  // The heads that one page gives go into the reading of the next, so pages have to be read in
  // order.
  let heads: PageRows['heads'] = [];
  let hasTexts = false;
  for (let number = 1; number <= pageCount; number += 1) {
    const page = await document.getPage(number);
    const { combos, others } = readCombos(await textsOf(page), number);
    const rows = readRows(others, number, heads);
    page.cleanup();
    // Tells a scan from a text without a table when no articles are found.
    hasTexts ||= others.length > 0;
    heads = rows.heads;
    list.items.push(...rows.items);
    list.combos.push(...combos);
    list.unread.push(...rows.unread);
    if (list.items.length > mostItems)
      throw new UnreadableList(`这份 PDF 的商品超过 ${mostItems} 件，请分成几份导入。`);
    tell(number, pageCount);
  }
  if (!hasTexts)
    throw new UnreadableList('这份 PDF 里只有图片，没有可以读取的文字。请向供应商要电子版价格表，不要扫描件或照片。');
  if (list.items.length === 0)
    throw new UnreadableList('没有找到商品。价格表每页要有 COD、DESCRIPCION、UXB 和 PRECIO 这样的表头。');
  return list;
}

async function open(file: Uint8Array): ReturnType<typeof getDocumentProxy> {
  try {
    // Without await here a rejected promise would leave the function without passing through this
    // catch.
    return await getDocumentProxy(file, { verbosity: 0 });
  } catch (error) {
    if (error instanceof Error && error.name === 'PasswordException')
      throw new UnreadableList('这份 PDF 设了密码，请向供应商要没有密码的价格表。');
    throw new UnreadableList('这份 PDF 已损坏或不完整，请重新下载后再导入。');
  }
}

/** Some programs draw a table column by column: then only the places of the texts tell what belongs together. */
function readRows(texts: readonly PageText[], page: number, heads: PageRows['heads']): PageRows {
  // The order of drawing is kept while no more lines are unread than read, as with 3 against 40.
  const drawn = readPageRows(texts, page, heads);
  if (drawn.unread.length <= drawn.items.length) return drawn;
  // Texts 10 high with middles at 100 and 102 share a line and go by their left edges; at 100 and
  // 104 the smaller middle comes first.
  const sorted = texts.toSorted((one, other) =>
    Math.abs(one.middle - other.middle) < 0.3 * one.height ? one.left - other.left : one.middle - other.middle,
  );
  const placed = readPageRows(sorted, page, heads);
  return placed.items.length > drawn.items.length ? placed : drawn;
}
